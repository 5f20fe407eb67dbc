/*
 * Walks the routes as six kinds of caller and compares the outcome with `allowed`. One service and
 * one world serve all tests, so what a walk changes is there for the next one, and the order of
 * the tests matters. The first test is a control: it acts as the owner, to show that the requests
 * reach real records and that the marks and the record watcher respond.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { request, startService, type TestService } from '../../../tests/fixtures/service';
import { routes } from '../../service';
import { ask, linksTo, publish } from '../../testing';
import { bearer, fill, HELP, isAmong, makeWalk } from './walk';
import { authorizeClient, makeWorld, PRIVATE, SHARED, WITHHELD, WITHHELD_DAY, watchRecords } from './world';

let service: TestService;
let world: Awaited<ReturnType<typeof makeWorld>>;
let records: ReturnType<typeof watchRecords>;
let send: ReturnType<typeof makeWalk>['send'];
let walk: ReturnType<typeof makeWalk>['walk'];
beforeAll(async () => {
  service = await startService();
  world = await makeWorld(service);
  records = watchRecords(service, world.belongs);
  ({ send, walk } = makeWalk(service, world, records));
});
afterAll(() => {
  records.close();
  return service.close();
});

it("the route walk reaches the owner's records, and finds the marked texts in them", async () => {
  const reads = routes.filter((route) => isAmong(route, ['GET lists/:*', 'POST lists/:/entries/filter*']));
  const responses = await Promise.all(reads.map((route) => send(route, bearer(world.owner.token), fill(route, world.ids))));
  // Some reads may fail for lack of a fitting record, but of 20 more than 14 must succeed, or
  // later refusals would mean little.
  expect(responses.filter(({ status }) => status === 200).length).toBeGreaterThan(reads.length * 0.7);
  for (const mark of [SHARED, PRIVATE]) expect(responses.some(({ text }) => text.includes(mark))).toBe(true);
  await request(service.url, 'POST', `/api/v1/lists/${world.ids.list}/entries`, {}, { authorization: `Bearer ${world.owner.token}` });
  // A change that is known to happen must be noticed, otherwise a walk without reported changes
  // would prove nothing.
  expect(records.changedTables()).toContain('entries');
});

/**
 * The walks are functions because this table is built before `beforeAll` has filled `world` and
 * `walk`.
 */
const walks: [string, () => Promise<string[]>][] = [
  ['a visitor', () => walk(null, {}, 'visitor', [SHARED, PRIVATE])],
  ['a stranger', () => walk(world.stranger, bearer(world.stranger.token), 'stranger', [SHARED, PRIVATE])],
  ['a read-only member of a list', () => walk(world.listReader, bearer(world.listReader.token), 'readOnlyInList', [PRIVATE])],
  [
    'an OAuth client of a user who reads a workspace through a group',
    async () => walk(world.groupReader, bearer(await authorizeClient(service, world.groupReader)), 'readOnlyInWorkspace', [PRIVATE]),
  ],
  [
    'a visitor of a form',
    async () => {
      const path = `lists/${world.ids.list}`;
      await publish(world.owner, world.list, 'writeOnlyListUser');
      records.changedTables();
      const problems = await walk(null, linksTo(world.list), 'visitorOfForm', [PRIVATE, WITHHELD, WITHHELD_DAY]);
      // The list is closed again before the next walk, so that its member is not helped by a
      // public form.
      await ask(world.owner, 'PUT', `${path}/unpublish`);
      records.changedTables();
      return problems;
    },
  ],
  // changes data that the other users read
  [
    'a restricted member of a list',
    async () => {
      const problems = await walk(world.restricted, bearer(world.restricted.token), 'restrictedInList', [PRIVATE, WITHHELD, WITHHELD_DAY]);
      const { id, displayString, comment_count } = world.withheld;
      const entry = await ask(world.owner, 'GET', `lists/${world.ids.list}/entries/${id}`);
      // The walk may leave one comment on the withheld entry, so a count of 2 becomes 3, but it
      // must neither rename nor archive it.
      expect(entry).toMatchObject({ displayString, comment_count: comment_count + 1, deprecated_at: null });
      return problems;
    },
  ],
];

it.each(walks)('no route gives %s more access than allowed.ts lists', { timeout: 180_000 }, async (_who, run) => {
  const problems = await run();
  expect(problems.length, [HELP, '', ...problems, ''].join('\n')).toBe(0);
});
