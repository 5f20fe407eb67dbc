/*
 * Shows whether an entry is in the done category of its list and lets a click switch it between to
 * do and done. A click does not change the box itself: toggle sends an action to the store, the
 * changed entry comes back through listEntry$, and checked$ is computed from it. Title, CSS class
 * and the onChange callback all follow checked$. If the entry or the task data is missing at
 * creation, clicks have no effect.
 */
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { List, ListEntry } from '../../../shared/records';

/**
 * Links the checkbox to one element of the list and two of its categories, for example element 7
 * with the key e_categories, 1 for to do and 2 for done.
 */
interface TaskData {
  listElement: { id: number };
  /** Where an entry keeps the ids of its categories. */
  listElementKey: string;
  todo: { id: number; name: string };
  done: { id: number; name: string };
}

const isDone = (entry?: ListEntry | null, taskData?: TaskData | null) =>
  Boolean(entry && taskData) && (entry as any)[taskData!.listElementKey]?.[0] === taskData!.done.id;

/** Whether an entry is done: a click writes it to the store, and the box follows what the store publishes. */
module('tavrin.ui').component('tavrinUiTaskCheckbox', {
  template: `
    <span class="tavrin-checkboxes" ng-click="toggle($event)" tav-attr="{ title: title$ }">
      <input type="checkbox" tav-model="checked$" tav-attr="{ ariaLabel: title$ }" /><label></label>
    </span>`,
  controller: inject(
    [
      '$scope',
      '$element',
      '$attrs',
      '$translate',
      'ObservableValue',
      'SoundService',
      'TavrinGlobalEventService',
      'TavrinStore',
      'tavgularComponentBindings',
      'utils',
    ],
    (
      $scope: angular.IScope & Record<string, any>,
      $element,
      $attrs,
      $translate,
      ObservableValue,
      SoundService,
      TavrinGlobalEventService,
      TavrinStore,
      tavgularComponentBindings,
      utils,
    ) => {
      const { listEntry, list$, taskData$, reorderOnCheck, onChange } = tavgularComponentBindings($scope, $attrs, {
        listEntry: '*',
        list$: '<',
        taskData$: '<',
        reorderOnCheck: '*',
        onChange: '&',
      });
      // Screens may pass an observable or a plain entry. A plain one is kept current by the store
      // subscription at the end of the controller.
      const listEntry$ = ObservableValue<ListEntry>(listEntry);
      const checked$ = $scope.ComputedObservableValue([listEntry$, taskData$], isDone);

      function getTitle({ taskData, checkboxValue, list }: { taskData?: TaskData | null; checkboxValue: boolean; list?: List | null }) {
        if (!taskData) return '';
        // The title names what a click would do, not the current state: an open entry gets the
        // name of the done category, and a done entry that of the to-do category.
        return $translate.instant('LIST_ENTRIES.MARK_ENTRY_AS', {
          entryName: utils.getListEntryNameForList({ list, plural: false }),
          todoOrDoneCategoryName: (checkboxValue ? taskData.todo : taskData.done).name.toLowerCase(),
        });
      }

      async function toggle(event: Event) {
        // the store decides what is shown, not the browser
        event.preventDefault();
        const entry = listEntry$.getValue();
        const taskData: TaskData = taskData$.getValue();
        // The end of a drag also arrives as a click and must not change the entry. Virtual
        // occurrences are not written either.
        if (TavrinGlobalEventService.didCursorMoveDuringLastClick() || utils.isVirtualOccurrence(entry)) return;

        const { id: listId, workspaceId } = list$.getValue() as List;
        if (!(await TavrinStore.currentUser().hasPermissions({ listId, workspaceId, permissions: ['updateListEntries'] }))) return;

        // Read after the wait for the permission, so the click reverses what is shown now, even if
        // the entry has changed in the meantime.
        const wasChecked = checked$.getValue();
        // Replaces the whole list of categories. With 1 for to do and 2 for done, an open entry
        // gets [2] and a done one gets [1].
        const value = [(wasChecked ? taskData.todo : taskData.done).id];
        if (!wasChecked && SoundService.isSoundEnabled()) SoundService.playTaskCompleteSound();
        const model = TavrinStore.entry({ uuid: entry.uuid, listId });
        const action =
          reorderOnCheck === true
            ? // what was just done comes first in its new group, what is open again comes last
              model.reorder({
                valuesX: value,
                elementIdX: taskData.listElement.id,
                beforeAnchorUuid: null,
                shouldBeLastInGroup: wasChecked,
              })
            : model.update({ [taskData.listElementKey]: value, updated_at: new Date().toISOString() });
        TavrinStore.dispatch(action);
      }

      // Determined once, when the controller starts. Data that arrives later does not turn the
      // checkbox on.
      const isComplete = Boolean(listEntry$.getValue() && taskData$.getValue());
      Object.assign($scope, {
        getTitle,
        checked$,
        title$: $scope.ComputedObservableValue([taskData$, checked$, list$], (taskData, checkboxValue, list) =>
          getTitle({ taskData, checkboxValue, list }),
        ),
        toggle: isComplete ? toggle : (event: Event) => event.preventDefault(),
      });
      $element.addClass('tavrin-ui-task-checkbox');
      if (!isComplete) {
        console.error('tavrinUiTaskCheckbox: listEntry and taskData are required');
        return;
      }

      const subscriptions = [
        checked$.stream((checked) => $element.toggleClass('tavrin-ui-task-checkbox-checked', checked)),
        checked$.onChange((value) => onChange({ value })),
      ];
      if (!ObservableValue.isObservable(listEntry)) {
        if (import.meta.env.DEV) console.warn('Please pass an observable listEntry to tavrinUiTaskCheckbox.');
        const { uuid, listId } = listEntry$.getValue();
        // A plain entry would never change by itself, and the box would keep its old state after a
        // click.
        subscriptions.push(TavrinStore.entry({ uuid, listId }).subscribe((entry) => listEntry$.setValue(entry)));
      }
      // The subscriptions, including the one to the store, would otherwise outlive the element.
      $scope.$on('$destroy', () => {
        for (const end of subscriptions) end();
      });
    },
  ),
});
