/*
 * Shows the list that a step refers to, together with its workspace, and lets the user choose
 * another one. The component derives the list id from the step and looks the list up in the live
 * cache, so its names follow changes of either. A choice is written back to the step as a constant
 * expression. The dialog factory offers the workspaces of a single organization and returns null
 * if no list dialog is available in the context.
 */
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildConstantExpression } from '../../shared/automations/expressions';
import { getListIdFromStep, type Step } from '../../shared/automations/steps';
import type { List } from '../../shared/records';
import { setInputs } from '../model/editing';

interface Bindings {
  /**
   * Writable, unlike the organization id, because a selection is stored in the step itself.
   */
  step$: ObservableValue<Step>;
  organizationId$: ReadOnlyObservableValue<number>;
}

lazyModule('tavrin.automations')
  .factory(
    'SelectAutomationListDialog',
    inject(
      ['appConfig', 'WorkspacesAndListsLiveCache'],
      (appConfig, { workspaces$ }) =>
        ({ organizationId, selectedList }) =>
          appConfig.getInContext('SelectListDialog')?.({
            selectedList,
            // Evaluated when the dialog asks, so it sees the workspaces that are in the cache at
            // that time.
            getWorkspacesWithLists: () => workspaces$.getValue().filter((workspace) => workspace.organizationId === organizationId),
          }) ?? null,
    ),
  )

  /** Selects the list of a trigger, or of an action that creates an entry. */
  .component('tavrinAutomationSelectedListInput', {
    templateUrl: '/lazy-modules/tavrin.automations/selected-list-input',
    controller: inject(
      ['$attrs', '$scope', 'SelectAutomationListDialog', 'SharedAppLogic', 'tavgularComponentBindings', 'WorkspacesAndListsLiveCache'],
      ($attrs, $scope, SelectAutomationListDialog, SharedAppLogic, tavgularComponentBindings, { listsById$, workspacesById$ }) => {
        const { step$, organizationId$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { step$: '=', organizationId$: '$' });
        const listId$ = computed($scope, [step$], (step) => getListIdFromStep({ step }));
        // Null both when no list is set and when the cache lacks it. The id is exposed separately,
        // so the two cases can still be told apart.
        const list$ = computed($scope, [listId$, listsById$], (listId, lists) => (listId && lists[listId]) || null);

        expose($scope, {
          listId$,
          list$,
          listName$: computed($scope, [list$], (list) => SharedAppLogic.getListName(list)),
          workspaceName$: computed(
            $scope,
            [list$, workspacesById$],
            (list, workspaces) => list && SharedAppLogic.getWorkspaceName(workspaces[list.workspaceId]),
          ),
          getListDialog: () => SelectAutomationListDialog({ organizationId: organizationId$.getValue(), selectedList: list$.getValue() }),
          setSelectedList(list: List | null | undefined) {
            // Compares with the id from the step instead of list$, which is null for a list
            // outside the cache. If the step holds id 5 and 5 is chosen again, or the dialog gives
            // no list, the step stays as it is.
            if (list && list.id !== listId$.getValue()) setInputs(step$, { listId: buildConstantExpression(list.id) });
          },
        });
      },
    ),
  });
