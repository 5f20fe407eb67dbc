import { expect, test } from 'vitest';
import type { ListEntry } from '../../shared/records';
import { makeTableRows } from './tableRows';

const entry = (uuid: string) => ({ uuid }) as ListEntry;
const uuidsOf = (entries: ListEntry[]) => entries.map(({ uuid }) => uuid).join('');

/** Creates rows on a fake server that reads its entries when a request arrives, and responds a moment later. */
function setUp(uuids: string) {
  const server = { uuids, requests: 0 };
  const rows = makeTableRows(
    async ({ skip, limit, excludeListEntryUUIDs }) => {
      server.requests += 1;
      return [...server.uuids]
        .filter((uuid) => !excludeListEntryUUIDs.includes(uuid))
        .slice(skip, skip + limit)
        .map(entry);
    },
    () => {},
  );
  rows.reset(uuids.length, { entries: [...uuids.slice(0, 2)].map(entry) });
  return { server, rows };
}

test('a range is limited to the existing rows, and a loaded range needs no request', async () => {
  const { server, rows } = setUp('abcde');
  expect(uuidsOf(await rows.loadRange({ start: 1, end: 99 }))).toBe('bcde');
  expect(uuidsOf(await rows.loadRange({ start: 0, end: 3 }))).toBe('abcd');
  expect(server.requests).toBe(1);
});

test('a response from before a removal or a reset is ignored and requested again', async () => {
  const { server, rows } = setUp('abcde');
  const afterRemoval = rows.loadRange({ start: 2, end: 3 });
  server.uuids = 'bcde';
  expect(rows.remove([entry('a'), entry('e')])).toEqual([0]);
  expect(uuidsOf(await afterRemoval)).toBe('de');

  const afterSort = rows.loadRange({ start: 0, end: 3 });
  server.uuids = 'edcb';
  rows.reset(4);
  expect(uuidsOf(await afterSort)).toBe('edcb');
});

test('an appended entry has only one row, even if the server sorts it elsewhere', async () => {
  const { server, rows } = setUp('abcd');
  server.uuids = 'xabcd';
  expect(rows.put([entry('x'), entry('a')])).toEqual([4]);
  expect(uuidsOf(await rows.loadRange({ start: 0, end: 4 }))).toBe('abcdx');
});

test('a response with too few entries ends the load', async () => {
  const { server, rows } = setUp('abcde');
  server.uuids = 'abc';
  expect(uuidsOf(await rows.loadRange({ start: 0, end: 4 }))).toBe('abc');
});
