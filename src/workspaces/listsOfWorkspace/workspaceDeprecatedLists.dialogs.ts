/*
 * Loads the archived lists of the bound workspace once at the start and again after each
 * successful change, and filters them by the query. Restoring and deleting share one path: check
 * that nothing else is running, mark the list as busy, dispatch the change, reload, then show a
 * toast. The busy list is the state that ties them together, since it keeps a second change from
 * starting.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, Workspace } from '../../shared/records';
import { findLists } from './findLists';

interface Bindings {
  workspace$: ReadOnlyObservableValue<Workspace>;
}

/** Shows the archived lists of a workspace. The user can restore them or delete them permanently. */
lazyModule('tavrin.dialogs').component('tavrinWorkspaceDeprecatedLists', {
  templateUrl: '/templates/workspaces/tavrin-workspace-deprecated-lists',
  controller: inject(
    [
      '$attrs',
      '$scope',
      '$translate',
      'tavgularComponentBindings',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinUrlService',
      'ToastService',
      'WorkspaceModelService',
    ],
    (
      $attrs,
      $scope,
      $translate,
      tavgularComponentBindings,
      TavrinConfirmService,
      TavrinStore,
      TavrinUrlService,
      ToastService,
      WorkspaceModelService,
    ) => {
      const { workspace$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { workspace$: '$' });
      const query$ = ObservableValue<string>('');
      const deprecatedLists$ = ObservableValue<readonly List[]>([]);
      // True from the start, because the first load begins at once. Later reloads leave it false,
      // so they do not bring back the initial loading state.
      const initialLoadInProgress$ = ObservableValue<boolean>(true);
      const hasLoadingFailed$ = ObservableValue<boolean>(false);
      // Doubles as a lock: while it holds a list, restoreList and deleteList return early,
      // whichever list they are called for.
      const listWithUpdateInProgress$ = ObservableValue<List | null>(null);

      const load = async () => {
        deprecatedLists$.setValue(await WorkspaceModelService.getDeprecatedListsForWorkspace(workspace$.getValue().id));
      };
      // Only the first load reports its failure here; reloads after a change run inside update,
      // which catches their errors.
      load()
        .catch(() => hasLoadingFailed$.setValue(true))
        .finally(() => initialLoadInProgress$.setValue(false));

      /** Runs one change at a time. The global handler for failed changes reports a failure. */
      async function update(list: List, change: () => Promise<unknown>) {
        // There is no check for a running change here, so callers must check right before the
        // call, with no await in between.
        listWithUpdateInProgress$.setValue(list);
        try {
          await change();
        } catch {
        } finally {
          // Also runs after a failure; otherwise the lock would stay set and block every later
          // change.
          listWithUpdateInProgress$.setValue(null);
        }
      }

      expose($scope, {
        query$,
        deprecatedLists$,
        initialLoadInProgress$,
        hasLoadingFailed$,
        listWithUpdateInProgress$,
        deprecatedListsThatMatchQuery$: computed($scope, [deprecatedLists$, query$], findLists),

        async restoreList(list: List) {
          if (listWithUpdateInProgress$.getValue()) return;
          await update(list, async () => {
            // If this rejects, the reload and the success toast are skipped.
            await TavrinStore.dispatch(TavrinStore.list({ id: list.id }).restore());
            // Awaited before the toast, so that the displayed lists are already up to date when
            // the success is announced.
            await load();
            ToastService.create({
              type: ToastService.SUCCESS,
              title: $translate.instant('LISTS.TOASTS.RESTORE_TOAST_TITLE'),
              showOkayButton: true,
              showCustomButton: true,
              customButtonIcon: 'tvi tvi-link',
              customButtonTitle: $translate.instant('BUTTONS.OPEN'),
              onCustomButtonClicked: (_event, toast) => {
                TavrinUrlService.goToListState({ listShortId: list.shortId });
                toast.dismiss();
              },
            });
          });
        },

        async deleteList(list: List) {
          if (listWithUpdateInProgress$.getValue()) return;
          // A rejected confirmation counts as a no.
          const isConfirmed = await TavrinConfirmService.confirmDeleteList(list).catch(() => false);
          // The lock is not held while the question is open. If the user is asked about list A and
          // a restore of list B starts meanwhile, this second check stops the deletion of A.
          if (!isConfirmed || listWithUpdateInProgress$.getValue()) return;
          await update(list, async () => {
            await TavrinStore.dispatch(TavrinStore.list({ id: list.id }).delete());
            await load();
            ToastService.create({
              type: ToastService.SUCCESS,
              title: $translate.instant('LISTS.TOASTS.DELETE_TOAST_TITLE'),
              showOkayButton: true,
              timeout: 3000,
            });
          });
        },
      });
    },
  ),
});
