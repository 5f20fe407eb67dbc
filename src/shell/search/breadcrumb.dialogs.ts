/*
 * Gives the breadcrumb template the workspace, list and entry of a search result, with the
 * functions that name them and build the link. The three values arrive as observables through the
 * bindings, and the component keeps no state of its own.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListEntry, Workspace } from '../../shared/records';

/**
 * Each value may be missing, so the template has to cope with null and undefined.
 */
interface Bindings {
  workspace$: ReadOnlyObservableValue<Workspace | null | undefined>;
  list$: ReadOnlyObservableValue<List | null | undefined>;
  listEntry$: ReadOnlyObservableValue<ListEntry | null | undefined>;
}

/** Shows the location of a search result. */
lazyModule('tavrin.dialogs').component('tavrinGlobalSearchBreadcrumb', {
  templateUrl: '/templates/shared/global-search-breadcrumb',
  controller: inject(
    ['$attrs', '$scope', 'SharedAppLogic', 'tavgularComponentBindings', 'TavrinUrlService'],
    ($attrs, $scope, { getListName, getWorkspaceName, shouldDisplayWorkspaceForList }, tavgularComponentBindings, TavrinUrlService) => {
      expose($scope, {
        ...tavgularComponentBindings<Bindings>($scope, $attrs, { workspace$: '$', list$: '$', listEntry$: '$' }),
        shouldDisplayWorkspaceForList,
        getWorkspaceName,
        getListName,
        // Links to the entry if there is one, and otherwise to the list. An entry without a short
        // id is addressed by its uuid.
        getListHref: ({ list, listEntry }: { list: List; listEntry?: ListEntry | null }) =>
          listEntry
            ? TavrinUrlService.getEntryHref({
                listShortId: list.shortId,
                entryAllId: listEntry.shortId ?? listEntry.uuid,
                entryName: listEntry.displayString,
              })
            : TavrinUrlService.getListHref({ listShortId: list.shortId, listName: list.name }),
      });
    },
  ),
});
