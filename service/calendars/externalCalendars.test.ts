import { expect, test } from 'vitest';
import { makeEntry, makeField, makeList } from '../../tests/fixtures/lists';
import { ask, signUp, startService } from '../../tests/fixtures/service';
import { parseFeed } from './parseFeed';

const feedOf = (...lines: string[]) => ['BEGIN:VCALENDAR', 'BEGIN:VEVENT', 'UID:1', ...lines, 'END:VEVENT', 'END:VCALENDAR'].join('\r\n');

test.each([
  [
    ['SUMMARY;LANGUAGE=en:Tea\\, then cake', 'DTSTART;TZID=Europe/Berlin:20260701T090000', 'DURATION:PT90M'],
    { title: 'Tea, then cake', startDate: '2026-07-01T07:00:00.000Z', endDate: '2026-07-01T08:30:00.000Z', hasTime: true },
  ],
  [
    ['SUMMARY:Fair', 'DTSTART;VALUE=DATE:20260301', 'DTEND;VALUE=DATE:20260302'],
    { title: 'Fair', startDate: '2026-03-01', endDate: '2026-03-02', hasTime: false },
  ],
  [
    ['DTSTART:20260302T090000', 'DTEND:20260302T100000', 'RRULE:FREQ=WEEKLY;BYDAY=MO'],
    { title: '', startDate: '2026-03-02T09:00:00', endDate: '2026-03-02T10:00:00', hasTime: true, rrule: 'RRULE:FREQ=WEEKLY;BYDAY=MO' },
  ],
])('parseFeed reads %j', (lines, event) => {
  expect(parseFeed(feedOf(...lines))).toEqual([event]);
});

test('ical/events returns the sample feeds and those of lists, and rejects all other URLs', async () => {
  const service = await startService();
  const user = await signUp(service);
  const path = (url: string) => `ical/events?url=${encodeURIComponent(url)}`;
  for (const name of ['town', 'holidays'])
    expect(await ask(user, 'GET', path(`https://calendars.example.com/${name}.ics`))).toHaveLength(3);

  const list = await makeList(user);
  const due = await makeField(user, list, 'Due', 'Date');
  await makeEntry(user, list, 'Fair', { [`${due.uuid}_date`]: '2026-03-01' });
  const [title] = await ask(user, 'GET', `lists/${list.id}/elements`);
  const iCalLink = { hash: 'secret', dateElementId: due.id, summaryElementId: title.id };
  const { uuid } = await ask(user, 'PUT', `lists/${list.id}`, { settings: { iCalLink } });
  const feed = `${service.url}/api/v1/lists/${uuid}/ical`;
  expect(await ask(user, 'GET', path(`${feed}/secret`))).toMatchObject([{ title: 'Fair', startDate: '2026-03-01', hasTime: false }]);
  expect((await user.request('GET', `/api/v1/${path(`${feed}/guess`)}`)).status).toBe(404);

  const refused = await user.request('GET', `/api/v1/${path(`${service.url}/mails`)}`);
  expect(refused.body.error.code).toBe('C21');
  await service.close();
});
