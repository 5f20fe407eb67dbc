/*
 * Shows the stored state of a task as a checkbox and turns a click into a store action. checked$
 * is computed from the entry and the task data, and the subscriptions copy it to the input, the
 * title and the caller's onChange. toggle does not touch the input: it dispatches an update or a
 * reorder, and the box changes once the entry does. The entry and the task data must both be there
 * when the controller runs, or the checkbox stays without function.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { followRight, hasRight } from '../../../binding/followRight';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { List, ListEntry } from '../../../shared/records';
import { isTaskDone } from '../../../shared/utils/entries/tasks';
import { now } from '../../../shared/utils/now';

/**
 * What makes an entry a task: the element that holds its state, and the two categories between
 * which a click switches.
 */
interface TaskData {
  listElement: { id: number };
  /** The key under which an entry stores the ids of its categories. */
  listElementKey: string;
  todo: { id: number; name: string };
  done: { id: number; name: string };
}

/**
 * Counts as not done as long as the entry or the task data is missing.
 */
const isDone = (entry?: ListEntry | null, taskData?: TaskData | null) => Boolean(entry && taskData && isTaskDone(entry, taskData));

interface Bindings {
  listEntry: ListEntry;
  list$: ReadOnlyObservableValue<List | null | undefined>;
  taskData$: ReadOnlyObservableValue<TaskData | null | undefined>;
  mayEdit$?: ReadOnlyObservableValue<boolean>;
  /**
   * Only the value true makes a click move the entry; otherwise just its category is updated.
   */
  reorderOnCheck: boolean | undefined;
  onChange: (locals?: object) => unknown;
}

/** Shows whether a task is done. A click changes the data, and the checkbox shows the stored state. */
module('tavrin.ui').component('tavrinUiTaskCheckbox', {
  // updated without bindings, because a list contains hundreds of them
  template: '<span class="tavrin-checkboxes"><input type="checkbox" /><label></label></span>',
  controller: inject(
    [
      '$scope',
      '$element',
      '$attrs',
      '$translate',
      'SoundService',
      'TavrinGlobalEventService',
      'TavrinStore',
      'tavgularComponentBindings',
      'utils',
    ],
    ($scope, $element, $attrs, $translate, SoundService, TavrinGlobalEventService, TavrinStore, tavgularComponentBindings, utils) => {
      const { listEntry, list$, taskData$, mayEdit$, reorderOnCheck, onChange } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        listEntry: '*',
        list$: '<',
        taskData$: '<',
        mayEdit$: '?<',
        reorderOnCheck: '*',
        onChange: '&',
      });
      // The code below reads the entry from here, whether the caller passed a plain entry or an
      // observable one.
      const listEntry$ = ObservableValue<ListEntry>(listEntry);
      const checked$ = computed($scope, [listEntry$, taskData$], isDone);

      function getTitle({ taskData, checkboxValue, list }: { taskData?: TaskData | null; checkboxValue: boolean; list?: List | null }) {
        if (!taskData) return '';
        return $translate.instant('LIST_ENTRIES.MARK_ENTRY_AS', {
          entryName: utils.getListEntryNameForList({ list, plural: false }),
          todoOrDoneCategoryName: (checkboxValue ? taskData.todo : taskData.done).name.toLowerCase(),
        });
      }

      async function toggle(event: Event) {
        // the stored data determines the state, not the browser
        event.preventDefault();
        // The entry, the task data and the list are read before the wait below, so the action
        // applies to what was clicked even if the bindings change meanwhile.
        const entry = listEntry$.getValue();
        const taskData = taskData$.getValue() as TaskData;
        // The end of a drag is not meant as a click, and virtual occurrences are not changed here.
        if (TavrinGlobalEventService.didCursorMoveDuringLastClick() || utils.isVirtualOccurrence(entry)) return;

        const list = list$.getValue() as List;
        // The right is checked again on each click, because the listener is on the surrounding
        // span and does not depend on the input being disabled.
        if (!(await hasRight(TavrinStore, list, 'updateListEntries'))) return;

        // Read after the wait, so the state at this moment decides the direction.
        const wasChecked = checked$.getValue();
        const value = [(wasChecked ? taskData.todo : taskData.done).id];
        // Only completing a task makes a sound, not opening it again.
        if (!wasChecked && SoundService.isSoundEnabled()) SoundService.playTaskCompleteSound();
        const model = TavrinStore.entry({ uuid: entry.uuid, listId: list.id });
        const action =
          reorderOnCheck === true
            ? // what was just done comes first in its new group, what is open again comes last
              model.reorder({
                valuesX: value,
                elementIdX: taskData.listElement.id,
                beforeAnchorUuid: null,
                shouldBeLastInGroup: wasChecked,
              })
            : model.update({ [taskData.listElementKey]: value, updated_at: now() });
        void TavrinStore.dispatch(action);
      }

      // Checked once. If either is missing, a click is merely stopped from ticking the box, and
      // nothing below is subscribed.
      const isComplete = Boolean(listEntry$.getValue() && taskData$.getValue());
      const onClick = isComplete ? toggle : (event: Event) => event.preventDefault();
      expose($scope, { getTitle, checked$, toggle: onClick });
      const [box] = $element.children('.tavrin-checkboxes');
      const input = box.querySelector('input')!;
      box.addEventListener('click', onClick);
      $element.addClass('tavrin-ui-task-checkbox');
      if (!isComplete) {
        console.error('tavrinUiTaskCheckbox: listEntry and taskData are required');
        return;
      }

      const subscriptions = [
        checked$.stream((checked) => {
          input.checked = checked;
          $element.toggleClass('tavrin-ui-task-checkbox-checked', checked);
        }),
        ObservableValue.stream([taskData$, checked$, list$], (taskData, checkboxValue, list) => {
          const title = getTitle({ taskData, checkboxValue, list });
          box.title = title;
          input.ariaLabel = title;
        }),
        checked$.onChange((value) => onChange({ value })),
        // code that renders many checkboxes passes the permission
        (mayEdit$ ?? followRight($scope, TavrinStore, list$, 'updateListEntries')).stream((mayEdit: boolean) => {
          input.disabled = !mayEdit;
        }),
      ];
      if (!ObservableValue.isObservable(listEntry)) {
        if (import.meta.env.DEV) console.warn('Please pass an observable listEntry to tavrinUiTaskCheckbox.');
        // A plain entry would stay as it was passed. The store's entry is followed instead, and
        // each new value goes through listEntry$ to checked$.
        const { uuid, listId } = listEntry$.getValue();
        subscriptions.push(TavrinStore.entry({ uuid, listId }).subscribe((entry) => listEntry$.setValue(entry)));
      }
      onScopeEnd($scope, () => {
        // Each item is a function that ends one subscription, so whatever is added to the array
        // must be one too.
        for (const end of subscriptions) end();
      });
    },
  ),
});
