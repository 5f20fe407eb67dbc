import type { Chart } from 'chart.js';
import { debounce, isEqual, sum, upperFirst } from 'lodash-es';
import { startAttempt } from '../binding/failureToast';
import { ObservableValue } from '../binding/observableValue';
import { computed, expose, onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { moment, type unitOfTime } from '../shared/dateTime';
import type { ChartConfig } from '../shared/records';
import { chartOptions, followCanvas } from './charts';
import { newestOnly } from './parts';
import '/templates/admin/admin-automations.html';

/** The default time between the start and the period of the end date. */
const defaultWindows = { hour: { days: 2 }, day: { months: 1 }, week: { months: 6 }, month: { years: 2 }, year: { years: 12 } };
type Unit = keyof typeof defaultWindows;

function toQuery(params: { durationUnit?: string; startDate?: string; endDate?: string }) {
  const named = moment.normalizeUnits(params.durationUnit as unitOfTime.All);
  const durationUnit = (named in defaultWindows ? named : 'day') as Unit;
  const endDate = params.endDate ?? moment.utc().endOf(durationUnit).toISOString();
  const startDate = params.startDate ?? moment.utc(endDate).startOf(durationUnit).subtract(defaultWindows[durationUnit]).toISOString();
  return { durationUnit, startDate, endDate };
}

lazyModule('tavrin.admin').controller(
  'AdminControllerAutomations',
  inject(
    ['$injector', '$scope', '$state', 'AdminChartService', 'tavrinLazyLoad', 'TavrinRestInternal', 'TavrinUrlService'],
    ($injector, $scope, $state, AdminChartService, { makeDialog }, TavrinRestInternal, { state$ }) => {
      const query$ = computed($scope, [state$], () => toQuery($state.params as object));
      const chart$ = ObservableValue<Chart | null>(null);
      const data$ = ObservableValue<ChartConfig['data'] | null>(null);
      const dayOf = (timestamp: string) => moment.utc(timestamp).format('YYYY-MM-DD');
      const { canvas$, isLoading$, startDay$, endDay$ } = expose($scope, {
        canvas$: ObservableValue<HTMLCanvasElement | null>(null),
        isLoading$: ObservableValue(false),
        startDay$: ObservableValue(''),
        endDay$: ObservableValue(''),
        showDays: () =>
          $state.go('admin.automations', {
            startDate: moment.utc(startDay$.getValue()).toISOString(),
            endDate: moment.utc(endDay$.getValue()).endOf('day').toISOString(),
          }),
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
          select: (durationUnit: Unit) => $state.go('admin.automations', { durationUnit, startDate: null, endDate: null }),
        },
      });

      const show = newestOnly<Pick<ChartConfig, 'data'>>($scope, ({ data }) => data$.setValue(data));
      async function load() {
        const query = query$.getValue();
        startDay$.setValue(dayOf(query.startDate));
        endDay$.setValue(dayOf(query.endDate));
        const tellFailure = startAttempt($injector, { title: 'Automation data could not be loaded.' });
        isLoading$.setValue(true);
        try {
          await show(TavrinRestInternal.get('admin/automations', query));
        } catch (error) {
          tellFailure(error);
        }
        isLoading$.setValue(false);
      }
      const loadSoon = debounce(load, 100);

      followCanvas($scope, AdminChartService, { canvas$, chart$ }, () => ({
        type: 'bar',
        data: { datasets: [] },
        options: {
          ...chartOptions,
          scales: { x: { stacked: true }, y: { stacked: true } },
          interaction: { mode: 'index', intersect: false },
          plugins: { tooltip: { callbacks: { footer: (items) => `Total: ${sum(items.map(({ raw }) => raw))}` } } },
        },
      }));
      const stopDrawing = ObservableValue.stream([chart$, data$], (chart, data) => {
        if (!chart || !data) return;
        chart.data = data;
        chart.update();
      });
      // the state also changes once after this page has opened, without another query
      const stopLoading = query$.onChange((query, former) => void (isEqual(query, former) || loadSoon()));
      onScopeEnd($scope, stopDrawing, stopLoading, loadSoon.cancel);
      void load();
    },
  ),
);
