/*
 * Builds the searchable rows for two recent-item components, one for entries and one for lists.
 * Both take a query$ binding and recompute their rows when the recent items, the live cache or the
 * query change. The cache supplies the list or workspace behind each item, and an item it cannot
 * find there still gets a row, with an empty subtitle. terms$ carries the query on as a list of
 * zero or one term.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry } from '../../shared/records';
import { isFoundBy } from '../../shared/utils/foldText';
import { shorten } from '../../shared/utils/text';

interface Bindings {
  query$: ReadOnlyObservableValue<string | null | undefined>;
}

lazyModule('tavrin.dialogs')
  .component('tavrinRecentListEntries', {
    templateUrl: '/templates/entries/tavrin-recent-list-entries',
    controller: inject(
      [
        '$attrs',
        '$scope',
        '$translate',
        'SharedAppLogic',
        'TavrinBadgeDisplay',
        'TavrinRecentListEntriesService',
        'TavrinUrlService',
        'WorkspacesAndListsLiveCache',
        'tavgularComponentBindings',
      ],
      (
        $attrs,
        $scope,
        $translate,
        SharedAppLogic,
        TavrinBadgeDisplay,
        { recentListEntries$ },
        TavrinUrlService,
        { listsById$ },
        tavgularComponentBindings,
      ) => {
        const { query$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { query$: '<' });
        expose($scope, {
          terms$: computed($scope, [query$], (query) => (query ? [query] : [])),
          rows$: computed($scope, [recentListEntries$, listsById$, query$], (entries, lists, query) =>
            entries.flatMap((entry) => {
              const list = lists[entry.listId];
              // An entry without a displayString is matched as an empty string, so the translated
              // placeholder used below cannot be found by typing it.
              const title = entry.displayString && TavrinBadgeDisplay.getPrimaryDisplayString({ list, listEntry: entry });
              // Returning an empty array drops the entry from flatMap. The match runs on the full
              // title, so text beyond the 150 characters that are shown still counts.
              if (!isFoundBy(query, title ?? '')) return [];
              return {
                entry,
                title: shorten(title || $translate.instant('LIST_ENTRIES.UNTITLED_ENTRY'), 150),
                subTitle: list ? shorten(SharedAppLogic.getListName(list), 100) : '',
              };
            }),
          ),
          open({ listId, shortId, uuid }: ListEntry) {
            // Reads the cache at the time of the click, and does nothing if the list is not there,
            // because the target state needs the short id of the list.
            const list = listsById$.getValue()[listId];
            if (list) TavrinUrlService.goToEntryState({ listShortId: list.shortId, entryAllId: shortId || uuid });
          },
        });
      },
    ),
  })

  .component('tavrinRecentLists', {
    templateUrl: '/templates/entries/tavrin-recent-lists',
    controller: inject(
      ['$attrs', '$scope', 'TavrinRecentListsService', 'WorkspacesAndListsLiveCache', 'tavgularComponentBindings'],
      ($attrs, $scope, { recentLists$ }, { workspacesById$ }, tavgularComponentBindings) => {
        const { query$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { query$: '<' });
        // The filter looks at the list name alone, so a query for a workspace name shown in the
        // subtitle finds nothing by itself.
        expose($scope, {
          terms$: computed($scope, [query$], (query) => (query ? [query] : [])),
          rows$: computed($scope, [recentLists$, workspacesById$, query$], (lists, workspaces, query) =>
            lists
              .filter(({ name }) => isFoundBy(query, name))
              .map((list) => ({ list, title: shorten(list.name, 150), subTitle: shorten(workspaces[list.workspaceId]?.name ?? '', 100) })),
          ),
        });
      },
    ),
  });
