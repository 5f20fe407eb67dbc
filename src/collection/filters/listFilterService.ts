/*
 * Decides which comparisons a field category offers and which texts are highlighted in the entries
 * of a view. Filter terms take their comparisons and savable values from here, while the
 * highlights are worked out from the collection's current filter whenever the selected filter
 * changes. The pseudo field that stands for all fields is shared state on the service. It is null
 * until initFilterAllElements runs, and terms saved on it can only be matched to it after that.
 */
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { allElementsFilterId } from '../../shared/constants/filters';
import type { ElementCategoryName, ListElement } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { ListFilterService, ListFilterTermModusName } from '../contracts';

const texts: ListFilterTermModusName[] = ['CONTAINS', 'STARTS_WITH', 'ENDS_WITH', 'EQUALS', 'EMPTY'];
const numbers: ListFilterTermModusName[] = ['LESS_THAN', 'GREATER_THAN', 'EQUALS', 'EMPTY'];

/** The comparisons of each type of field. The first one is the default. */
const modiByCategory: Partial<Record<ElementCategoryName, ListFilterTermModusName[]>> = {
  Textfield: texts,
  Link: texts,
  Files: texts,
  Number: numbers,
  Formula: numbers,
  Hierarchy: numbers,
  References: ['CONTAINS', 'EQUALS', 'EMPTY'],
  Categories: ['CONTAINS', 'EQUALS', 'EMPTY'],
  Persons: ['CONTAINS', 'EQUALS', 'EMPTY', 'CONTAINS_CURRENT_USER'],
  Checkbox: ['EQUALS'],
  Created_by: ['EQUALS'],
  Updated_by: ['EQUALS'],
  Deprecated_by: ['EQUALS'],
  Subentries: [],
  Date: [],
  Created_at: [],
  Updated_at: [],
  Deprecated_at: [],
};

module('tavrin.collection').factory(
  'ListFilterService',
  inject(['$translate', 'CollectionService', 'ListFilterTermModus'], ($translate, CollectionService, { MODI }) => {
    const highlightedFilterStrings$ = ObservableValue<Record<number, string[]>>({});

    const service: ListFilterService = {
      highlightedFilterStrings$,
      filterAllElements: null,
      // A repeated call replaces the pseudo field. Its category comes from the caller, so that
      // decides which comparisons and filter keys its terms get.
      initFilterAllElements({ id: elementcategory }) {
        service.filterAllElements = { id: allElementsFilterId, name: $translate.instant('FILTERS.ANY_ELEMENT'), elementcategory };
        return service.filterAllElements;
      },
      // An empty list in the table stays empty, so Date offers nothing, whereas a category without
      // an entry falls back to CONTAINS.
      getModiForElementcategory: ({ name }) => (modiByCategory[name] ?? ['CONTAINS']).map((modus) => MODI[modus]),
      // Keys that the object lacks are left out instead of being set to undefined. With filterKeys
      // ['text'], { text: 'a', ancestor: x } becomes { text: 'a' }.
      getFilterableProperties: (object, { filterKeys }) =>
        Object.fromEntries(
          filterKeys.filter((key) => Object.hasOwn(object, key)).map((key) => [key, (object as Record<string, unknown>)[key]]),
        ),
      getTermStringsForTerm: ({ text }) => (text ? [text as string] : []),
      getActiveTermStringsForTermTreeNode: (node, element) =>
        node
          .getActiveTerms()
          .filter((term) => !element || term.element.id === element.id)
          .flatMap(service.getTermStringsForTerm),
    };

    /** Returns the texts to highlight in the entries of a view. */
    function findHighlightedStrings(): Record<number, string[]> {
      const filter = CollectionService.getFilter();
      if (!filter || isFilterEmpty(filter.buildFilterCriteria())) return {};
      const everywhere = service.filterAllElements ? filter.getActiveTermStrings(service.filterAllElements) : [];
      // If field 7 has 'foo' and the pseudo field has 'bar', field 7 gets ['foo', 'bar'] and field
      // 8 gets ['bar'].
      const stringsOf = (element: ListElement) => [...filter.getActiveTermStrings(element), ...everywhere];
      return Object.fromEntries(CollectionService.getElements().map((element) => [element.id, stringsOf(element)]));
    }
    CollectionService.onSelectedFilterChanged(() => highlightedFilterStrings$.setValue(findHighlightedStrings()));

    return service;
  }),
);
