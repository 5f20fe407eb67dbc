import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ElementCategory, List, ListElement } from '../../shared/records';

/** In the place of a view that needs fields which the list lacks: names them, and makes them in one step. */
module('tavrin.viewModi').component('tavrinViewRequiredElements', {
  templateUrl: '/templates/viewModi/tavrin-view-required-elements',
  controller: inject(
    [
      '$attrs',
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
      const { listElements } = bindings;
      const list: List = bindings.list;
      const missingElementcategories$ = ObservableValue<ElementCategory[]>([...bindings.missingElementcategories$.getValue()]);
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

      let hasEnded = false;
      onScopeEnd($scope, () => {
        hasEnded = true;
      });

      async function createElement(elementcategory: ElementCategory) {
        const element = await TavrinStore.dispatch<ListElement>(
          TavrinStore.elements({ listId: list.id }).create(ListElementGenerator.createListElementFor({ elementcategory, listElements })),
        );
        // should another one fail, the next attempt makes that one alone
        missingElementcategories$.setValue(missingElementcategories$.getValue().filter((category) => category !== elementcategory));
        return element;
      }

      expose($scope, {
        list,
        missingElementcategories$,
        creationInProgress$,
        getIconClassNamesForElementcategory: CollectionService.getIconClassNamesForElementcategory,

        async createRequiredElements() {
          if (creationInProgress$.getValue()) return undefined;
          creationInProgress$.setValue(true);
          const outcomes = await Promise.allSettled(missingElementcategories$.getValue().map(createElement));
          creationInProgress$.setValue(false);
          // whoever sends the changes has told why; the row can be used again
          if (outcomes.some(({ status }) => status === 'rejected')) return undefined;
          if (!hasEnded) Promise.resolve(preventLoop(() => $state.reload('list'))).catch(() => {});
          return outcomes.map((outcome) => (outcome as PromiseFulfilledResult<ListElement>).value);
        },
      });
    },
  ),
});
