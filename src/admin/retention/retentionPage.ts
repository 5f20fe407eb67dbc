/*
 * Registers the controller of the retention page, which fetches retention rows for a set of
 * filters and shows them as a matrix, as percentage curves or as registration lines. The filters
 * live in observables that the first loader reads when a request starts; it stores the answer,
 * together with its unit and column count, in one observable. The matrix is computed from that
 * observable, while a subscription runs a second loader that draws on the canvas once canvas and
 * data both exist. Choosing a filter in a dialog mostly reloads the data, but the date, its
 * direction and the two number fields start no request here and wait for the exposed reload
 * function.
 */
import type { TooltipItem } from 'chart.js';
import { sortBy, upperFirst } from 'lodash-es';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { abTests } from '../../shared/constants/publicPages';
import { moment } from '../../shared/dateTime';
import { apps } from '../../shared/editions';
import type { AppType, RetentionRow } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { makeServerChart } from '../charts';
import { type AdminChoice, makeLoader } from '../parts';
import { type Cohorts, getPeriodEnd, type PeriodUnit, type Point, periodUnits, toCurves, toMatrix, toRegistrationLines } from './cohorts';
import '/templates/admin/admin-retention.html';

const originProviders = [
  { id: 'none', name: 'None' },
  { id: 'scim', name: 'SCIM' },
  { id: 'saml', name: 'SAML' },
  { id: 'invitation', name: 'Invitation' },
];
const plotTypes = [
  { id: 'matrix', name: 'Matrix' },
  { id: 'chart', name: 'Chart' },
  { id: 'registration', name: 'Registration' },
];
const dateTypes = [
  { type: 'end', suffix: 'into the past' },
  { type: 'start', suffix: 'into the future' },
] as const;

type AbTest = { key: string; groups: Record<string, { key: string }> };

/**
 * Fits only datasets whose entries carry both y and count, because the tooltip casts the raw value
 * to Point. A point with y 40 and count 12 in a dataset labelled A reads "A: 40% (12)".
 */
const curveOptions = {
  scales: { x: { offset: true }, y: { ticks: { callback: (value: number | string) => `${value}%` } } },
  plugins: {
    tooltip: {
      callbacks: { label: ({ dataset, raw }: TooltipItem<'line'>) => `${dataset.label}: ${(raw as Point).y}% (${(raw as Point).count})` },
    },
  },
};

lazyModule('tavrin.admin').controller(
  'AdminControllerRetention',
  inject(
    [
      '$scope',
      '$translate',
      'AdminChartService',
      'SharedAppLogic',
      'TavrinLanguageService',
      'tavrinLazyLoad',
      'TavrinRestInternal',
      '$injector',
    ],
    ($scope, $translate, AdminChartService, SharedAppLogic, { availableLanguages }, { makeDialog }, TavrinRestInternal, $injector) => {
      const translate = (id: TextId) => $translate.instant(id);
      const today = moment().format('YYYY-MM-DD');
      const periodUnit$ = ObservableValue<PeriodUnit>(periodUnits[0]);
      const periodDate$ = ObservableValue(today);
      const periodDateType$ = ObservableValue<(typeof dateTypes)[number]>(dateTypes[0]);
      const periodY$ = ObservableValue(28);
      const periodX$ = ObservableValue(10);
      const selectedLanguage$ = ObservableValue<(typeof availableLanguages)[number] | null>(null);
      const selectedAbTest$ = ObservableValue<AbTest | null>(null);
      // Means something only together with the selected test, so it is cleared whenever another
      // test is chosen.
      const selectedAbTestGroup$ = ObservableValue<{ key: string } | null>(null);
      const selectedApp$ = ObservableValue<{ type: AppType } | null>(null);
      const selectedOriginProviders$ = ObservableValue(originProviders);
      const selectedPlotType$ = ObservableValue(plotTypes[0]);
      const retention$ = ObservableValue<Cohorts | null>(null);
      const chartCanvas$ = ObservableValue<HTMLCanvasElement | null>(null);

      const loader = makeLoader<Cohorts>($injector, $scope, {
        title: 'Retention data could not be loaded.',
        async request() {
          // Read once, before the await, so that the result is stored with the unit it was
          // requested for, even if another unit is chosen while the request runs.
          const [unit, test] = [periodUnit$.getValue(), selectedAbTest$.getValue()];
          // The fields may hold text or numbers; going through String makes 28, "28" and "28.9"
          // all end up as 28.
          const [periodX, periodY] = [periodX$, periodY$].map((value$) => Number.parseInt(String(value$.getValue()), 10));
          // A filter without a selection is passed as undefined. A test without a group still
          // filters, with null as its group key, and an emptied date field counts as today.
          const { retention } = await TavrinRestInternal.post<{ retention: RetentionRow[] }>('admin/retention', {
            language: selectedLanguage$.getValue()?.key,
            abTestFilter: test ? { testKey: test.key, groupKey: selectedAbTestGroup$.getValue()?.key ?? null } : undefined,
            appType: selectedApp$.getValue()?.type,
            periodEnd: getPeriodEnd(periodDate$.getValue() || today, periodDateType$.getValue().type, periodY, unit),
            periodX,
            periodY,
            periodUnit: unit.unit,
            originProviders: selectedOriginProviders$.getValue().map(({ id }) => id),
          });
          // Unit and column count travel with the rows, since the matrix and the charts are built
          // from this object and not from the current filter fields.
          return { rows: retention, unit, periodX };
        },
        apply: (cohorts) => retention$.setValue(cohorts),
      });

      const draw = makeServerChart($scope, AdminChartService, chartCanvas$, 'line');
      const chartLoader = makeLoader($injector, $scope, {
        title: 'The chart could not be loaded.',
        // The non-null assertion relies on the subscription at the end, which checks for cohorts
        // before it loads.
        async request() {
          // Whatever is not the chart type takes the registration branch. The curve options with
          // their percent signs therefore stay with the curves.
          const [cohorts, isChart] = [retention$.getValue()!, selectedPlotType$.getValue().id === 'chart'];
          const [data, options] = isChart
            ? [toCurves(cohorts, translate), curveOptions]
            : [toRegistrationLines(cohorts, translate), { scales: { x: { offset: true } } }];
          // Lines continue across missing points. Drawing is awaited inside the request, so the
          // loader covers it too and there is nothing left to apply.
          await draw({ data, options: { spanGaps: true, ...options } });
        },
        apply() {},
      });

      interface Choosing<Option> {
        title?: string;
        /**
         * A function, so that the list is read when the dialog opens; the groups, for example,
         * depend on the test selected by then.
         */
        options: () => readonly Option[];
        name: (option: Option) => string;
        /** The text for no selection. Without it, something must be selected. */
        none?: string;
        /** Called after the selection has changed. */
        onChange?: () => unknown;
      }
      // Builds the label, the dialog and the select handler for one observable that holds a single
      // value. Leaving out none makes the dialog refuse an empty selection, and the label then
      // counts on the value being set.
      function choose<Value>(
        value$: Observable<Value>,
        { title, options, name, none, onChange }: Choosing<NonNullable<Value>>,
      ): AdminChoice<Value> {
        return {
          // names may contain the unit
          label$: computed($scope, [value$, periodUnit$], (value) => (value ? name(value) : none!)),
          // The name serves as both key and title, so the names within one list have to differ.
          getDialog: () =>
            makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )<NonNullable<Value>>({
              title,
              options: options(),
              initialOption: value$.getValue() ?? null,
              getKeyForOption: name,
              getTitleForOption: name,
              nullable: none !== undefined,
              nullOptionTitle: none,
            }),
          select(option) {
            // Compares by identity, which works because the options are the same objects from one
            // opening to the next. Confirming the current option thus causes no request.
            if (option === value$.getValue()) return;
            // The value must be set before the callback runs, because the loader reads its filters
            // from the observables.
            value$.setValue(option);
            onChange?.();
          },
        };
      }
      // Handed over and called as a plain function, so load must work without a receiver.
      const onChange = loader.load;
      const unitName = (unit: PeriodUnit) => upperFirst(translate(unit.translateId));

      expose($scope, {
        periodDate$,
        periodX$,
        periodY$,
        periodXPlaceholder$: computed($scope, [periodUnit$], (unit) => `${unitName(unit)} to compare`),
        selectedAbTest$,
        selectedPlotType$,
        loader,
        chartLoader,
        chartCanvas$,
        reloadRetentionData: loader.load,
        matrix$: computed($scope, [retention$], (cohorts) => (cohorts ? toMatrix(cohorts, translate) : { headers: [], rows: [] })),
        choices: {
          unit: choose(periodUnit$, { title: 'Period', options: () => periodUnits, name: unitName, onChange }),
          dateType: choose(periodDateType$, {
            // The label combines unit and direction, which is why labels are also recomputed when
            // the unit changes.
            options: () => dateTypes,
            name: ({ suffix }) => `${translate(periodUnit$.getValue().translateId)} ${suffix}`,
          }),
          plotType: choose(selectedPlotType$, { options: () => plotTypes, name: ({ name }) => name }),
          language: choose(selectedLanguage$, {
            options: () => availableLanguages,
            name: ({ name }) => name,
            none: 'All languages',
            onChange,
          }),
          abTest: choose(selectedAbTest$, {
            options: () => sortBy(Object.values(abTests), 'key'),
            name: ({ key }) => key,
            none: 'No A/B test',
            // The old group belongs to the previous test. Clearing it before loading keeps its key
            // from being sent along with the new test's key.
            onChange() {
              selectedAbTestGroup$.setValue(null);
              return loader.load();
            },
          }),
          abTestGroup: choose(selectedAbTestGroup$, {
            // Without a test this gives an empty list.
            options: () => sortBy(Object.values(selectedAbTest$.getValue()?.groups ?? {}), 'key'),
            name: ({ key }) => key,
            none: 'All groups',
            onChange,
          }),
          app: choose(selectedApp$, {
            options: () => Object.values(apps),
            name: ({ type }) => SharedAppLogic.getAppShortName(type),
            none: 'All apps',
            onChange,
          }),
          origins: {
            label$: computed($scope, [selectedOriginProviders$], ({ length }) => (length === 1 ? '1 Origin' : `${length} Origins`)),
            getDialog: () =>
              makeDialog(
                'tavrin.dialogs',
                'TavrinUiMultiSelectDialog',
              )({
                title: 'Origin Providers',
                options: originProviders,
                key: 'id',
                displayKey: 'name',
                initialOptions: selectedOriginProviders$.getValue(),
                allowEmptySelection: false,
              }),
            // Unlike the single choices, this one does not compare with the old value, so
            // confirming an unchanged set loads again.
            select(providers: typeof originProviders) {
              selectedOriginProviders$.setValue(providers);
              void loader.load();
            },
          },
        },
      });

      // The plot type is listed just so that changing it redraws the chart; the loader reads its
      // value itself. Until canvas and data are both there, nothing is drawn.
      const unsubscribe = ObservableValue.stream([chartCanvas$, retention$, selectedPlotType$], (canvas, cohorts) => {
        if (canvas && cohorts) void chartLoader.load();
      });
      onScopeEnd($scope, unsubscribe);
      void loader.load();
    },
  ),
);
