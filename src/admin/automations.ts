/*
 * Draws a stacked bar chart of automation data for a range and a unit that come from the state's
 * parameters. Choosing days or a unit changes the state, from which `query$` is computed again,
 * and a different query starts a delayed load. `load` copies the range into the two day fields,
 * and the loader then requests the data and draws it.
 */
import type { ChartOptions } from 'chart.js';
import { debounce, isEqual, sum, upperFirst } from 'lodash-es';
import { ObservableValue } from '../binding/observableValue';
import { computed, expose, onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { moment, type unitOfTime } from '../shared/dateTime';
import type { ChartConfig } from '../shared/records';
import { makeServerChart } from './charts';
import { makeLoader } from './parts';
import '/templates/admin/admin-automations.html';

/** The default time between the start and the period of the end date. */
const defaultWindows = { hour: { days: 2 }, day: { months: 1 }, week: { months: 6 }, month: { years: 2 }, year: { years: 12 } };
type Unit = keyof typeof defaultWindows;

/**
 * Fills in what the parameters lack, working in UTC. An unknown or absent unit becomes "day". A
 * missing start is the start of the unit that holds the end, moved back by the default window: for
 * "hour" and an end at 14:59:59.999 that is 14:00 two days earlier.
 */
function toQuery(params: { durationUnit?: string; startDate?: string; endDate?: string }) {
  const named = moment.normalizeUnits(params.durationUnit as unitOfTime.All);
  const durationUnit = (named in defaultWindows ? named : 'day') as Unit;
  const endDate = params.endDate ?? moment.utc().endOf(durationUnit).toISOString();
  const startDate = params.startDate ?? moment.utc(endDate).startOf(durationUnit).subtract(defaultWindows[durationUnit]).toISOString();
  return { durationUnit, startDate, endDate };
}

/**
 * The tooltip covers all series at one position, so its footer is the total of the whole stack.
 */
const options: ChartOptions<'bar'> = {
  scales: { x: { stacked: true }, y: { stacked: true } },
  interaction: { mode: 'index', intersect: false },
  plugins: { tooltip: { callbacks: { footer: (items) => `Total: ${sum(items.map(({ raw }) => raw))}` } } },
};

lazyModule('tavrin.admin').controller(
  'AdminControllerAutomations',
  inject(
    ['$injector', '$scope', '$state', 'AdminChartService', 'tavrinLazyLoad', 'TavrinRestInternal', 'TavrinUrlService'],
    ($injector, $scope, $state, AdminChartService, { makeDialog }, TavrinRestInternal, { state$ }) => {
      const query$ = computed($scope, [state$], () => toQuery($state.params as object));
      const canvas$ = ObservableValue<HTMLCanvasElement | null>(null);
      const draw = makeServerChart($scope, AdminChartService, canvas$);
      const loader = makeLoader<Pick<ChartConfig, 'data'>>($injector, $scope, {
        title: 'Automation data could not be loaded.',
        request: () => TavrinRestInternal.get('admin/automations', query$.getValue()),
        apply: ({ data }) => draw({ data, options }),
      });
      // Days are formatted in UTC because `showDays` parses them in UTC; local time could shift a
      // day at each round trip.
      const dayOf = (timestamp: string) => moment.utc(timestamp).format('YYYY-MM-DD');
      const { startDay$, endDay$ } = expose($scope, {
        canvas$,
        loader,
        startDay$: ObservableValue(''),
        endDay$: ObservableValue(''),
        // The end day counts in full, up to its last millisecond. An empty field gives an invalid
        // moment, whose ISO string is null, and `toQuery` then uses the default.
        async showDays() {
          await $state.go('admin.automations', {
            startDate: moment.utc(startDay$.getValue()).toISOString(),
            endDate: moment.utc(endDay$.getValue()).endOf('day').toISOString(),
          });
          // also with the same dates, for which the state does not change
          loadSoon();
        },
        unitChoice: {
          label$: computed($scope, [query$], ({ durationUnit }) => `Per ${durationUnit}`),
          getDialog: () =>
            makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )<string>({
              options: Object.keys(defaultWindows),
              initialOption: query$.getValue().durationUnit,
              getKeyForOption: (unit) => unit,
              getTitleForOption: upperFirst,
            }),
          // Null dates make `toQuery` work out the default range for the new unit instead of
          // keeping the former range.
          select: (durationUnit: Unit) => $state.go('admin.automations', { durationUnit, startDate: null, endDate: null }),
        },
      });

      function load() {
        const { startDate, endDate } = query$.getValue();
        startDay$.setValue(dayOf(startDate));
        endDay$.setValue(dayOf(endDate));
        void loader.load();
      }
      // The delay merges the call in `showDays` with the one from the changed query, so they cause
      // one request if they come within 100 ms.
      const loadSoon = debounce(load, 100);

      // the state also changes once after this page has opened, without another query
      const stopLoading = query$.onChange((query, former) => void (isEqual(query, former) || loadSoon()));
      // Cancelling drops a load that is still waiting when the page closes.
      onScopeEnd($scope, stopLoading, loadSoon.cancel);
      load();
    },
  ),
);
