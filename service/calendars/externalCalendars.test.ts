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

test('parseFeed keeps titles as they are, and lists the days and times at which a series does not take place', () => {
  const [begin, uid, start] = ['BEGIN:VEVENT', 'UID:1', 'DTSTART;TZID=Europe/Berlin:20260302T090000'];
  const feed = [
    ...[
      'BEGIN:VCALENDAR',
      begin,
      uid,
      'RECURRENCE-ID:20260316T080000Z',
      'SUMMARY:"Dune" in C:\\\\new',
      'DTSTART;VALUE=DATE:20260317',
      'END:VEVENT',
    ],
    ...[begin, uid, 'RECURRENCE-ID;TZID=Europe/Berlin:20260330T090000', 'STATUS:CANCELLED', start, 'END:VEVENT'],
    ...[begin, uid, start, 'RRULE:FREQ=WEEKLY;UNTIL=20260406T070000Z', 'EXDATE;VALUE=DATE:20260309', 'END:VEVENT', 'END:VCALENDAR'],
  ];
  const startDate = '2026-03-02T08:00:00.000Z';
  expect(parseFeed(feed.join('\r\n'))).toEqual([
    { title: '"Dune" in C:\\new', startDate: '2026-03-17', endDate: '2026-03-18', hasTime: false },
    {
      ...{ title: '', startDate, endDate: startDate, hasTime: true, timezone: 'Europe/Berlin' },
      rrule: 'RRULE:FREQ=WEEKLY;UNTIL=20260406T070000Z',
      exceptions: ['2026-03-09', '2026-03-16T09:00:00', '2026-03-30T09:00:00'],
    },
  ]);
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

test('the feed of a list has the lines of its notes, and shows its reader what a filter shows them', async () => {
  const service = await startService();
  const user = await signUp(service);
  await ask(user, 'PUT', 'users/me/changeTimezone', { timezone: 'Europe/Berlin' });
  const list = await makeList(user);
  const [due, notes, who] = await Promise.all([
    makeField(user, list, 'Due', 'Date'),
    makeField(user, list, 'Notes', 'Textfield'),
    makeField(user, list, 'Who', 'Persons'),
  ]);
  const written = { [`${notes.uuid}_text`]: '<div>Rope &amp; oil</div><div>Lamp</div>', [`${notes.uuid}_textType`]: 'html' };
  // the clocks go back at night
  const night = { [`${due.uuid}_date`]: '2026-10-24T18:00:00.000Z', [`${due.uuid}_hasTime`]: true, [`${due.uuid}_duration`]: '1 day' };
  await makeEntry(user, list, 'Mine', { ...written, ...night, [`${who.uuid}_persons`]: [user.id] });
  await makeEntry(user, list, 'Free', night);
  const filterTree = { AND: { TERMS: [{ elementId: who.id, modus: 'contains_current_user' }] } };
  const filter = await ask(user, 'POST', `users/me/lists/${list.id}/filters`, { name: 'Mine', isPublic: true, filterTree });
  const iCalLink = { hash: 'secret', dateElementId: due.id, descriptionElementId: notes.id };
  const { uuid } = await ask(user, 'PUT', `lists/${list.id}`, { settings: { iCalLink } });

  const feed = await (await fetch(`${service.url}/api/v1/lists/${uuid}/ical/secret?filter=${filter.uuid}`)).text();
  expect(feed.match(/(?<=SUMMARY:|DTEND:|DESCRIPTION:).*/g)).toEqual(['20261025T190000Z', 'Mine', 'Rope & oil\\nLamp']);
  await service.close();
});
