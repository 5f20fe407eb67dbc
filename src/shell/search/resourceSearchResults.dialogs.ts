/*
 * Searches for the bound query at two speeds and exposes the outcome to the template. Lists and
 * workspaces are filtered in memory after a short pause, while entries and comments are requested
 * from TavrinStore after a longer one, or at once when the archive setting changes. Answers are
 * checked on arrival: an entry search must still be the object in latest, and a comment search
 * must still match the current query. Events on the root scope then take out entries that no
 * longer belong to the results. When the scope ends, the subscriptions in ends are released and
 * both abort keys are aborted.
 */
import { uniqBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityTypes } from '../../shared/constants/activities';
import type { Activity, ListEntry, SearchResult, Workspace } from '../../shared/records';

/** The time in ms without typing after which the search starts: in data that is already loaded, and in the data SDK. */
const quiet = { here: 100, store: 500 };
/**
 * With 7 matching lists, 5 are shown at first; asking for more raises the limit to 25, which
 * covers them all.
 */
const shownAtFirst = 5;
const shownMore = 20;
/**
 * The page size of an entry search, and the most comments that are requested.
 */
const limit = 30;

interface Bindings {
  query$: ReadOnlyObservableValue<string>;
  searchInArchive$: ReadOnlyObservableValue<boolean>;
}

/** Shows the results of a query: lists and workspaces immediately, entries and comments when the user stops typing. */
lazyModule('tavrin.dialogs').component('tavrinGlobalResourceSearchResults', {
  templateUrl: '/templates/shared/tavrin-global-resource-search-results',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$rootScope',
      '$scope',
      'appConfig',
      'NavigationBarParameterService',
      'RecentGlobalSearchQueriesService',
      'SharedAppLogic',
      'tavgularComponentBindings',
      'TavrinStore',
      'TavrinUrlService',
      'utils',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $attrs,
      $element,
      $injector,
      $rootScope,
      $scope,
      appConfig,
      NavigationBarParameterService,
      RecentGlobalSearchQueriesService,
      SharedAppLogic,
      tavgularComponentBindings,
      TavrinStore,
      TavrinUrlService,
      utils,
      { lists$, listsById$, workspaces$, workspacesById$ },
    ) => {
      const { query$, searchInArchive$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        query$: '$',
        searchInArchive$: '$',
      });
      // Typing "pla" and then "plan" within the pause filters once, for "plan".
      const queryHere$ = ObservableValue.debounce(query$, quiet.here);
      const queryForStore$ = ObservableValue.debounce(query$, quiet.store);

      // data that is already loaded
      const findByName = <Item extends { name: string; description?: string | null }>(items$: ReadOnlyObservableValue<Item[]>) =>
        computed($scope, [items$, queryHere$, searchInArchive$], (items, query, searchInArchive): Item[] =>
          query && !searchInArchive
            ? items.filter(({ name, description }) => utils.anyStringMatches([name, description ?? ''], query))
            : [],
        );
      const listsLimit$ = ObservableValue<number>(shownAtFirst);
      const workspacesLimit$ = ObservableValue<number>(shownAtFirst);

      // entries
      const entriesAbortKey = `tavrinGlobalResourceSearchResults-entries-${$scope.$id}`;
      // Undefined until a search has been answered, and again after an empty query, a failure or a
      // change of the archive setting.
      const entrySearchResults$ = ObservableValue<SearchResult | undefined>();
      const entriesAreLoading$ = ObservableValue<boolean>(false);
      const moreEntriesAreLoading$ = ObservableValue<boolean>(false);
      // The query that the last successful answer belongs to. nothingIsFound$ compares it with the
      // text in the field, so results of an older query do not count as an answer to a newer one.
      const answeredQuery$ = ObservableValue<string>('');
      const searchHasFailed$ = ObservableValue<boolean>(false);
      /** The latest entry search. Responses to earlier ones are ignored, and the next page is loaded for this one. */
      let latest = { number: 0, query: '' };

      // Requests one page. There is no offset: the next page is the same search with the entries
      // already shown excluded by uuid.
      const searchEntries = (query: string, shown: readonly ListEntry[] = []) =>
        TavrinStore.globalEntries().search({
          query,
          limit,
          // archived entries are not always available offline
          loadFromCache: !searchInArchive$.getValue() && appConfig.get('offlineFirst'),
          abortKey: entriesAbortKey,
          excludeListEntryUUIDs: shown.map(({ uuid }) => uuid),
          preferredListIds: [NavigationBarParameterService.list$.getValue()?.id].filter((id) => id !== undefined),
          searchInArchive: searchInArchive$.getValue(),
          includeRelatedLists: false,
          includeRelatedWorkspaces: false,
          includeRelatedListElements: false,
        });

      // Starts a new first page and makes any earlier search obsolete. An empty query sends no
      // request, but still replaces latest, so a pending answer cannot fill the results after the
      // field was cleared.
      async function loadEntries(query: string) {
        // Searches are told apart by object identity, so two searches for the same text remain
        // distinct.
        const search = { number: latest.number + 1, query };
        latest = search;
        // A next page that is still loading belongs to the replaced search and will skip its own
        // reset, so the flag is cleared here.
        moreEntriesAreLoading$.setValue(false);
        entriesAreLoading$.setValue(true);
        searchHasFailed$.setValue(false);
        try {
          const result = query ? await searchEntries(query) : undefined;
          // The user may have typed on or changed the tab during the await; only the newest search
          // may write its result.
          if (search === latest) {
            entrySearchResults$.setValue(result);
            answeredQuery$.setValue(query);
          }
        } catch (error) {
          // a search that was replaced by a newer one is not an error
          if (search === latest) {
            console.warn(error);
            entrySearchResults$.setValue(undefined);
            // the other tab may have answered the same query
            answeredQuery$.setValue('');
            searchHasFailed$.setValue(true);
          }
        }
        // An obsolete search leaves the flag alone, because the newer one is still loading.
        if (search === latest) entriesAreLoading$.setValue(false);
      }

      // Appends the next page to the entries on screen. A failure is only logged and leaves those
      // entries in place.
      async function loadMoreEntries() {
        // A second click would request the same page again, and during a new first page there is
        // nothing valid to continue from.
        if (moreEntriesAreLoading$.getValue() || entriesAreLoading$.getValue()) return;
        // The search is continued, not replaced: latest stays the same object, so a loadEntries
        // call in the meantime makes this page obsolete.
        const search = latest;
        const shown = entrySearchResults$.getValue()?.listEntries ?? [];
        moreEntriesAreLoading$.setValue(true);
        try {
          const result = await searchEntries(search.query, shown);
          if (search === latest) {
            // The first copy of an entry wins, so [a, b] followed by [b, c] becomes [a, b, c]. The
            // other fields come from the newer page.
            entrySearchResults$.setValue({ ...result, listEntries: uniqBy([...shown, ...result.listEntries], 'uuid') });
          }
        } catch (error) {
          if (search === latest) console.warn(error);
        }
        if (search === latest) moreEntriesAreLoading$.setValue(false);
      }

      // comments
      const activitiesAbortKey = `tavrinGlobalResourceSearchResults-activities-${$scope.$id}`;
      const activitySearchResults$ = ObservableValue<readonly Activity[] | undefined>();
      const activitiesAreLoading$ = ObservableValue<boolean>(false);

      // Comments are not searched in the archive, where the query counts as empty. An empty query
      // clears earlier comments at once and sends no request.
      async function loadActivities(typed: string) {
        const query = searchInArchive$.getValue() ? '' : typed;
        activitiesAreLoading$.setValue(Boolean(query));
        if (!query) return activitySearchResults$.setValue(undefined);
        // Compares with the text in the field and not with the debounced one, so an answer is
        // dropped as soon as another letter has been typed.
        const isCurrent = () => query$.getValue() === query && !searchInArchive$.getValue();
        try {
          const { activities } = await TavrinStore.currentUser().loadActivities({
            loadFromCache: true,
            abortKey: activitiesAbortKey,
            filter: activityTypes.FILTER.COMMENTS,
            query,
            limit,
          });
          if (isCurrent()) activitySearchResults$.setValue(activities);
        } catch (error) {
          if (isCurrent()) console.warn(error);
        }
        if (isCurrent()) activitiesAreLoading$.setValue(false);
      }

      void loadEntries(query$.getValue());
      // Reads query$ directly because a change of the archive setting does not wait for the
      // debounce; both searches then use the text as it is now.
      function searchStore() {
        void loadEntries(query$.getValue());
        void loadActivities(query$.getValue());
      }
      // Builds a listener for the collection events that removes the entries for which isGone is
      // true from the results on screen.
      const dropWhere = (isGone: (entry: ListEntry) => boolean) => (_event: unknown, entries: readonly ListEntry[]) => {
        const gone = new Set(entries.filter(isGone).map(({ uuid }) => uuid));
        const found = entrySearchResults$.getValue();
        // Events about entries that are not shown leave the observable untouched, and so do events
        // that arrive before there is a result.
        if (!found?.listEntries.some(({ uuid }) => gone.has(uuid))) return;
        entrySearchResults$.setValue({ ...found, listEntries: found.listEntries.filter(({ uuid }) => !gone.has(uuid)) });
      };
      // An entry with deprecated_at belongs to the archive. In the archive search a restored entry
      // gives false !== true and is dropped; in the other search an archived one gives true !==
      // false and is dropped too.
      const isElsewhere = (entry: ListEntry) => Boolean(entry.deprecated_at) !== searchInArchive$.getValue();
      // Each item is a function that ends one subscription.
      const ends = [
        queryForStore$.onChange(searchStore),
        searchInArchive$.onChange(() => {
          // Clears the entries first, so that those of one tab are not shown under the other while
          // the new search runs.
          entrySearchResults$.setValue(undefined);
          searchStore();
        }),
        // restored entries leave the archive, and archived ones leave the other results
        $rootScope.$on('tavrin-collection-listentries-added', dropWhere(isElsewhere)),
        $rootScope.$on('tavrin-collection-listentries-changed', dropWhere(isElsewhere)),
        $rootScope.$on(
          'tavrin-collection-listentries-removed',
          dropWhere(() => !searchInArchive$.getValue()),
        ),
        $rootScope.$on(
          'tavrin-collection-listentries-deleted',
          dropWhere(() => true),
        ),
        // lists that are not kept offline do not say which of their entries were restored
        $rootScope.$on('tavrin-entries-might-be-outdated', (_event, { listId }) => {
          const found = entrySearchResults$.getValue()?.listEntries;
          // The event names only the list, so the search is repeated when at least one shown entry
          // belongs to it.
          if (searchInArchive$.getValue() && found?.some((entry) => entry.listId === listId)) void loadEntries(query$.getValue());
        }),
      ];
      onScopeEnd($scope, () => {
        for (const end of ends) end();
        for (const abortKey of [entriesAbortKey, activitiesAbortKey]) void TavrinStore.abort({ abortKey });
      });

      // A query is remembered when it led to a click on a result.
      const onResultClicked = () => {
        const value = query$.getValue();
        if (value) void RecentGlobalSearchQueriesService.saveRecentGlobalSearchQuery({ value });
      };
      // The handler is delegated, so it also covers results that are rendered later.
      $element.on('click', '.tavrin-global-resource-search-results__result', onResultClicked);

      // The dialog service is looked up when it is needed, not when the component is created.
      const openWorkspace = (workspace: Workspace) =>
        ignoreCancel($injector.get('TavrinWorkspaceSettingsDialogService').openWorkspaceSettingsDialogModal({ workspace }));

      // Both stay empty for an empty query and in the archive search.
      const listsThatMatchQuery$ = findByName(lists$);
      const workspacesThatMatchQuery$ = findByName(workspaces$);

      // The template gets the debounced query, so words$ changes together with the matching lists
      // and not on each key press. "plan b" gives ["plan", "b"].
      expose($scope, {
        query$: queryHere$,
        words$: computed($scope, [queryHere$], (query) => query.split(/\s+/)),
        listsLimit$,
        workspacesLimit$,
        listsThatMatchQuery$,
        workspacesThatMatchQuery$,
        workspacesById$,
        listsById$,
        entrySearchResults$,
        searchHasFailed$,
        entriesAreLoading$,
        moreEntriesAreLoading$,
        activitySearchResults$,
        activitiesAreLoading$,
        somethingIsLoading$: computed(
          $scope,
          [entriesAreLoading$, activitiesAreLoading$],
          (entriesAreLoading, activitiesAreLoading) => entriesAreLoading || activitiesAreLoading,
        ),
        /** True only after everything has been searched, not while the user is typing or after an error. */
        nothingIsFound$: computed(
          $scope,
          [
            query$,
            answeredQuery$,
            activitiesAreLoading$,
            listsThatMatchQuery$,
            workspacesThatMatchQuery$,
            entrySearchResults$,
            activitySearchResults$,
          ],
          (query, answeredQuery, activitiesAreLoading, lists, workspaces, entries, activities) =>
            Boolean(query) &&
            query === answeredQuery &&
            !activitiesAreLoading &&
            ![lists, workspaces, entries?.listEntries, activities].some((found) => found?.length),
        ),
        showMoreLists: () => listsLimit$.setValue(listsLimit$.getValue() + shownMore),
        showMoreWorkspaces: () => workspacesLimit$.setValue(workspacesLimit$.getValue() + shownMore),
        loadMoreEntries,
        getEntryTitle: (listEntry: ListEntry) =>
          $injector.get('TavrinBadgeDisplay').getPrimaryDisplayString({ list: listsById$.getValue()[listEntry.listId], listEntry }),
        getListName: SharedAppLogic.getListName,
        getWorkspaceName: SharedAppLogic.getWorkspaceName,
        getListHref: ({ shortId, name }: { shortId: string; name: string }) =>
          TavrinUrlService.getListHref({ listShortId: shortId, listName: name }),
        openWorkspace,

        // Goes to the most specific place the comment names: its entry, otherwise its list,
        // otherwise the settings of its workspace. An entry needs the short id of its list too.
        onActivityClicked({ listShortId, listEntryShortId, workspaceId }: Activity) {
          const options = { reload: true };
          if (listShortId && listEntryShortId) {
            TavrinUrlService.goToEntryState({ listShortId, entryAllId: listEntryShortId, options });
          } else if (listShortId) TavrinUrlService.goToListState({ listShortId, options });
          else {
            // Without a workspace id, or with one that is not loaded, nothing opens.
            const workspace = workspacesById$.getValue()[workspaceId ?? -1];
            if (workspace) void openWorkspace(workspace);
          }
        },
        // An entry of the list on the current page opens in that page. Entries of other lists open
        // in a modal, and so do archived ones, even from the current list.
        openListEntry(listEntry: ListEntry) {
          const list = listsById$.getValue()[listEntry.listId];
          // Nothing opens if the list is not among the loaded ones.
          if (!list) return;
          const isOnPage = NavigationBarParameterService.list$.getValue()?.id === list.id;
          if (isOnPage && !listEntry.deprecated_at) {
            TavrinUrlService.goToEntryState({ listShortId: list.shortId, entryAllId: listEntry.shortId ?? listEntry.uuid });
          } else {
            void ignoreCancel($injector.get('EntryService').openEntryModal({ list, listEntry, reloadListEntry: true }));
          }
        },
      });
    },
  ),
});
