/*
 * Connects a list to the shared calendar engine and screen. The view's settings and the list's
 * elements determine the date field, which gives the engine its source; the filter selected in the
 * collection narrows the events. The engine's events in turn set the entry counts. Choices such as
 * the date field or the calendar mode are written to the view's settings and take effect when
 * settings$ reports them, so the settings are the one source for both.
 */
import { upperFirst } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { internalDateFormat } from '../../shared/constants/formats';
import type { Moment } from '../../shared/dateTime';
import type { FilterTree, List, ListElement } from '../../shared/records';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { ViewModel } from '../../workspaces/contracts';
import { type CardSettings, makeCalendarScreen } from '../calendarShared/calendarScreen';
import type { CalendarEvent, CalendarViewMode } from '../calendarShared/contracts';

interface Bindings {
  list: List;
  view: ViewModel;
  filter?: ListFilter | null;
}

/**
 * Both keys may be missing. Without a start, the view falls back to a date field of the list.
 */
interface CalendarViewSettings extends CardSettings {
  /** The short id of the date field. */
  start?: string;
  view?: CalendarViewMode['id'];
}

/**
 * Counts entries rather than calendar events: one entry with three virtual occurrences counts as
 * 1, and external events count as 0. Missing events also give 0.
 */
const countEntries = (events: CalendarEvent[] = []) => events.filter((event) => !event.isVirtualOccurrence && !event.isExternal).length;

/** Shows the entries of a list in a calendar, by one of its date fields. */
lazyModule('tavrin.viewModi.calendar').component('tavrinCalendarView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.calendar/calendar-view',
  controller: inject(
    [
      '$attrs',
      '$injector',
      '$scope',
      '$translate',
      'CalendarDataLogic',
      'CalendarViewUtils',
      'CollectionService',
      'EntryService',
      'TavrinStore',
      'appConfig',
      'tavgularComponentBindings',
    ],
    (
      $attrs,
      $injector,
      $scope,
      $translate,
      CalendarDataLogic,
      CalendarViewUtils,
      CollectionService,
      EntryService,
      TavrinStore,
      appConfig,
      tavgularComponentBindings,
    ) => {
      const { list, view, filter } = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', view: '*', filter: '*' });
      const listId = list.id;
      // The context may offer no such function; spreading undefined then gives an empty object,
      // and the texts are built without these words.
      const entryWords = { ...appConfig.getInContext('getEntryInterpolateParamsForList')?.(list) };
      const distinct = { distinctUntilChanged: true };
      CollectionService.setCollectionLoadingTo(false);

      const settings$ = followChanges<CalendarViewSettings>($scope, view, () => view.getSettings());
      // Callers here pass just the key they change, either start or view. The save is not awaited.
      function saveSettings(settings: CalendarViewSettings) {
        view.extendSettings<CalendarViewSettings>(settings);
        // the store reports a failed save
        view.save().catch(() => {});
      }

      // Starts with the elements CollectionService already has, so a date field can be chosen
      // before the store's resource delivers.
      const listElements$ = followResource(
        $scope,
        TavrinStore.elements({ listId }),
        CollectionService.getElements(),
        ({ elements }) => elements,
      );
      const dateCategories = Object.values(TavrinStore.getEcMap()).filter(({ name }) => name === 'Date');
      // Relies on a category named Date in the store's map: with elements in the list but no such
      // category, reading the id would throw.
      const getDateElements = () => listElements$.getValue().filter(({ elementcategory }) => elementcategory === dateCategories[0].id);
      // Taken once at the start, so that the fallback does not switch to another field when the
      // elements are reordered or a date field is added in front.
      const defaultUuid = getDateElements().at(0)?.uuid;
      const selectedDateElement$ = computed(
        $scope,
        [settings$, listElements$],
        ({ start }) => {
          // Tries the saved field first, then the initial default, then whichever date field is
          // first now. If the saved field b is deleted from a and b, the calendar shows a. The
          // result is undefined when the list has no date field.
          const elements = getDateElements();
          return elements.find(({ shortId }) => shortId === start) ?? elements.find(({ uuid }) => uuid === defaultUuid) ?? elements.at(0);
        },
        distinct,
      );

      const filterTree$ = ObservableValue.withOptions<FilterTree>(filter?.buildFilterCriteria() ?? {}, distinct);
      // Without a date field the engine gets no source, rather than one with a missing element id.
      const sources$ = computed(
        $scope,
        [selectedDateElement$],
        (element) => (element ? [{ listId, dateElementId: element.id }] : []),
        distinct,
      );
      const listElementsByListId$ = computed($scope, [listElements$], (elements) => ({ [listId]: elements }));
      // This view shows no external calendars, but the engine and the screen both take the
      // observable.
      const externalCalendars$ = ObservableValue(undefined);
      // An empty filter is passed as undefined instead of as a tree without conditions.
      const engine = CalendarDataLogic({
        sources$,
        listElementsByListId$,
        filtersByListId$: computed($scope, [filterTree$], (tree) => (isFilterEmpty(tree) ? undefined : { [listId]: tree })),
        externalCalendars$,
      });

      onScopeEnd(
        $scope,
        CollectionService.onSelectedFilterChanged((selected) => filterTree$.setValue(selected?.buildFilterCriteria() ?? {})),
        ObservableValue.stream(
          [engine.isLoaded$, engine.allCalendarEvents$, engine.filteredCalendarEvents$],
          (isLoaded, allEvents, filteredEvents) => {
            // Until the engine has loaded, its events say nothing about the real totals, so the
            // previous counts stay.
            if (!isLoaded) return;
            CollectionService.setEntriesCount(countEntries(allEvents));
            CollectionService.setFilteredEntriesCount(countEntries(filteredEvents));
          },
        ),
      );

      // Lives outside the dialog and is handed to it at each opening, so a mode set there is still
      // in place the next time.
      const entriesDialogMode$ = ObservableValue(CalendarViewUtils.getEntriesDialogModes().UNDATED);

      expose($scope, {
        ...makeCalendarScreen($scope, $injector, {
          engine,
          modeId$: computed($scope, [settings$], (settings) => settings.view),
          // The mode is not set directly: saving changes the settings, and modeId$ follows them.
          saveModeId: (id) => saveSettings({ view: id }),
          settings$,
          lists: {
            sources$,
            externalCalendars$,
            listElementsByListId$,
            dateElementsByListId$: computed($scope, [selectedDateElement$], (element) => ({ [listId]: element })),
            filterIsActive$: computed($scope, [filterTree$], (tree) => !isFilterEmpty(tree)),
            localCalendar: true,
          },
        }),
        list,
        view,
        numberOfValidBadgeElements$: computed(
          $scope,
          [listElements$],
          (elements) => elements.filter(({ elementcategory }) => !TavrinStore.getEcMap()[elementcategory]?.isStatic).length,
        ),
        selectedDateElement$,
        entriesText: upperFirst($translate.instant('CALENDAR_VIEW.ENTRY_NAME', { ...entryWords, amount: 2 })),
        addEntryText: $translate.instant('LIST_ENTRIES.ADD_ENTRY', entryWords),

        // An empty choice, as null or undefined, saves nothing and keeps the current field.
        setSelectedDateElement: (element?: ListElement | null) => element && saveSettings({ start: element.shortId }),

        // The candidates and the permitted categories are both limited to dates, since the
        // calendar cannot place entries by another kind of field.
        DateElementDialog: () =>
          $injector.get('SelectOrCreateElementDialog')({
            list,
            elements: getDateElements(),
            validElementcategories: dateCategories,
            selectedElementUUID: selectedDateElement$.getValue()?.uuid,
            dialogTitleTranslateId: 'CALENDAR_VIEW.DATE_FIELD',
          }),
        // Passes the observable rather than its value, so an open dialog can follow a change of
        // the date field.
        EntriesDialog: () =>
          $injector.get('CalendarViewEntriesDialog')({ list, dateElement$: selectedDateElement$, dialogMode$: entriesDialogMode$ }),
        // Gives the list's own creation dialog if EntryService asks for one, otherwise the
        // application's general dialog, or undefined if the context has none. Both can be
        // prefilled with the date.
        AddEntryForDateDialog({ date }: { date?: Moment } = {}) {
          const dateElement = selectedDateElement$.getValue();
          if (EntryService.useDialogForCreationOfEntriesInList({ list })) {
            // The new entry gets the date as its initial value only if both a date and a date
            // field exist; otherwise it starts from an empty prototype.
            return EntryService.getCreateEntryDialogForList({
              list,
              filterTree: filterTree$.getValue(),
              entryPrototype: date && dateElement ? toEntryValues(dateElement, { date: date.format(internalDateFormat) }) : {},
            });
          }
          // The date is cloned because startOf changes a moment in place, which would alter the
          // caller's date. The date field and filter are passed as getters, so the dialog reads
          // the values current at that time.
          return appConfig.getInContext('GlobalAddEntryDialog')?.({
            showListSelection: false,
            selectedList: list,
            date$: date && { date: date.clone().startOf('day'), hasTime: false },
            getDateElementForList: selectedDateElement$.getValue,
            getFilterForList: filterTree$.getValue,
          });
        },
      });
    },
  ),
});
