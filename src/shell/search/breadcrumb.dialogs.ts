import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListEntry } from '../../shared/records';

/** Shows the location of a search result. */
lazyModule('tavrin.dialogs').component('tavrinGlobalSearchBreadcrumb', {
  templateUrl: '/templates/shared/global-search-breadcrumb',
  controller: inject(
    ['$attrs', '$scope', 'SharedAppLogic', 'tavgularComponentBindings', 'TavrinUrlService'],
    ($attrs, $scope, { getListName, getWorkspaceName, shouldDisplayWorkspaceForList }, tavgularComponentBindings, TavrinUrlService) => {
      expose($scope, {
        ...tavgularComponentBindings($scope, $attrs, { workspace$: '$', list$: '$', listEntry$: '$' } as const),
        shouldDisplayWorkspaceForList,
        getWorkspaceName,
        getListName,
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
