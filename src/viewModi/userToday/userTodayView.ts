/*
 * Shows due tasks by handing a date range that follows the current day to the shared setup for
 * such views. The frame, the entry list and the switch for assigned tasks come from there, and
 * only the placeholder is added here.
 */
import '/templates/viewModi/userToday/user-today-view.html';
import { followToday } from '../../binding/dates/today';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { EntryListConfig } from '../userViewShared/entryList';
import { setUpDueTasks } from '../userViewShared/taskViews';

/** Shows the unfinished tasks of all lists that are due today or earlier. */
lazyModule('tavrin.viewModi.userToday').controller(
  'UserTodayViewController',
  inject(['$injector', '$scope', 'initialView'], ($injector, $scope, view) => {
    // Recomputed when the day changes, so a view left open overnight moves on. The clone is needed
    // because endOf changes its moment, which would also move `from` to the end of the day.
    const range$ = computed($scope, [followToday($scope)], (today) => ({ from: today, to: today.clone().endOf('day') }));
    const { frame, entryList, assignedToMe } = setUpDueTasks({ $injector, $scope }, view!, range$);
    expose($scope, {
      filterLogic: frame.filterLogic,
      virtualElements$: frame.virtualElements$,
      assignedToMe,
      entryList: { ...entryList, placeholder: ['USER_TODAY_VIEW.NO_ENTRIES_YET'] } satisfies EntryListConfig,
    });
  }),
);
