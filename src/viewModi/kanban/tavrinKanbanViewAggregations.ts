/*
 * Produces the figure in a cell header and its title. On every relevant event update asks describe
 * for the name and the two values, then writes text and title into observables. The numbers are
 * read from the cell object anew each time, so whoever changes them must alter that same object
 * and then send the event. The field to aggregate by comes from the view settings.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { decimalFormats } from '../../shared/constants/formats';
import type { List } from '../../shared/records';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import { COUNT } from '../../shared/utils/views/boards';
import type { ViewModel } from '../../workspaces/contracts';
import { findByShortId } from './boardSettings';
import type { AggregationData, CountData, ViewSettingsHandler } from './contracts';

interface Bindings {
  cell: CountData & AggregationData;
  view: ViewModel;
  viewSettingsHandler: ViewSettingsHandler;
}

/** Shows the count or the sum in the header of a cell. With a filter it reads "3 / 10". */
lazyModule('tavrin.viewModi.kanban').component('tavrinKanbanViewAggregations', {
  templateUrl: '/lazy-modules/tavrin.viewModi.kanban/kanban-view-aggregations',
  controller: inject(
    [
      '$attrs',
      '$injector',
      '$rootScope',
      '$scope',
      '$translate',
      'AuthenticationService',
      'CollectionService',
      'tavgularComponentBindings',
    ],
    ($attrs, $injector, $rootScope, $scope, $translate, AuthenticationService, CollectionService, tavgularComponentBindings) => {
      const { cell, view, viewSettingsHandler } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        cell: '*',
        view: '*',
        viewSettingsHandler: '*',
      });
      // The event below goes through $rootScope and reaches every cell. Skipping equal values
      // keeps the cells whose numbers did not change from notifying their followers.
      const aggregationText$ = ObservableValue.withOptions<string | null>(null, { distinctUntilChanged: true });
      const aggregationTitle$ = ObservableValue.withOptions<string | null>(null, { distinctUntilChanged: true });

      // Returns null if the field to aggregate by is not among the elements; text and title are
      // then null too. Counts are passed on as plain numbers, while aggregated values are
      // formatted for the field and the user.
      function describe() {
        const { aggregateBy } = view.getSettings();
        if (aggregateBy === COUNT) {
          return { name: $translate.instant('KANBAN_VIEW.VIEW_SETTINGS.COUNT_OPTION'), filtered: cell.filteredTotal, all: cell.total };
        }
        const listElement = findByShortId(CollectionService.getElements(), aggregateBy);
        if (!listElement) return null;
        // Users without a setting of their own get the decimal point.
        const decimalFormat = Number(AuthenticationService.getUserSettings().decimalFormat ?? decimalFormats.DECIMAL_POINT);
        const format = (number: number) => getFormattedNumberText({ listElement, number, decimalFormat });
        return { name: listElement.name, filtered: format(cell.filteredAggregation), all: format(cell.aggregation) };
      }

      function update() {
        const shown = describe();
        // A missing filter counts as 0 conditions. With 3 of 10 entries matching, the text is "3 /
        // 10" under a filter and "10" without one.
        const isFiltered = (CollectionService.getFilter()?.getTotal() ?? 0) > 0;
        const text = shown && (isFiltered ? `${shown.filtered} / ${shown.all}` : `${shown.all}`);
        aggregationText$.setValue(text);
        aggregationTitle$.setValue(shown && labelled(shown.name, text));
      }
      // The listeners only report later changes, so the first text has to be set here.
      update();
      // A listener on $rootScope outlives the scope of the component, so the function that removes
      // it must be called when that scope ends.
      onScopeEnd(
        $scope,
        $rootScope.$on('tavrin-kanban-view-aggregations-or-count-changed', update),
        CollectionService.onSelectedListElementsChanged(update),
      );

      expose($scope, {
        aggregationText$,
        aggregationTitle$,
        viewSettingsHandler,
        // List, fields and selection are read when the dialog is opened. Passing false for
        // nullable leaves out the choice of no aggregation, which the settings dialog does offer.
        getAggregationDialog: () =>
          $injector.get('KanbanAggregationSelectDialog')({
            list: CollectionService.getList() as List,
            elements: CollectionService.getElements(),
            aggregateBy: view.getSettings().aggregateBy,
            nullable: false,
          }),
      });
    },
  ),
});
