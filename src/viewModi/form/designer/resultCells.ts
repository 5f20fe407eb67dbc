/*
 * Hands the list, the columns' elements and one entry to the template of a result row. The list
 * and elements go through as they are, while the entry takes a detour that holds back repeats.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { List, ListElement, ListEntry } from '../../../shared/records';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  entry$: ReadOnlyObservableValue<ListEntry>;
  elements$: ReadOnlyObservableValue<ListElement[]>;
}

/** Shows the cells of one row of the results. Scrolling passes the same entry again and again, which redraws nothing. */
lazyModule('tavrin.viewModi.form.designer').component('tavrinFormViewResultCells', {
  templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/result-cells',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { list$, entry$, elements$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { list$: '<', entry$: '$', elements$: '<' });
    // The function returns the entry unchanged; the computed value exists only for
    // `distinctUntilChanged`, without which each scroll step would reach the template.
    expose($scope, { list$, elements$, entry$: computed($scope, [entry$], (entry) => entry, { distinctUntilChanged: true }) });
  }),
});
