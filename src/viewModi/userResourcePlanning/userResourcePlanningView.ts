/*
 * Sets up the resource plan: a time axis with a row for each person, and a panel with the entries
 * behind a clicked cell. Scheduled work, the time unit, the rules and the locale are turned into
 * statistics, which the rows draw. Clicks on rows, cells and section headers are all caught on the
 * view's element and become one shared selection. That selection determines the title and filter
 * of the panel as well as the highlight in the rows. Observables are set up first, then the DOM
 * parts are attached and drawn, and finally the template gets what it needs.
 */
import '/templates/viewModi/userResourcePlanning/user-resource-planning-view.html';
import { clamp } from 'lodash-es';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { dateTimeFilterModi, filterTermModi } from '../../shared/constants/filters';
import { moment } from '../../shared/dateTime';
import type { FilterTerm, FilterTree, List } from '../../shared/records';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import { combineFilterTrees, makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { drawTimeAxis } from '../timeAxis/axisLayer';
import { setAttributes } from '../timeAxis/drawing';
import { makeEndlessAxis } from '../timeAxis/endlessAxis';
import { getWorkloadStatistics, UNASSIGNED_USER_ID } from '../timeAxis/workload';
import type { EntriesPanel } from '../userChartShared/tavrinChartEntriesPanel';
import { distinct, type ListWithElements, setUpUserView } from '../userViewShared/userViewFrame';
import type { PlanViewSettings, UserFilter } from './contracts';
import { followPlanData } from './planData';
import { drawPlanRows, getUserName, makeSelectButton, ROW_HEIGHT, type Selection, toDateString } from './planRows';

/**
 * Pixels, for each of the up to two columns with hours between the names and the timeline.
 */
const HOURS_COLUMN_WIDTH = 75;
/** The columns with hours are hidden before the timeline gets narrower than this. */
const MIN_TIMELINE_WIDTH = 250;

/** Shows how many hours of work each person has in each period, over many lists. */
lazyModule('tavrin.viewModi.userResourcePlanning').controller(
  'UserResourcePlanningViewController',
  inject(
    ['$element', '$injector', '$scope', '$translate', 'initialView', 'tavrinIsOnMobilePhone'],
    ($element, $injector, $scope, $translate, initialView, isOnMobilePhone) => {
      const [screen, view] = [{ $injector, $scope }, initialView!];
      const frame = setUpUserView<PlanViewSettings>({ ...screen, view, fields: ['title', 'date', 'persons', 'workload'] });
      const data = followPlanData(screen, frame);

      // The statistics and the cells read the same rules object, so sums and their display cannot
      // follow different settings.
      const rules$ = computed(
        $scope,
        {
          excludeSaturdays: frame.followSetting('excludeSaturdays', true),
          excludeSundays: frame.followSetting('excludeSundays', true),
          maxWorkloadPerDayAndUser: frame.followSetting('maxWorkloadPerDayAndUser', 8),
        },
        (rules) => ({ ...rules }),
      );

      /* ---------------------------------------------------------------- timeline */

      const viewportWidth$ = ObservableValue(0);
      const userColumnWidth = isOnMobilePhone ? 175 : 200;
      // Shows as many columns as leave the timeline more than the minimum width. At 600 pixels
      // with a user column of 200, ceil(150 / 75) - 1 gives 1 column; at 601 it gives 2 and leaves
      // 251 for the timeline. A width of 0 gives a negative number, which is clamped to 0.
      const hoursColumnCount$ = computed(
        $scope,
        [viewportWidth$],
        (width) => clamp(Math.ceil((width - userColumnWidth - MIN_TIMELINE_WIDTH) / HOURS_COLUMN_WIDTH) - 1, 0, 2),
        distinct,
      );
      const fixedWidth$ = computed($scope, [hoursColumnCount$], (count) => userColumnWidth + count * HOURS_COLUMN_WIDTH);
      // The viewport width is created outside the axis because the fixed width is derived from it
      // and the axis needs both. The row count has one more than the users, for the header row.
      const timeline = makeEndlessAxis({
        $injector,
        scope: $scope,
        view,
        defaultUnit: 'day',
        rowHeight: ROW_HEIGHT,
        rowCount$: computed($scope, [data.users$], ({ length }) => length + 1),
        totalWidthOfFixedColumns$: fixedWidth$,
        viewportWidth$,
        viewportHeight$: ObservableValue(0),
      });
      const { unit$ } = timeline;
      // weeks begin on the user's first weekday
      const { dateLocale$ } = $injector.get('TavrinLanguageService');
      // The values reach getWorkloadStatistics as arguments in the order of this array, so the
      // order must fit its parameters.
      const statistics$ = computed($scope, [data.scheduledWorks$, unit$, rules$, dateLocale$], getWorkloadStatistics);

      /* ----------------------------------------------------------- entries panel */

      const selection$ = ObservableValue<Selection>({});
      // Kept apart from the selection, which stays set when the panel closes. The rows get an
      // empty selection in that case.
      const entriesPanelIsOpen$ = ObservableValue(false);
      // Widens a day to the period of the current unit, so with weeks a selected Wednesday stands
      // for its whole week. Each bound gets its own moment, because startOf and endOf change the
      // object they are called on.
      const getPeriod = (dateString: string) => [moment(dateString).startOf(unit$.getValue()), moment(dateString).endOf(unit$.getValue())];

      function formatSelectedDateString(dateString: string) {
        // This word is not a date, so it must be handled before the text reaches moment.
        if (dateString === 'unscheduled') return $translate.instant('CALENDAR_VIEW.ENTRIES_PANEL.MODI.UNDATED');
        const { dateFormat } = $injector.get('AuthenticationService').getUserSettings();
        // The set drops the second bound if both are formatted alike, so a single day in a
        // date-only format appears once and not as a range.
        return [...new Set(getPeriod(dateString).map((date) => date.format(dateFormat)))].join(' - ');
      }

      // Builds the filter for one list from the selected person, the selected period and the
      // view's own filter. A part that is not selected adds no term: a click on a section header
      // gives a date term but no person term.
      function getFilterTreeForSidenpanel(source: ListWithElements) {
        const { date, persons } = data.findFields(source);
        // Both fields are required, since the terms below refer to their ids.
        if (!date || !persons) throw new Error('The list has no part in the plan.');
        const { userId, dateString } = selection$.getValue();
        const { term, dateTerm } = makeFilterTreeBuilder({ listElements: source.listElements, elementcategories: frame.elementcategories });
        const TERMS: FilterTerm[] = [];
        // Tested before the general case, because this id stands for an empty person field and
        // cannot be looked for as a value.
        if (userId === UNASSIGNED_USER_ID) TERMS.push(term({ elementId: persons.id, modus: filterTermModi.EMPTY }));
        else if (userId) TERMS.push(term({ elementId: persons.id, modus: filterTermModi.CONTAINS, value: [userId] }));
        if (dateString === 'unscheduled') TERMS.push(dateTerm({ elementId: date.id, dateType: dateTimeFilterModi.EMPTY }));
        else if (dateString) {
          // The bounds are the start and end of the period in moment's local time, sent as UTC
          // timestamps.
          const [dateFrom, dateTo] = getPeriod(dateString).map((bound) => bound.toISOString());
          TERMS.push(dateTerm({ elementId: date.id, dateType: dateTimeFilterModi.CUSTOM, dateFrom, dateTo }));
        }
        // Stays null if the view's filter cannot be made concrete for this list, which leaves the
        // terms of the selection.
        let ofView: FilterTree | null = null;
        try {
          ofView = frame.concretizeFilter(source);
        } catch {
          // offer the list even if the view's filter cannot be applied to it, so that users can add work to it
        }
        return combineFilterTrees({ AND: { TERMS } }, ofView);
      }

      // Prepares the values of a task added in the panel. The workload starts at 1 if the list has
      // such a field, and `values` is spread last so that a workload it contains wins.
      async function createListEntryPrototypeForSidepanel({ text, list }: { text: string; list: List }) {
        const listElements = await $injector.get('TavrinStore').elements({ listId: list.id }).load();
        const values = await $injector.get('CollectionService').getListEntryUpdateOrCreateParams({ text, list, listElements });
        const { workload } = data.findFields({ list, listElements });
        return { ...(workload && toEntryValues(workload, { number: 1 })), ...values };
      }

      const entriesPanel: EntriesPanel = {
        isOpen$: entriesPanelIsOpen$,
        title$: computed($scope, [selection$, unit$], ({ dateString }) =>
          dateString ? formatSelectedDateString(dateString) : $translate.instant('ENTRIES', { entryType: 'task' }),
        ),
        choices$: computed($scope, [selection$, data.users$], ({ userId }, users) =>
          users.filter(({ id }) => id === userId).map((user) => ({ name: getUserName(user), user })),
        ),
        lists$: frame.lists$,
        getFilter: getFilterTreeForSidenpanel,
        isSource: () => true,
        dependencies$: computed($scope, [selection$, unit$, frame.filterLogic.debouncedVirtualFilterTree$], (...values) => values),
        addItemControlConfig: { createListEntryPrototype: createListEntryPrototypeForSidepanel },
      };

      // One delegated handler also covers buttons that are drawn later while scrolling.
      // `currentTarget` is the matching button, even if the click hit a child of it.
      $element.on('click', '[select-user-on-click], [select-date-on-click]', ({ currentTarget, originalEvent }) => {
        // a click by keyboard has no pointer movement to check
        if ((originalEvent as MouseEvent).detail > 0 && $injector.get('TavrinGlobalEventService').didCursorMoveDuringLastClick()) return;
        // A missing attribute gives null, which is turned into undefined to fit the optional
        // fields of the selection.
        const [userId, dateString] = ['user', 'date'].map(
          (name) => (currentTarget as Element).getAttribute(`select-${name}-on-click`) ?? undefined,
        );
        // jQuery runs its handlers outside AngularJS's digest, so the changes have to be brought
        // into one for the template to follow.
        inDigest($scope, () => {
          // Both fields are replaced, so clicking a name clears the day selected before. The id is
          // still text when tested, so "0" would count as given.
          selection$.setValue({ userId: userId ? Number(userId) : undefined, dateString });
          entriesPanelIsOpen$.setValue(true);
        });
      });

      /* ----------------------------------------------------------------- drawing */

      const element: HTMLElement = $element[0];
      const findPart = (name: string) => $element.find(`.tavrin-resource-planning__${name}`)[0];
      timeline.attach(findPart('scroller'), findPart('canvas'));
      // The section buttons carry only a date, so a click on one selects the period for all
      // people.
      drawTimeAxis({
        $injector,
        scope: $scope,
        element,
        header: findPart('sections'),
        timeline,
        makeSection: ({ start }) =>
          setAttributes(makeSelectButton('', { dateString: toDateString(start) }), {
            title: formatSelectedDateString(toDateString(start)),
          }),
      });
      // The rows see the selection only while the panel is open, so closing it removes the
      // highlight without clearing the selection itself.
      drawPlanRows({
        ...screen,
        container: findPart('rows'),
        timeline,
        data,
        statistics$,
        rules$,
        selection$: computed($scope, [selection$, entriesPanelIsOpen$], (selection, isOpen) => (isOpen ? selection : {})),
        formatPeriod: formatSelectedDateString,
      });

      expose($scope, {
        view$: frame.view$,
        filterLogic: frame.filterLogic,
        virtualElements$: frame.virtualElements$,
        timeline,
        entriesPanel,
        hoursColumnCount$,
        widths$: computed($scope, [fixedWidth$], (width) => ({ '--fixed-width': `${width}px`, '--user-width': `${userColumnWidth}px` })),
        peopleCounts$: computed(
          $scope,
          [data.users$, data.candidates$],
          // the first row is for tasks without a person
          (users, candidates) => users.length > 0 && { count: users.length - 1, total: candidates.length },
        ),
        loadingListCount$: data.loadingListCount$,
        isLoaded$: data.isLoaded$,
        hasFailed$: data.hasFailed$,
        reload: data.reload,
        rules$,
        saveSettings: frame.saveSettings,
        saveUserFilter: (userFilter: UserFilter) => frame.saveSettings({ userFilter }),
        // Offers all candidates and not just the people now in the plan. As they are passed in,
        // the dialog has only the groups to load.
        UserFilterDialog: () =>
          $injector.get('UserFilterDialog')({ userFilter: data.userFilter$.getValue(), users: data.candidates$.getValue() }),
        // The export gets the observables themselves and not their current values.
        UserResourcePlanningCSVExport: () =>
          $injector.get('UserResourcePlanningCSVExport')({ workloadStatsPerUserAndUnit$: statistics$, users$: data.users$, unit$ }),
      });
    },
  ),
);
