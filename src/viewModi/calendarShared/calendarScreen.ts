import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { retryFailedLoad } from '../../binding/failedLoad';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { CalendarEngine, CalendarViewMode } from './contracts';
import { findDateAfterMidnight, findMeantDay, makeDateSelection } from './dateSelection';
import type { GridInputs } from './gridContext';

export interface CardSettings {
  badgeImagePosition?: string;
  maxNumberOfElementsInBadge?: number | 'MAX';
}

interface Options {
  engine: CalendarEngine;
  /** The stored mode. Any unknown value selects the week planner. */
  modeId$: ReadOnlyObservableValue<unknown>;
  saveModeId(id: CalendarViewMode['id']): void;
  settings$: ReadOnlyObservableValue<CardSettings>;
  lists: Pick<
    GridInputs,
    'sources$' | 'externalCalendars$' | 'listElementsByListId$' | 'dateElementsByListId$' | 'filterIsActive$' | 'localCalendar'
  >;
}

/** Makes the modes, dates and events that the templates "navigation", "modes" and "grids" of a calendar screen read from its scope. */
export function makeCalendarScreen(
  $scope: angular.IScope,
  $injector: Injector,
  { engine, modeId$, saveModeId, settings$, lists }: Options,
) {
  const CalendarViewUtils = $injector.get('CalendarViewUtils');
  const distinct = { distinctUntilChanged: true };
  const viewModes = CalendarViewUtils.getViewModes();
  const viewModeOptions = Object.values(viewModes);
  const viewMode$ = computed(
    $scope,
    [modeId$],
    (modeId) => viewModeOptions.find(({ id }) => id === modeId) ?? viewModes.WEEK_PLANNER,
    distinct,
  );
  const dates = makeDateSelection(viewMode$.getValue);
  const today$ = followToday($scope);
  const describe = (mode: CalendarViewMode) => ({ ...mode, isOnMobile: $injector.get('tavrinIsOnMobile') });
  today$.onChange((today, yesterday = today) => {
    const date = findDateAfterMidnight(dates.selectedDate$.getValue(), describe(viewMode$.getValue()), { yesterday, today });
    dates.setSelectedDay({ date });
  });
  const getMeantDay = (mode = viewMode$.getValue()) => findMeantDay(dates.selectedDate$.getValue(), today$.getValue(), describe(mode));
  const meantDay$ = computed($scope, [viewMode$, dates.selectedDate$, today$], (mode) => getMeantDay(mode));
  // before the grid of the new mode is drawn, which begins with the selected day
  onScopeEnd(
    $scope,
    viewMode$.onChange((_mode, former) => former && dates.setSelectedDay({ date: getMeantDay(former) })),
  );

  /** The tabs write their selection, so they get an observable of their own. */
  const selectedTab$ = ObservableValue(viewMode$.getValue());
  onScopeEnd($scope, viewMode$.onChange(selectedTab$.setValue), engine.destroy);
  retryFailedLoad($scope, $injector, engine.loadFailed$.getValue, engine.ensureRangeIsLoaded);

  const gridInputs: GridInputs = {
    ...lists,
    selectedDate$: dates.selectedDate$,
    currentRange$: engine.range$,
    calendarEvents$: engine.calendarEvents$,
    aggregations$: engine.aggregations$,
    badgeConfig$: computed(
      $scope,
      [settings$],
      (settings) => ({ imagePosition: settings.badgeImagePosition ?? 'top', maxListElements: settings.maxNumberOfElementsInBadge ?? 2 }),
      distinct,
    ),
  };

  return {
    ...dates,
    getMeantDay,
    /** For the header: the week grid selects its first day, which is in December on 1 January. */
    meantDay$,
    gridInputs,
    /** The grids are drawn anew when the user changes the language or the first day of the week. */
    dateLocales$: computed($scope, [$injector.get('TavrinLanguageService').dateLocale$], (locale) => [locale]),
    viewModes,
    viewModeOptions,
    viewMode$,
    selectedTab$,
    loadFailed$: engine.loadFailed$,
    retry: engine.ensureRangeIsLoaded,
    getDateText: CalendarViewUtils.getDateText,
    getCalendarWeekText: CalendarViewUtils.getCalendarWeekText,
    setViewMode: (mode?: CalendarViewMode | null) => mode && saveModeId(mode.id),
    ViewModeSelectionDialog: () =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog')<CalendarViewMode>({
        key: 'id',
        displayKey: 'name',
        titleTranslateId: 'CALENDAR_VIEW_MODE',
        options: viewModeOptions,
        initialOption: viewMode$.getValue(),
        getIconClassNamesForOption: ({ iconClassNames }) => iconClassNames,
      }),
    DateSelectionDialog: () =>
      $injector.get('CalendarDateSelectionDialog')({
        viewMode: viewMode$.getValue(),
        date: dates.selectedDate$.getValue(),
        calendarViewModi: viewModes,
        onDateChange: dates.setSelectedDay,
      }),
  };
}
