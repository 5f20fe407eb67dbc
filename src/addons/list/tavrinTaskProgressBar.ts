/*
 * Shows how far the tasks of a list have progressed. The bound list and elements yield the task
 * data, which is combined with the entries into a progress value that drives the width of the bar.
 * When the bar gains or loses its content, an event tells the parent scopes.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { categoryColors } from '../../shared/constants/lists';
import type { List, ListElement } from '../../shared/records';
import { type Countable, getTaskData, getTaskProgress } from '../../shared/utils/entries/tasks';

/**
 * Each value may be missing, for instance before it is loaded, and the computations below allow
 * for that.
 */
type Bindings = {
  listEntries$: ReadOnlyObservableValue<Countable | null | undefined>;
  list$: ReadOnlyObservableValue<List | null | undefined>;
  listElements$: ReadOnlyObservableValue<readonly ListElement[] | null | undefined>;
};

/**
 * Looked up once when the module is evaluated; undefined if no colour carries the flag.
 */
const background = categoryColors.find(({ taskAddonDoneColor }) => taskAddonDoneColor)?.colorHex;

module('tavrin.addons.list').component('tavrinTaskProgressBar', {
  templateUrl: '/templates/addons/tavrin-task-progress-bar',
  controller: inject(
    ['$scope', '$attrs', '$timeout', 'globals', 'tavgularComponentBindings', 'TavrinStore'],
    ($scope, $attrs, $timeout, { appType }, tavgularComponentBindings, TavrinStore) => {
      const { listEntries$, list$, listElements$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        listEntries$: '$',
        list$: '$',
        listElements$: '$',
      });
      const taskData$ = computed($scope, [list$, listElements$], (list, listElements) =>
        list && listElements
          ? getTaskData({ list, listElements, elementcategories: Object.values(TavrinStore.getEcMap()), appType })
          : null,
      );
      // Missing entries count as an empty list.
      const progress$ = computed($scope, [taskData$, listEntries$], (taskData, listEntries) =>
        getTaskProgress({ taskData, listEntries: listEntries ?? [] }),
      );

      // Starts as false, so an initial total of 0 emits nothing. Totals of 0, 5, 7, 0 emit twice:
      // visible at 5 and hidden at the last 0.
      let wasVisible = false;
      onScopeEnd(
        $scope,
        ObservableValue.stream([progress$], ({ all }) => {
          const visible = all > 0;
          if (visible === wasVisible) return;
          wasVisible = visible;
          // The timeout moves the event out of the stream's callback, so listeners run in a later
          // turn.
          void $timeout(() => $scope.$emit('tavrin-task-progress-bar:visibility-changed', { visible }));
        }),
      );

      // A percentage of 40 becomes a width of `40%`.
      expose($scope, {
        progress$,
        barStyle$: computed($scope, [progress$], ({ percentage }) => ({ width: `${percentage}%`, background })),
      });
    },
  ),
});
