import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import { groupLists } from './listGroups';

const currentValueOf = <Value>(value: Value | ReadOnlyObservableValue<Value>): Value =>
  ObservableValue.isObservable(value) ? value.getValue() : (value as Value);

lazyModule('tavrin.dialogs').factory(
  'SelectListDialog',
  inject(
    ['$injector', '$translate', 'tavrinIsOnMobilePhone', 'TavrinUiDialogService', 'WorkspacesAndListsLiveCache'],
    ($injector, $translate, isOnPhone, TavrinUiDialogService, liveCache) =>
      ({ recentLists, selectedList, offerCreation, getWorkspacesWithLists, isListDiabled: isDisabled = () => false } = {}) =>
        TavrinUiDialogService.createDialog<List>({
          title: $translate.instant('ADD_ENTRY_CONTROL.CHOOSE_LIST'),
          mode: isOnPhone ? 'modal' : 'dropdown',
          templateUrl: '/lazy-modules/tavrin.dialogs/select-list-dialog',
          controllerAs: 'selectListController',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const query$ = ObservableValue<string>('');
            const selectedList$ = ObservableValue<List | null | undefined>(currentValueOf(selectedList));
            const recent = { title: $translate.instant('ADD_ENTRY_CONTROL.RECENTLY_SELECTED'), lists: currentValueOf(recentLists) ?? [] };
            const loadWorkspaces = async () => (getWorkspacesWithLists ?? liveCache.getWorkspacesWithLists)();
            const { value$: workspaces$, hasFailed$, reload } = loadResource($scope, { subscribe: () => () => {} }, loadWorkspaces);

            function select(list: List) {
              if (isDisabled(list)) return;
              selectedList$.setValue(list);
              $dialog.submit();
            }

            expose($scope, {
              query$,
              selectedList$,
              workspaces$,
              hasFailed$,
              reload,
              groups$: computed($scope, [workspaces$, query$], (workspaces, query) => groupLists(recent, workspaces ?? [], query ?? '')),
              offerCreation: Boolean(offerCreation),
              isDisabled,
              select,
              getCreateListDialog() {
                const list = selectedList$.getValue();
                const workspace = list ? liveCache.allWorkspacesById$.getValue()[list.workspaceId] : undefined;
                return $injector.get('CreateListDialog')({ showWorkspaces: true, workspace });
              },
            });
            $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => (isSubmit ? resolve(selectedList$.getValue()) : reject()));
          }),
        }),
  ),
);
