import { expect, test } from 'vitest';
import { request, signUp, startService } from '../../tests/fixtures/service';
import { ask, makeList, uuid } from '../testing';

test('new paths last over a restart, between other changes of their entries', async () => {
  const first = await startService({ keep: true });
  let { url } = first;
  const ada = await signUp(first, 'Ada');
  ada.request = (method, path, body, headers) => request(url, method, path, body, { authorization: `Bearer ${ada.token}`, ...headers });
  const list = await makeList(ada, [
    { name: 'Parts', elementcategory: 18 },
    { name: 'Steps', elementcategory: 18 },
  ]);
  const [parts, steps] = [list.byName.Parts.uuid, list.byName.Steps.uuid];
  const addFirst = (title: string, place: number, tree = parts) =>
    list.add(title, { [`${tree}_connected`]: true, [`${tree}_sortOrder`]: place });
  const below = uuid();
  const [a, b, c] = [await addFirst('A', 3), await addFirst('B', 2), await addFirst('C', 1)];
  await ask(ada, 'POST', `${list.path}/entries/${a.uuid}/elements/${parts}/subentries`, { uuid: below, [list.title]: 'Below' });

  const sync = (watermark: unknown, limit = 5000) => ask(ada, 'POST', `${list.path}/entries/sync`, { watermark, limit });
  const { nextWatermark } = await sync(null);
  await addFirst('D', 0.5);
  await ask(ada, 'PUT', `${list.path}/entries/${a.uuid}`, { [list.title]: 'A, renamed' });
  await addFirst('E', 0.25, steps);
  await addFirst('F', 0.1);
  await ask(ada, 'DELETE', `${list.path}/entries/${b.uuid}`, {});
  await ask(ada, 'DELETE', `${list.path}/deprecated-entries/${b.uuid}`);

  const look = async () => {
    const inPages: any[] = [];
    for (let watermark = nextWatermark, page: any; !page || page.listEntries.length; watermark = page.nextWatermark ?? watermark) {
      page = await sync(watermark, 2);
      inPages.push(...page.listEntries);
    }
    const one = await ask(ada, 'GET', `${list.path}/entries/${c.uuid}`);
    return { all: await list.all(), inPages, one, stamps: await ask(ada, 'GET', `${list.path}/updated-at`) };
  };
  const before = await look();
  const pathsIn = (tree: string) => Object.fromEntries(before.all.map((entry) => [entry.displayString, entry[`${tree}_path`]]));
  expect(pathsIn(parts)).toMatchObject({ F: '000001', D: '000002', C: '000003', 'A, renamed': '000004', Below: '000004.000001' });
  expect(before.all.find(({ uuid }) => uuid === c.uuid)).toEqual(before.one);
  expect(before.inPages.map(({ uuid }) => uuid).sort()).toEqual(before.all.map(({ uuid }) => uuid).sort());
  expect(before.stamps.listEntries).toBe(before.inPages.at(-1).updated_at);

  await first.close();
  const again = await startService({ folder: first.folder });
  url = again.url;
  expect(await look()).toEqual(before);
  await again.close();
});
