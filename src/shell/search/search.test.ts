/*
 * Runs the search dialogs against stubbed services and a store whose answers the test gives by
 * hand. start() builds the kit and records each entry search in searches, in the order of the
 * requests, so a test can answer a later one first or let one fail. Recent queries go through a
 * stubbed settings observable and can be read back with kept(). Most waits poll with until; fixed
 * pauses with settle serve to show that something does not happen.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { sendEvent } from '../../framework/testing';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import './breadcrumb.dialogs';
import './globalSearchService';
import './globalSearchDialog.dialogs';
import './recentQueries.dialogs';
import './resourceSearch.dialogs';
import './resourceSearchResults.dialogs';

// Failed searches are logged with console.warn, which would clutter the test output.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));
// Emptying the body keeps the elements of one test from being found by the next.
afterEach(() => {
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

/**
 * Seven lists, "Plan 0" to "Plan 6", are more than the five shown at first, so the step to more
 * can be tested.
 */
const lists = Array.from({ length: 7 }, (_, index) => ({ id: index + 1, shortId: `l${index}`, name: `Plan ${index}`, workspaceId: 7 }));
/**
 * The name does not contain "plan"; this workspace is found through its description.
 */
const workspace = { id: 7, name: 'Museum', description: 'Plans of the harbour', lists };
/**
 * Entries belong to list 1 by default, while the page shows list 2, so clicking a result takes the
 * modal path.
 */
const entry = (uuid: string, listId = 1) => ({ uuid, listId, displayString: uuid, shortId: `s-${uuid}` });

/** The test responds to the searches in any order. */
function start(recent: string[] = []) {
  const searches: { params: any; answer(uuids: string[], more?: boolean): void; fail(): void }[] = [];
  // The promise stays pending until the test calls answer or fail on the recorded search.
  const ask = (params: any) =>
    new Promise((resolve, reject) => {
      searches.push({
        params,
        answer: (uuids, more = false) => resolve({ listEntries: uuids.map((uuid) => entry(uuid)), thereAreMoreResults: more }),
        fail: () => reject(new Error('No connection')),
      });
    });
  const userSettings$ = ObservableValue<any>({ recentGlobalSearchQueries: recent.map((value) => ({ value })) });
  // The body has no await, so the settings have changed by the time the call returns and kept()
  // can be read right after a save.
  const updateUserSettings = vi.fn(async (settings: object) => userSettings$.setValue({ ...userSettings$.getValue(), ...settings }));
  const calls = { abort: vi.fn(), openEntryModal: vi.fn(), goToEntryState: vi.fn(), openWorkspace: vi.fn(async () => {}) };
  const openList$ = ObservableValue<any>(lists[1]);
  const AuthenticationService: any = { currentUser: { id: 3 }, userSettings$, updateUserSettings };
  // The comment has a workspace but no list or entry, so a click on it leads to the workspace
  // settings.
  const loadActivities = vi.fn(async () => ({ activities: [{ uuid: 'c', message: 'A plan', workspaceId: 7, workspaceName: 'Museum' }] }));

  const kit = lazyDialogKit(
    {
      $sanitize: (html: string) => html,
      appConfig: { get: (name: string) => (name === 'offlineFirst' ? true : (value: unknown) => value), getInContext: () => null },
      AuthenticationService,
      CollectionService: { getList: () => openList$.getValue() },
      ControlService: { init() {} },
      EntryService: { openEntryModal: calls.openEntryModal },
      NavigationBarParameterService: { list$: openList$ },
      SharedAppLogic: {
        getListName: (list: any) => list?.name,
        getWorkspaceName: (found: any) => found?.name,
        getEntryInterpolateParamsForList: () => ({}),
        shouldDisplayWorkspaceForList: () => false,
      },
      TavrinBadgeDisplay: { getPrimaryDisplayString: ({ listEntry }: any) => listEntry.displayString },
      TavrinStore: {
        abort: calls.abort,
        elementcategories: () => ({ load: async () => [] }),
        globalEntries: () => ({ search: ask }),
        currentUser: () => ({ loadActivities }),
        getEcMap: () => ({}),
      },
      TavrinUrlService: { getListHref: () => '#list', getEntryHref: () => '#entry', goToEntryState: calls.goToEntryState },
      TavrinWorkspaceSettingsDialogService: { openWorkspaceSettingsDialogModal: calls.openWorkspace },
      WorkspacesAndListsLiveCache: {
        lists$: ObservableValue(lists),
        listsById$: ObservableValue(Object.fromEntries(lists.map((list) => [list.id, list]))),
        workspaces$: ObservableValue([workspace]),
        workspacesById$: ObservableValue({ 7: workspace }),
        getWorkspacesWithLists: async () => [workspace],
        onChange: () => () => {},
      },
    },
    ['tavrin.globalSearch'],
  );
  // Reads the stored queries from the settings, newest first.
  const kept = () => userSettings$.getValue().recentGlobalSearchQueries.map(({ value }: any) => value);
  return { ...kit, ...calls, searches, kept, updateUserSettings, AuthenticationService, loadActivities };
}

test('the last ten queries are stored, without duplicates in another letter case; guests have none', () => {
  const { get, kept, updateUserSettings, AuthenticationService } = start();
  const { deleteRecentGlobalSearchQuery, saveRecentGlobalSearchQuery } = get('RecentGlobalSearchQueriesService');
  // Five saves cause three writes: the second and the fifth repeat the newest query and are
  // skipped, while the fourth moves "budget" back to the front.
  for (const value of ['Budget', 'budget', 'Plans', 'budget', 'budget']) saveRecentGlobalSearchQuery({ value });
  expect([kept(), updateUserSettings.mock.calls.length]).toEqual([['budget', 'Plans'], 3]);
  expect(updateUserSettings.mock.calls[0].slice(1)).toEqual([{ failSilently: true, addToUndoStack: false }]);
  // The stored spelling is "budget", so deleting "Budget" removes nothing.
  deleteRecentGlobalSearchQuery({ value: 'Budget' });
  expect(kept()).toEqual(['budget', 'Plans']);
  // Nine new queries on top of two make eleven. "Plans" was the oldest and drops out, which leaves
  // "budget" last.
  for (let number = 1; number < 10; number += 1) saveRecentGlobalSearchQuery({ value: `q${number}` });
  expect([kept().length, kept().at(-1)]).toEqual([10, 'budget']);
  AuthenticationService.currentUser = null;
  saveRecentGlobalSearchQuery({ value: 'guest' });
  expect(kept()).not.toContain('guest');
});

test('lists and workspaces are found immediately, entries and comments after a pause; late responses are ignored', async () => {
  const kit = start(['plan b', 'Other']);
  const { searches, until, rows } = kit;
  const dialog = kit.get('GlobalResourceSearchDialog')();
  kit.follow(dialog.open());
  await until(() => expect(rows()).toEqual(['plan b', 'Other']));
  await kit.settle();
  // deleting a query does not select it
  kit.click('[title="BUTTONS.DELETE"]');
  await until(() => expect(kit.kept()).toEqual(['Other']));

  kit.type('pla');
  kit.type('plan');
  await until(() => expect(rows()).toContain('Museum'));
  // Only the first five of the seven matching lists are shown; the click on MORE raises the limit
  // to 25.
  expect(rows().filter((row) => /Plan \d/.test(row)).length).toBe(5);
  kit.clickRow('MORE');
  await until(() => expect(rows().filter((row) => /Plan \d/.test(row)).length).toBe(7));
  // "pla" was replaced before the pause had passed, so one search is sent, for "plan".
  await until(() => expect(searches.length).toBe(1));
  expect(searches[0].params).toMatchObject({
    query: 'plan',
    limit: 30,
    loadFromCache: true,
    preferredListIds: [2],
    searchInArchive: false,
  });
  await until(() => expect(rows().join()).toContain('A plan'));

  // older responses never replace newer ones, and neither does their next page
  searches[0].answer(['plan 1'], true);
  await until(() => expect(rows().join()).toContain('plan 1'));
  // This next page stays unanswered while the user types on, so that its answer can arrive too
  // late.
  kit.clickRow('GLOBAL_SEARCH.LOAD_MORE_ENTRIES');
  expect(searches[1].params).toMatchObject({ query: 'plan', excludeListEntryUUIDs: ['plan 1'] });
  kit.type('planet');
  await until(() => expect(searches.length).toBe(3));
  searches[2].answer(['planet']);
  await until(() => expect(rows().join()).toContain('planet'));
  // The page belongs to the search for "plan", which "planet" has replaced, so its entry must not
  // be added.
  searches[1].answer(['plan 2']);
  await kit.settle();
  expect(rows().join()).not.toContain('plan 2');

  // The click both opens the entry and remembers the query, which is checked below.
  kit.clickRow('planet');
  expect(kit.openEntryModal).toHaveBeenCalledWith({ list: lists[0], listEntry: entry('planet'), reloadListEntry: true });
  expect(kit.kept()).toEqual(['planet', 'Other']);
  kit.clickRow('A plan');
  expect(kit.openWorkspace).toHaveBeenCalledWith({ workspace });

  kit.type('');
  await until(() => expect(rows()).toEqual(['planet', 'Other']));
  // Waits longer than the 500 ms debounce, to show that an empty field sends no fourth search.
  await kit.settle(600);
  expect(searches.length).toBe(3);
  dialog.cancel();
  await kit.closed();
  // One abort for the entry search and one for the comment search.
  expect(kit.abort.mock.calls.length).toBe(2);
});

test('the archive search only finds entries, and restored ones are removed from the results', async () => {
  const kit = start();
  kit.follow(kit.get('GlobalResourceSearchDialog')().open());
  await kit.until(() => expect(kit.box().find('input').length).toBe(1));
  kit.type('plan');
  await kit.until(() => expect(kit.searches.length).toBe(1));
  kit.click('[tab-key="GLOBAL_SEARCH.ARCHIVE"]');
  // Changing the tab repeats the same query with the archive setting.
  await kit.until(() => expect(kit.searches.length).toBe(2));
  expect(kit.searches[1].params).toMatchObject({ query: 'plan', searchInArchive: true, loadFromCache: false });
  kit.searches[0].answer(['live']);
  kit.searches[1].answer(['old', 'older']);
  await kit.until(() => expect(kit.rows()).toEqual(['Pl old Plan 0', 'Pl older Plan 0']));
  // Without deprecated_at the entry counts as restored, so it leaves the archive results.
  kit.get('$rootScope').$emit('tavrin-collection-listentries-changed', [{ ...entry('old'), deprecated_at: null }] as any);
  await kit.until(() => expect(kit.rows()).toEqual(['Pl older Plan 0']));
  // the list is not kept offline
  kit.get('$rootScope').$emit('tavrin-entries-might-be-outdated', { listId: entry('older').listId });
  // "older" belongs to the list in the event, which is why the search is repeated.
  await kit.until(() => expect(kit.searches.length).toBe(3));
  kit.searches[2].answer([]);
  await kit.until(() => expect(kit.rows()).toEqual([]));
});

test('"no results" is shown after everything was searched, and not after a failure', async () => {
  const kit = start();
  // The default stub returns a comment for any query, and then "no results" could not appear.
  kit.loadActivities.mockResolvedValue({ activities: [] });
  kit.follow(kit.get('GlobalResourceSearchDialog')().open());
  await kit.until(() => expect(kit.box().find('input').length).toBe(1));
  const isSaid = () => kit.box().text().includes('GLOBAL_SEARCH.NO_RESULTS');

  kit.type('xyz');
  await kit.until(() => expect(kit.searches.length).toBe(1));
  // The entry search has not been answered yet, so it is too early for the message.
  expect(isSaid()).toBe(false);
  kit.searches[0].answer([]);
  await kit.until(() => expect(isSaid()).toBe(true));

  kit.type('xyzz');
  // The last answer was for "xyz", which no longer equals the text in the field, so the message
  // disappears.
  await kit.until(() => expect([kit.searches.length, isSaid()]).toEqual([2, false]));
  kit.searches[1].answer([]);
  await kit.until(() => expect(isSaid()).toBe(true));

  kit.click('[tab-key="GLOBAL_SEARCH.ARCHIVE"]');
  await kit.until(() => expect(kit.searches.length).toBe(3));
  kit.searches[2].fail();
  await kit.until(() => expect(kit.box().text()).toContain('GLOBAL_SEARCH.ERRORS.SEARCH_FAILED'));
  // The first tab had answered "xyzz" already, but the failure resets the answered query, so the
  // message stays away.
  expect(isSaid()).toBe(false);
});

test('the search for entries: typing, Enter, archive, next page, external changes, and selecting an entry', async () => {
  const kit = start();
  const { searches, until } = kit;
  const outcome = kit.follow(kit.get('GlobalSearchDialog')({ resolveWithEntry: true }).open());
  await until(() => expect(kit.box().find('input').length).toBe(1));
  await kit.settle(150);
  // The controller is read from the scope of a rendered element, so the test can call it directly
  // and inspect its observables.
  const controller = (kit.box().find('.tavrin-global-search__top') as any).scope().globalSearchController;
  const shown = () => controller.results$.getValue().map(({ uuid }: any) => uuid);
  const enter = () => controller.onEnter();

  kit.type('p');
  await kit.settle(550);
  // A single letter sends no search even after the pause; the user is asked to be more specific.
  expect([searches.length, controller.searchNeedsToBeSpecified$.getValue()]).toEqual([0, true]);
  kit.type('pl');
  kit.type('pla');
  await until(() => expect(searches.map(({ params }) => params.query)).toEqual(['pla']));
  // typing makes the current search obsolete
  kit.type('plan');
  searches[0].answer(['old']);
  await kit.settle();
  expect(shown()).toEqual([]);
  // Three presses of Enter result in one more search, not three, and "plan" is remembered once.
  for (let press = 0; press < 3; press += 1) enter();
  await until(() => expect(searches.length).toBe(2));
  searches[1].answer(['a', 'b'], true);
  await until(() => expect(shown()).toEqual(['a', 'b']));
  expect(kit.kept()).toEqual(['plan']);

  controller.loadMore();
  await until(() => expect(searches.length).toBe(3));
  expect(searches[2].params).toMatchObject({ excludeListEntryUUIDs: ['a', 'b'], loadFromCache: true });
  // "b" comes back although it is already shown, and must not appear twice.
  searches[2].answer(['b', 'c']);
  await until(() => expect(shown()).toEqual(['a', 'b', 'c']));

  const $rootScope = kit.get('$rootScope');
  sendEvent($rootScope, 'tavrin-collection-listentries-added', [entry('a')]);
  // Only "b" disappears: the "c" in this event belongs to list 2, while the one shown belongs to
  // list 1.
  sendEvent($rootScope, 'tavrin-collection-listentries-removed', [entry('b'), entry('c', 2)]);
  // The changed entry replaces the shown one in its place, at index 1 after "a".
  sendEvent($rootScope, 'tavrin-collection-listentries-changed', [{ ...entry('c'), displayString: 'changed' }]);
  expect([shown(), controller.results$.getValue()[1].displayString]).toEqual([['a', 'c'], 'changed']);

  kit.click('[role=tab]:contains("GLOBAL_SEARCH.ARCHIVE")');
  await until(() => expect(searches.length).toBe(4));
  expect(searches[3].params).toMatchObject({ searchInArchive: true, loadFromCache: false });
  searches[3].fail();
  await until(() => expect(kit.get('ToastService').toasts$.getValue().length).toBe(1));
  // A failure shows a toast and empties the results, but must not claim that nothing was found.
  expect([shown(), kit.box().text().includes('GLOBAL_SEARCH.NO_RESULTS')]).toEqual([[], false]);
  void controller.search();
  await until(() => expect(searches.length).toBe(5));
  searches[4].answer(['a', 'c']);
  await until(() => expect(shown()).toEqual(['a', 'c']));
  // An entry added to the live collection is no longer archived, so "a" leaves the archive
  // results.
  sendEvent($rootScope, 'tavrin-collection-listentries-added', [entry('a')]);
  expect(shown()).toEqual(['c']);

  const field = kit.box().find('input')[0] as HTMLInputElement;
  field.blur();
  kit.get('GlobalSearchService').emitFocusInputEvent();
  // The field has the focus again, and a selection that ends at 4 reaches the end of "plan".
  expect([document.activeElement, field.selectionEnd]).toEqual([field, 4]);
  // With resolveWithEntry, choosing a result closes the dialog and returns the entry to whoever
  // opened it.
  controller.resultClicked({ listEntry: entry('c') });
  await until(() => expect(outcome).toEqual({ result: entry('c') }));
});
