/*
 * Registers a dialog that groups the items of a synchronization into sections by their progress.
 * The status comes from SynchronizationService and is merged with the results of the one before
 * it. The sections are then computed from this status and the cached lists and workspaces, so
 * titles are corrected when the cache changes.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { SyncItem, SyncStatus } from '../../sdk/types';
import { TavrinControlsShared } from '../../shared/constants';

/**
 * The order here is the order on the screen. Each key is also the name of the field of the status
 * that holds the items.
 */
const sections = [
  { key: 'current', translateId: 'FILES.PREVIEW.DOWNLOADING' },
  { key: 'failed', translateId: 'ACTION_FAILED_DIALOG.HEADING.AN_ERROR_OCCURRED' },
  { key: 'todo', translateId: 'QUEUED' },
  { key: 'done', translateId: 'NEW_LIST_TEMPLATE.STAGE_CATEGORIES.DONE' },
] as const;

/** Keeps the last results, because the lists are empty after a synchronization. */
const keepResults = (status: SyncStatus | undefined, last: SyncStatus | undefined) =>
  status && last
    ? {
        ...status,
        done: status.done.length > 0 ? status.done : last.done,
        failed: status.failed.length > 0 ? status.failed : last.failed,
      }
    : status;

/** Shows the progress of the offline copies of lists and workspaces. */
lazyModule('tavrin.dialogs').factory(
  'SynchronizationStatusDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) => () =>
      TavrinUiDialogService.createDialog({
        title: $translate.instant('SYNCHRONIZATION'),
        isForm: false,
        templateUrl: '/lazy-modules/tavrin.dialogs/synchronization-status-dialog',
        controller: inject(
          ['$scope', 'globals', 'SharedAppLogic', 'SynchronizationService', 'WorkspacesAndListsLiveCache'],
          ($scope, globals, SharedAppLogic, { syncStatus$ }, { listsById$, workspacesById$ }) => {
            // In this app type the plain name of a list is shown; elsewhere getListName decides.
            const showsOwnNames = globals.appType === TavrinControlsShared.apps.quillory.type;
            const status$ = ObservableValue<SyncStatus | undefined>();
            // If list 1 was done in the previous status and the new one is empty, list 1 stays in
            // the done section. The current and waiting items are taken from the new status as
            // they are.
            onScopeEnd(
              $scope,
              syncStatus$.stream((status, last) => status$.setValue(keepResults(status, last))),
            );

            // Failures that were kept from the previous status also prevent the done message.
            expose($scope, {
              isDone$: computed($scope, [status$], (status) => Boolean(status && !status.inProgress && status.failed.length === 0)),
              sections$: computed($scope, [status$, listsById$, workspacesById$], (status, listsById, workspacesById) => {
                const describe = (item: SyncItem) => {
                  const { key } = item;
                  const list = 'listId' in item ? listsById[item.listId] : undefined;
                  // An item with its own workspace id uses that one, and a list item goes through
                  // its list. If the list is unknown, the fallback id -1 is looked up, which
                  // normally finds nothing.
                  const workspace = workspacesById['workspaceId' in item ? item.workspaceId : (list?.workspaceId ?? -1)];
                  if (list) {
                    const title = showsOwnNames ? list.name : SharedAppLogic.getListName(list);
                    return { key, title, subTitle: workspace ? SharedAppLogic.getWorkspaceName(workspace) : '' };
                  }
                  // Reached by workspace items and by lists that are not in the cache.
                  return {
                    key,
                    title: workspace ? SharedAppLogic.getWorkspaceName(workspace) : $translate.instant('ERRORS.NOT_FOUND.NAME'),
                    subTitle: '',
                  };
                };
                // Sections without rows are left out, so nothing is shown before the first status.
                return sections
                  .map((section) => ({ ...section, rows: (status?.[section.key] ?? []).map(describe) }))
                  .filter(({ rows }) => rows.length > 0);
              }),
            });
          },
        ),
      }),
  ),
);
