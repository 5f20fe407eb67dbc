/*
 * Tests the list page as a whole: real routing and page code run against a store, toasts and
 * dialogs provided by openPage. A test opens a URL, then navigates or triggers a change by hand,
 * and compares what the page has drawn, loaded and reported. The arrays loaded, details and toasts
 * only grow while a page is open, so expected values cover its history, not just the last step.
 * Since loading is asynchronous, most expectations poll through shows; direct ones check that
 * something happens synchronously or has not happened.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { CODES, ELEMENT_CATEGORIES, type ListElement, type ListEntry, type View } from '../../shared/records';
import { ecMap } from '../../shared/testing/ecMap';
import { makeElement, makeEntry } from '../../shared/testing/listFixture';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { ada, openUrl } from '../../shell/router/testing/openUrl';
import { findViewComponent } from './viewComponents';

const title = makeElement('Textfield');
/**
 * The punctuation matters: the URL of this entry is expected to end with buy-milk.
 */
const entry = makeEntry(9, { shortId: 'ent', displayString: 'Buy milk!' });
const otherEntry = makeEntry(10, { shortId: 'oth', displayString: 'Bread' });
/**
 * The id is the length of the short id, so one and two both get 3. Tell views apart by shortId or
 * uuid, as loadPreferred does.
 */
const makeView = (shortId: string, type: number, settings = {}) =>
  ({ id: shortId.length, uuid: `uuid-${shortId}`, shortId, type, name: shortId, listId: 1, isPublic: true, settings }) as unknown as View;
/**
 * A filter tree with a single term on the title field. It can only take effect while the elements
 * of the page include title.
 */
const containing = (text: string) => ({ AND: { TERMS: [{ elementId: title.id, modus: 'contains', negated: false, text }] } });

/**
 * Replaced by openPage with the removal of its element. A test that opens several pages must call
 * it between them, since afterEach reaches only the last one.
 */
let release = () => {};
afterEach(() => release());
beforeEach(() => localStorage.clear());

interface Options {
  views?: View[];
  elements?: ListElement[];
  isOffline?: boolean;
  isAvailableOffline?: boolean;
  savedFilters?: object[];
}

/** Opens the list page through the router, with a store that contains one list. */
async function openPage(url: string, { views = [makeView('one', 5), makeView('two', 0)], elements = [title], ...options }: Options = {}) {
  // Each of these objects is one subscription of the store. Nothing changes by itself: a test
  // calls triggerChange to play the part of the server or of another user.
  const viewChanges = ChangeCallbackMixin<View[]>();
  const entryChanges = ChangeCallbackMixin<any>();
  const elementChanges = ChangeCallbackMixin<{ elements: ListElement[] }>();
  const reloads = ChangeCallbackMixin<any>();
  const connections = ChangeCallbackMixin<{ onLine: boolean }>();
  // Gets one item per load of the page: the view requested by the URL, or undefined if the URL
  // names none. Its length therefore tells whether something has caused a reload.
  const loaded: (string | undefined)[] = [];
  const waits = { view: Promise.resolve() };
  const details: { listEntry: ListEntry; close(reason: string): void; closedBecause: string[] }[] = [];
  const toasts: any[] = [];
  const never = () => () => {};

  // Makes a details dialog that records why it was closed. Until open is called, closing has no
  // effect and leaves no reason behind.
  const makeDetails = ({ listEntry }: any) => {
    let close = (_reason: string) => {};
    const dialog = { listEntry, closedBecause: [] as string[], close: (reason: string) => close(reason) };
    details.push(dialog);
    return {
      open: ({ onToggle }: any) =>
        new Promise((_, reject) => {
          // The dialog reports that it is open one timer later, which leaves a gap in which
          // another entry can be requested.
          setTimeout(() => onToggle({ isOpen: true }));
          // Closing rejects the promise of open and reports the toggle synchronously. The page
          // forgets its dialog before cancelling it, so it ignores the toggle it has caused
          // itself, but changes the URL if the user has closed the dialog.
          close = (reason) => {
            dialog.closedBecause.push(reason);
            reject(reason);
            onToggle({ isOpen: false });
          };
        }),
      cancel: dialog.close,
    };
  };

  // The page starts at another URL, because the element that shows the list page is only compiled
  // further down.
  const page = await openUrl('/', {
    user: ada,
    provide: {
      TavrinRecentListEntriesService: { setMostRecentListEntry: async () => {} },
      NotificationService: {
        getNewNotifications: () => [],
        getNewNotificationsCount: () => 0,
        onChange: never,
        commentToShow$: ObservableValue(null),
      },
      TavrinStore: {
        // Read at each call from the options that are also returned as page.options, so a test can
        // go offline after the page has loaded.
        isOnline: () => !options.isOffline,
        onQueueChange: never,
        onConnectionChanged: connections.onChange,
        onReconnectSucceeded: never,
        onReconnectFailed: never,
        getListSynchronization: async () => null,
        onListSynchronizationChanged: never,
        onSyncStatusChanged: never,
        isListAvailableOffline: async () => options.isAvailableOffline ?? true,
        showList: async () => null,
        triggerListSynchronization: vi.fn(async () => {}),
        elementcategories: () => ({ load: async () => ELEMENT_CATEGORIES }),
        getEcMap: () => ecMap,
        currentUser: () => ({ hasPermissionsStream: () => ({ subscribe: never }) }),
        // Returns the array itself, not a copy. Tests add or remove fields in it, and the next
        // load sees them.
        elements: () => ({ load: async () => elements, subscribe: elementChanges.onChange }),
        entries: () => ({
          // An unknown id rejects with a code. The test of an outdated link relies on this being
          // the code that the page treats as not found.
          loadEntryUsingAllId: async ({ listEntryAllId }: any) =>
            [entry, otherEntry].find(({ shortId }) => shortId === listEntryAllId) ?? Promise.reject({ code: 'C2' }),
          // Always answers 1, so a count that changes to 1 from another number shows that the
          // store was asked again.
          count: async () => ({ total: 1, filteredTotal: 1 }),
          subscribe: entryChanges.onChange,
          onReloadNeeded: reloads.onChange,
          // The filter is not evaluated: an entry matches if it was made with a truthy matches
          // property.
          applyFilterSync: ({ listEntries }: any) => listEntries.filter(({ matches }: any) => matches),
        }),
        list: () => ({ subscribe: never }),
        listFilters: () => ({ load: async () => options.savedFilters ?? [] }),
        listView: () => ({ subscribe: never }),
        listViews: () => ({
          load: async () => views,
          // The request is noted before waiting, so a test can see that loading has begun while
          // waits.view still holds it back. An unknown or missing view falls back to the first
          // one.
          async loadPreferred({ similarViewAllId }: any) {
            loaded.push(similarViewAllId);
            await waits.view;
            return views.find(({ shortId, uuid }) => similarViewAllId === shortId || similarViewAllId === uuid) ?? views[0];
          },
          // Like the current value of a stream, the views are delivered at once, and after that
          // with each triggered change.
          stream(callback: (current: View[]) => void) {
            callback(views);
            return viewChanges.onChange(callback);
          },
        }),
      },
      ToastService: {
        create(toast: any) {
          toasts.push(toast);
          return { dismiss: vi.fn() };
        },
      },
      WorkspacesAndListsLiveCache: (() => {
        const list = { id: 1, shortId: 'abc', name: 'Winter lectures', workspaceId: 2, resourceTags: [{ appType: 'fendra' }] };
        const workspace = { id: 2, shortId: 'wsp', name: 'School', lists: [list] };
        const value = (content: unknown) => ({ getValue: () => content, onChange: never, stream: never });
        return {
          getList: async () => list,
          getWorkspace: async () => workspace,
          getWorkspacesWithLists: async () => [workspace],
          onChange: never,
          workspaces$: value([workspace]),
          listsById$: value({ 1: list }),
          allWorkspaces$: value([workspace]),
          allListsById$: value({ 1: list }),
        };
      })(),
      tavrinLazyLoad: {
        load: async () => ({}),
        // Only the details of entries are recorded. Other dialogs open and never settle.
        makeDialog: (_module: string, name: string) => async (parameters: any) =>
          name === 'EntryDetailsDialog' ? makeDetails(parameters) : { open: () => new Promise(() => {}), cancel() {} },
      },
      ViewModel: class {
        constructor(record: object) {
          Object.assign(this, record, { getSettings: () => (record as View).settings, onChange: never });
        }
      },
      tavrinIsInsideAnIframe: false,
      // the components of the views are not rendered
      tavrinListViewDirective: [],
      tavrinTableViewDirective: [],
      tavrinUiDialogToggleDirective: [],
    },
  });
  const element = page.injector.get('$compile')('<div><ui-view></ui-view></div>')(page.injector.get('$rootScope').$new());
  element.appendTo(document.body);
  release = () => element.remove();
  // One round of work may start the next, hence several turns. Four are no guarantee of having
  // finished, so expectations about loading should use shows.
  const settle = async () => {
    for (let turn = 0; turn < 4; turn++) await page.rest();
  };
  // Only now is there a ui-view that can draw the list page.
  page.injector.get('$location').url(url);
  // Lists the elements of these four kinds that are in the page; an empty array means that none of
  // them is drawn. A test for another kind of view has to add its tag here.
  const drawn = () =>
    element
      .find('tavrin-list-view, tavrin-table-view, tavrin-calendar-view, tavrin-view-required-elements')
      .toArray()
      .map(({ localName }) => localName);
  /** Polls the value until it is as expected, since loading takes an unknown number of steps. */
  const shows = <Value>(read: () => Value) =>
    expect.poll(
      async () => {
        await settle();
        return read();
      },
      { timeout: 10_000 },
    );
  // Returns only after exactly one view is drawn. A URL whose first view cannot be shown would
  // time out here, so such a test opens another view first.
  await shows(() => drawn().length).toBe(1);
  return Object.assign(page, {
    drawn,
    shows,
    settle,
    details,
    toasts,
    reloads,
    connections,
    entryChanges,
    elementChanges,
    options,
    /** Loading waits until this is resolved. */
    waits,
    /** The initial view of each page that was shown. */
    loaded,
    // Navigates within the current state unless a name is given. A navigation that is replaced by
    // another one rejects, which is not a failure here.
    go: async (params: object, name = '.') => {
      await Promise.resolve(page.injector.get('$state').go(name, params)).catch(() => {});
      await settle();
    },
    // Changes the array that loadPreferred searches, and then announces a copy, so a following
    // load cannot find the view either. The view must exist: an index of -1 would make splice
    // remove the last one.
    async remove(shortId: string) {
      views.splice(
        views.findIndex((view) => view.shortId === shortId),
        1,
      );
      viewChanges.triggerChange([...views]);
      await settle();
    },
  });
}

test('the URL determines list and view; selecting another view loads the page once', async () => {
  const page = await openPage('/c/abc/');
  // The URL is completed with name and view, yet loaded has a single item: completing it must not
  // load the page again.
  await page
    .shows(() => [page.getUrl(), page.drawn(), page.loaded])
    .toEqual(['/c/abc/winter-lectures?v=one', ['tavrin-list-view'], [undefined]]);
  await page.shows(() => page.injector.get('CollectionService').getView()?.name).toBe('one');

  await page.go({ v: 'two' });
  await page
    .shows(() => [page.getUrl(), page.drawn(), page.loaded])
    .toEqual(['/c/abc/winter-lectures?v=two', ['tavrin-table-view'], [undefined, 'two']]);
  // A uuid is accepted as well, and is replaced by the short id in the URL. That adds one load,
  // the third, and not a fourth for the replacement.
  await page.go({ v: 'uuid-one' });
  await page.shows(() => [page.getUrl(), page.loaded.length]).toEqual(['/c/abc/winter-lectures?v=one', 3]);
});

test('a page that is left while loading leaves nothing behind, and the most recently requested view is shown', async () => {
  const page = await openPage('/c/abc/', { views: [makeView('one', 5), makeView('three', 5), makeView('two', 0)] });
  const $state = page.injector.get('$state');
  // The second navigation starts before the first has ended, so view three must never win over
  // two.
  for (const v of ['three', 'two']) $state.go('.', { v });
  await page.settle();
  await page.shows(() => [page.params.v, page.drawn()]).toEqual(['two', ['tavrin-table-view']]);

  $state.go('.', { v: 'one' });
  $state.go('index');
  await page.settle();
  const { getList, getView, getFilter } = page.injector.get('CollectionService');
  // Leaving has to clear list, view and filter in the service too, even though the view one was
  // still being loaded.
  await page.shows(() => [page.state, page.drawn(), getList(), getView(), getFilter()]).toEqual(['index', [], null, null, null]);
});

test('completing the URL of a page does not cancel another navigation', async () => {
  const page = await openPage('/c/abc/');
  const $state = page.injector.get('$state');
  let showView = () => {};
  let arrive = () => {};
  // From here on, loading a view waits until showView is called.
  page.waits.view = new Promise((resolve) => {
    showView = resolve;
  });
  $state.go('.', { v: 'uuid-two' });
  await page.shows(() => page.loaded.length).toBe(2);
  // Holds the navigation to index in its start phase until arrive is called. Only during this time
  // could a second navigation cancel it.
  page.injector.get('$transitions').onStart(
    { to: 'index' },
    () =>
      new Promise<void>((resolve) => {
        arrive = resolve;
      }),
  );
  $state.go('index');
  // The view arrives while the other navigation is pending. The page would now like to replace
  // uuid-two with the short id in the URL, which would be such a second navigation.
  showView();
  // nothing may happen before the navigation has ended
  for (let turn = 0; turn < 20; turn++) {
    // Twenty turns with a digest and 5 ms each give a premature navigation at least 100 ms to show
    // up.
    page.injector.get('$rootScope').$digest();
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
  arrive();
  await page.shows(() => page.state).toBe('index');
});

test('a view that needs a connection keeps the other views available, and is shown once there is a connection', async () => {
  const page = await openPage('/c/abc/', { views: [makeView('one', 5), makeView('calendar', 2)] });
  const { getView, isCollectionLoading } = page.injector.get('CollectionService');
  const inHead = () => page.injector.get('NavigationBarParameterService').getParams().view?.shortId;
  const complained = vi.spyOn(console, 'error').mockImplementation(() => {});
  // The first view was loaded online; only the calendar meets the missing connection.
  page.options.isOffline = true;
  await page.go({ v: 'calendar' });
  // Nothing is drawn and no view is set, but loading has ended, and the head still names the
  // calendar so that its tab remains selected.
  await page.shows(() => [page.drawn(), getView(), isCollectionLoading(), inHead()]).toEqual([[], null, false, 'calendar']);
  expect(complained).toHaveBeenCalledOnce();
  complained.mockRestore();
  await page.go({ v: 'one' });
  await page.shows(() => [page.drawn(), inHead()]).toEqual([['tavrin-list-view'], 'one']);

  vi.spyOn(console, 'error').mockImplementation(() => {});
  await page.go({ v: 'calendar' });
  await page.shows(() => [page.drawn(), getView()]).toEqual([[], null]);
  // clicking its tab tries again, here without success
  expect(page.injector.get('$rootScope').$emit('tavrin-retry-failed-view').defaultPrevented).toBe(true);
  // The first two loads, undefined and calendar, are skipped. Then follow one, the second attempt
  // at the calendar, and the retry.
  await page.shows(() => [page.drawn(), page.loaded.slice(2)]).toEqual([[], ['one', 'calendar', 'calendar']]);
  page.options.isOffline = false;
  // The change of the connection alone triggers the next attempt; no navigation or click is
  // needed.
  page.connections.triggerChange({ onLine: true });
  // a calendar asks for a date field if the list has none
  await page.shows(page.drawn).toEqual(['tavrin-view-required-elements']);
  // After a successful load there is nothing to retry, so the event is left alone.
  expect(page.injector.get('$rootScope').$emit('tavrin-retry-failed-view').defaultPrevented).toBe(false);
  vi.restoreAllMocks();
});

test('a deleted view is replaced by one of the same type, or else by the first one; an open entry stays open', async () => {
  // The view like two has the type of two, but comes after one, so the first replacement shows
  // that the type takes precedence over the order.
  const page = await openPage('/i/abc/ent/?v=two', { views: [makeView('one', 5), makeView('two', 0), makeView('like two', 0)] });
  await page.shows(() => page.details.map(({ listEntry }) => listEntry)).toEqual([entry]);
  await page.remove('two');
  await page.shows(() => [page.state, page.params.v, page.params.entryAllId]).toEqual(['list.entry', 'like two', 'ent']);
  await page.remove('like two');
  await page.shows(() => [page.params.v, page.drawn(), page.loaded]).toEqual(['one', ['tavrin-list-view'], ['two', 'like two', 'one']]);
  // Each replacement of the view closes the details and opens them again for the same entry: two
  // were closed by the page and the third is still open.
  await page
    .shows(() => page.details.map(({ closedBecause }) => closedBecause))
    .toEqual([['list.entry:onExit'], ['list.entry:onExit'], []]);
});

test('the details of an entry and the URL follow each other, and nothing is closed twice', async () => {
  const page = await openPage('/c/abc/');
  const selection = () => page.injector.get('CollectionServiceSelectedEntries').getSelectedListEntryUuids({ listId: 1 });
  const openEntry = async (entryAllId: string) => {
    page.injector.get('TavrinUrlService').goToEntryState({ entryAllId });
    await page.settle();
  };

  await openEntry('ent');
  await page.shows(() => [page.getUrl(), page.details.length, selection()]).toEqual(['/i/abc/ent/buy-milk?v=one', 1, [entry.uuid]]);

  // closed by the user: the URL follows
  page.details[0].close('escape');
  // Only escape is recorded: when the URL has followed, the page has no dialog left to cancel. The
  // selection is empty because it still consisted of the closed entry.
  await page.settle();
  await page.shows(() => [page.state, page.details[0].closedBecause, selection()]).toEqual(['list', ['escape'], []]);

  // the URL has changed: the dialog follows
  await openEntry('ent');
  await page.go({ v: 'one' }, 'list');
  await page.shows(() => [page.state, page.details[1].closedBecause]).toEqual(['list', ['list.entry:onExit']]);

  // the user closes the details, and opens the same or another entry during the closing animation
  for (const next of ['ent', 'oth']) {
    await openEntry('ent');
    // The details are closed by the user first, so the page is already returning to the list when
    // the next entry is requested. The last dialog must survive that return.
    page.details.at(-1)!.close('escape');
    await page.settle();
    await openEntry(next);
    await page.shows(() => [page.state, page.params.entryAllId, page.details.at(-1)!.closedBecause]).toEqual(['list.entry', next, []]);
    await page.go({ v: 'one' }, 'list');
  }

  // an arrow key selects another entry before the URL has followed
  await openEntry('ent');
  page.injector.get('TavrinUrlService').goToViewState({});
  // The selection now differs from the entry that was open, so leaving the entry must not reset
  // it.
  page.injector.get('CollectionServiceSelectedEntries').replaceSelection({ listId: 1, selectedUuids: ['next'] });
  await page.shows(() => [page.state, page.details.at(-1)!.closedBecause, selection()]).toEqual(['list', ['list.entry:onExit'], ['next']]);
  page.injector.get('CollectionServiceSelectedEntries').resetSelection({ listId: 1 });

  await openEntry('unknown');
  // Seven details were opened: one, one, two in each of the two rounds, and one. The unknown entry
  // fails before a dialog is made, and opening entries has never reloaded the page.
  await page.shows(() => [page.details.length, selection(), page.loaded.length]).toEqual([7, [], 1]);
  // an outdated link is explained
  await page
    .shows(() => [page.state, page.toasts.map(({ message }) => message)])
    .toEqual(['list', ['The entry of this link does not exist, or you may not see it.']]);
});

test("the filter of a view stays with that view; the user's own filter is kept for the next view", async () => {
  const page = await openPage('/c/abc/', { views: [makeView('one', 5, { filter: containing('a') }), makeView('two', 0)] });
  const { getFilter } = page.injector.get('CollectionService');
  await page.shows(() => getFilter()?.buildFilterCriteria()).toEqual(containing('a'));
  await page.go({ v: 'two' });
  // The second view has no filter of its own, so the user's filter applies, which is still empty.
  await page.shows(() => getFilter()?.getTotal()).toBe(0);

  // An empty filter has a term to fill in, which getTotal does not count. The term is changed in
  // place, so filterCriteriaChanged must be called to announce it.
  const [term] = getFilter()!.findTerms();
  Object.assign(term, { text: 'b', active: true });
  getFilter()!.filterCriteriaChanged();
  await page.go({ v: 'one' });
  await page.shows(() => getFilter()?.buildFilterCriteria()).toEqual(containing('a'));
  const [{ title: text, onCustomButtonClicked }] = page.toasts;
  expect(text).toBe('Filter switched on');
  // The button of the message brings back the user's own filter, although the view has another
  // one. It then also applies in the next view.
  onCustomButtonClicked();
  await page.shows(() => getFilter()?.buildFilterCriteria()).toEqual(containing('b'));
  await page.go({ v: 'two' });
  await page.shows(() => getFilter()?.buildFilterCriteria()).toEqual(containing('b'));
});

test('added and removed entries are counted once', async () => {
  const page = await openPage('/c/abc/');
  const { countEntries, countFilteredEntries } = page.injector.get('CollectionService');
  // Returns the total and the number of matching entries right after the change, so these numbers
  // come from the page and not from a new count by the store.
  const counts = (changes: object) => {
    page.entryChanges.triggerChange(changes);
    return [countEntries(), countFilteredEntries()];
  };
  const [hidden, shown] = [makeEntry(1), makeEntry(2, { matches: true })];
  expect(counts({ added: [hidden, shown] })).toEqual([2, 1]);
  // Both entries are known by now, so announcing them again must not raise the numbers.
  expect(counts({ added: [shown], changed: [hidden] })).toEqual([2, 1]);
  expect(counts({ removed: [shown] })).toEqual([1, 0]);
  expect(counts({ removed: [shown] })).toEqual([1, 0]);
  // An entry with deprecated_at does not count, and was not counted before either. Without that
  // date, the same change brings it back, and both numbers rise.
  expect(counts({ changed: [{ ...shown, deprecated_at: '2026-01-01T00:00:00.000Z' }] })).toEqual([1, 0]);
  expect(counts({ changed: [shown] })).toEqual([2, 1]);

  // An entry that is not loaded may have been there before, so the store counts again.
  const old = makeEntry(3, { created_at: '2020-01-01T00:00:00.000Z', updated_at: '2024-01-01T00:00:00.000Z' });
  // The numbers stay as they were at first; the total becomes 1 when the store has answered.
  expect(counts({ added: [old] })).toEqual([2, 1]);
  await expect.poll(countEntries, { timeout: 10_000 }).toBe(1);

  // a changed entry may or may not match the filter now, so the store counts again
  const filter = page.injector.get('CollectionService').getFilter()!;
  Object.assign(filter.findTerms()[0], { text: 'a', active: true });
  // Five is a number that neither the entries nor the store would give, so the following 1 can
  // only come from a new count.
  page.injector.get('CollectionService').setFilteredEntriesCount(5);
  page.entryChanges.triggerChange({ changed: [shown] });
  await expect.poll(countFilteredEntries, { timeout: 10_000 }).toBe(1);
});

test('the page leaves counting to the calendar, which counts only entries with a date', async () => {
  const page = await openPage('/c/abc/', { views: [makeView('month', 2)] });
  const { countEntries } = page.injector.get('CollectionService');
  await page.shows(countEntries).toBe(1);
  page.entryChanges.triggerChange({ added: [makeEntry(2, { matches: true })] });
  // Checked without polling: in a list view, the added entry would have changed the number within
  // the same call.
  expect(countEntries()).toBe(1);
});

test('after large changes the page reloads: immediately for the user who made them, on request for others', async () => {
  // The signed-in user is the same in all four cases, and user is the one who made the changes.
  // The field pages is the number of loads before a button is clicked.
  const cases = [
    { isAvailableOffline: true, user: ada, toasts: ['Getting the changed entries…'], pages: 2 },
    { isAvailableOffline: true, user: { id: 8, fullname: 'Eve' }, toasts: ['Eve has changed many entries of this list.'], pages: 1 },
    { isAvailableOffline: false, user: ada, toasts: [], pages: 2 },
    { isAvailableOffline: false, user: undefined, toasts: ['Many entries of this list have changed.'], pages: 1 },
  ];
  for (const { isAvailableOffline, user, toasts, pages } of cases) {
    const page = await openPage('/c/abc/', { isAvailableOffline });
    page.reloads.triggerChange(user);
    await page.settle();
    await page.shows(() => [page.toasts.map(({ message }) => message), page.loaded.length]).toEqual([toasts, pages]);
    expect(page.injector.get('TavrinStore').triggerListSynchronization).toHaveBeenCalledTimes(isAvailableOffline ? 1 : 0);
    // The message about one's own changes need not have a button. In the end each case has two
    // loads, so a page that has reloaded by itself must not do so again.
    for (const { onReloadButtonClicked } of page.toasts) onReloadButtonClicked?.();
    await page.settle();
    await page.shows(() => page.loaded.length).toBe(2);
    release();
  }
});

test('at midnight the page reloads if its filter depends on the date', async () => {
  const due = makeElement('Date', { id: 7 });
  const { TODAY, FILLED } = CODES.dateTimeFilterModi;
  // Only intervals and the clock are faked. Timeouts stay real, because the polling of
  // expectations needs them.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  try {
    for (const [dateType, loads] of [
      [TODAY, 2],
      [FILLED, 1],
    ]) {
      const filter = { AND: { TERMS: [{ elementId: due.id, modus: null, negated: false, dateType }] } };
      const page = await openPage('/c/abc/', { views: [makeView('one', 5, { filter })], elements: [title, due] });
      // Lets the interval run once on the same day, to show that time passing is not enough for a
      // reload.
      vi.advanceTimersByTime(10_000);
      await page.settle();
      expect(page.loaded).toHaveLength(1);
      // Moves the clock by 24 × 60 × 60 × 1000 = 86,400,000 ms. This runs no timers, so the
      // interval has to be advanced once more to notice the new date.
      vi.setSystemTime(Date.now() + 86_400_000);
      vi.advanceTimersByTime(10_000);
      await page.settle();
      await page.shows(() => page.loaded.length).toBe(loads);
      release();
    }
  } finally {
    // In finally, because a failed expectation would otherwise leave the following tests with a
    // stopped clock.
    vi.useRealTimers();
  }
});

test('a view filters by a field again that was inaccessible for a while', async () => {
  const elements = [makeElement('Number')];
  const page = await openPage('/c/abc/', {
    views: [makeView('one', 5, { filterId: 7 })],
    elements,
    savedFilters: [{ id: 7, listId: 1, name: 'Milk', filterTree: containing('milk') }],
  });
  const countTerms = () => page.injector.get('CollectionService').getFilter()?.findTerms().length;
  // The saved filter has a term for the title field, which is not among the elements, so the term
  // is dropped when the filter is read.
  await page.shows(countTerms).toBe(0);
  elements.push(title);
  // The filter on the page has the right id but is empty. It must not be reused for this load, or
  // the term would stay lost; it is read again from the saved filters.
  page.reloads.triggerChange(ada);
  await page.shows(countTerms).toBe(1);
});

test('the filter of a view applies as soon as its field arrives, and still ends with the view', async () => {
  const page = await openPage('/c/abc/', {
    views: [makeView('one', 5, { filter: containing('milk') }), makeView('two', 0)],
    elements: [makeElement('Number')],
  });
  const readTree = () => page.injector.get('CollectionService').getFilter()?.buildFilterCriteria();
  await page.shows(readTree).toEqual({ AND: { TERMS: [] } });
  page.elementChanges.triggerChange({ elements: [makeElement('Number'), title] });
  // Checked right after the change, without polling: the filter is completed in place and not by
  // loading the page again.
  expect(readTree()).toEqual(containing('milk'));
  await page.go({ v: 'two' });
  // The term that was added later still belongs to the first view and must not become part of the
  // user's own filter.
  await page.shows(() => page.injector.get('CollectionService').getFilter()?.getTotal()).toBe(0);
});

test('the filter follows renamed fields, and stops filtering by a field that is removed', async () => {
  const page = await openPage('/c/abc/', { views: [makeView('one', 5, { filter: containing('milk') })] });
  const readTerms = () => page.injector.get('CollectionService').getFilter()?.findTerms() ?? [];
  await page.shows(() => readTerms().length).toBe(1);
  page.elementChanges.triggerChange({ elements: [{ ...title, name: 'Goods' }] });
  // The term takes over the new field object and keeps its text.
  expect(readTerms()).toMatchObject([{ element: { name: 'Goods' }, text: 'milk' }]);
  page.elementChanges.triggerChange({ elements: [] });
  expect(readTerms()).toEqual([]);
});

test('a calendar asks for a date field when somebody removes its last one', async () => {
  const dates = [makeElement('Date', { id: 7 }), makeElement('Date', { id: 8 })];
  const elements = [title, ...dates];
  const page = await openPage('/c/abc/', { views: [makeView('calendar', 2)], elements });
  // Shortens the array that the store returns as well, so the change and a later load agree. The
  // field 8 goes first, then 7.
  const removeLast = () => {
    elements.pop();
    page.elementChanges.triggerChange({ elements });
  };
  removeLast();
  await page.settle();
  // One date field is left, which is enough: the calendar stays, and the page is not loaded again.
  expect([page.drawn(), page.loaded.length]).toEqual([['tavrin-calendar-view'], 1]);
  removeLast();
  await page.shows(page.drawn).toEqual(['tavrin-view-required-elements']);
});

test('finds the component of a view, and the required fields that are missing', () => {
  const people = makeElement('Persons');
  const secondText = makeElement('Textfield', { id: 99, isPrimary: false });
  // Gives the names of the missing fields, or the component if none is missing. The title field is
  // present in all cases.
  const draws = (viewType: number, ...more: ListElement[]) => {
    const found = findViewComponent({
      viewType: viewType as any,
      listElements: [title, ...more],
      elementcategories: ELEMENT_CATEGORIES,
      appType: 'fendra',
    });
    return found.missingElementcategories.map(({ name }) => name).join() || found.component;
  };
  expect(draws(3)).toBe('Categories');
  // A field of persons also meets the requirement that is reported as Categories.
  expect(draws(3, people)).toBe('tavrin-kanban-view');
  // The title field alone does not satisfy this view, which needs a second text field.
  expect([draws(13), draws(13, secondText)]).toEqual(['Textfield', 'tavrin-wiki-view']);
  expect(draws(12, makeElement('Date'))).toBe('Subentries,Dependencies');
  expect(draws(18, makeElement('Subentries'))).toBe('tavrin-outline-view-not-supported');
  expect(draws(4)).toBe('tavrin-badge-view');
  expect(draws(5)).toBe('tavrin-list-view');
});
