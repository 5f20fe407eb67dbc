/*
 * Tests which calendar day a date field with the default `now` receives, first for a signed-in
 * user and then for visitors. Both tests run against one service and one user, set up once before
 * them, but each makes its own list. The time zone travels with each request in the
 * `tavrin-timezone` header, so a single client can play several devices.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { moment } from '../../src/shared/dateTime';
import { CODES } from '../../src/shared/records';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask, makeList, makeVisitor, publish, startWith, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
});
afterAll(() => service.close());

const today = { name: 'Day', elementcategory: 4, businessData: { date: 'now', hasTime: false } };

it('an entry that was made offline gets the day on which it was made, in the time zone of the device', async () => {
  const list = await makeList(ada, [today, { ...today, name: 'Time', businessData: { date: 'now', hasTime: true } }]);
  // The zone of the account counts when the header is empty, as in the first expectation below.
  await ask(ada, 'PUT', 'users/me/changeTimezone', { timezone: 'Europe/Berlin' });
  const { Day, Time } = list.byName;
  // Returns the values of both date fields, so that one request shows the day without a time next
  // to the full instant.
  const make = async (created_at: string, timezone: string) => {
    const values = { uuid: uuid(), [list.title]: 'Walk', created_at };
    const entry = await ask(ada, 'POST', `${list.path}/entries`, values, { 'tavrin-timezone': timezone });
    return [entry[`${Day.uuid}_date`], entry[`${Time.uuid}_date`]];
  };
  // In Berlin this is 00:30 on 31 December, in New York 18:30 on 30 December. The field with a
  // time keeps the same instant in both cases.
  const evening = '2026-12-30T23:30:00.000Z';
  expect(await make(evening, '')).toEqual(['2026-12-31', evening]);
  expect(await make(evening, 'America/New_York')).toEqual(['2026-12-30', evening]);
  // the clock of the device is wrong
  expect(await make('2999-01-01T12:00:00.000Z', 'UTC')).toEqual([new Date().toISOString().slice(0, 10), expect.stringMatching(/^20/)]);
});

it('visitors get the day of their device, for default dates, filters and charts', async () => {
  const list = await makeList(ada, [today]);
  const { Day } = list.byName;
  const visitor = makeVisitor(service);
  await publish(ada, list, 'listUser', visitor);
  const filter = { AND: { TERMS: [{ elementId: Day.id, dateType: CODES.dateTimeFilterModi.TODAY }] } };
  const chart = { xAxisElementParams: [{ elementId: Day.id }], yAxisElementParams: [{ elementId: 'COUNT', identifier: 'count' }] };
  // it is never the same day in the first two; an unknown one stands for UTC
  const zones = ['Pacific/Kiritimati', 'Pacific/Pago_Pago', 'Moon/Crater'];
  // `moment.tz.zone` returns null for an unknown name, so the expected day of Moon/Crater is
  // computed in UTC.
  const dayIn = (zone: string) => moment.tz(moment.tz.zone(zone) ? zone : 'UTC').startOf('day');
  const send = (zone: string, path: string, body: object) =>
    ask(visitor, 'POST', `${list.path}/entries${path}`, body, { 'tavrin-timezone': zone });
  // All three entries must exist before the first filter runs, since each zone is compared with
  // all of them.
  for (const zone of zones) await send(zone, '', { uuid: uuid(), [list.title]: zone });
  for (const zone of zones) {
    const shown: any[] = await send(zone, '/filter', { filter });
    const { graphData } = await send(zone, '/filter/graph', { filter, graphParameters: chart });
    const day = dayIn(zone).format('YYYY-MM-DD');
    // Kiritimati is at UTC+14 and Pago Pago at UTC-11. Before 10:00 UTC the unknown zone shares
    // its day with Kiritimati, from 11:00 with Pago Pago, and in between with neither, so one or
    // two entries are expected.
    const expected = zones.filter((other) => dayIn(other).format('YYYY-MM-DD') === day);
    expect(shown.map((entry) => [entry.displayString, entry[`${Day.uuid}_date`]]).sort()).toEqual(
      expected.map((other) => [other, day]).sort(),
    );
    // The chart has a single point, at the instant when the day begins in the zone of the device,
    // and counts the same entries as the filter.
    expect(graphData).toEqual([{ date: dayIn(zone).toISOString(), count: expected.length }]);
  }
});
