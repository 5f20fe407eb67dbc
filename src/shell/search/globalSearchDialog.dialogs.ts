/*
 * Registers a dialog that searches entries while the user types, in one of two tabs, and can
 * resolve with the entry that was clicked. Typing changes query$, whose listener waits for a pause
 * before it calls search; Enter, a change of the tab and loading more do not wait for it. Each
 * search and each change of the query raises latestSearch, so an answer is used only if nothing
 * newer has begun. Events from the rest of the application remove or replace single results, and
 * one of them searches again.
 */
import { debounce, keyBy, uniqBy } from 'lodash-es';
import { makeFailureToast } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, ListEntry, WorkspaceWithLists } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';

const tabs = [
  {
    id: 'searchEverywhere',
    searchInArchive: false,
    title: 'GLOBAL_SEARCH.EVERYWHERE',
    placeholderText: 'GLOBAL_SEARCH.SEARCH_EVERYWHERE_CONTENT_PLACEHOLDER',
    placeholderIcon: 'tvi tvi-search',
  },
  {
    id: 'searchInArchive',
    searchInArchive: true,
    title: 'GLOBAL_SEARCH.ARCHIVE',
    placeholderText: 'GLOBAL_SEARCH.SEARCH_ARCHIVE_CONTENT_PLACEHOLDER',
    placeholderIcon: 'tvi tvi-archive',
  },
];

/**
 * Queries with fewer characters are not sent; they empty the results instead.
 */
const shortestQuery = 2;
const pageSize = 12;
/** The delay in ms after the last key press. */
const quiet = 500;

/**
 * An entry matches only if both the list and the uuid agree.
 */
const isIn =
  (entries: readonly ListEntry[]) =>
  ({ listId, uuid }: ListEntry) =>
    entries.some((entry) => entry.listId === listId && entry.uuid === uuid);

/** Finds entries in all lists or in the archive, to open or to select one. */
lazyModule('tavrin.dialogs').factory(
  'GlobalSearchDialog',
  inject(
    ['$translate', 'tavrinIsOnMobilePhone', 'TavrinUiDialogService'],
    ($translate, tavrinIsOnMobilePhone, TavrinUiDialogService) => (parameters) => {
      // The spread turns missing parameters into an empty object, so the dialog can be opened
      // without any.
      const { resolveWithEntry } = validateParameters({ ...parameters }, { resolveWithEntry: { type: 'boolean', default: false } });

      return TavrinUiDialogService.createDialog<ListEntry>({
        title: $translate.instant('GLOBAL_SEARCH.SEARCH'),
        isForm: false,
        showHeader: !tavrinIsOnMobilePhone,
        dialogClassNames: ['tavrin-global-search-dialog'],
        templateUrl: '/lazy-modules/tavrin.dialogs/global-search',
        controllerAs: 'globalSearchController',
        controller: inject(
          [
            '$dialog',
            '$element',
            '$rootScope',
            '$scope',
            'appConfig',
            'CollectionService',
            'ControlService',
            'GlobalSearchService',
            'RecentGlobalSearchQueriesService',
            'TavrinStore',
            '$injector',
            'WorkspacesAndListsLiveCache',
          ],
          function (
            this: object,
            $dialog,
            $element,
            $rootScope,
            $scope,
            appConfig,
            CollectionService,
            ControlService,
            GlobalSearchService,
            RecentGlobalSearchQueriesService,
            TavrinStore,
            $injector,
            WorkspacesAndListsLiveCache,
          ) {
            const query$ = ObservableValue<string>('');
            const results$ = ObservableValue<readonly ListEntry[]>([]);
            const isLoading$ = ObservableValue<boolean>(false);
            const isLoadingMore$ = ObservableValue<boolean>(false);
            const thereAreMoreResults$ = ObservableValue<boolean>(false);
            // True from the start, because the query is still empty.
            const searchNeedsToBeSpecified$ = ObservableValue<boolean>(true);
            const hasFailed$ = ObservableValue<boolean>(false);
            const selectedTab$ = ObservableValue(tabs[0]);
            const workspacesMap$ = ObservableValue<Readonly<Record<number, WorkspaceWithLists>>>({});
            const listsMap$ = ObservableValue<Readonly<Record<number, List>>>({});
            /** Number of the latest search. Results of earlier ones are ignored. */
            let latestSearch = 0;
            const failure = makeFailureToast($injector, 'GLOBAL_SEARCH.ERRORS.SEARCH_FAILED');

            let categories: PromiseLike<unknown> | undefined;
            /** Loaded once. After an error, the next search tries again. */
            async function loadCategories() {
              // Searches that start during the first load share the same promise instead of
              // sending another request.
              categories ??= TavrinStore.elementcategories().load();
              try {
                await categories;
              } catch (error) {
                // A rejected promise that is kept would make every later search fail with the same
                // error.
                categories = undefined;
                // Passed on, so that the waiting search reports it.
                throw error;
              }
            }
            loadCategories().catch(() => {}); // errors are reported by the first search

            const saveQuery = () => {
              const value = query$.getValue();
              if (value) void RecentGlobalSearchQueriesService.saveRecentGlobalSearchQuery({ value });
            };

            // Takes a number, sets the flags, and then requests a page of results unless the query
            // is too short. After the wait, results and flags are written only if the number is
            // still the latest. With appendResults, the entries on the screen stay and the new
            // ones are added.
            async function search({ appendResults = false }: { appendResults?: boolean; limit?: number } = {}) {
              latestSearch += 1;
              const number = latestSearch;
              const isLatest = () => number === latestSearch;
              // The query and the tab are read before the first wait, so later input does not
              // alter this request.
              const query = query$.getValue();
              const isTooShort = query.length < shortestQuery;
              const { searchInArchive } = selectedTab$.getValue();
              // The uuids of these entries are excluded from the request, which is how the next
              // page is found without an offset.
              const shown = appendResults ? results$.getValue() : [];

              hasFailed$.setValue(false);
              isLoading$.setValue(!isTooShort);
              searchNeedsToBeSpecified$.setValue(isTooShort);
              isLoadingMore$.setValue(!isTooShort && appendResults);
              if (!appendResults || isTooShort) thereAreMoreResults$.setValue(false);
              // The number has already been raised, so an answer that is still on its way cannot
              // fill the list again.
              if (isTooShort) return results$.setValue([]);

              try {
                await loadCategories();
                const openList = CollectionService.getList();
                const result = await TavrinStore.globalEntries().search({
                  query,
                  limit: pageSize,
                  searchInArchive,
                  // archived entries are not always available offline
                  loadFromCache: !searchInArchive && appConfig.get('offlineFirst'),
                  excludeListEntryUUIDs: shown.map(({ uuid }) => uuid),
                  preferredListIds: openList ? [openList.id] : [],
                  includeRelatedLists: false,
                  includeRelatedWorkspaces: false,
                  includeRelatedListElements: false,
                });
                // Done before the results are set, so that the elements are initialized when the
                // rows are rendered.
                if (result.listElements) ControlService.init(result.listElements);
                // If search 5 begins while search 4 is waiting, the answer to 4 is dropped even if
                // it arrives last.
                if (isLatest()) {
                  failure.clear();
                  // entries that were removed in the meantime are not shown again
                  results$.setValue(uniqBy([...(appendResults ? results$.getValue() : []), ...result.listEntries], 'uuid'));
                  thereAreMoreResults$.setValue(result.thereAreMoreResults);
                  // The new rows need a moment to be rendered before the scrollbar can fit them.
                  setTimeout($dialog.updateScrollbar, 100);
                }
              } catch (error) {
                // A failure of an outdated search is not shown, as it says nothing about the
                // current query.
                if (isLatest()) {
                  console.warn(error);
                  failure.show();
                  // what is shown belongs to the previous query or the other tab
                  if (!appendResults) results$.setValue([]);
                  hasFailed$.setValue(true);
                }
              }
              // The flags belong to the latest search. An earlier one that ends now would
              // otherwise hide that the newer one is still loading.
              if (isLatest()) {
                isLoading$.setValue(false);
                isLoadingMore$.setValue(false);
              }
              return undefined;
            }

            // Typing "mu" and then "mus" within the delay sends one request, for "mus". Cancelling
            // onEnter ends its waiting time, so the next Enter works at once. It is declared
            // further down, which is fine because this runs only after the timer.
            const searchLater = debounce(() => {
              onEnter.cancel();
              void search();
            }, quiet);
            /** Enter selects immediately, and only once while the key is held down. */
            const onEnter = debounce(
              () => {
                saveQuery();
                // Otherwise the search that typing has scheduled would send the same query a
                // second time.
                searchLater.cancel();
                void search();
              },
              quiet,
              { leading: true, trailing: false },
            );

            function onQueryChanged(query: string) {
              if (query.length < shortestQuery) {
                searchLater.cancel();
                // No need to wait here: for a short query, search only clears the results and
                // flags, without a request.
                void search();
                return;
              }
              // ignore the response to the previous query
              latestSearch += 1;
              searchLater();
            }

            // Builds both maps anew from the cache, so that results can be shown with their list
            // and workspace by id.
            async function readLiveCache() {
              const workspaces = await WorkspacesAndListsLiveCache.getWorkspacesWithLists();
              workspacesMap$.setValue(keyBy(workspaces, 'id'));
              listsMap$.setValue(
                keyBy(
                  workspaces.flatMap(({ lists }) => lists),
                  'id',
                ),
              );
            }
            void readLiveCache();

            // Creates a listener that removes the given entries from the results while the
            // matching tab is open. With true it acts only in the archive, with false only in the
            // normal search, and with null in both.
            const dropWhere = (searchInArchive: boolean | null) => (_event: unknown, entries: ListEntry[]) => {
              if (searchInArchive !== null && selectedTab$.getValue().searchInArchive !== searchInArchive) return;
              const hasGone = isIn(entries);
              results$.setValue(results$.getValue().filter((entry) => !hasGone(entry)));
            };
            // Each item is a function that ends something. The subscriptions return theirs, and
            // the last one is written by hand.
            const ends = [
              selectedTab$.onChange(() => search()),
              query$.onChange(onQueryChanged),
              WorkspacesAndListsLiveCache.onChange(readLiveCache),
              // entries that were added to a list may have been restored, and removed ones are in the archive
              $rootScope.$on('tavrin-collection-listentries-added', dropWhere(true)),
              $rootScope.$on('tavrin-collection-listentries-removed', dropWhere(false)),
              $rootScope.$on('tavrin-collection-listentries-deleted', dropWhere(null)),
              $rootScope.$on('tavrin-collection-listentries-changed', (_event, entries: ListEntry[]) => {
                const changed = keyBy(entries, 'uuid');
                const { searchInArchive } = selectedTab$.getValue();
                // Results that are not part of the event stay as they are. The others are replaced
                // by their new version, and kept only if that belongs to the open tab: an entry
                // that now has a deprecated_at disappears from the normal search and stays in the
                // archive.
                results$.setValue(
                  results$
                    .getValue()
                    .map((entry) => changed[entry.uuid] ?? entry)
                    // entries that are restored on another device arrive as a change
                    .filter((entry) => !changed[entry.uuid] || Boolean(entry.deprecated_at) === searchInArchive),
                );
              }),
              // lists that are not kept offline do not say which of their entries were restored
              $rootScope.$on('tavrin-entries-might-be-outdated', (_event, { listId }) => {
                // Searches again only if the archive is open and shows an entry of this list;
                // otherwise nothing on the screen can be affected.
                const isFound = results$.getValue().some((entry) => entry.listId === listId);
                if (selectedTab$.getValue().searchInArchive && isFound) void search();
              }),
              $rootScope.$on(GlobalSearchService.FOCUS_INPUT_EVENT, () => {
                // The field may not be rendered, so it can be undefined here. Selecting its text
                // lets the next key press replace the old query.
                const [field] = $element.find('.tavrin-global-search-query-input').toArray() as HTMLInputElement[];
                field?.focus();
                field?.select();
              }),
              () => {
                // Stops a search that has not started yet. Raising the number also makes a running
                // one outdated, so it neither writes results nor shows a toast after the dialog
                // has gone.
                searchLater.cancel();
                latestSearch += 1;
              },
            ];
            onScopeEnd($scope, () => {
              for (const end of ends) end();
            });

            // Object.assign returns the controller itself, which the template knows as
            // globalSearchController. An entry stored on screen is therefore the same one that the
            // close handler reads.
            const screen = Object.assign(this, {
              isOnMobilePhone: tavrinIsOnMobilePhone,
              resolveWithEntry,
              clickedListEntry: undefined as ListEntry | undefined,
              query$,
              results$,
              isLoading$,
              isLoadingMore$,
              thereAreMoreResults$,
              searchNeedsToBeSpecified$,
              hasFailed$,
              tabs,
              selectedTab$,
              workspacesMap$,
              listsMap$,
              recentGlobalSearchQueries$: RecentGlobalSearchQueriesService.recentGlobalSearchQueries$,
              search,
              loadMore: () => search({ appendResults: true }),
              onEnter,
              // Only sets the query. The search follows through onQueryChanged, with the same
              // delay as for typing.
              onRecentSearchQuerySelected: ({ value }: { value: string }) => query$.setValue(value),
              // The query is saved in both modes, but only a dialog that resolves with an entry is
              // closed here.
              resultClicked: ({ listEntry }: { listEntry: ListEntry }) => {
                saveQuery();
                if (!resolveWithEntry) return;
                // Must be set before submitting, because the close handler reads it.
                screen.clickedListEntry = listEntry;
                $dialog.submit();
              },
              // Leaves out elements of static categories. An element whose category is not in the
              // map passes the filter.
              badgeSplitElementsFilter: ({ elementcategory }: ListElement) => !TavrinStore.getEcMap()[elementcategory]?.isStatic,
            });

            // Every way of closing other than a submit rejects, so callers that wait for an entry
            // have to handle that.
            $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => {
              if (isSubmit) resolve(screen.clickedListEntry);
              else reject();
            });
          },
        ),
      });
    },
  ),
);
