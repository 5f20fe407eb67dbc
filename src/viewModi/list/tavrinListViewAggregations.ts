/*
 * Loads and shows the aggregated numbers below the list. The chosen aggregation of each field
 * comes from the settings of the view and is sent along with the current filter. Edits, reload
 * requests and filter changes lead to a delayed load, while a changed choice loads without delay.
 * The numbering of requests in load makes sure that the latest one decides what is shown.
 */
import { debounce } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, List, ListElement, TableAggregations } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { readElementConfig } from '../../shared/utils/views/elementConfig';
import type { ViewModel } from '../../workspaces/contracts';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  view$: ReadOnlyObservableValue<ViewModel>;
  filterTree$: ReadOnlyObservableValue<FilterTree>;
}

/** Aggregations cover all entries of the list, so don't reload them for each of several quick edits. */
const RELOAD_DELAY_MS = 400;

/** Shows the aggregations below the list: one for each number and formula field. */
lazyModule('tavrin.viewModi.list').component('tavrinListViewAggregations', {
  templateUrl: '/lazy-modules/tavrin.viewModi.list/list-view-aggregations',
  controller: inject(
    ['$attrs', '$scope', 'TavrinStore', 'tavgularComponentBindings'],
    ($attrs, $scope, TavrinStore, tavgularComponentBindings) => {
      const { list$, listElements$, view$, filterTree$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        listElements$: '<',
        view$: '<',
        filterTree$: '<',
      });
      // The id is read once, so the component serves one list for as long as it exists.
      const entries = TavrinStore.entries({ listId: list$.getValue().id });

      const isNumber = (element: ListElement) => ['Number', 'Formula'].includes(getElementCategoryName(element, TavrinStore.getEcMap()));
      const numberElements$ = computed($scope, [listElements$], (elements) => elements.filter(isNumber));

      /** Keyed by field. Null computes nothing; a missing key computes the sum. */
      const aggregate$ = ObservableValue.withOptions<Record<string, string | null | undefined>>({}, { distinctUntilChanged: true });
      // Fields that are not numeric get null, so nothing is computed for them. A numeric field
      // without a choice gets undefined, which counts as a missing key and leads to the sum.
      function readChoices() {
        const settings = view$.getValue().getSettings();
        const choices = listElements$
          .getValue()
          .map((element) => [element.uuid, isNumber(element) ? readElementConfig(settings, element)?.aggregationId : null]);
        aggregate$.setValue(Object.fromEntries(choices));
      }
      onScopeEnd($scope, listElements$.stream(readChoices));
      // The fields and the settings both determine the choices, so a change of either reads them
      // again.
      onScopeEnd($scope, view$.getValue().onChange(readChoices));

      const aggregations$ = ObservableValue<TableAggregations | null>(null);
      // If request 1 is answered after request 2 has started, 1 is no longer the latest number and
      // its answer is dropped.
      let latestRequest = 0;
      async function load() {
        const request = ++latestRequest;
        // The number was raised before this return, so an older request that is still running
        // cannot publish its result after the last numeric field is gone.
        if (numberElements$.getValue().length === 0) return;
        const aggregations = await entries
          .loadAggregationsForTableView({ filter: filterTree$.getValue(), aggregate: aggregate$.getValue() })
          // Show nothing instead of outdated numbers. The list itself reports that it cannot be loaded.
          .catch(() => null);
        if (request === latestRequest) aggregations$.setValue(aggregations);
      }
      // Each further call starts the 400 ms again, so ten edits in quick succession cause one load
      // after the last of them.
      const loadSoon = debounce(load, RELOAD_DELAY_MS);
      onScopeEnd($scope, entries.subscribe(loadSoon));
      onScopeEnd($scope, entries.onReloadNeeded(loadSoon));
      onScopeEnd($scope, filterTree$.onChange(loadSoon));
      onScopeEnd($scope, aggregate$.stream(load));
      // Drops a load that is still waiting, which would otherwise run after the scope has ended.
      onScopeEnd($scope, loadSoon.cancel);

      expose($scope, { list$, view$, numberElements$, aggregations$ });
    },
  ),
});
