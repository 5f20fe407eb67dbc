/*
 * Loads the views of the list that an element belongs to, keeps those that depend on the element
 * and lets the user open one. A change of the element reloads the views and also filters them
 * anew. The template receives copies of the views, extended with what it needs to show them.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, View } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { dependsOnElement } from '../../shared/utils/views/elementDependency';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  element$: ReadOnlyObservableValue<ListElement>;
  /**
   * Optional. Views for which it returns true are left out, even if they depend on the element.
   */
  excludeIf?(locals: { view: View }): boolean;
}

/** Shows the views of a list that use a field, and would be affected by deleting it. */
lazyModule('tavrin.dialogs').component('tavrinElementDependentViews', {
  templateUrl: '/templates/viewModi/tavrin-element-dependent-views',
  controller: inject(
    ['$attrs', '$scope', '$state', 'appConfig', 'TavrinStore', 'tavgularComponentBindings', 'utils'],
    ($attrs, $scope, $state, appConfig, TavrinStore, tavgularComponentBindings, utils) => {
      const { list$, element$, excludeIf } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        element$: '<',
        excludeIf: '?&',
      });
      // The list id is read from the element at each load, so an element of another list leads to
      // the views of that list.
      const { value$ } = loadResource($scope, { subscribe: (reload) => element$.onChange(reload) }, () =>
        TavrinStore.listViews({ listId: element$.getValue().listId }).load(),
      );

      // Gives an empty array as long as no views have been loaded.
      expose($scope, {
        views$: computed($scope, [value$, element$], (views, element) =>
          (views ?? [])
            .filter(
              (view) => !excludeIf?.({ view }) && dependsOnElement(view, element, getElementCategoryName(element, TavrinStore.getEcMap())),
            )
            .map((view) => ({
              ...view,
              iconClassNames: utils.getIconClassNamesForViewType(view.type),
              isSupported: appConfig.get('isListViewTypeSupported')(view.type),
            })),
        ),
        openView: ({ shortId }: View) => $state.go('list', { listShortId: list$.getValue().shortId, v: shortId }),
      });
    },
  ),
});
