/*
 * Shows one figure for a field below a table view and lets the user choose how it is calculated.
 * The view's element configuration holds the chosen id, which findAggregation turns into choice$.
 * The displayed text is computed from choice$, the field and the figures that the host passes in.
 * A new choice is written to the view and saved, and the view's change notification then updates
 * choice$, so the component does not set it directly.
 */
import { isEmpty, sortBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { type TableAggregation, tableViewAggregations, tableViewNumberAggregations } from '../../shared/constants/aggregations';
import { decimalFormats } from '../../shared/constants/formats';
import type { ListElement, TableAggregations } from '../../shared/records';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import { readElementConfig } from '../../shared/utils/views/elementConfig';
import type { ViewModel } from '../../workspaces/contracts';

interface Bindings {
  listElement$: ReadOnlyObservableValue<ListElement>;
  view$: ReadOnlyObservableValue<ViewModel>;
  aggregations$: ReadOnlyObservableValue<TableAggregations | null>;
}

/**
 * Sorted once for the selection dialog. The value of usual applies when a view has no valid choice
 * of its own.
 */
const numberAggregations = { options: sortBy(tableViewNumberAggregations, 'sortOrder'), usual: tableViewNumberAggregations.SUM };
const countAggregations = { options: sortBy(tableViewAggregations, 'sortOrder'), usual: tableViewAggregations.NOT_EMPTY };

/** Returns the aggregation for a view's `aggregationId`. Null means none. If the id is missing or unknown, returns the default. */
export function findAggregation(aggregationId: unknown, isNumber: boolean): TableAggregation | null {
  // Null has to be handled before the search. Otherwise find would miss it and the default would
  // replace the user's choice of no aggregation.
  if (aggregationId === null) return null;
  const { options, usual } = isNumber ? numberAggregations : countAggregations;
  return options.find(({ id }) => id === aggregationId) ?? usual;
}

/**
 * Shows the sum, minimum, maximum, average or count of a field over the entries of a view. A click selects the aggregation, and the
 * host then loads `aggregations` again. The element's content, such as the field's name, is shown before the number.
 */
module('tavrin.viewModi').component('tavrinAggregation', {
  templateUrl: '/templates/viewModi/tavrin-aggregation',
  transclude: true,
  controller: inject(
    [
      '$attrs',
      '$scope',
      '$translate',
      'AuthenticationService',
      'CollectionService',
      'TavrinStore',
      'tavgularComponentBindings',
      'tavrinLazyLoad',
    ],
    ($attrs, $scope, $translate, AuthenticationService, CollectionService, TavrinStore, tavgularComponentBindings, tavrinLazyLoad) => {
      const { listElement$, view$, aggregations$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        listElement$: '<',
        view$: '<',
        aggregations$: '<',
      });

      // The category is read once at the start, so isNumber and the set of options stay the same
      // even if listElement$ emits again.
      const category = TavrinStore.getEcMap()[listElement$.getValue().elementcategory];
      const isNumber = category.name === 'Number' || category.name === 'Formula';

      const choice$ = ObservableValue<TableAggregation | null>(null);
      // Does not use `getElementConfig`, which would change the view if the field has no configuration yet.
      const readChoice = () =>
        choice$.setValue(
          findAggregation(readElementConfig(view$.getValue().getSettings(), listElement$.getValue())?.aggregationId, isNumber),
        );
      // Starts as an empty function, so that the first run below and an early end of the scope can
      // call it without a check.
      let unfollowView = () => {};
      const unfollow = ObservableValue.stream([view$, listElement$], (view) => {
        // Drops the subscription to the previous view first. Otherwise that view would go on
        // calling readChoice, and each new field would add one more listener.
        unfollowView();
        unfollowView = view.onChange(readChoice);
        readChoice();
      });
      onScopeEnd($scope, () => {
        unfollow();
        unfollowView();
      });

      function describe(aggregations: TableAggregations, listElement: ListElement, choice: TableAggregation) {
        // Numbers and counts have separate keys. A field with the uuid f1 is looked up as
        // f1_number_agg if it is a number or formula, and as f1_agg otherwise.
        const key = `${listElement.uuid}${isNumber ? '_number_agg' : '_agg'}`;
        // Missing figures count as 0. A figure that arrives as the text 12.50 becomes 12.5.
        const [after, before, percent] = [aggregations.aggregateAfter, aggregations.aggregateBefore, aggregations.aggregatePercent].map(
          (figures) => Number.parseFloat(String(figures?.[key] ?? 0)),
        );
        // Converted to a number, because the strict comparison with DECIMAL_COMMA below would fail
        // for a setting stored as text.
        const decimalFormat = Number(AuthenticationService.getUserSettings().decimalFormat ?? decimalFormats.DECIMAL_POINT);
        const format = (number: number) => (isNumber ? getFormattedNumberText({ listElement, number, decimalFormat }) : String(number));
        const isFiltered = (CollectionService.getFilter()?.getTotal() ?? 0) > 0;
        const name = $translate.instant(choice.translateId);

        // Numbers show an icon for the aggregation, so their title is just its name. Counts have
        // no icon, so their title also contains the figure.
        let title = isNumber ? name : labelled(name, after);
        // With a filter, the title relates the shown figure to the one before filtering. A percent
        // of 12.5 is written as 12,5 for users with a decimal comma. Replacing one point is
        // enough, since a number has no more than one.
        if (isFiltered) {
          // A percentage does not use the field's own format, such as a currency.
          const percentage = String(percent).replace('.', decimalFormat === decimalFormats.DECIMAL_COMMA ? ',' : '.');
          title = $translate.instant('TABLE_VIEW.AGGREGATION.FILTERED_TITLE', { percentage, amount: format(before) });
        }
        return { isFiltered, text: format(after), iconClassNames: isNumber ? choice.iconClass : '', title };
      }

      // The value of aggregation$ is null while there are no figures, if they are an empty object,
      // or if the user chose none. This lets describe rely on all of its arguments.
      expose($scope, {
        listElement$,
        showAggregation: !category.isStatic,
        aggregation$: computed($scope, [aggregations$, listElement$, choice$], (aggregations, listElement, choice) =>
          aggregations && !isEmpty(aggregations) && choice ? describe(aggregations, listElement, choice) : null,
        ),
        // Built anew on each call, so that the dialog starts with the current choice.
        AggregationSelectDialog: () =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'TavrinUiSelectDialog',
          )({
            key: 'id',
            titleTranslateId: 'KANBAN_VIEW.VIEW_SETTINGS.AGGREGATION',
            options: (isNumber ? numberAggregations : countAggregations).options,
            initialOption: choice$.getValue(),
            nullable: true,
            nullOptionTitle: $translate.instant('PROFILE.SETTINGS.SOUND.DISABLED'),
            getTitleForOption: ({ translateId }: TableAggregation) => $translate.instant(translateId),
            getIconClassNamesForOption: ({ iconClass }: TableAggregation) => iconClass,
          }),
        // Stores null and not undefined for no aggregation, because a missing id would be read as
        // the default again. The promise of the save is returned to the caller.
        setAggregation(choice: TableAggregation | null) {
          const view = view$.getValue();
          view.setElementConfig(listElement$.getValue(), { aggregationId: choice?.id ?? null });
          return view.save();
        },
      });
    },
  ),
});
