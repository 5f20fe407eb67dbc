/*
 * Checks which pages loadAllListEntries requests and how many entries it returns, with a fake
 * loader that records each request as list ids and offset.
 */
import { range } from 'lodash-es';
import { expect, test } from 'vitest';
import type { EntrySource, ListEntry } from '../../shared/records';
import { loadAllListEntries } from './allEntries';

// The sources have no valueKeys, so a page holds 1000 entries. For [1500, 20] the shared first
// page is full, so list 0 is loaded at 0 and 1000 and list 1 at 0, which gives 1520. A single list
// of 1000 reuses its first page and needs an empty second one to end.
test.each<[sizes: number[], isWanted: boolean, requests: string[], total: number]>([
  [[], true, [], 0],
  [[600, 399], true, ['0,1@0'], 999],
  [[1000], true, ['0@0', '0@1000'], 1000],
  [[1500, 20], true, ['0,1@0', '0@0', '1@0', '0@1000'], 1520],
  [[1500, 20], false, ['0,1@0'], 0],
])('lists of %j entries, still wanted: %s', async (sizes, isWanted, expected, total) => {
  const requests: string[] = [];
  async function loadPage(sources: EntrySource[], { skip, limit }: { skip: number; limit: number }) {
    requests.push(`${sources.map(({ listId }) => listId)}@${skip}`);
    const all = sources.flatMap(({ listId }) => range(sizes[listId]).map((index) => ({ uuid: `${listId}-${index}` }) as ListEntry));
    return all.slice(skip, skip + limit);
  }
  const sources = sizes.map((_, listId) => ({ listId }));
  expect(await loadAllListEntries(sources, loadPage, () => isWanted)).toHaveLength(total);
  expect(requests).toEqual(expected);
});
