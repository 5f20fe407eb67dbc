import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { allElementsFilterId } from '../../shared/constants/filters';
import type { EntryRestrictions } from '../../shared/records';
import { getAllFilterTerms } from '../../shared/utils/filters/filterTrees';

interface Bindings {
  listId$: ReadOnlyObservableValue<number | undefined>;
  entryRestrictions$: ObservableValue<EntryRestrictions | null | undefined>;
}

/** Edits the filter that determines which entries a member can see. */
lazyModule('tavrin.dialogs').component('entryRestrictionControl', {
  templateUrl: '/lazy-modules/tavrin.dialogs/entry-restriction-control',
  controller: inject(
    [
      '$attrs',
      '$scope',
      '$translate',
      'DefaultListFilter',
      'ListFilter',
      'ListFilterService',
      'tavgularComponentBindings',
      'TavrinConfirmService',
      'tavrinLazyLoad',
      'TavrinStore',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $attrs,
      $scope,
      $translate,
      DefaultListFilter,
      ListFilter,
      ListFilterService,
      tavgularComponentBindings,
      TavrinConfirmService,
      tavrinLazyLoad,
      TavrinStore,
      WorkspacesAndListsLiveCache,
    ) => {
      const { listId$, entryRestrictions$: restriction$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        listId$: '$',
        entryRestrictions$: '=',
      });
      const { value$: elements$ } = loadResource($scope, { subscribe: listId$.onChange }, async () => {
        const listId = listId$.getValue();
        return listId ? TavrinStore.elements({ listId }).load() : [];
      });
      const terms$ = computed($scope, [restriction$], (restriction) => getAllFilterTerms(restriction?.filter));

      async function getFilterDialog() {
        const [listId, listElements] = [listId$.getValue(), elements$.getValue()];
        if (!listId || !listElements?.length) return null;

        // The filter editor drops terms for archived fields, which could silently let the member see more entries.
        const knownIds = new Set<number | undefined>([allElementsFilterId, ...listElements.map(({ id }) => id)]);
        const count = terms$.getValue().filter(({ elementId }) => !knownIds.has(elementId)).length;
        const question = {
          title: $translate.instant('SHARING.HIDDEN_TERMS.TITLE'),
          text: $translate.instant('SHARING.HIDDEN_TERMS.TEXT', { count }),
        };
        if (count > 0 && !(await TavrinConfirmService.confirmAsBoolean(question))) return null;

        // Needed because only the list page sets this up, while this dialog can also be opened from the home screen.
        const textCategory = Object.values(TavrinStore.getEcMap()).find(({ name }) => name === 'Textfield');
        if (textCategory && !ListFilterService.filterAllElements) ListFilterService.initFilterAllElements(textCategory);

        const list = await WorkspacesAndListsLiveCache.getList({ id: listId });
        if (!list) return null;
        const filterTree = restriction$.getValue()?.filter;
        const stored = filterTree && ListFilter.deserializeFromJSON({ filterAsJSON: { listId, filterTree }, listElements });
        return tavrinLazyLoad.makeDialog(
          'tavrin.dialogs',
          'SelectedFilterDialog',
        )({
          list,
          listElements,
          filter: stored ?? DefaultListFilter(null, list, listElements),
          offerToSaveFilter: false,
          onFilterChanged: (filter) =>
            restriction$.setValue(filter?.getTotal() ? { ...restriction$.getValue(), filter: filter.buildFilterCriteria() } : null),
        });
      }

      expose($scope, {
        getFilterDialog,
        displayText$: computed($scope, [terms$], ({ length }) =>
          $translate.instant(length ? 'FILTER_TERMS_COUNT' : 'NO_RESTRICTIONS', { count: length }),
        ),
      });
    },
  ),
});
