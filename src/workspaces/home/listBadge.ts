/*
 * Gives a list tile its link, its new marker, its menu and its click handling. They start from the
 * bound list, while the workspace is only needed for the menu. A list that is still being built
 * has no link, and opening it leads to the import dialog instead of the list. For other lists,
 * href$ offers the browser an address, and open decides whether the browser or the app follows it.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { WorkspaceOrSharedLists } from '../contracts';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  workspace$: ReadOnlyObservableValue<WorkspaceOrSharedLists | undefined>;
}

/** Shows a list as a tile, on the home screen and in texts that link to it. */
module('kelbro.list').component('tavrinListBadge', {
  templateUrl: '/templates/lists/tavrin-list-badge',
  controller: inject(
    [
      '$attrs',
      '$scope',
      'globals',
      'ListImportInProgressDialog',
      'tavgularComponentBindings',
      'TavrinGlobalEventService',
      'tavrinLazyLoad',
      'TavrinNewListsService',
      'TavrinUrlService',
    ],
    (
      $attrs,
      $scope,
      { isMobileApp },
      ListImportInProgressDialog,
      tavgularComponentBindings,
      TavrinGlobalEventService,
      tavrinLazyLoad,
      TavrinNewListsService,
      TavrinUrlService,
    ) => {
      const { list$, workspace$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { list$: '$', workspace$: '$' });
      // Without a list the controller stops before anything is exposed, as the code below reads
      // the list's fields.
      if (!list$.getValue()) {
        console.error('tavrinListBadge: list is required. Got', list$.getValue());
        return;
      }

      const listIsNew$ = $scope.setupObservableValue<boolean>((isNew$) => {
        // Both a different list and a change in the new-lists service can alter the answer, so the
        // same update is registered with the two sources.
        const update = () => isNew$.setValue(TavrinNewListsService.isListNew(list$.getValue()));
        return [list$.stream(update), TavrinNewListsService.onChange(update)];
      });
      const makeMenu = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ListContextMenuDialog');

      expose($scope, {
        list$,
        listIsNew$,
        href$: computed($scope, [list$], (list: List | undefined) =>
          !list || isMobileApp || list.isBuilding ? null : TavrinUrlService.getListHref({ listShortId: list.shortId, listName: list.name }),
        ),
        getMenu() {
          const workspace = workspace$.getValue();
          // shared lists are only grouped on the page, so let the menu find their real workspace
          return makeMenu({ list: list$.getValue(), workspace: workspace?.isSharedListsWorkspace ? undefined : workspace });
        },

        open(event: JQuery.TriggeredEvent) {
          // Something inside the tile may have handled the click already; its preventDefault stops
          // the tile from navigating as well.
          if (event.isDefaultPrevented()) return;
          const list: List = list$.getValue();
          // the browser opens the link itself
          if (!list.isBuilding && TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(event)) return;
          // From here on the app handles the click, so the browser must not follow the link too.
          event.preventDefault();
          if (list.isBuilding) {
            void ignoreCancel(ListImportInProgressDialog({ list }).open());
          } else TavrinUrlService.goToListState({ listShortId: list.shortId });
        },
      });
    },
  ),
});
