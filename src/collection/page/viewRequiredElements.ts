import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ElementCategory, List, ListElement } from '../../shared/records';

/** In the place of a view that needs fields which the list lacks: names them, and makes them in one step. */
module('tavrin.viewModi').component('tavrinViewRequiredElements', {
  templateUrl: '/templates/viewModi/tavrin-view-required-elements',
  controller: inject(
    [
      '$attrs',
      '$q',
      '$scope',
      '$state',
      'CollectionService',
      'EndlessLoopPrevention',
      'ListElementGenerator',
      'ObservableValue',
      'TavrinStore',
      'tavgularComponentBindings',
    ],
    (
      $attrs,
      $q,
      $scope,
      $state,
      CollectionService,
      EndlessLoopPrevention,
      ListElementGenerator,
      ObservableValue,
      TavrinStore,
      tavgularComponentBindings,
    ) => {
      const bindings = tavgularComponentBindings($scope, $attrs, {
        missingElementcategories$: '<',
        list: '*',
        listElements: '*',
      } as const);
      const { missingElementcategories$, listElements } = bindings;
      const list: List = bindings.list;
      const creationInProgress$ = ObservableValue<boolean>(false);
      const preventLoop = EndlessLoopPrevention({ key: 'reloadStateAfterRequiredElementsWereCreated', max: 2, timeout: 1000 });

      TavrinStore.entries({ listId: list.id })
        .count()
        .then(({ total, filteredTotal }) => {
          CollectionService.setEntriesCount(total);
          CollectionService.setFilteredEntriesCount(filteredTotal);
        })
        // the notice does not need the numbers
        .catch(() => {})
        .finally(() => CollectionService.setCollectionLoadingTo(false));

      const createElement = (elementcategory: ElementCategory) =>
        TavrinStore.dispatch<ListElement>(
          TavrinStore.elements({ listId: list.id }).create(ListElementGenerator.createListElementFor({ elementcategory, listElements })),
        );

      Object.assign($scope, {
        list,
        missingElementcategories$,
        creationInProgress$,
        getIconClassNamesForElementcategory: CollectionService.getIconClassNamesForElementcategory,

        createRequiredElements() {
          if (creationInProgress$.getValue()) return undefined;
          creationInProgress$.setValue(true);
          return $q
            .all((missingElementcategories$.getValue() as ElementCategory[]).map(createElement))
            .then((elements) => {
              Promise.resolve(preventLoop(() => $state.reload('list'))).catch(() => {});
              return elements;
            })
            .finally(() => creationInProgress$.setValue(false));
        },
      });
    },
  ),
});
