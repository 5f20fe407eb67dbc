/*
 * Builds a calendar of one month in whole weeks, with the number of due, done and overdue entries
 * on each day. The chosen month, today, the locale and the entries from widgetData feed weeks$,
 * which is recomputed when one of them changes. Going to another month only replaces month$. A
 * click goes the other way: showDay turns the day into a filter on the due date and passes it to
 * onShowEntries.
 */
import { chunk } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { dateTimeFilterModi } from '../../shared/constants/filters';
import { formatDayAndMonth, formatMonthAndYear } from '../../shared/utils/dates/dates';
import { combineFilterTrees } from '../../shared/utils/filters/filterTrees';
import { type Day, fromDay, toDay } from '../timeAxis/days';
import { makeDateTerm } from '../userChartShared/groupFilter';
import { distinct } from '../userViewShared/userViewFrame';
import { countPerDay } from './figures';
import { type WidgetBindings, widgetBindings } from './widgetData';

const MAX_MARKS = 3;

/** Shows a month, and marks days on which something is due. Clicking a day shows its entries. */
lazyModule('tavrin.viewModi.userWidgets').component('tavrinMonthOverviewWidget', {
  templateUrl: '/templates/viewModi/userWidgets/month-overview-widget',
  controller: inject(
    ['$attrs', '$scope', '$translate', 'TavrinLanguageService', 'tavgularComponentBindings'],
    ($attrs, $scope, $translate, { dateLocale$ }, tavgularComponentBindings) => {
      const { widget$, widgetData, onShowEntries } = tavgularComponentBindings<WidgetBindings>($scope, $attrs, widgetBindings);
      const settings$ = computed($scope, [widget$], ({ settings }) => settings ?? {}, distinct);
      const entries$ = widgetData.followEntries($scope, settings$);
      const { today$ } = widgetData.chartData;
      // Moments are changed in place by startOf and add, so shared ones are cloned first.
      const month$ = ObservableValue(today$.getValue().clone().startOf('month'));
      onScopeEnd(
        $scope,
        today$.onChange((today, lastDay) => {
          // Moves on only if the month of the previous day is on the screen. A user who looks at
          // June stays there when March turns into April.
          if (month$.getValue().isSame(lastDay, 'month')) month$.setValue(today.clone().startOf('month'));
        }),
      );

      // The locale is only a trigger: the names of days and the first day of the week depend on
      // it.
      const weeks$ = computed($scope, [month$, entries$, today$, dateLocale$], (month, entries, today) => {
        // Pads the month to full weeks. With weeks from Monday, a month of 30 days that begins on
        // a Wednesday gets 2 days before and 3 after, 35 in all, so chunk makes 5 full rows.
        const [first, last] = [toDay(month.clone().startOf('week')), toDay(month.clone().endOf('month').endOf('week'))];
        // While the entries load, the days are already shown, with nothing counted.
        const days = countPerDay(entries ?? [], first, last - first + 1).map(({ total, done, overdue }, index) => {
          const date = fromDay(first + index);
          const isToday = date.isSame(today, 'day');
          const summary = $translate.instant('WIDGETS.DAY_SUMMARY', { date: formatDayAndMonth(date), count: total, overdue });
          return {
            day: first + index,
            number: date.date(),
            weekday: date.format('ddd'),
            marks: Array.from({ length: Math.min(total, MAX_MARKS) }, (_, mark) => mark),
            attributes: {
              ariaLabel: summary,
              title: summary,
              ariaCurrent: isToday ? 'date' : null,
            },
            classNames: {
              'tavrin-month-overview__day--other-month': !date.isSame(month, 'month'),
              'tavrin-month-overview__day--today': isToday,
              'tavrin-month-overview__day--done': total > 0 && done === total,
              'tavrin-month-overview__day--overdue': overdue > 0,
            },
          };
        });
        return chunk(days, 7);
      });

      function showDay(day: Day) {
        const [settings, dueDate] = [settings$.getValue(), widgetData.chartData.roles$.getValue()?.dueDate];
        if (!dueDate) return;
        // fromDay is called twice because endOf changes the moment that it is called on. The
        // filter of the widget still applies, and the lists are those of the whole widget, not
        // just of this day.
        const TERMS = [makeDateTerm(dueDate.key, dateTimeFilterModi.CUSTOM, fromDay(day), fromDay(day).endOf('day'))];
        onShowEntries({
          request: { filter: combineFilterTrees(settings.virtualFilterTree, { AND: { TERMS } }), listIds: widgetData.getListIds(settings) },
        });
      }

      expose($scope, {
        weeks$,
        entries$,
        title$: computed($scope, [month$], (month) => formatMonthAndYear(month)),
        hasFailed$: widgetData.hasFailed$,
        reload: widgetData.reload,
        showDay,
        goBy: (months: number) => month$.setValue(month$.getValue().clone().add(months, 'months')),
      });
    },
  ),
});
