/*
 * Tests the filter dialogs by running their controllers against faked services, mostly without
 * rendering. `testInjector` supplies fakes that read the mutable `page` and `mayUpdate`, so a test
 * can change the saved filters or the rights between two steps. `run` invokes a controller and
 * returns its scope, the submitted reasons and a `close` function that calls the registered close
 * handler as the dialog service would. The filters themselves are real objects, made by `saved` or
 * by the default filter factory.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import { draw, testInjector } from '../../framework/testing';
import { CODES, type View } from '../../shared/records';
import { categoryOf, makeElement } from '../../shared/testing/listFixture';
import type { ListFilter } from '../contracts';
import './filterDetailsDialog.dialogs';
import './filterEditors.dialogs';
import './later';
import { isFilterOfView } from './saveFilterInViewRow.dialogs';
import './selectedFilterDialog.dialogs';

const title = makeElement('Textfield');
/**
 * The fake collection service reads this at the moment of a call. Replacing `savedFilters` while a
 * dialog is open therefore looks like a change made by somebody else.
 */
const page = { filter: null as ListFilter | null, savedFilters: [] as ListFilter[] };
/**
 * Drives both the owner rights and the list permission in the fakes, so false closes both ways to
 * save.
 */
let mayUpdate = true;
/**
 * Returns a clone, so a test can tell a saved result from the edited object by identity.
 */
const updateFilter = vi.fn(async (filter: ListFilter) => filter.clone());
const deprecateFilter = vi.fn(async () => {});
/**
 * Answers "save" unless a test queues another answer for one call.
 */
const askToSave = vi.fn(async () => 'save');

const injector = testInjector({
  modules: ['tavrin.collection', 'tavgular', 'tavrin.dialogs' as any],
  provide: {
    $translate: { instant: (id: string) => id },
    AuthenticationService: { getCurrentUserId: () => 1 },
    CollectionService: {
      onSelectedFilterChanged() {},
      onSavedFiltersChanged: () => () => {},
      getFilter: () => page.filter,
      getElements: () => [title],
      getSavedFilters: () => page.savedFilters,
    },
    FilterDialogService: {
      createDefaultFilter: () => injector.get('DefaultListFilter')(null, { id: 1 }, [title]),
      hasOwnerRightsForFilter: () => mayUpdate,
      updateFilter,
      deprecateFilter,
    },
    SubscriptionService: { isUserSubscribedToFilter: async () => false, onChange: () => () => {} },
    TavrinConfirmService: { askToSave },
    TavrinStore: {
      getEcMap: () => ({ [title.elementcategory]: categoryOf('Textfield') }),
      currentUser: () => ({ hasPermissions: async () => mayUpdate, setupObservablePermissions: () => () => () => {} }),
    },
    TavrinUiDialogService: { createDialog: (options: object) => options },
    tavrinLazyLoad: { load: async () => ({}) },
    tavrinIsOnMobile: false,
  },
});
/**
 * Makes a filter with a single condition, "a". Two calls with the same id give separate objects
 * with the same uuid, like a local and a stored version of one filter.
 */
const saved = (id: number) =>
  injector.get('ListFilter').deserializeFromJSON({
    filterAsJSON: {
      ...{ id, uuid: `u${id}`, listId: 1, name: `F${id}` },
      filterTree: { AND: { TERMS: [{ elementId: title.id, modus: CODES.filterTermModi.CONTAINS, negated: false, text: 'a' }] } },
    },
    listElements: [title],
  }) as ListFilter;

/** Runs the controller of a dialog without rendering it. */
function run(dialog: any) {
  // The faked `createDialog` returns its options unchanged, which is why the controller can be
  // taken from them and invoked here.
  const scope = injector.get('$rootScope').$new() as any;
  let handler: any;
  // The outcome stays an empty object if the handler doesn't resolve, which is how a dialog that
  // remains open shows. An error thrown by the handler rejects the returned promise.
  const close = async (reasonToClose?: string) => {
    const outcome: { resolved?: any } = {};
    const resolve = (resolved: unknown) => Object.assign(outcome, { resolved });
    await handler({ reasonToClose, isSubmit: true, isCancel: false, resolve, reject() {} });
    return outcome;
  };
  const submitted: string[] = [];
  injector.invoke(dialog.controller, undefined, {
    $scope: scope,
    $dialog: {
      containerKey: 'key',
      reasonsToClose: { escKeyPress: 'escape', listLost: 'list lost' },
      // Only records the reason. A test has to pass it to `close` itself to run the handler.
      submit: (reason: string) => submitted.push(reason),
      setCloseHandler(next: unknown) {
        handler = next;
      },
    },
  });
  return { scope, close, submitted };
}

// Restores the rights and clears the recorded calls. `page` is left as the previous test set it.
beforeEach(() => {
  mayUpdate = true;
  vi.clearAllMocks();
});

test('the page follows the choice in the filter dialog, and all changes to the chosen filter', () => {
  const savedFilters$ = ObservableValue<ListFilter[]>([]);
  const first = injector.get('FilterDialogService').createDefaultFilter() as ListFilter;
  const filters: ListFilter[] = [];
  const onFilterChanged = (filter: ListFilter) => filters.push(filter);
  const currentFilter$ = ObservableValue<ListFilter | null>(first);
  const parameters = { list: { id: 1 }, listElements: [title], filter: first, savedFilters$, currentFilter$, onFilterChanged } as any;
  const { scope } = run(injector.get('SelectedFilterDialog')(parameters));
  const tab = () => scope.tab$.getValue().id;
  expect(tab()).toBe('new');
  // A change inside the selected filter has to reach the page even though the selection stays the
  // same object.
  first.filterCriteriaChanged();
  expect(filters).toEqual([first]);

  const other = saved(1);
  savedFilters$.setValue([other]);
  scope.selectedFilter$.setValue(other);
  expect([filters.at(-1), tab()]).toEqual([other, 'saved']);
  const { length } = filters;
  // `first` is no longer selected, so its changes must not reach the page any more; the number of
  // notifications stays as it was.
  first.filterCriteriaChanged();
  expect(filters).toHaveLength(length);

  scope.tab$.setValue(scope.tabs[0]);
  // Going back to the first tab selects a fresh static filter, not the one the dialog was opened
  // with.
  expect([filters.at(-1)?.isStatic, filters.at(-1) === first, tab()]).toEqual([true, false, 'new']);
  scope.tab$.setValue(scope.tabs[1]);
  // The saved tab has nothing left to show, so the dialog returns to the other one.
  savedFilters$.setValue([]);
  expect(tab()).toBe('new');

  // when the filter is cleared on the page while the dialog is open, the dialog must not restore the old one
  const cleared = injector.get('FilterDialogService').createDefaultFilter() as ListFilter;
  currentFilter$.setValue(cleared);
  expect(scope.selectedFilter$.getValue()).toBe(cleared);
  scope.$destroy();
});

test('the editor shows the filter of the page, even after it was replaced', () => {
  const make = () => injector.get('FilterDialogService').createDefaultFilter() as ListFilter;
  const selectedFilter$ = ObservableValue<ListFilter | null>(make());
  const { element, digest, release } = draw(
    injector,
    '<tavrin-create-filter list="list" list-elements="elements" selected-filter="selectedFilter$" offer-to-save-filter="false"></tavrin-create-filter>',
    { list: { id: 1 }, elements: [title], selectedFilter$ },
  );
  // Digests first, so that the component has taken in the latest value before its scope is read.
  const edited = () => {
    digest();
    return (element.find('tavrin-filter-terms').scope() as any).filter$.getValue();
  };
  expect(edited()).toBe(selectedFilter$.getValue());
  const cleared = make();
  selectedFilter$.setValue(cleared);
  expect(edited()).toBe(cleared);

  // saved filters are not changed; a new filter is applied from its first change on
  selectedFilter$.setValue(saved(1));
  // This event makes `cleared` the selected filter again, in place of the saved one.
  edited().filterCriteriaChanged();
  expect(selectedFilter$.getValue()).toBe(cleared);
  release();
});

test('closing the details of a filter saves what has changed, however they are closed, if the user may save it', async () => {
  const filter = saved(1);
  // The page has no saved filters at this point, so the filter doesn't count as deleted when the
  // dialog closes.
  const open = () => run(injector.get('FilterDetailsDialog')({ list: { id: 1 } as any, elements: [title], filter }));
  const { scope, close, submitted } = open();
  await close();
  // Closing without edits still calls the service, with an empty object as the changes.
  expect(updateFilter).toHaveBeenLastCalledWith(filter, {}, expect.anything());
  scope.name$.setValue('Renamed');
  // The handler has no case for this reason, so it takes the ordinary path that saves.
  expect((await close('click outside')).resolved.name).toBe('Renamed');
  expect(updateFilter).toHaveBeenLastCalledWith(filter, { name: 'Renamed' }, expect.anything());

  mayUpdate = false;
  // A second dialog is needed, because the controller reads the owner rights only once, when it
  // starts.
  const reader = open();
  reader.scope.name$.setValue('Not allowed');
  // The same object and not a clone comes back, which shows that the service was not called. The
  // count stays at the two calls made above.
  expect((await reader.close()).resolved).toBe(filter);
  expect(updateFilter).toHaveBeenCalledTimes(2);
  mayUpdate = true;

  const copy = saved(2);
  // Both calls only submit a reason: the copy's is first in `submitted` and the deletion's second.
  scope.useClone(copy);
  scope.deleteFilter();
  expect((await close(submitted[0])).resolved).toBe(copy);
  expect((await close(submitted[1])).resolved.isStatic).toBe(true);
  // The rejection has to pass through the handler, so that the dialog is not resolved with a
  // default filter.
  deprecateFilter.mockRejectedValueOnce('refused');
  await expect(close(submitted[1])).rejects.toBe('refused');
  // A plain object is no `ListFilter`, so the validation throws before a dialog is created.
  expect(() => injector.get('FilterDetailsDialog')({ list: { id: 1 }, elements: [], filter: {} } as any)).toThrow();
});

test('the dialogs show what others have changed while they were loading', () => {
  // Both have the uuid "u1", so the dialog finds `stored` as the newer version of `former`.
  const [former, stored] = [saved(1), Object.assign(saved(1), { name: 'Renamed' })];
  stored.addTerm(title);
  page.savedFilters = [stored];
  const open = (filter: ListFilter) => run(injector.get('FilterDetailsDialog')({ list: { id: 1 } as any, elements: [title], filter }));
  expect(open(former).scope.name$.getValue()).toBe('Renamed');
  // The one condition from `saved` plus the one added to `stored` make 2, taken over into the
  // object that was passed in.
  expect(former.termCount).toBe(2);
  // conditions that were added on the page stay
  const edited = saved(1);
  // This local edit keeps the dialog from following `stored`, whose second condition has not been
  // given the text "b".
  edited.addTerm(title).text = 'b';
  open(edited);
  expect(edited.findTerms().map(({ text }) => text)).toEqual(['a', 'b']);

  const parameters = { list: { id: 1 }, listElements: [title], filter: former, currentFilter$: ObservableValue(stored) } as any;
  // The current filter of the page wins over the older object passed as `filter`.
  expect(run(injector.get('SelectedFilterDialog')(parameters)).scope.selectedFilter$.getValue()).toBe(stored);
});

test('closing the details of a filter that somebody else has deleted deselects it', async () => {
  const filter = saved(1);
  // Has to be in place before the dialog opens, because the controller notes then whether the
  // filter is stored. Emptying the array afterwards is the deletion.
  page.savedFilters = [filter];
  const { close } = run(injector.get('FilterDetailsDialog')({ list: { id: 1 } as any, elements: [title], filter }));
  page.savedFilters = [];
  expect((await close()).resolved.isStatic).toBe(true);
});

test('saving changes as a copy restores the original filter', async () => {
  const filter = saved(1);
  const before = filter.serializeToJSON();
  const { scope, close, submitted } = run(injector.get('FilterDetailsDialog')({ list: { id: 1 } as any, elements: [title], filter }));
  const isPublic = filter.isPublic;
  // Gives the filter a second condition, which closing with the copy has to take out again.
  filter.addTerm(title);
  scope.togglePublic();
  // the row that contains the dialog would move to another section
  expect(filter.isPublic).toBe(isPublic);
  const copy = saved(2);
  scope.useClone(copy);
  expect((await close(submitted.at(-1)!)).resolved).toBe(copy);
  // Compares the serialized content, since the filter is still the same object and identity would
  // prove nothing.
  expect(filter.serializeToJSON()).toEqual(before);
});

test('if the server keeps refusing the changes, the user can discard them and close the dialog', async () => {
  const filter = saved(1);
  const before = filter.serializeToJSON();
  const { scope, close } = run(injector.get('FilterDetailsDialog')({ list: { id: 1 } as any, elements: [title], filter }));
  // Rejects until it is reset at the end of this test, not just once.
  updateFilter.mockRejectedValue('refused');

  // Changes the name and adds a condition, so the changes differ from those refused before and are
  // sent without a question.
  const enter = (name: string) => {
    scope.name$.setValue(name);
    filter.addTerm(title);
  };
  enter('Too long');
  await expect(close()).rejects.toBe('refused');
  enter('Still too long');
  await expect(close()).rejects.toBe('refused');
  expect(askToSave).not.toHaveBeenCalled();
  // Nothing was entered since the last refusal, so the user is asked. The default answer "save"
  // sends the changes a third time, and they are refused again.
  await expect(close()).rejects.toBe('refused');
  askToSave.mockResolvedValueOnce('stay');
  expect(await close()).toEqual({});
  // One condition from `saved` and one from each of the two entries make 3, so staying has kept
  // the edits.
  expect([filter.name, filter.termCount]).toEqual(['Still too long', 3]);

  askToSave.mockResolvedValueOnce('discard');
  expect((await close()).resolved).toBe(filter);
  expect(filter.serializeToJSON()).toEqual(before);
  // Two entries and one confirmed repetition make three calls; "stay" and "discard" send nothing.
  expect(updateFilter).toHaveBeenCalledTimes(3);
  // Clearing the calls before the next test would leave the rejection in place, so the cloning
  // behaviour is set up again here.
  updateFilter.mockReset().mockImplementation(async (changed) => changed.clone());
});

test('a view opens with a saved filter by its id, with any other by its tree, or with none', () => {
  const view = (settings: object) => ({ getSettings: () => settings }) as unknown as View & any;
  // The second filter has the same condition but no id, so only its tree can identify it.
  const [own, unsaved] = [saved(1), saved(undefined as any)];
  const empty = injector.get('FilterDialogService').createDefaultFilter() as ListFilter;
  const filter = unsaved.buildFilterCriteria();
  // Each case holds the filter, the settings of the view and the expected answer. The second one
  // shows that a filter with an id is not matched by its tree, although the trees are equal. The
  // empty filter matches only a view whose settings name no filter at all.
  const cases: [ListFilter, object | null, boolean][] = [
    [own, { filterId: 1 }, true],
    [own, { filter }, false],
    [unsaved, { filter }, true],
    [unsaved, {}, false],
    [empty, {}, true],
    [empty, { filter }, false],
    [empty, null, false],
  ];
  // Null settings are passed on as a missing view, for which the answer is false even with an
  // empty filter.
  expect(cases.map(([candidate, settings]) => isFilterOfView(candidate, settings && view(settings)))).toEqual(
    cases.map(([, , expected]) => expected),
  );
});
