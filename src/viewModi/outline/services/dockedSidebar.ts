/*
 * Keeps a list of blocks and shows it in a docked dialog beside the page. Adding the first block
 * opens the dialog, and removing the last one cancels it, as does closing the notebook. However
 * the dialog ends, the list is emptied and the handle cleared, so the next block opens a new one.
 */
import { without } from 'lodash-es';
import { ignoreCancel } from '../../../binding/ignoreCancel';
import { ObservableValue } from '../../../binding/observableValue';
import { expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { Uuid } from '../../../shared/records';
import type { DialogHandle } from '../../../ui/contracts';

/** Shows pages and blocks that stay open next to the page. */
lazyModule('tavrin.viewModi.outline').factory(
  'QuilloryDockedSidebarService',
  inject(['$translate', 'QuilloryCurrentNotebookService', 'TavrinUiDialogService'], ($translate, notebook, TavrinUiDialogService) => {
    const uuids$ = ObservableValue<Uuid[]>([]);
    let dialog: DialogHandle | undefined;
    notebook.whileOpen((scope) => onScopeEnd(scope, () => dialog?.cancel()));

    function remove(uuid: Uuid) {
      uuids$.setValue(without(uuids$.getValue(), uuid));
      if (uuids$.getValue().length === 0) dialog?.cancel();
    }

    async function open() {
      dialog = TavrinUiDialogService.createDialog({
        title: $translate.instant('OUTLINE.SIDE_PANEL'),
        templateUrl: '/lazy-modules/tavrin.viewModi.outline/outline-sidebar',
        dialogClassNames: ['tavrin-ui-dialog--full-height'],
        isForm: false,
        dockableAs: 'quillorySidebar',
        preferredDockMode: 'outerRight',
        alwaysDocked: true,
        keepCurrentFocus: true,
        // Moving between a list and its entries keeps the panel open, but a different
        // `listShortId` or another kind of state closes it.
        shouldCloseOnStateChange: ({ toState, toStateParams, fromStateParams }) =>
          !['list', 'list.entry'].includes(toState.name) || toStateParams.listShortId !== fromStateParams.listShortId,
        controller: inject(['$scope'], ($scope) => void expose($scope, { uuids$, remove })),
      });
      try {
        await ignoreCancel(dialog.open());
      } finally {
        dialog = undefined;
        uuids$.setValue([]);
      }
    }

    return {
      addEntryToSidebar(uuid: Uuid) {
        // A block that is already listed moves to the top: adding c to [a, b, c] gives [c, a, b].
        uuids$.setValue([uuid, ...without(uuids$.getValue(), uuid)]);
        // `open` sets the handle before its first wait, so a second block added right afterwards
        // joins the same dialog.
        if (!dialog) void open();
      },
    };
  }),
);
