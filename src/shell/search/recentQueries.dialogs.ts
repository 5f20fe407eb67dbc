/*
 * Remembers what the user searched for and offers it again while they type. The service derives
 * its list from the user settings and writes changes back there, so a saved or deleted query shows
 * up once the settings observable changes. The component narrows that list by the text in the
 * field and hands a chosen value to its parent through onSelect; it does not save the value
 * itself.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { RecentSearchQuery } from '../../shared/records';

const mostKept = 10;
/**
 * Letter case does not count: "Budget" and "budget" are one query.
 */
const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

interface Bindings {
  query$: ReadOnlyObservableValue<string | undefined>;
  onSelect(locals: { value: string }): void;
}

lazyModule('tavrin.dialogs')
  /** Keeps recent searches in the user's settings, so that they are available on all of the user's devices. */
  .factory(
    'RecentGlobalSearchQueriesService',
    inject(['$q', '$rootScope', 'AuthenticationService'], ($q, $rootScope, AuthenticationService) => {
      const recentGlobalSearchQueries$ = computed(
        $rootScope,
        [AuthenticationService.userSettings$],
        (settings) => settings?.recentGlobalSearchQueries ?? [],
      );
      // Replaces the whole stored list, so callers pass all the queries that should remain.
      const store = (recentGlobalSearchQueries: readonly RecentSearchQuery[]) =>
        AuthenticationService.updateUserSettings({ recentGlobalSearchQueries }, { failSilently: true, addToUndoStack: false });

      return {
        recentGlobalSearchQueries$,
        saveRecentGlobalSearchQuery({ value }) {
          const queries = recentGlobalSearchQueries$.getValue();
          // Repeating the newest query would not change the order, so it causes no write to the
          // settings.
          const isNewest = queries.length > 0 && isSame(queries[0].value, value);
          if (!AuthenticationService.currentUser || isNewest) return $q.resolve();
          // A repeated older query moves to the front in its new spelling: saving "Budget" on top
          // of ["Plans", "budget"] gives ["Budget", "Plans"].
          const others = queries.filter((query) => !isSame(query.value, value));
          // The new query is added before the cut, so an eleventh one pushes out the oldest.
          return store([{ value, created_at: new Date().toISOString() }, ...others].slice(0, mostKept));
        },
        // Unlike saving, deleting compares the exact spelling.
        deleteRecentGlobalSearchQuery: ({ value }) => store(recentGlobalSearchQueries$.getValue().filter((query) => query.value !== value)),
        deleteAllRecentGlobalSearchQueries: () => store([]),
      };
    }),
  )

  .component('tavrinRecentGlobalSearchQueries', {
    templateUrl: '/templates/shared/tavrin-recent-global-search-queries',
    controller: inject(
      ['$attrs', '$scope', 'RecentGlobalSearchQueriesService', 'tavgularComponentBindings'],
      ($attrs, $scope, RecentGlobalSearchQueriesService, tavgularComponentBindings) => {
        const { query$, onSelect } = tavgularComponentBindings<Bindings>($scope, $attrs, { query$: '$', onSelect: '&' });
        expose($scope, {
          // do not suggest the query that is already in the field
          queries$: computed(
            $scope,
            [RecentGlobalSearchQueriesService.recentGlobalSearchQueries$, query$],
            (queries, query: string | undefined) =>
              query ? queries.filter(({ value }) => value !== query && value.toLowerCase().includes(query.toLowerCase())) : queries,
          ),
          select({ event, value }: { event: JQuery.Event; value: string }) {
            // A click that deleteRecentSearch has already handled must not select the query as
            // well.
            if (!event.isDefaultPrevented()) onSelect({ value });
          },
          deleteRecentSearch({ event, value }: { event: Event; value: string }) {
            event.preventDefault();
            void RecentGlobalSearchQueriesService.deleteRecentGlobalSearchQuery({ value });
          },
          deleteAllRecentGlobalSearchQueries: RecentGlobalSearchQueriesService.deleteAllRecentGlobalSearchQueries,
        });
      },
    ),
  });
