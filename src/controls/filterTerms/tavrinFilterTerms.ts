/*
 * Shows the terms of a filter with their operator, and picks the matching editor for each term.
 * The filter owns the state: terms and operator are changed in place, and the observables here
 * mirror them for the template. The operator is synchronised in both directions through the
 * filter's notifications, whereas the list of terms is watched on the scope. Changes that affect
 * the result end with filterCriteriaChanged, which is skipped if a term was inactive and stays so.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import type { ListFilter, ListFilterOperator, ListFilterTerm, ListFilterTermModus } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ElementCategoryName, List, ListElement } from '../../shared/records';
import { isTermActive } from './isTermActive';

/** The editor for each element category. */
const editors: Partial<Record<ElementCategoryName, string>> = {
  Textfield: 'text',
  Files: 'text',
  Link: 'link',
  Checkbox: 'checkbox',
  Date: 'date',
  Created_at: 'date',
  Updated_at: 'date',
  Deprecated_at: 'date',
  Categories: 'categories',
  Number: 'number',
  Formula: 'number',
  Persons: 'persons',
  Created_by: 'persons',
  Updated_by: 'persons',
  Deprecated_by: 'persons',
  References: 'references',
  Dependencies: 'references',
  Hierarchy: 'hierarchy',
  Subentries: 'subentries',
};

interface Bindings {
  filter: ListFilter;
  list: List;
  listElements: readonly ListElement[];
  /** The container in which selection dialogs open as further pages. */
  dialogContainerKey?: string;
}

/** Edits the terms of a filter in place. The host has to subscribe to the filter's changes. */
lazyModule('tavrin.controls.filter').directive(
  'tavrinFilterTerms',
  inject(
    ['CollectionService', 'ListFilterOperators', 'SelectFilterModusDialog', 'tavgularComponentBindings'],
    (CollectionService, ListFilterOperators, SelectFilterModusDialog, tavgularComponentBindings) => ({
      restrict: 'E',
      scope: {},
      templateUrl: '/lazy-modules/tavrin.controls.filter/tavrin-filter-terms',
      controller: inject(['$scope', '$attrs'], ($scope, $attrs) => {
        const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
          filter: '*',
          list: '*',
          listElements: '*',
          dialogContainerKey: '*',
        });
        const { filter } = bindings;

        const filterOperator$ = ObservableValue<ListFilterOperator>(filter.getTermTree().operator);
        onScopeEnd(
          $scope,
          filterOperator$.onChange((operator) => {
            const node = filter.getTermTree();
            // A notification from the filter sets the observable, which can lead back here with
            // the operator that the filter already has. Returning early keeps the two
            // subscriptions from triggering each other endlessly.
            if (operator.serverName === node.operator.serverName) return;
            node.operator = operator;
            filter.filterCriteriaChanged();
          }),
          filter.onChange(() => filterOperator$.setValue(filter.getTermTree().operator)),
        );

        // the filter does not notify when terms are added
        const terms$ = ObservableValue<ListFilterTerm[]>(filter.findTerms());
        // Compares the items rather than the array, so it does not matter if findTerms returns a
        // new array each time. Added, removed and reordered terms are noticed, but edits inside a
        // term are not.
        $scope.$watchCollection(
          () => filter.findTerms(),
          (terms) => terms$.setValue([...terms]),
        );

        expose($scope, {
          ...bindings,
          terms$,
          operators$: ObservableValue(Object.values(ListFilterOperators)),
          filterOperator$,
          SelectFilterModusDialog,
          // Yields undefined for a category without an entry in the table, so a new category needs
          // one to get an editor.
          getEditor: ({ elementcategory }: ListFilterTerm) => editors[elementcategory.name],
          // Only elements with a listId are passed to the service; others get the general filter
          // icon.
          getIcon: ({ element }: ListFilterTerm) =>
            'listId' in element ? CollectionService.getIconClassNamesForListElement(element) : 'tvi tvi-filter',
          getFilterTermTranslateId: ({ modus, negated }: ListFilterTerm) => (negated ? modus?.negatedTranslateId : modus?.translateId),

          selectFilterModus(term: ListFilterTerm, modus: ListFilterTermModus, negated: boolean) {
            if (term.modus?.serverName === modus.serverName && term.negated === negated) return;
            // Has to be read before the new modus is assigned. If a term without a value goes from
            // EMPTY to a modus that needs one, active turns from true to false, and the entries
            // must be filtered again although the term no longer counts.
            const wasActive = term.active;
            Object.assign(term, { modus, negated });
            term.active = isTermActive(term);
            // notify when a term becomes inactive, too
            if (term.active || wasActive) filter.filterCriteriaChanged();
          },

          removeFilterTerm(term: ListFilterTerm) {
            // The last term cannot be removed, so at least one stays available for editing.
            if (filter.findTerms().length <= 1) return;
            filter.removeTerm(term);
            // An inactive term did not restrict anything, so its removal needs no notification.
            // The watch above still updates the list.
            if (term.active) filter.filterCriteriaChanged();
          },
        });
      }),
    }),
  ),
);
