/*
 * Archives a list from the navigation in three steps: the user confirms, the store deprecates the
 * list, and a toast offers the way to the archive. A failure in the first two steps ends the
 * process without a toast. The returned promise resolves either way, so callers cannot tell from
 * it whether the list was archived.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { Toast } from '../../ui/contracts';

declare module '../../framework/injectables' {
  interface Injectables {
    /** Asks, moves the list to the archive, and shows the way there. */
    deprecateListInNavigation: (list: List) => Promise<void>;
  }
}

module('kelbro').factory(
  'deprecateListInNavigation',
  inject(
    [
      '$injector',
      '$translate',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinWorkspaceDialogTabs',
      'ToastService',
      'WorkspacesAndListsLiveCache',
    ],
    ($injector, $translate, TavrinConfirmService, TavrinStore, TavrinWorkspaceDialogTabs, ToastService, WorkspacesAndListsLiveCache) => {
      async function openArchive({ workspaceId }: List, toast: Toast) {
        // Dismissed first, so the toast is gone even if the workspace cannot be loaded.
        toast.dismiss();
        const workspace = await WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId });
        // The dialog service is looked up only when someone opens the archive, not when this
        // factory is created.
        await $injector
          .get('TavrinWorkspaceSettingsDialogService')
          .openWorkspaceSettingsDialogModal({ workspace, initialTab: TavrinWorkspaceDialogTabs.lists });
      }

      return async (list) => {
        try {
          // Rejects if the user declines, which skips the dispatch below.
          await TavrinConfirmService.confirmDeprecateList(list);
          await TavrinStore.dispatch(TavrinStore.list({ id: list.id }).deprecate());
        } catch {
          // declined, or refused, which the data SDK has shown
          return;
        }
        // Serves both the toast itself and its button. If opening fails, the list is still
        // archived, so the error is dropped.
        const open = (_event: Event, toast: Toast) => openArchive(list, toast).catch(() => {});
        ToastService.create({
          type: ToastService.SUCCESS,
          title: $translate.instant('LISTS.TOASTS.DEPRECATE_TOAST_TITLE'),
          message: $translate.instant('LISTS.TOASTS.DEPRECATE_TOAST_TEXT'),
          showOkayButton: true,
          showCustomButton: true,
          customButtonIcon: 'tvi tvi-link',
          customButtonTitle: $translate.instant('BUTTONS.OPEN'),
          onClick: open,
          onCustomButtonClicked: open,
        });
      };
    },
  ),
);
