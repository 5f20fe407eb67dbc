/*
 * Lets the user pick or create an entry of a list, or add several in a row if the caller passes
 * `addEntry`. Typing changes `query$`, which starts a delayed search. Its results, the recent
 * entries and the fields are combined into `sections$`. Choosing a row submits the dialog, while
 * Enter searches at once and passes the match to `take`, which either chooses it or hands it to
 * the caller and keeps the dialog open. Searches, recent entries and `take` share `excluded`,
 * which grows with each added entry.
 */
import { debounce, sortBy, union } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { isCancel } from '../../binding/ignoreCancel';
import { reportCompletion, searchOnArrowDown, takeOnEnter } from '../../binding/keys/takeOnEnter';
import { whenComposed } from '../../binding/keys/typeAhead';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { describeError } from '../../shared/utils/errorOf';
import { isFoundBy } from '../../shared/utils/foldText';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { SelectReferenceParameters } from '../contracts';
import { findMeantEntry, makeEntrySearch } from './entrySearch';
import { makeEntrySummary } from './entrySummary';

const MAX_RECENT = 5;
const SEARCH_DELAY_MS = 500;

const descriptions = {
  dialogTitle: { type: ['string', 'undefined'] },
  childList: { type: 'object' },
  childListElements: { type: ['array', 'undefined'] },
  allowCreation: { type: 'boolean', default: true },
  excludedUUIDs: { type: 'array', default: [] },
  hiddenListElementUuids: { type: 'array', default: [] },
  filter: { type: ['object', 'null', 'undefined'] },
  search: { type: ['string', 'undefined'] },
  createEntry: { type: ['function', 'undefined'] },
  addEntry: { type: ['function', 'undefined'] },
  takesOne: { type: 'boolean', default: false },
  /** Called with an entry that was created in the dialog without a title. */
  onUntitledCreated: { type: ['function', 'undefined'] },
} as const;

const makeController = (parameters: SelectReferenceParameters) =>
  inject(
    ['$dialog', '$element', '$injector', '$scope', '$translate', 'EntryService', 'TavrinStore', 'utils'],
    ($dialog, $element, $injector, $scope, $translate, EntryService, TavrinStore, utils) => {
      const {
        childList: list,
        childListElements,
        allowCreation = true,
        excludedUUIDs = [],
        hiddenListElementUuids = [],
        filter,
        search = '',
      } = parameters;
      // A copy, because `take` adds to it. The caller's array stays unchanged, and its length
      // later tells whether anything was added here.
      const excluded = [...excludedUUIDs];
      const listId = list.id;
      const model = TavrinStore.entries({ listId });

      // Rejects if the fields cannot be loaded. Creating an entry and searching within a filter
      // need them and let that error through, unlike `shownElements` below.
      const loadElements = async () => childListElements ?? TavrinStore.elements({ listId }).load();
      // Without the fields, rows have no summary, but can still be selected.
      const shownElements: Promise<readonly ListElement[]> = loadElements().catch(() => []);
      // Undefined while loading.
      const listElements$ = ObservableValue.fromPromise(shownElements);
      const query$ = ObservableValue(search);
      const getQuery = () => (query$.getValue() ?? '').trim();

      const errorMessage$ = ObservableValue<string | null>(null);
      const showError = (error: unknown) =>
        errorMessage$.setValue(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'));

      /* ------------------------------------------------------------------ search */

      const findEntries = makeEntrySearch($injector, { list, filter, loadElements });
      const referenceEntries$ = ObservableValue<ListEntry[]>([]);
      const referenceEntriesLoading$ = ObservableValue(true);
      // Number of the newest search. Responses may arrive in another order than their requests, so
      // a search compares its own number before it changes what is shown.
      let latestRequest = 0;
      /** The text for which entries were found. */
      let searched: string | undefined;
      /** Returns the entries that were found, also if a later search has begun. Undefined if it has failed. */
      async function reloadReferenceEntries() {
        const request = ++latestRequest;
        const query = getQuery();
        errorMessage$.setValue(null);
        // After a failure `found` is undefined, and the earlier rows and `searched` stay as they
        // were. An error of an outdated search is logged but not shown.
        const found = await findEntries(query, excluded).catch((error) => {
          console.warn('SelectReferenceDialog.searchReferenceEntries', error);
          if (request === latestRequest) showError(error);
        });
        if (request === latestRequest) {
          if (found) {
            referenceEntries$.setValue(found);
            searched = query;
          }
          referenceEntriesLoading$.setValue(false);
        }
        // Returned even if outdated, since `takeFound` needs the result for its own text, whatever
        // is typed afterwards.
        return found;
      }
      const reloadSoon = debounce(reloadReferenceEntries, SEARCH_DELAY_MS);
      // Cancelling at the end of the scope keeps a waiting search from running after the dialog
      // has closed.
      onScopeEnd($scope, query$.onChange(reloadSoon), reloadSoon.cancel);
      // The first search does not wait for the delay. With an empty query it loads the newest
      // entries.
      void reloadReferenceEntries();

      /* ------------------------------------------------------------ recent entries */

      const recentUuids$ = $scope.PersistedObservableValue<Uuid[]>({
        key: `tavrin-select-reference-dialog--recently-selected--${list.uuid}`,
        value: [],
      });
      async function loadRecentEntries() {
        const uuids = recentUuids$.getValue().filter((uuid) => !excluded.includes(uuid));
        if (uuids.length === 0) return [];
        // Restores the order of the stored uuids, latest selection first, whatever order the
        // records arrive in.
        const listEntries = sortBy(await model.loadViaUUID({ uuids }), ({ uuid }) => uuids.indexOf(uuid));
        // They may have been selected elsewhere, with another filter.
        return filter ? model.applyFilter({ listEntries, filter }) : listEntries;
      }
      // Recent entries are only a shortcut, so the dialog also works without them.
      const shownRecently: Promise<ListEntry[]> = loadRecentEntries().catch(() => []);
      // Undefined while loading.
      const recentlySelectedEntries$ = ObservableValue.fromPromise(shownRecently);

      const { getSummary, getTooltip } = makeEntrySummary($injector);
      const entryWords = $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list);
      // Show the rows only after everything has loaded, so that they do not move under the pointer.
      const isLoading$ = computed(
        $scope,
        [referenceEntriesLoading$, recentlySelectedEntries$, listElements$],
        (isLoading, recent, listElements) => isLoading || !recent || !listElements,
      );
      // `query$` is an input although its value is unused, because `getQuery` reads it. Recent
      // rows are thus filtered on each change of the text, while the found rows wait for the
      // search.
      const sections$ = computed(
        $scope,
        [isLoading$, recentlySelectedEntries$, referenceEntries$, query$, listElements$],
        (isLoading, recent, found, _query, listElements) => {
          if (isLoading || !listElements) return [];
          const shownElements = listElements.filter(({ uuid }) => !hiddenListElementUuids.includes(uuid));
          const toRows = (entries: readonly ListEntry[]) =>
            entries.map((entry) => ({ entry, summary: getSummary(entry, shownElements), tooltip: getTooltip(entry) }));
          // Checks `excluded` again, since entries may have been added after the recent ones were
          // loaded.
          const matching = (recent ?? []).filter(
            ({ uuid, displayString }) => !excluded.includes(uuid) && isFoundBy(getQuery(), displayString),
          );
          return [
            { id: 'recently-selected-entries', title: $translate.instant('ADD_ENTRY_CONTROL.RECENTLY_SELECTED'), rows: toRows(matching) },
            { id: 'all-entries', title: $translate.instant('ENTRIES', entryWords), rows: toRows(found) },
          ].filter(({ rows }) => rows.length > 0);
        },
      );

      /* ------------------------------------------------------ selecting and creating */

      let chosen: ListEntry | undefined;
      // `union` puts the uuid first and drops its older copy: choosing c from a, b, c, d, e gives
      // c, a, b, d, e. A new f gives f, a, b, c, d, and e is forgotten.
      const remember = ({ uuid }: ListEntry) => recentUuids$.setValue(union([uuid], recentUuids$.getValue()).slice(0, MAX_RECENT));
      function choose(entry: ListEntry) {
        // Must be set before submitting, because the close handler resolves with it.
        chosen = entry;
        remember(entry);
        $dialog.submit();
      }
      // Any other way of closing rejects, including a submit without a chosen entry and the cancel
      // that follows `addEntry`.
      $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => (isSubmit && chosen ? resolve(chosen) : reject()));

      // Builds a prototype from the text, adapts it to the filter if there is one, and then takes
      // the first way that applies: the caller's `createEntry`, the creation dialog of the list,
      // or a direct write to the store. Resolves to undefined if no entry came of it.
      async function createEntry(text: string): Promise<ListEntry | undefined> {
        const listElements = await loadElements();
        let listEntryPrototype = $injector.get('CollectionService').getListEntryUpdateOrCreateParams({ text, list, listElements });
        if (filter) {
          const userId = $injector.get('AuthenticationService').currentUser?.id;
          listEntryPrototype = await model.tryToMatchFilter({ listEntry: listEntryPrototype, filter, userId });
        }
        if (parameters.createEntry) return parameters.createEntry({ listElements, listEntryPrototype });
        if (EntryService.useDialogForCreationOfEntriesInList({ list })) {
          return EntryService.openCreateEntryDialogForList({ list, listElements, entryPrototype: listEntryPrototype });
        }
        // The same uuid goes into the address of the new entry and into its data, so the two must
        // not be generated separately.
        const uuid = createUuid();
        const created = await TavrinStore.dispatch<ListEntry>(TavrinStore.entry({ listId, uuid }).create({ ...listEntryPrototype, uuid }));
        // Reached only by the direct write. The other two ways return earlier, so they do not
        // report an untitled entry.
        if (!text) parameters.onUntitledCreated?.(created);
        return created;
      }
      const isCreating$ = ObservableValue(false);

      async function create(use: (entry: ListEntry) => unknown = choose) {
        // Ignores a second request while the first is running, so a double click does not create
        // two entries.
        if (isCreating$.getValue()) return;
        isCreating$.setValue(true);
        // `use` gets the entry only if one was created. Its promise is awaited too, so the flag
        // also covers adding the entry. Cancelling the creation dialog is not shown as an error.
        await createEntry(getQuery()).then(
          (created) => created && use(created),
          (error) => isCancel(error) || showError(error),
        );
        isCreating$.setValue(false);
      }

      function searchNow(text: string) {
        query$.setValue(text);
        // Comes after the new value is set, because that change schedules a delayed search, which
        // would repeat the one started here.
        reloadSoon.cancel();
        return reloadReferenceEntries();
      }
      async function takeFound(text: string) {
        const search = searchNow(text);
        // Recent entries are optional here and may fail. The entries chosen before are not:
        // without them, a name that is already chosen could be taken for a new one, so their
        // failure ends the whole step.
        const [recent, chosenBefore, found] = await Promise.all([
          loadRecentEntries().catch(() => []),
          excluded.length > 0 ? model.loadViaUUID({ uuids: [...excluded] }) : [],
          search,
        ]);
        // After a failed search it is unknown whether the entry exists, so nothing is taken or
        // created.
        if (!found) return;
        // The search may not know new entries yet, and excludes those that are chosen already. Neither must be created again.
        const { taken, isNew } = findMeantEntry(found, [...recent, ...chosenBefore], text);
        if (taken) await take(taken);
        // the user may have searched for a number or another value of an entry
        const isInTitles = found.every(({ displayString }) => isFoundBy(text, displayString));
        // Creates only if the name is new and the text occurs in every found title. If 12 finds an
        // entry titled Kitchen through another value, this stops. With no results at all, `every`
        // is true and creation goes ahead.
        if (!isNew || !isInTitles || !allowCreation) return;
        // Started without waiting, because the promise would otherwise stay open for as long as a
        // creation dialog does. Only the direct write is awaited.
        const creation = create(take);
        // a dialog gets the following keys
        if (!parameters.createEntry && !EntryService.useDialogForCreationOfEntriesInList({ list })) await creation;
      }
      async function take(entry: ListEntry) {
        // Without `addEntry`, the entry becomes the result and closes the dialog, unless it is
        // excluded.
        if (!parameters.addEntry) return excluded.includes(entry.uuid) ? undefined : choose(entry);
        remember(entry);
        // the next name
        await whenComposed();
        query$.setValue('');
        // An entry that is already there still clears the text, but is not added twice.
        if (excluded.includes(entry.uuid)) return;
        await parameters.addEntry(entry);
        // Follows the await, so an entry whose adding failed is not excluded and can be tried
        // again. Later searches leave out the added ones.
        excluded.push(entry.uuid);
        // The entry has already gone to the caller through `addEntry`, so cancelling does not undo
        // it.
        if (parameters.takesOne && !reportCompletion()) $dialog.cancel();
      }
      takeOnEnter($element, (text) => {
        if (text) return takeFound(text);
        // Enter on an empty text closes the dialog once something was added: with two excluded at
        // the start and one added, 3 > 2.
        const hasAdded = excluded.length > excludedUUIDs.length;
        return hasAdded ? Promise.resolve($dialog.cancel()) : undefined;
      });
      // Does nothing if the rows already belong to this text. Otherwise it searches at once and
      // waits for the fields and recent entries too, as no row is shown before them. The result is
      // false only for a failed search, since an empty array counts as true.
      searchOnArrowDown($scope, $element, (text) =>
        text === searched && !isLoading$.getValue()
          ? undefined
          : Promise.all([searchNow(text), shownElements, shownRecently]).then(([found]) => Boolean(found)),
      );

      expose($scope, {
        list,
        allowCreation,
        query$,
        sections$,
        isLoading$,
        isCreating$,
        errorMessage$,
        choose,
        highlightedTerms$: computed($scope, [query$], () => (getQuery() ? [getQuery()] : [])),
        showNoResultsPlaceholder$: computed(
          $scope,
          [isLoading$, errorMessage$, sections$],
          (isLoading, error, { length }) => !isLoading && !error && length === 0,
        ),
        creationText$: computed($scope, [query$], () =>
          $translate.instant(getQuery() ? 'CONTROLS.REFERENCES.CREATE_NEW_ENTRY_WITH_TEXT' : 'CONTROLS.REFERENCES.CREATE_NEW_ENTRY', {
            entryName: utils.getListEntryNameForList({ list }),
            text: getQuery(),
          }),
        ),
        // Passes no arguments on, so `use` keeps its default and the created entry is chosen.
        create: () => create(),
      });
    },
  );

/** Selects an entry of a list. Shows recently selected entries first, then the newest entries or the search results. */
lazyModule('tavrin.dialogs').factory(
  'SelectReferenceDialog',
  inject(['$translate', 'SharedAppLogic', 'TavrinUiDialogService'], ($translate, SharedAppLogic, TavrinUiDialogService) => (parameters) => {
    // Runs before `childList` is read, so wrong parameters are reported before a dialog is built.
    validateParameters(parameters, descriptions);
    const entryWords = SharedAppLogic.getEntryInterpolateParamsForList(parameters.childList);
    return TavrinUiDialogService.createDialog<ListEntry>({
      title: parameters.dialogTitle ?? $translate.instant('LIST_ENTRIES.ADD_ENTRY', entryWords),
      templateUrl: '/lazy-modules/tavrin.dialogs/select-reference-dialog',
      isForm: false,
      controller: makeController(parameters),
    });
  }),
);
