import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type { ListFilter } from '../../collection/contracts';
import type { Moment, unitOfTime } from '../../shared/dateTime';
import type {
  CalendarData,
  CalendarTotals,
  Day,
  FilterTree,
  ICalEvent,
  List,
  ListElement,
  ListEntry,
  Totals,
  Uuid,
} from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { DialogHandle } from '../../ui/contracts';

type Observable<Value> = ReadOnlyObservableValue<Value>;
type Maybe<Value> = Value | null | undefined;
export type ByListId<Value> = Readonly<Record<number, Value | undefined>>;

export interface DateRange {
  start: Moment;
  end: Moment;
}

/** A list and the date field that places its entries in a calendar. */
export interface CalendarSource {
  listId: number;
  dateElementId: number;
  color?: string;
  /** True by default. */
  visible?: boolean;
  filter?: ListFilter | FilterTree | null;
}

/** An iCalendar feed. */
export interface ExternalCalendar {
  uuid: Uuid;
  name: string;
  url: string;
  color: string;
  /** True by default. */
  visible?: boolean;
}

/** An event of a feed, or one occurrence of it. Unlike in the feed, an all-day event ends on its last day. */
export interface ExternalEvent extends Omit<ICalEvent, 'startDate' | 'endDate'> {
  uuid?: Uuid;
  calendarUuid: Uuid;
  startDate: Moment;
  endDate: Moment;
}

/** An entry, a virtual occurrence or an external event. Events are shared between layouts: never mutate one or its dates. */
export interface CalendarEvent {
  key: string;
  listEntry?: ListEntry;
  externalEvent?: ExternalEvent;
  startDate: Moment;
  endDate: Moment;
  /** The first and the last local day that the event covers, as day numbers (see `days.ts`). */
  startDay: number;
  endDay: number;
  numberOfSpanningDays: number;
  isVirtualOccurrence: boolean;
  isExternal: boolean;
  hasTime: boolean;
}

/** Days without events are missing. */
export type CalendarAggregations = Readonly<Record<Day, { total: number; filteredTotal?: number } | undefined>>;

export interface CalendarEngineParameters {
  sources$: Observable<Maybe<readonly CalendarSource[]>>;
  filtersByListId$: Observable<Maybe<ByListId<FilterTree | null>>>;
  externalCalendars$: Observable<Maybe<readonly ExternalCalendar[]>>;
  listElementsByListId$: Observable<Maybe<ByListId<readonly ListElement[]>>>;
}

/** The data of one calendar screen. The grid writes `range$`; the engine loads that range month by month. */
export interface CalendarEngine {
  range$: ObservableValue<DateRange | undefined>;
  /** Everything loaded so far, unfiltered. */
  allCalendarEvents$: Observable<CalendarEvent[] | undefined>;
  filteredCalendarEvents$: Observable<CalendarEvent[] | undefined>;
  /** The filtered events that overlap the range. */
  calendarEvents$: Observable<CalendarEvent[] | undefined>;
  aggregations$: Observable<CalendarAggregations>;
  /** True if a request for a month of the range has failed, so that entries may be missing. */
  loadFailed$: Observable<boolean>;
  /** True once all months of the range are loaded. */
  isLoaded$: Observable<boolean>;
  /** Requests the months of the range that are not loaded. Never rejects. */
  ensureRangeIsLoaded(): Promise<void>;
  destroy(): void;
}

export interface CalendarDataRequest {
  sources?: readonly CalendarSource[];
  range: DateRange;
  limitPerDay?: number;
  skipPerDay?: number;
}

export interface CalendarViewModelService {
  getUserCalendarDataInRange(request: CalendarDataRequest): PromiseLike<CalendarData>;
  getUserCalendarAggregationsInRange(request: CalendarDataRequest): PromiseLike<CalendarTotals>;
  /** The entries of one list together with the list's totals. */
  getCalendarDataInRange(
    request: Pick<CalendarSource, 'listId' | 'dateElementId' | 'filter'> & { range: DateRange; limitPerDay?: number },
  ): PromiseLike<CalendarData & Totals>;
}

export interface CalendarViewMode {
  id: 'day' | 'weekPlanner' | 'week' | 'month';
  name: string;
  /** The step of the previous and next buttons. */
  unit: 'day' | 'week' | 'month';
  /** The selected date snaps to the start of this unit before the step. */
  localeUnit: 'day' | 'week' | 'month';
  iconClassNames: string;
}
export type CalendarViewModes = Record<'DAY' | 'WEEK_PLANNER' | 'WEEK' | 'MONTH', CalendarViewMode>;

interface EntriesDialogMode {
  id: 'all' | 'dated' | 'undated';
  iconClassNames: string;
  translateId: TextId;
}

export interface CalendarViewUtils {
  getViewModes(): CalendarViewModes;
  getEntriesDialogModes(): Record<'ALL' | 'DATED' | 'UNDATED', EntriesDialogMode>;
  getAggregationString(parameters: { date: Moment; aggregations?: CalendarAggregations; filterIsActive?: boolean }): number | string;
  isValidDate(value: unknown): value is Moment;
  isValidDateRange(value: unknown): value is DateRange;
  isDateInRange(parameters: {
    date: Moment;
    range: DateRange;
    unit?: unitOfTime.StartOf | null;
    inclusivity?: '[]' | '()' | '[)' | '(]';
  }): boolean;
  createMonthTitle(parameters: { date: Moment }): string;
  createWeekTitle(parameters: { date: Moment }): string;
  createDayTitle(parameters: { date: Moment }): string;
  /** Returns the title that belongs to the mode. */
  getDateText(parameters: { selectedDate: Moment; viewMode: CalendarViewMode }): string;
  getCalendarWeekText(parameters: { date: Moment; viewMode: CalendarViewMode }): string;
}

declare module '../../framework/injectables' {
  interface Injectables {
    CalendarViewConstants: { internalDateFormat: string };
    CalendarViewUtils: CalendarViewUtils;
    CalendarViewModelService: CalendarViewModelService;
    CalendarDataLogic: (parameters: CalendarEngineParameters) => CalendarEngine;
    CalendarEventsService: typeof import('./eventLayout');
    ICalService: {
      loadEventsForRange(parameters: { calendars?: Maybe<readonly ExternalCalendar[]>; range?: DateRange }): Promise<ExternalEvent[]>;
      /** The calendars whose latest request has failed. */
      failedCalendars$: ReadOnlyObservableValue<readonly Uuid[]>;
    };
    ICalEventDetailsDialog: (parameters: { event: ExternalEvent }) => DialogHandle;
    /** Stays open after a date is picked. */
    CalendarDateSelectionDialog: (parameters: {
      viewMode: CalendarViewMode;
      date: Moment;
      calendarViewModi: CalendarViewModes;
      onDateChange(change: { date: Moment }): void;
    }) => DialogHandle;
    /** The side panel with a list's dated and undated entries. */
    CalendarViewEntriesDialog: (parameters: {
      list: List;
      dateElement$: Observable<ListElement | undefined> | ListElement;
      dialogMode$?: ObservableValue<EntriesDialogMode>;
    }) => DialogHandle;
  }
}
