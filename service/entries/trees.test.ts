/*
 * Tests the trees that Subentries fields form, through requests to a running service. The tests
 * compare the paths, parents and connections derived from the stored children after changes such
 * as adding, moving, archiving, restoring and copying. Two of them restart the service on the same
 * folder, one to see that nothing changes and one to edit the database in between. `addToArchived`
 * prepares the state with an archived parent that two tests start from.
 */
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { expect, test } from 'vitest';
import { request, signUp, startService, type TestUser } from '../../tests/fixtures/service';
import { ask, makeList, startWith, uuid } from '../testing';

test('new paths survive a restart, also between other changes of their entries', async () => {
  const first = await startService({ keep: true });
  let { url } = first;
  const ada = await signUp(first, 'Ada');
  // Reads `url` at each call, so that the same user and list helpers reach the second service once
  // `url` is changed.
  ada.request = (method, path, body, headers) => request(url, method, path, body, { authorization: `Bearer ${ada.token}`, ...headers });
  const list = await makeList(ada, [
    { name: 'Parts', elementcategory: 18 },
    { name: 'Steps', elementcategory: 18 },
  ]);
  const [parts, steps] = [list.byName.Parts.uuid, list.byName.Steps.uuid];
  const addFirst = (title: string, place: number, tree = parts) =>
    list.add(title, { [`${tree}_connected`]: true, [`${tree}_sortOrder`]: place });
  const below = uuid();
  // The places run against the order of creation: C comes first, then B, then A.
  const [a, b, c] = [await addFirst('A', 3), await addFirst('B', 2), await addFirst('C', 1)];
  await ask(ada, 'POST', `${list.path}/entries/${a.uuid}/elements/${parts}/subentries`, { uuid: below, [list.title]: 'Below' });

  const sync = (watermark: unknown, limit = 5000) => ask(ada, 'POST', `${list.path}/entries/sync`, { watermark, limit });
  // Taken before the changes below, so that syncing from here returns what they touch.
  const { nextWatermark } = await sync(null);
  // 0.5 lies before C at 1, so the paths of C, B, A and the entry below A all move on by one.
  await addFirst('D', 0.5);
  await ask(ada, 'PUT', `${list.path}/entries/${a.uuid}`, { [list.title]: 'A, renamed' });
  await addFirst('E', 0.25, steps);
  await addFirst('F', 0.1);
  await ask(ada, 'DELETE', `${list.path}/entries/${b.uuid}`, {});
  await ask(ada, 'DELETE', `${list.path}/deprecated-entries/${b.uuid}`);

  const look = async () => {
    const inPages: any[] = [];
    // Starts without a page and ends at the first empty one. With a limit of 2 the changes spread
    // over several pages, and a page without a new watermark keeps the last one.
    for (let watermark = nextWatermark, page: any; !page || page.listEntries.length; watermark = page.nextWatermark ?? watermark) {
      page = await sync(watermark, 2);
      inPages.push(...page.listEntries);
    }
    const one = await ask(ada, 'GET', `${list.path}/entries/${c.uuid}`);
    return { all: await list.all(), inPages, one, stamps: await ask(ada, 'GET', `${list.path}/updated-at`) };
  };
  const before = await look();
  const pathsIn = (tree: string) => Object.fromEntries(before.all.map((entry) => [entry.displayString, entry[`${tree}_path`]]));
  // F at 0.1 and D at 0.5 precede C at 1. A moves up to the fourth place because B is gone, and
  // takes the entry below it along.
  expect(pathsIn(parts)).toMatchObject({ F: '000001', D: '000002', C: '000003', 'A, renamed': '000004', Below: '000004.000001' });
  expect(before.all.find(({ uuid }) => uuid === c.uuid)).toEqual(before.one);
  // C and the entry below A were never edited themselves. They must be synced all the same,
  // because their paths have changed.
  expect(before.inPages.map(({ uuid }) => uuid).sort()).toEqual(before.all.map(({ uuid }) => uuid).sort());
  // The list carries the timestamp of the entry that was synced last.
  expect(before.stamps.listEntries).toBe(before.inPages.at(-1).updated_at);

  await first.close();
  const again = await startService({ folder: first.folder });
  url = again.url;
  // Repeats the sync from the old watermark, so timestamps and the division into pages must also
  // be unchanged, not just the paths.
  expect(await look()).toEqual(before);
  await again.close();
});

test('a new tree contains the existing entries in their order, and later ones are not connected', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada);
  // The order of creation differs from the manual order 2, 5, 9, which the new tree has to follow.
  await list.add('Last', { sortOrder: 9 });
  await list.add('First', { sortOrder: 2 });
  await list.add('Second', { sortOrder: 5 });
  const [tree] = await ask(ada, 'POST', `${list.path}/elements`, [{ name: 'Steps', elementcategory: 18, uuid: uuid() }]);
  // Would be first in the manual order, yet comes last in the tree because it is not connected.
  await list.add('Later', { sortOrder: 1 });
  const places = Object.values(await list.byTitle()).map((entry) => [
    entry[`${tree.uuid}_path`],
    entry[`${tree.uuid}_connected`],
    entry.displayString,
  ]);
  expect(places.sort()).toEqual([
    ['000001', true, 'First'],
    ['000002', true, 'Second'],
    ['000003', true, 'Last'],
    ['000004', false, 'Later'],
  ]);

  const path = `${list.path}/elements/${tree.uuid}/copy`;
  const { Last, Second } = await list.byTitle();
  // Puts Second below Last, so that the copy has to reproduce a nested entry too.
  await ask(ada, 'PUT', `${list.path}/entries/${Last.uuid}`, { [`${tree.uuid}_references`]: [Second.uuid] });
  await ask(ada, 'POST', path, { newElementParams: { uuid: uuid(), name: 'Copy' }, copyEntryValues: true });
  const copy = (await ask(ada, 'GET', `${list.path}/elements`)).find(({ name }: { name: string }) => name === 'Copy').uuid;
  // The title stands on both sides of the comparison only to show which entry differs when it
  // fails.
  for (const entry of Object.values(await list.byTitle()))
    for (const key of ['path', 'parents', 'connected'])
      expect([entry.displayString, entry[`${copy}_${key}`]]).toEqual([entry.displayString, entry[`${tree.uuid}_${key}`]]);
  await service.close();
});

/** Creates a tree in which X was added to C after C had been archived, and was then moved below Y. */
async function addToArchived(ada: TestUser) {
  const list = await makeList(ada, [{ name: 'Steps', elementcategory: 18 }]);
  const tree = list.byName.Steps.uuid;
  const [c, y] = [await list.add('C'), await list.add('Y')];
  const x = { uuid: uuid(), [list.title]: 'X' };
  // C must be archived before X is added. X is then held by an entry that the arrangement of live
  // entries passes over.
  await ask(ada, 'DELETE', `${list.path}/entries/${c.uuid}`, {});
  await ask(ada, 'POST', `${list.path}/entries/${c.uuid}/elements/${tree}/subentries`, x);
  const move = (beforeAnchorAllId: string | null, targetDepth: number) =>
    ask(ada, 'PUT', `${list.path}/entries/${x.uuid}/path`, { elementAllId: tree, beforeAnchorAllId, targetDepth, connected: true });
  const restore = () => ask(ada, 'PUT', `${list.path}/entries/${c.uuid}/restore`, {});
  const parentOfX = async () => (await list.byTitle()).X[`${tree}_parents`];
  return { list, tree, c, y, x, move, restore, parentOfX };
}

test('an entry that was added to an archived one can be moved, and stays there when the archived one is restored', async () => {
  const [service, ada] = await startWith('Ada');
  const untouched = await addToArchived(ada);
  await untouched.restore();
  // Without a move, the restored C still lists X among its children and becomes its parent.
  expect(await untouched.parentOfX()).toEqual([untouched.c.uuid]);

  const below = await addToArchived(ada);
  // Depth 1 is deeper than Y, which is at the top, so X becomes its first child. The move must
  // also take X out of the archived C, or restoring C would claim it again.
  await below.move(below.y.uuid, 1);
  await below.restore();
  expect(await below.parentOfX()).toEqual([below.y.uuid]);

  const atTop = await addToArchived(ada);
  // No anchor and depth 0 mean the first place at the top level.
  await atTop.move(null, 0);
  await atTop.restore();
  expect(await atTop.parentOfX()).toEqual([]);
  await service.close();
});

test('the next change repairs stored trees with a cycle or with two parents for an entry', async () => {
  const first = await startService({ keep: true });
  const ada = await signUp(first, 'Ada');
  const { list, tree, c, y, x, move } = await addToArchived(ada);
  await move(y.uuid, 1);
  const [a, b] = [await list.add('A'), await list.add('B')];
  // The service has to be closed before its database file is changed directly.
  await first.close();
  const stored = new DatabaseSync(join(first.folder, 'tavrin.db'));
  // The key is quoted within the JSON path because the UUID in it contains hyphens.
  const setChildren = stored.prepare(`UPDATE entries SET data = json_set(data, '$."${tree}_references"', json(?)) WHERE id = ?`);
  // C now claims X, which is already below Y, while A and B are each the child of the other.
  for (const [parent, child] of [
    [c, x],
    [a, b],
    [b, a],
  ])
    setChildren.run(JSON.stringify([child.uuid]), parent.id);
  stored.close();

  const again = await startService({ folder: first.folder });
  ada.request = (method, path, body, headers) =>
    request(again.url, method, path, body, { authorization: `Bearer ${ada.token}`, ...headers });
  // Any change that arranges the tree would do. This one also makes C live, so that its claim to X
  // counts.
  await ask(ada, 'PUT', `${list.path}/entries/${c.uuid}/restore`, {});
  const { X, A, B, C } = await list.byTitle();
  // X stays below Y, the parent stored with it last, and C gives it up.
  expect([X[`${tree}_parents`], C[`${tree}_references`]]).toEqual([[y.uuid], []]);
  // The circle may be broken at either entry: one ends at the top and the other stays below it.
  expect([A, B].map((entry) => entry[`${tree}_parents`].length).sort()).toEqual([0, 1]);
  await again.close();
});

test('subentries have a limited depth', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [{ name: 'Steps', elementcategory: 18 }]);
  const parent = await list.add('Top');
  const path = `/api/v1/${list.path}/entries/${parent.uuid}/elements/${list.byName.Steps.uuid}/subentries-bulk`;
  // Each entry goes one level below the previous one, at depths 1, 2, 3 and so on, which makes a
  // single chain under Top.
  const nest = (count: number) =>
    ada.request(
      'POST',
      path,
      Array.from({ length: count }, (_, index) => ({ entry: { [list.title]: 'x' }, targetDepth: index + 1 })),
    );
  // Top itself is at depth 0, so a chain may reach depth 199 but not 200.
  expect((await nest(200)).body.error.code).toBe('C21');
  expect((await nest(199)).body.subentries).toHaveLength(199);
  await service.close();
});
