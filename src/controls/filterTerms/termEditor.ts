import type { ListFilter, ListFilterTerm } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement } from '../../shared/records';
import { isTermActive } from './isTermActive';

interface Bindings {
  filter: ListFilter;
  filterTerm: ListFilterTerm;
  list: List;
  listElements: readonly ListElement[];
  /** The container in which selection dialogs open as further pages. */
  dialogContainerKey?: string;
}

/** The scope that all editors have in common. */
interface TermEditor extends angular.IScope, Bindings {
  /** Writes values to the term, and notifies the subscribers of the filter. */
  change(values?: Record<string, unknown>): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    connectTermEditor: (scope: angular.IScope, attributes: angular.IAttributes) => TermEditor;
  }
}

lazyModule('tavrin.controls.filter').factory(
  'connectTermEditor',
  inject(['tavgularComponentBindings'], (tavgularComponentBindings) => (scope, attributes) => {
    const bindings = tavgularComponentBindings<Bindings>(scope, attributes, {
      filter: '*',
      filterTerm: '*',
      dialogContainerKey: '*',
      list: '*',
      listElements: '*',
    });
    return Object.assign(scope as TermEditor, bindings, {
      change(values: Record<string, unknown> = {}) {
        const { filter, filterTerm } = scope as TermEditor;
        Object.assign(filterTerm, values);
        filterTerm.active = isTermActive(filterTerm);
        filter.filterCriteriaChanged();
      },
    });
  }),
);

/** Creates the directive of an editor with the given template. */
export const editorDirective = (
  templateUrl: string,
  connect: (scope: angular.IScope, attributes: angular.IAttributes) => void,
): angular.IDirective => ({
  restrict: 'E',
  scope: {},
  templateUrl,
  controller: inject(['$scope', '$attrs'], (scope, attributes) => {
    connect(scope, attributes);
  }),
});
