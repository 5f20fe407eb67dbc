/*
 * Draws the values that the server aggregates for the selected fields, and lets the user change
 * the selection. Changes of the settings, fields, filter or entries all lead to updateSoon, which
 * waits briefly and then starts updateGraph. That function asks loadAndDraw for a new chart, or
 * for a message to show in its place. Requests can overlap, so each takes a number from
 * latestRequest, and results with an older number are ignored. Choices are saved to the view and
 * come back through settings$, except the count, which lives in isCountActive$ and isn't stored.
 */
import type { Chart } from 'chart.js';
import { debounce } from 'lodash-es';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, GraphData, List, ListElement } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import { toChartConfiguration } from './chartConfiguration';
import { AGGREGATIONS, CHART_TYPES, countOption, type GraphSeries, type GraphViewSettings, INTERVALS, readSelection } from './graph';

const MAX_POINTS = 5000;
const UPDATE_DELAY_MS = 200;

interface Bindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

interface Option {
  name: string;
  icon?: string;
}

/** Shows a chart of number fields by date, category or person. The server computes the values. */
lazyModule('tavrin.viewModi.graph').component('tavrinGraphView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.graph/graph-view',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', 'CollectionService', 'TavrinChart', 'TavrinRest', 'TavrinStore'],
    ($attrs, $element, $injector, $scope, CollectionService, TavrinChart, TavrinRest, TavrinStore) => {
      const given = $injector.get('tavgularComponentBindings')<Bindings>($scope, $attrs, {
        list: '*',
        listElements: '*',
        view: '*',
        filter: '*',
      });
      const { list, view } = given;
      const listElements$ = followResource(
        $scope,
        TavrinStore.elements({ listId: list.id }),
        given.listElements,
        ({ elements }) => elements,
      );
      const settings$ = followChanges<GraphViewSettings>($scope, view, () => view.getSettings());
      const filter$ = ObservableValue<FilterTree>(given.filter?.buildFilterCriteria() ?? {});
      const isCountActive$ = ObservableValue(false);
      const selected$ = computed($scope, [settings$, listElements$], (settings, elements) =>
        readSelection(settings, elements, TavrinStore.getEcMap()),
      );
      const series$ = computed($scope, [selected$, isCountActive$], ({ y }, isCounted): GraphSeries[] =>
        isCounted ? [...y, countOption] : y,
      );
      /** Shown instead of the chart. */
      const message$ = ObservableValue<string | null>(null);
      const showLoadingIndicator$ = ObservableValue(true);
      const dateLocale = $injector.get('$filter')<(date: string, withTime: boolean) => string>('dateLocale');
      let chart: Chart<'bar' | 'line'> | undefined;
      let latestRequest = 0;

      /** Resolves with the reason if there is no chart, and with null otherwise. */
      async function loadAndDraw(request: number): Promise<string | null> {
        // Taken before the request, so that the chart is drawn with the same fields that were
        // asked for, even if the selection changes in the meantime.
        const [selected, series] = [selected$.getValue(), series$.getValue()];
        if (series.length === 0) return 'Please select at least one field for the y-axis.';
        if (!selected.x) return 'Please select a field for the x-axis.';
        // The server returns each value under the identifier sent here, and toChartConfiguration
        // reads it from there. The count has no field and no aggregation, so it is sent with
        // "COUNT" as its id.
        const { graphData, total, filteredTotal } = await TavrinRest.post<GraphData>(`lists/${list.shortId}/entries/filter/graph`, {
          filter: filter$.getValue(),
          graphParameters: {
            xAxisElementParams: [{ elementId: selected.x.id, aggregateInterval: selected.interval.value }],
            yAxisElementParams: series.map(({ listElement, aggregation, identifier }) => ({
              elementId: listElement?.id ?? 'COUNT',
              aggregateModus: aggregation?.value,
              identifier,
            })),
          },
        });
        // Checked before anything shared is touched. Otherwise a slow old response could overwrite
        // the entry counts and the chart of a newer one. The null is never shown, because
        // updateGraph makes the same check.
        if (request !== latestRequest) return null;
        CollectionService.setEntriesCount(total);
        CollectionService.setFilteredEntriesCount(filteredTotal);
        if (graphData.length === 0) return `There are no valid items available for ${selected.x.name}.`;
        // Exactly 5000 points are still drawn.
        if (graphData.length > MAX_POINTS) {
          console.error(`Graph Data Overflow (more than ${MAX_POINTS} entries)`);
          return 'The given dataset is too large to display. This is probably an error on our part, sorry about that.';
        }
        // Chart.js refuses to use a canvas that still belongs to another chart, so the old one has
        // to go first.
        chart?.destroy();
        const canvas = $element.find('canvas')[0] as HTMLCanvasElement;
        chart = new TavrinChart(
          canvas,
          toChartConfiguration(graphData, selected, series, (date) => dateLocale(date, false)),
        );
        return null;
      }

      async function updateGraph() {
        const request = ++latestRequest;
        showLoadingIndicator$.setValue(true);
        // A failure becomes a message like any other, so the code below also hides the loading
        // indicator after an error.
        const message = await loadAndDraw(request).catch((error) => {
          console.warn('The graph could not be loaded.', error);
          return 'An error occurred. Please try again or contact us.';
        });
        // If request 2 starts while request 1 is running, request 1 ends here and leaves the
        // indicator visible until request 2 is done.
        if (request !== latestRequest) return;
        inDigest($scope, () => {
          message$.setValue(message);
          showLoadingIndicator$.setValue(false);
        });
      }
      // Several changes within 200 ms lead to one request.
      const updateSoon = debounce(() => inDigest($scope, () => void updateGraph()), UPDATE_DELAY_MS);
      CollectionService.setCollectionLoadingTo(false);
      // The last three steps belong together: the first drops an update that is still waiting, the
      // second makes a running request outdated so that it can't draw any more, and the third
      // releases the chart.
      onScopeEnd(
        $scope,
        CollectionService.onSelectedFilterChanged((filter) => filter$.setValue(filter?.buildFilterCriteria() ?? {})),
        ObservableValue.stream([series$, filter$], () => updateSoon()),
        TavrinStore.entries({ listId: list.id }).subscribe(() => updateSoon()),
        updateSoon.cancel,
        () => latestRequest++,
        () => chart?.destroy(),
      );

      // Nothing is redrawn from here. The view reports the change, and settings$ passes it on to
      // the chart.
      function save(settings: GraphViewSettings) {
        view.extendSettings<GraphViewSettings>(settings);
        void view.save();
      }
      /** Saves both lists completely, so that their positions match even if a stored field has been deleted. */
      const saveSeries = (y: { listElement: ListElement; aggregation: Option }[]) =>
        save({ y: y.map(({ listElement }) => listElement.shortId), aggregations: y.map(({ aggregation }) => aggregation.name) });

      const select = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
      // The options are identified by their names, which are also what the settings store.
      const selectOption = (options: Option[], initialOption?: Option) =>
        select({
          key: 'name',
          displayKey: 'displayName',
          options,
          initialOption,
          getIconClassNamesForOption: ({ icon }: Option) => icon ?? '',
        });

      expose($scope, {
        selected$,
        series$,
        message$,
        showLoadingIndicator$,
        save,
        getXDialog: () =>
          select({ key: 'id', displayKey: 'name', options: selected$.getValue().xCandidates, initialOption: selected$.getValue().x }),
        // The count is offered like a field, with an id that onYSelected recognizes.
        getYDialog: () =>
          select({
            key: 'id',
            displayKey: 'name',
            options: [...selected$.getValue().yCandidates, { id: 'COUNT', name: countOption.name }],
          }),
        getTypeDialog: () => selectOption(CHART_TYPES, selected$.getValue().type),
        getIntervalDialog: () => selectOption(INTERVALS, selected$.getValue().interval),
        getAggregationDialog: ({ aggregation }: GraphSeries) => selectOption(AGGREGATIONS, aggregation),
        // A field can be added more than once, for example to show its sum and its maximum. A new
        // series starts with the first aggregation.
        onYSelected(chosen: ListElement | { id: 'COUNT' }) {
          if (chosen.id === 'COUNT') isCountActive$.setValue(true);
          else saveSeries([...selected$.getValue().y, { listElement: chosen, aggregation: AGGREGATIONS[0] }]);
        },
        // Compares identifiers and not fields, because two series may show the same field.
        setAggregation: ({ identifier }: GraphSeries, aggregation: Option) =>
          saveSeries(selected$.getValue().y.map((series) => (series.identifier === identifier ? { ...series, aggregation } : series))),
        removeSeries({ identifier }: GraphSeries) {
          // The count isn't part of the stored series, so it is switched off separately.
          if (identifier === countOption.identifier) isCountActive$.setValue(false);
          else saveSeries(selected$.getValue().y.filter((series) => series.identifier !== identifier));
        },
        /** Without a series, removes the highlighting. */
        highlight(series?: GraphSeries) {
          // Without a series the index is -1, no dataset is found, and the empty list clears the
          // highlighting. Otherwise all points of the series become active. Before the first chart
          // has been drawn, nothing happens.
          const datasetIndex = series$.getValue().findIndex(({ identifier }) => identifier === series?.identifier);
          chart?.setActiveElements(chart.data.datasets[datasetIndex]?.data.map((_, index) => ({ datasetIndex, index })) ?? []);
          chart?.update();
        },
      });
    },
  ),
});
