/*
 * Edits a filter over virtual fields with the `ListFilter` class and the term editors of real
 * lists. Proxies let the keys pass as ids: `elementKey` is copied to `elementId` when a tree is
 * read, and turned back when it is published. Data flows both ways through `virtualFilterTree$`,
 * so the dialog remembers its last published tree and ignores it when it comes back. Any other
 * tree replaces the working filter.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTerm, FilterTree, ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { isMultiLevelFilter } from '../../shared/utils/filters/filterTrees';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { ListFilter, VirtualElement } from '../contracts';

const withKeyAsIds = <Keyed extends { key: string }>(keyed: Keyed) => ({ ...keyed, id: keyed.key, shortId: keyed.key, uuid: keyed.key });

/** Returns a field for the term editors, in which the keys are used as ids. */
function toProxy(element: VirtualElement): ListElement {
  const categories = element.elementData?.predefinedCategories;
  // The categories need ids as well, since the editors compare those. A field without categories
  // does not get an empty array, so it stays recognizable as such.
  const elementData = { ...element.elementData, ...(categories && { predefinedCategories: categories.map(withKeyAsIds) }) };
  // the editors only compare ids, and read nothing that a virtual field lacks
  return { ...withKeyAsIds(element), elementData } as unknown as ListElement;
}

function mapTopTerms(tree: FilterTree, convert: (term: FilterTerm) => FilterTerm): FilterTree {
  // An OR is used only if there is no AND beside it. An empty tree becomes an AND node without
  // terms, and just the terms of the chosen node are converted.
  const operator = tree.OR && !tree.AND ? 'OR' : 'AND';
  return { [operator]: { TERMS: (tree[operator]?.TERMS ?? []).map(convert) } };
}

const parameterTypes = {
  virtualElements: { type: 'array' },
  virtualFilterTree$: { type: 'object' },
  offerToClearFilter: { type: 'boolean', default: false },
} as const;

/** Edits a filter over virtual fields. Every change is written to `virtualFilterTree$` immediately. */
lazyModule('tavrin.dialogs').factory(
  'VirtualFilterDialog',
  inject(
    ['$translate', 'AuthenticationService', 'ListFilter', 'TavrinStore', 'TavrinUiDialogService', 'tavrinLazyLoad'],
    ($translate, AuthenticationService, ListFilterClass, TavrinStore, TavrinUiDialogService, tavrinLazyLoad) => (parameters) => {
      const { virtualElements, virtualFilterTree$, offerToClearFilter } = validateParameters(parameters, parameterTypes);
      const elements = virtualElements.map(toProxy);

      function toWorkingFilter(tree: FilterTree): ListFilter {
        // The key is a string despite the cast. It matches the proxies, whose `id` is the same
        // key.
        const filterTree = mapTopTerms(tree, (term) => ({ ...term, elementId: term.elementKey as number }));
        const userId = AuthenticationService.currentUser$.getValue()?.id;
        const filter = ListFilterClass.deserializeFromJSON({
          // the filter belongs to no list, and is never saved as one
          filterAsJSON: { listId: 'virtual' as unknown as number, userId, name: 'Virtual Filter', isPublic: false, filterTree },
          listElements: elements,
        })!;
        const text = elements.find((element) => getElementCategoryName(element, TavrinStore.getEcMap()) === 'Textfield');
        // Starts an empty filter with a text term, so there is something to fill in. This happens
        // before `onChange` is registered, so merely opening the dialog does not publish it.
        if (text && filter.findTerms().length === 0) filter.addTerm(text);
        return filter;
      }

      return TavrinUiDialogService.createDialog({
        title: $translate.instant('FILTERS.FILTERS_POPUP.TITLE'),
        templateUrl: '/lazy-modules/tavrin.dialogs/virtual-filter-dialog',
        dialogClassNames: ['tavrin-ui-dialog--medium'],
        isForm: false,
        resolve: { termEditors: tavrinLazyLoad.load('tavrin.controls.filter') },
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          // Placeholder until the stream below delivers a tree, so that `filter$` has a value from
          // the start.
          const filter$ = ObservableValue(toWorkingFilter({}));
          let published: FilterTree | undefined;
          // Does nothing at first, so it can be called before any filter has been followed.
          let stopPublishing = () => {};

          // The tree can be cleared on the page while the dialog is docked.
          const stopFollowing = virtualFilterTree$.stream((tree) => {
            // Compares by identity. Without this, each edit would come back as a new tree and
            // replace the filter, and the editors with it, while the user is typing.
            if (published && tree === published) return;
            // The old filter must stop publishing before it is replaced, or a late change to it
            // could overwrite the new tree.
            stopPublishing();
            const filter = toWorkingFilter(tree ?? {});
            filter$.setValue(filter);
            stopPublishing = filter.onChange(() => {
              // Has to be assigned before `setValue`, because the check above may run during that
              // call. A term with the `elementId` "stage" is published with the `elementKey`
              // "stage".
              published = mapTopTerms(filter.buildFilterCriteria(), ({ elementId, ...term }) => ({ ...term, elementKey: elementId }));
              virtualFilterTree$.setValue(published);
            });
          });
          // `stopPublishing` is reassigned for each new filter. The arrow function reads it at the
          // end, whereas passing it directly would keep an outdated one.
          onScopeEnd($scope, stopFollowing, () => stopPublishing());

          expose($scope, {
            elements,
            offerToClearFilter,
            dialogContainerKey: $dialog.containerKey,
            /** An array with one item, so that the template is rendered again for another filter. */
            editedFilters$: computed($scope, [filter$], (filter) => [filter]),
            isMultiLevel$: computed($scope, [virtualFilterTree$], isMultiLevelFilter),
            AddFilterTermDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.controls.filter',
                'AddFilterTermDialog',
              )({ elements, includeTermToFilterAllElements: false }),
            addTerm({ element }: { element: ListElement }) {
              // A new term that is not active yet does not affect the result, so nothing is
              // announced until the user completes it.
              if (filter$.getValue().addTerm(element).active) filter$.getValue().filterCriteriaChanged();
            },
            // Leaves the terms of the primary fields instead of none, and announces the change
            // once, after both steps.
            reset() {
              const filter = filter$.getValue();
              filter.removeTerms();
              filter.addTerms(elements.filter(({ isPrimary }) => isPrimary));
              filter.filterCriteriaChanged();
            },
          });
        }),
      });
    },
  ),
);
