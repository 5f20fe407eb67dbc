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

      const reloadPage = () => {
        if (!hasEnded) Promise.resolve(preventLoop(() => $state.reload('list'))).catch(() => {});
      };

      const isThere = ({ id }: ElementCategory, elements: readonly ListElement[]) =>
        // the title is a text too, and no view is content with it alone
        elements.some(({ elementcategory, isPrimary }) => elementcategory === id && !isPrimary);
      const stopFollowing = TavrinStore.elements({ listId: list.id }).subscribe(
        ({ elements }) => {
          // what is made here only counts once the server has it
          if (creationInProgress$.getValue() || missingElementcategories$.getValue().length === 0) return;
          missingElementcategories$.setValue(missingElementcategories$.getValue().filter((category) => !isThere(category, elements)));
          if (missingElementcategories$.getValue().length === 0) reloadPage();
        },
        { catchUp: true },
      );
      onScopeEnd($scope, stopFollowing);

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
          reloadPage();
          return outcomes.map((outcome) => (outcome as PromiseFulfilledResult<ListElement>).value);
        },
      });
    },
  ),
});
