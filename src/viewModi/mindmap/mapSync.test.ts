/*
 * Drives the map synchroniser with fake timers and a `page` object, whose flags the tests flip and
 * whose arrays record the titles that were written and shown. A write stays open until the test
 * calls `finishWrite`, so each test decides what happens while a request is running. Maps are told
 * apart by their titles alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeMapSync } from './mapSync';
import type { MindmapData } from './mindmapData';

const text = (title: string) => JSON.stringify({ title });
const data = (title: string): MindmapData => ({ mindmapDocument: JSON.parse(text(title)), nodeIdToEntryUuidMap: {} });
const titleOf = (map: MindmapData | null) => map?.mindmapDocument?.title ?? null;

function setUp() {
  const page = { isCreatingEntry: false, isEditing: false, written: [] as unknown[], shown: [] as unknown[], finishWrite: () => {} };
  const sync = makeMapSync({
    initial: data('first'),
    write(map) {
      page.written.push(titleOf(map));
      // Each write replaces `finishWrite`, so it completes the latest request only.
      return new Promise<void>((resolve) => (page.finishWrite = resolve));
    },
    getNodeIdToEntryUuidMap: () => ({}),
    isCreatingEntry: () => page.isCreatingEntry,
    isEditing: () => page.isEditing,
    // The title is recorded when the resolved function is called, not when the map is prepared.
    prepare: async (map) => () => page.shown.push(titleOf(map)),
  });
  return { page, sync };
}
/**
 * Matches the save delay in mapSync.ts. The async variant also lets promise callbacks run, which
 * the steps after an awaited write need.
 */
const passSaveDelay = () => vi.advanceTimersByTimeAsync(750);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the latest text is saved once no entry is being created and no save is running', async () => {
  const { page, sync } = setUp();
  page.isCreatingEntry = true;
  for (const title of ['a', 'b']) sync.save(text(title));
  await passSaveDelay();
  expect(page.written).toEqual([]);
  page.isCreatingEntry = false;
  // No new save is needed here, because the delayed callback started itself again while an entry
  // was being created.
  await passSaveDelay();
  sync.save(text('c'));
  await passSaveDelay();
  // The write of 'b' is still open, so 'c' has to wait.
  expect(page.written).toEqual(['b']);
  page.finishWrite();
  await passSaveDelay();
  expect(page.written).toEqual(['b', 'c']);
});

test('a received map is shown and never written back, and the echo of a write is not shown', async () => {
  const { page, sync } = setUp();
  // 'first' equals the initial map and is skipped, whereas null stands for a cleared map and is
  // shown.
  for (const map of [data('first'), data('theirs'), null]) await sync.receive(map);
  sync.save(text('mine'));
  // Arrives while 'mine' is pending, so it is held back and then discarded when 'mine' is written.
  await sync.receive(data('overwritten'));
  await passSaveDelay();
  page.finishWrite();
  await passSaveDelay();
  await sync.receive(data('mine'));
  expect(page).toMatchObject({ shown: ['theirs', null], written: ['mine'] });
});

test('a map that arrives during a save or while a title is being typed is shown afterwards', async () => {
  const { page, sync } = setUp();
  sync.save(text('mine'));
  await passSaveDelay();
  await sync.receive(data('later'));
  expect(page.shown).toEqual([]);
  page.finishWrite();
  await passSaveDelay();
  page.isEditing = true;
  await sync.receive(data('latest'));
  expect(page.shown).toEqual(['later']);
  page.isEditing = false;
  await sync.showReceived();
  expect(page.shown).toEqual(['later', 'latest']);
});

test.each([
  ['end', ['pending']],
  ['clear', [null]],
] as const)('with a save pending, %s writes %j', async (operation, written) => {
  const { page, sync } = setUp();
  sync.save(text('pending'));
  void sync[operation]();
  // Both operations reach the write before their first await, so no time has to pass.
  expect(page.written).toEqual(written);
  page.finishWrite();
  await passSaveDelay();
  expect(page.written).toEqual(written);
});
