import { expect, onTestFinished, test, vi } from 'vitest';
import '../../collection/selection/selectedEntries';
import { testInjector } from '../../framework/testing';
import type { Access, AppType, FilterTree, ResourceTag, Webhook } from '../../shared/records';
import { findArchivePosition, makeArchive } from './archive';
import { getEffectiveAccesses } from './listAccesses';
import { getAppRows } from './listApps';
import { groupWebhooks } from './webhookGroups';

const owner = (appType: AppType, tag = 'list'): ResourceTag => ({ appType, tag, isOwner: true });
const connected = (appType: AppType): ResourceTag => ({ appType, tag: 'list' });

test.each<[string, AppType, ResourceTag[], boolean]>([
  ['from Fendra to Pemmo', 'pemmo', [owner('fendra'), connected('pemmo')], true],
  ['from Pemmo to Corvano', 'corvano', [owner('pemmo'), connected('corvano')], true],
  ['of an inbox', 'fendra', [owner('pemmo', 'inbox'), connected('fendra')], false],
  ['from Murmo', 'fendra', [owner('murmo'), connected('fendra')], false],
  ['to Murmo', 'murmo', [owner('fendra'), connected('murmo')], false],
  ['to the owner', 'fendra', [owner('fendra')], false],
  ['without an owner', 'fendra', [connected('fendra')], false],
])('getAppRows: a transfer %s', (_name, current, resourceTags, isOffered) => {
  expect(getAppRows({ resourceTags }, current, String).find((row) => row.isCurrentApp)?.canTransferOwnership).toBe(isOffered);
});

test('getAppRows: owner, current edition, connected ones, then the only one that can include lists', () => {
  const rows = getAppRows({ resourceTags: [connected('selvaro'), connected('pemmo'), owner('quessa')] }, 'pemmo', String);
  expect(rows.map(({ type }) => type)).toEqual(['quessa', 'pemmo', 'selvaro', 'fendra']);
});

test('getEffectiveAccesses: workspace members count only for a visible list, and nobody twice', () => {
  const ofList = [{ userId: 1 }] as Access[];
  const ofWorkspace = [{ userId: 1 }, { groupId: 1 }] as Access[];
  expect(getEffectiveAccesses({ visibility: 0 }, ofList, ofWorkspace)).toEqual(ofList);
  expect(getEffectiveAccesses({ visibility: 1 }, ofList, ofWorkspace)).toEqual([{ userId: 1 }, { groupId: 1 }]);
});

test('groupWebhooks: providers by first appearance, unknown ones together at the end', () => {
  const webhooks = ['constructor', 'zapier', 'msteams', 'other', 'zapier'].map((provider) => ({ provider }) as Webhook);
  expect(groupWebhooks(webhooks, 'Other').map((group) => `${group.id} ${group.webhooks.length}`)).toEqual([
    'zapier 2',
    'msteams 1',
    'unknown-provider 2',
  ]);
});

test('findArchivePosition: newest first, before those archived at the same time', () => {
  const entries = [{ uuid: 'a', deprecated_at: '3' }, undefined, { uuid: 'b', deprecated_at: '2' }];
  expect(['4', '2', '1'].map((deprecated_at) => findArchivePosition(entries, { uuid: 'c', deprecated_at }))).toEqual([0, 2, 3]);
});

test('archive actions name the counted entries, and never run during a count or with an outdated one', async () => {
  const CollectionService = {
    getList() {},
    countFilteredEntries: () => 0,
    onSelectedFilterChanged() {},
    onEntryCountsChanged() {},
    onSelectedListChanged() {},
  };
  const injector = testInjector({ modules: ['tavrin.collection'], provide: { CollectionService } });
  const selection = injector.get('CollectionServiceSelectedEntries');
  const responses: ((archivedUuids: string[]) => void)[] = [];
  const count = () =>
    new Promise((resolve) =>
      responses.push((archivedUuids) =>
        resolve({ total: 9, filteredTotal: archivedUuids.length, archivedUuids, movedUuids: ['moved', 'gone'] }),
      ),
    );
  const archive = makeArchive(injector.get('$rootScope').$new(), {
    listId: 1,
    selection,
    entries: { load: vi.fn(), loadAggregationsForTableView: count as () => never, subscribe: () => () => {} },
    getFilterTree: () => ({}) as FilterTree,
    onCounted() {},
  });
  /** Returns the entries that the action names, and then selects nothing. */
  async function act(action: 'remove' | 'restore', ...toggled: string[]) {
    for (const listEntryUuid of toggled) selection.toggleListEntrySelected({ listId: 1, listEntryUuid, isDeprecated: true });
    let named: string[] | undefined;
    await archive[action](async (uuids) => (named = uuids));
    return named;
  }

  const overtaken = archive.reload();
  const latest = archive.reload();
  expect(await act('remove')).toBeUndefined();
  responses[1](['a', 'b', 'moved', 'gone']);
  await latest;
  responses[0](['a', 'b', 'c', 'moved', 'gone']);
  await overtaken;
  expect(await act('remove')).toEqual(['a', 'b', 'moved', 'gone']);
  expect(await act('remove', 'a')).toEqual(['a']);
  archive.selectAll();
  expect(await act('remove', 'a', 'moved')).toEqual(['b', 'gone']);

  // what was moved to another list is only restored by itself
  expect(await act('restore')).toEqual(['a', 'b']);
  expect(await act('restore', 'moved')).toEqual(['moved']);
  archive.selectAll();
  expect(await act('restore', 'a')).toEqual(['b']);
});

test('archive actions name the entries that match now, even if earlier responses arrive late', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const selection = { resetSelection() {}, onChange() {}, getSelectAllFlag: () => false, getSelectedListEntryUuids: () => [] };
  let delay = 400;
  const count = async ({ filter }: { filter: unknown }) => {
    await new Promise((resolve) => setTimeout(resolve, delay));
    return { total: 2, filteredTotal: 0, archivedUuids: filter };
  };
  let change = () => {};
  let filter: unknown = [];
  const archive = makeArchive(testInjector().get('$rootScope').$new(), {
    listId: 1,
    selection: { ...selection, countSelectedListEntries: () => 0 } as never,
    entries: { load: vi.fn(), loadAggregationsForTableView: count as never, subscribe: (listener) => (change = listener as never) },
    getFilterTree: () => filter as FilterTree,
    onCounted() {},
  });
  void archive.reload();
  await vi.runAllTimersAsync();
  change();
  filter = ['a', 'b'];
  void archive.reload();
  await vi.runAllTimersAsync();
  expect(archive.deletionCount$.getValue()).toBe(2);

  // the response about an earlier change arrives last
  delay = 2000;
  change();
  await vi.advanceTimersByTimeAsync(500);
  delay = 100;
  filter = ['a'];
  change();
  await vi.runAllTimersAsync();
  expect(archive.deletionCount$.getValue()).toBe(1);
});
