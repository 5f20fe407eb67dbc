/*
 * Runs the selection service against a stubbed CollectionService whose three subscriptions are
 * real change callbacks, so that a test can fire a filter, count or list change by hand. Entries
 * are reported as added or removed through events on `$rootScope`; part of the service's reaction
 * comes one microtask later, which is why some tests wait before they check. The tests share one
 * injector, one selection service and one listener, so the hook before each test has to bring all
 * of them back to a known state.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { draw, sendEvent, testInjector } from '../../framework/testing';
import type { ListEntry } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import './selectedClasses';
import './selectedEntries';

const [filterChanges, countChanges, listChanges] = [ChangeCallbackMixin(), ChangeCallbackMixin(), ChangeCallbackMixin()];
/**
 * Read by `getList` at the time of each call. After a reassignment, `listChanges.triggerChange()`
 * must follow, or the service keeps working with the list it saw last.
 */
let openList: { id: number } | null = { id: 12 };
const injector = testInjector({
  modules: ['tavrin.collection', 'tavgular'],
  provide: {
    AuthenticationService: {},
    CollectionService: {
      // The count used when a test passes no `filteredCount`: with everything selected and two
      // exceptions, 10 - 2 = 8 remain.
      countFilteredEntries: () => 10,
      getList: () => openList,
      getFilter: () => null,
      getElements: () => [],
      onSelectedFilterChanged: filterChanges.onChange,
      onEntryCountsChanged: countChanges.onChange,
      onSelectedListChanged: listChanges.onChange,
    },
    TavrinStore: {
      getEcMap: () => ({}),
      // An entry passes the filter only if it carries a truthy `matches`, so an entry made without
      // that field is treated as filtered out.
      entries: () => ({ applyFilterSync: ({ listEntries }: any) => listEntries.filter(({ matches }: any) => matches) }),
    },
  },
});
const selection = injector.get('CollectionServiceSelectedEntries');
const $rootScope = injector.get('$rootScope');
const list = { listId: 12 };
const select = (listEntryUuid: string, isSelected = true) =>
  selection.setSelectionOfListEntryByUuid({ ...list, listEntryUuid, isSelected });
const listener = vi.fn();
selection.onChange(listener);

beforeEach(() => {
  // The list is restored before the change is triggered, so that the service has list 12 as its
  // last one again, even after a test that opened list 13.
  openList = { id: 12 };
  listChanges.triggerChange();
  selection.replaceSelectionGlobally();
  // Comes last, because replacing the selection globally notifies the listener too.
  listener.mockClear();
});

test('a series of steps leads to the expected selection and count', () => {
  const all = () => selection.setSelectAllFlag({ ...list, selectAll: true });
  // Keeps the named uuids but changes their meaning: a selected 'a' becomes the only exception,
  // which leaves 10 - 1 = 9.
  const keepAndAll = () => selection.setSelectAllFlag({ ...list, selectAll: true, resetSelection: false });
  const on = (uuid: string) => () => select(uuid);
  const off = (uuid: string) => () => select(uuid, false);
  // `named` holds the selected entries while `all` is false, and the exceptions while it is true.
  const cases: [steps: (() => void)[], all: boolean, named: string[], count: number, isASelected: boolean][] = [
    [[], false, [], 0, false],
    [[on('a'), on('b'), on('a')], false, ['b', 'a'], 2, true],
    [[all], true, [], 10, true],
    [[all, off('a'), off('b')], true, ['a', 'b'], 8, false],
    [[all, off('a'), on('a')], true, [], 10, true],
    [[on('a'), on('b'), on('c'), () => selection.reverseSelection(list)], true, ['a', 'b', 'c'], 7, false],
    [[all, () => selection.replaceSelection({ ...list, selectedUuids: ['a'] })], false, ['a'], 1, true],
    [[all, () => selection.toggleListEntrySelected({ ...list, listEntryUuid: 'a' })], true, ['a'], 9, false],
    [[on('a'), keepAndAll], true, ['a'], 9, false],
    [[all, () => filterChanges.triggerChange()], false, [], 0, false],
  ];
  for (const [steps, selectAll, named, count, isASelected] of cases) {
    // The hook runs once per test and not per case, so each case has to clear what the previous
    // one left.
    selection.replaceSelectionGlobally();
    for (const step of steps) step();
    expect({
      selectAll: selection.getSelectAllFlag(list),
      named: selection.getSelectedListEntryUuids({ listId: '12' }),
      count: selection.countSelectedListEntries(list),
      isASelected: selection.isListEntrySelected({ ...list, listEntryUuid: 'a' }),
      complete: selection.areAllListEntriesSelected(list),
    }).toEqual({ selectAll, named, count, isASelected, complete: selectAll && named.length === 0 });
  }
  expect(selection.getSelectedListEntryUuids({ ...list, deprecatedEntries: true })).toEqual([]);
});

test('subscribers are not notified if nothing has changed', () => {
  select('a');
  expect(listener).toHaveBeenCalledTimes(1);
  // Naming a selected entry again only moves it to the end of the order, and replacing the
  // selection with an equal one returns early.
  select('a');
  selection.replaceSelection({ ...list, selectedUuids: ['a'] });
  expect(listener).toHaveBeenCalledTimes(1);
  // Deselecting notifies even if the entry was not named before; only a repeated naming is silent.
  select('never selected', false);
  expect(listener).toHaveBeenCalledTimes(2);

  selection.setSelectionOfListElement({ ...list, listElementUuid: 'f', isSelected: true });
  selection.setSelectionOfListElement({ ...list, listElementUuid: 'f', isSelected: true });
  // Three calls: two from the entries above and one from the first selection of 'f'. The second
  // selection of 'f' returns early.
  expect([selection.getSelectedListElementUuids(list), listener.mock.calls.length]).toEqual([['f'], 3]);
  countChanges.triggerChange();
  expect(listener).toHaveBeenCalledTimes(4);
});

test('entries that are added or removed while all are selected are not selected, and reduce the count only if they were included', () => {
  selection.setSelectAllFlag({ ...list, selectAll: true });
  const entry = (uuid: string, more = {}) => ({ uuid, listId: 12, ...more }) as unknown as ListEntry;
  const notify = (kind: string, entries: ListEntry[]) => sendEvent($rootScope, `tavrin-collection-listentries-${kind}`, entries);
  // Plays the filtered count as it would be after each event, since the stub stays at 10.
  const count = (filteredCount: number) => selection.countSelectedListEntries({ ...list, filteredCount });

  // The count of 9 no longer includes the archived entry, so its exception must not be subtracted
  // again: 9 - (1 - 1) = 9.
  notify('removed', [entry('archived', { deprecated_at: 'now' })]);
  expect(count(9)).toBe(9);
  // Now there are three exceptions, but only 'visible' is part of the 10 filtered entries: 10 - (3
  // - 2) = 9.
  notify('added', [entry('visible', { matches: true }), entry('filtered out')]);
  expect(count(10)).toBe(9);
  expect(selection.isListEntrySelected({ ...list, listEntryUuid: 'filtered out' })).toBe(false);

  // inverting the selection selects only visible entries, not removed ones
  selection.setSelectAllFlag({ ...list, selectAll: false, resetSelection: false });
  expect(selection.getSelectedListEntryUuids(list)).toEqual(['visible']);
  // Two inversions cancel out: 'visible' becomes the only exception, then the only selected entry
  // again.
  selection.reverseSelection(list);
  selection.reverseSelection(list);
  expect(selection.getSelectedListEntryUuids(list)).toEqual(['visible']);
});

test('opening another list ends the selection mode of the previous one, but keeps its selection', () => {
  selection.setEntrySelectionModeActive({ ...list, active: true });
  select('a');
  openList = { id: 13 };
  listChanges.triggerChange();
  expect(selection.isEntrySelectionModeActive(list)).toBe(false);
  expect(selection.getSelectedListEntryUuids(list)).toEqual(['a']);
});

test('elements have a class while their entry is selected', () => {
  const uuid$ = ObservableValue('a');
  const drawn = draw(injector, '<p tavrin-list-entry-selected-class="chosen" list-id="12" list-entry-uuid="uuid$"></p>', { uuid$ });
  const hasClass = () => {
    // Digests first, so that each check sees the class after the latest change.
    drawn.digest();
    return drawn.element.hasClass('chosen');
  };
  expect(hasClass()).toBe(false);
  select('a');
  expect(hasClass()).toBe(true);
  uuid$.setValue('b');
  expect(hasClass()).toBe(false);
  drawn.release();
});

test('an entry that is archived or restored is deselected in its previous place', async () => {
  select('a');
  select('b');
  $rootScope.$emit('tavrin-collection-listentries-removed', [{ listId: 12, uuid: 'a', deprecated_at: '2026-01-01' }] as any);
  // The service waits one microtask before it deselects. Its wait began during the event, so it
  // continues before this one does.
  await null;
  expect(selection.getSelectedListEntryUuids(list)).toEqual(['b']);
  // Selects 'c' among the archived entries. Being added to the list means that it has left the
  // archive, so its selection there must end.
  selection.setSelectionOfListEntryByUuid({ ...list, listEntryUuid: 'c', isSelected: true, isDeprecated: true });
  $rootScope.$emit('tavrin-collection-listentries-added', [{ listId: 12, uuid: 'c' }] as any);
  await null;
  expect(selection.isListEntrySelected({ ...list, listEntryUuid: 'c', isDeprecated: true })).toBe(false);
});

test('entries return selected if their removal is refused, but not if they are restored or others have been selected since', async () => {
  const move = async (kind: 'added' | 'removed', entry: object) => {
    sendEvent($rootScope, `tavrin-collection-listentries-${kind}`, [{ listId: 12, matches: true, ...entry }]);
    await null;
  };
  const archived = { deprecated_at: '2027-01-02' };
  const isSelected = (listEntryUuid: string) => selection.isListEntrySelected({ ...list, listEntryUuid });
  // The removal is dated 2027-01-02. An entry last updated before that comes back because the
  // removal was refused, one updated later was restored. With everything selected, the removal
  // makes 'a' an exception, and the refusal takes that exception away.
  const cases: [selectAll: boolean, updated_at: string, selectedSince: boolean, returnsSelected: boolean][] = [
    [false, '2027-01-01', false, true],
    [false, '2027-01-03', false, false],
    [false, '2027-01-01', true, false],
    [true, '2027-01-01', false, true],
    [true, '2027-01-03', false, false],
  ];
  for (const [selectAll, updated_at, selectedSince, expected] of cases) {
    selection.replaceSelectionGlobally();
    if (selectAll) selection.setSelectAllFlag({ ...list, selectAll });
    else select('a');
    await move('removed', { uuid: 'a', ...archived });
    expect(isSelected('a')).toBe(false);
    // A selection made by the user forgets the removal, so 'a' must stay deselected when it
    // returns.
    if (selectedSince) select('b');
    await move('added', { uuid: 'a', updated_at });
    expect(isSelected('a')).toBe(expected);
  }

  // entries that the new filter hides must not be part of bulk actions
  selection.replaceSelection({ ...list, selectedUuids: ['a'] });
  await move('removed', { uuid: 'a', ...archived });
  filterChanges.triggerChange();
  // The filter change has forgotten the removal, so 'a' is handled as a new entry, although its
  // date speaks for a refusal.
  await move('added', { uuid: 'a', updated_at: '2027-01-01', matches: false });
  expect(isSelected('a')).toBe(false);

  // the shortcut selects the next entry instead
  selection.replaceSelection({ ...list, selectedUuids: ['a'] });
  await move('removed', { uuid: 'a', ...archived });
  // `isAfterRemoval` keeps the removal time. When 'a' returns, it therefore replaces 'next'
  // instead of joining it.
  selection.replaceSelection({ ...list, selectedUuids: ['next'], isAfterRemoval: true });
  await move('added', { uuid: 'a', updated_at: '2027-01-01' });
  expect(selection.getSelectedListEntryUuids(list)).toEqual(['a']);
});
