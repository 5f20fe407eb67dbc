/*
 * Supplies calendar screens with their translated view modes, the titles and week texts of the
 * header, the totals of a day and the checks for dates and ranges. The mode's `id` decides which
 * text is built, while its units drive the date steps elsewhere. Week numbers come from moment's
 * `week()`, so they follow the locale of the date that is passed in.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { internalDateFormat } from '../../shared/constants/formats';
import { type Moment, moment } from '../../shared/dateTime';
import type { TextId } from '../../shared/textIds';
import { formatLongDay, formatMonthAndYear } from '../../shared/utils/dates/dates';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { CalendarViewMode, CalendarViewUtils, DateRange } from './contracts';
import { addDays } from './days';

const isValidDate = (value: unknown): value is Moment => moment.isMoment(value) && value.isValid();

/**
 * Optional chaining lets null, undefined or an object without dates yield false instead of
 * throwing. The order of the two dates is not checked.
 */
function isValidDateRange(value: unknown): value is DateRange {
  const range = value as Partial<DateRange> | null | undefined;
  return isValidDate(range?.start) && isValidDate(range?.end);
}

function createDayTitle({ date }: { date: Moment }): string {
  validateParameters({ date }, { date: { customCheck: isValidDate } });
  return formatLongDay(date);
}

lazyModule('tavrin.viewModi.calendarShared').factory(
  'CalendarViewUtils',
  inject(['$translate', 'tavrinIsOnMobile'], ($translate, tavrinIsOnMobile): CalendarViewUtils => {
    // The name is translated at the time of the call, so modes that were made earlier keep their
    // text after a change of language.
    const makeMode = (id: CalendarViewMode['id'], translateId: TextId, unit: CalendarViewMode['unit']): CalendarViewMode => ({
      id,
      name: $translate.instant(translateId),
      unit,
      localeUnit: unit,
      iconClassNames: `tvi tvi-${unit}`,
    });
    const createMonthTitle = ({ date }: { date: Moment }) => formatMonthAndYear(date, tavrinIsOnMobile ? 'short' : 'long');
    const describeWeeks = (from: Moment, to: Moment) =>
      $translate.instant('CALENDAR_WEEK_RANGE_ABBREVIATION', { fromWeek: from.week(), toWeek: to.week() });

    return {
      getViewModes: () => ({
        DAY: makeMode('day', 'DATE_AND_TIME.DAY', 'day'),
        WEEK_PLANNER: makeMode('weekPlanner', 'DATE_AND_TIME.WEEK_PLANNER', 'week'),
        WEEK: makeMode('week', 'DATE_AND_TIME.WEEK', 'week'),
        MONTH: makeMode('month', 'DATE_AND_TIME.MONTH', 'month'),
      }),
      getEntriesDialogModes: () => ({
        ALL: { id: 'all', iconClassNames: 'fa fa-calendar-o', translateId: 'CALENDAR_VIEW.ENTRIES_PANEL.MODI.ALL' },
        DATED: { id: 'dated', iconClassNames: 'fa fa-calendar-check-o', translateId: 'CALENDAR_VIEW.ENTRIES_PANEL.MODI.DATED' },
        UNDATED: { id: 'undated', iconClassNames: 'fa fa-calendar-times-o', translateId: 'CALENDAR_VIEW.ENTRIES_PANEL.MODI.UNDATED' },
      }),

      getAggregationString({ date, aggregations, filterIsActive }) {
        // Days without events have no record, so both totals fall back to 0.
        const { total = 0, filteredTotal = 0 } = aggregations?.[date.format(internalDateFormat)] ?? {};
        // Only an explicit false gives the bare number; with `filterIsActive` undefined, 3
        // filtered events of 10 read "3/10".
        return filterIsActive === false ? total : `${filteredTotal}/${total}`;
      },

      isValidDate,
      isValidDateRange,
      // Both ends count by default. Without a unit the comparison is exact to the millisecond;
      // with 'day', any time on the first or last day is inside.
      isDateInRange({ date, range, unit, inclusivity = '[]' }) {
        validateParameters({ date, range }, { date: { customCheck: isValidDate }, range: { customCheck: isValidDateRange } });
        return date.isBetween(range.start, range.end, unit, inclusivity);
      },

      createMonthTitle,
      createWeekTitle: createMonthTitle,
      createDayTitle,
      getDateText: ({ selectedDate: date, viewMode }) => (viewMode.id === 'day' ? createDayTitle({ date }) : createMonthTitle({ date })),

      getCalendarWeekText({ date, viewMode }) {
        // `startOf` and `endOf` change a moment in place, hence the clones. With weeks that begin
        // on Sunday, February 2027 gives weeks 6 to 10.
        if (viewMode.id === 'month') return describeWeeks(date.clone().startOf('month'), date.clone().endOf('month'));
        const lastDay = addDays(date, 6);
        // The week grid can begin on any weekday and then touches two weeks: from Wednesday, 24
        // February 2027, it ends on 2 March, which gives weeks 9 to 10.
        if (viewMode.id === 'week' && lastDay.week() !== date.week()) return describeWeeks(date, lastDay);
        return $translate.instant('CALENDAR_WEEK_ABBREVIATION', { week: date.week() });
      },
    };
  }),
);
