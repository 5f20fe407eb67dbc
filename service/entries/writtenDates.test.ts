/*
 * Checks against a running service that an end of 9999-12-31 survives operations that compute new
 * dates: moving dependent entries, repeating an entry daily and writing an iCal feed. The steps
 * share one list and build on each other, so the feed at the end also covers entries that the
 * earlier steps made.
 */
import { expect, it, vi } from 'vitest';
import { ask, codeOf, makeList, startWith } from '../testing';

it('an open end, written as the last day there is, stays wherever dates are moved', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [
    { name: 'Day', elementcategory: 4 },
    { name: 'After', elementcategory: 19 },
  ]);
  const { Day, After, Title } = list.byName;
  const add = (title: string, date: string, endDate: string | null, needs: { uuid: string }[] = []) =>
    list.add(title, {
      [`${Day.uuid}_date`]: date,
      [`${Day.uuid}_endDate`]: endDate,
      [`${After.uuid}_references`]: needs.map((other) => other.uuid),
    });
  const datesOf = async (title: string) =>
    (await list.all())
      .filter(({ displayString }) => displayString === title)
      .map((entry) => [entry[`${Day.uuid}_date`], entry[`${Day.uuid}_endDate`]]);

  const plan = await add('Plan', '2026-01-10', null);
  // Rent must start after Plan, so it moves nine days to 2026-01-11. Its end cannot move along,
  // because year 10000 cannot be stored. Move out waits for Rent, whose end is open, and so keeps
  // its date.
  const rent = await add('Rent', '2026-01-02', '9999-12-31', [plan]);
  await add('Move out', '2026-01-03', null, [rent]);
  await ask(ada, 'PUT', `${list.path}/dependencies/${After.uuid}/dates/${Day.uuid}`, { strategy: 'moveLater' });
  expect([await datesOf('Rent'), await datesOf('Move out')]).toEqual([[['2026-01-11', '9999-12-31']], [['2026-01-03', null]]]);

  const today = new Date().toISOString().slice(0, 10);
  // Both days are taken in UTC, like the rule's time zone. Starting yesterday makes today's
  // repetition due at once.
  const yesterday = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10);
  const water = await add('Water', yesterday, '9999-12-31');
  const daily = { type: 'auto', frequency: 'daily', interval: 1, timezone: 'UTC' };
  await ask(ada, 'POST', `${list.path}/elements/${Day.id}/entries/${water.id}/recurrence/rules`, daily);
  const both = [yesterday, today].map((date) => [date, '9999-12-31']);
  await vi.waitFor(async () => expect(await datesOf('Water')).toEqual(both), 10_000);

  // a series ends with the last day
  const last = await add('Last', '9999-12-31', null);
  const { id } = await ask(ada, 'POST', `${list.path}/elements/${Day.id}/entries/${last.id}/recurrence/rules`, daily);
  // The next day would be in year 10000, so the request is refused.
  expect(await codeOf(ada, 'POST', `${list.path}/recurrence/rules/${id}/occurrences`, { sequence: 1 })).toBe('C2');

  const iCalLink = { hash: 'secret', dateElementId: Day.id, summaryElementId: Title.id };
  await ask(ada, 'PUT', list.path, { settings: { iCalLink } });
  const feed = await (await fetch(`${service.url}/api/v1/lists/${list.uuid}/ical/secret`)).text();
  // The leading 9 skips ordinary ends, and the set merges repeated ones. An iCal end is normally
  // the day after the last one, which here would need a five-digit year.
  expect([...new Set(feed.match(/(?<=DTEND;VALUE=DATE:)9.*/g))]).toEqual(['99991231']);
  await service.close();
});
