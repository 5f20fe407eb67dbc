/*
 * Stands in the place of a view that lacks fields, and reloads the list state once none is missing
 * any more. Its own record of missing categories shrinks in two ways: the user creates the fields
 * here, or a change from the store brings them. The flag for a running creation keeps the two
 * apart, so a creation that succeeds leads to one reload, made by `createRequiredElements`, and
 * not to another by the subscription.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { ElementCategory, List, ListElement } from '../../shared/records';

interface Bindings {
  missingElementcategories$: ReadOnlyObservableValue<readonly ElementCategory[]>;
  list: List;
  listElements: ListElement[];
}

/** Shown instead of a view whose required fields are missing. Lists these fields and offers to create them. */
module('tavrin.viewModi').component('tavrinViewRequiredElements', {
  templateUrl: '/templates/viewModi/tavrin-view-required-elements',
  controller: inject(
    [
      '$attrs',
      '$scope',
      '$state',
      '$translate',
      'CollectionService',
      'EndlessLoopPrevention',
      'ListElementGenerator',
      'TavrinStore',
      'tavgularComponentBindings',
    ],
    (
      $attrs,
      $scope,
      $state,
      $translate,
      CollectionService,
      EndlessLoopPrevention,
      ListElementGenerator,
      TavrinStore,
      tavgularComponentBindings,
    ) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        missingElementcategories$: '<',
        list: '*',
        listElements: '*',
      });
      const { listElements } = bindings;
      const list = bindings.list;
      // The binding is read once, so later changes of it do not arrive here.
      const missingElementcategories$ = ObservableValue<ElementCategory[]>([...bindings.missingElementcategories$.getValue()]);
      const creationInProgress$ = ObservableValue<boolean>(false);
      const preventLoop = EndlessLoopPrevention({ key: 'reloadStateAfterRequiredElementsWereCreated', max: 2, timeout: 1000 });

      // Loading ends in `finally`, so a failed count does not leave the page in its loading state.
      TavrinStore.entries({ listId: list.id })
        .count()
        .then(({ total, filteredTotal }) => {
          CollectionService.setEntriesCount(total);
          CollectionService.setFilteredEntriesCount(filteredTotal);
        })
        // this notice does not need the counts
        .catch(() => {})
        .finally(() => CollectionService.setCollectionLoadingTo(false));

      let hasEnded = false;
      onScopeEnd($scope, () => {
        hasEnded = true;
      });

      const reloadPage = () => {
        // A creation can finish after the user has left, and must not reload then.
        // `Promise.resolve` accepts a plain value as well as a promise, and a rejected reload is
        // ignored.
        if (!hasEnded) Promise.resolve(preventLoop(() => $state.reload('list'))).catch(() => {});
      };

      const isThere = ({ id }: ElementCategory, elements: readonly ListElement[]) =>
        // the title is a text field too, but it does not satisfy any view
        elements.some(({ elementcategory, isPrimary }) => elementcategory === id && !isPrimary);
      const stopFollowing = TavrinStore.elements({ listId: list.id }).subscribe(
        ({ elements }) => {
          // fields that are created here count only once the server has them
          if (creationInProgress$.getValue() || missingElementcategories$.getValue().length === 0) return;
          // If Date and Subentries are missing and a change brings a Date field, Subentries
          // remains and nothing reloads yet. Once the record is empty, the check above stops later
          // changes from reloading again.
          missingElementcategories$.setValue(missingElementcategories$.getValue().filter((category) => !isThere(category, elements)));
          if (missingElementcategories$.getValue().length === 0) reloadPage();
        },
        { catchUp: true },
      );
      onScopeEnd($scope, stopFollowing);

      /** Only wikis need a text field, for the formatted text of their pages. */
      const isForPages = ({ name }: ElementCategory) => name === 'Textfield';

      // Text fields get the first free name: if the translation is Notes, and Notes and Notes 2
      // exist, the loop ends with Notes 3. Other fields take the translated name of their
      // category, even if it is in use.
      function getNewName(category: ElementCategory): string {
        if (!isForPages(category)) return $translate.instant(category.translateId);
        const notes = $translate.instant('NEW_LIST_TEMPLATE.ELEMENTS.NOTES');
        let name = notes;
        for (let number = 2; listElements.some((element) => element.name === name); number++) name = `${notes} ${number}`;
        return name;
      }

      async function createElement(elementcategory: ElementCategory) {
        const name = getNewName(elementcategory);
        const generated = ListElementGenerator.createListElementFor({ elementcategory, listElements, name });
        // Overrides the text type of the generated field, but keeps its other business data.
        if (isForPages(elementcategory)) generated.businessData = { ...generated.businessData, textType: textTypes.HTML };
        // A rejection here skips the removal below, so the category stays missing. The removal
        // reads the record anew after the wait, so fields that are created in parallel do not undo
        // each other's removal.
        const element = await TavrinStore.dispatch<ListElement>(TavrinStore.elements({ listId: list.id }).create(generated));
        // if another field fails, the next attempt creates only the missing ones
        missingElementcategories$.setValue(missingElementcategories$.getValue().filter((category) => category !== elementcategory));
        return element;
      }

      expose($scope, {
        list,
        missingElementcategories$,
        creationInProgress$,
        getNewName,
        getIconClassNamesForElementcategory: CollectionService.getIconClassNamesForElementcategory,

        // Resolves to the new fields, or to undefined if a creation is already running or a field
        // fails. A failure does not take back the fields that were created.
        async createRequiredElements() {
          if (creationInProgress$.getValue()) return undefined;
          // Set before the first wait, so that a second call cannot slip past the check.
          creationInProgress$.setValue(true);
          // Unlike `Promise.all`, this waits for the other fields after a failure, so the flag
          // stays on until no creation is running.
          const outcomes = await Promise.allSettled(missingElementcategories$.getValue().map(createElement));
          creationInProgress$.setValue(false);
          // the action queue has reported the failure; the user can try again
          if (outcomes.some(({ status }) => status === 'rejected')) return undefined;
          reloadPage();
          // No outcome is rejected at this point, so the cast holds. The order is that of the
          // missing categories, not of completion.
          return outcomes.map((outcome) => (outcome as PromiseFulfilledResult<ListElement>).value);
        },
      });
    },
  ),
});
