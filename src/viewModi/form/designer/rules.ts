/** Functions with which the editor changes the conditional logic of a page. Each returns a new record. */

import { cloneDeepWith, keyBy, pick, sortBy } from 'lodash-es';
import type { ConditionalLogicBlock, FormControl, FormPage } from '../../../forms/contracts';
import type { FilterOperatorName } from '../../../shared/constants/filters';
import { filterTermModi } from '../../../shared/constants/filters';
import {
  ELEMENT_CATEGORIES,
  type ElementCategory,
  type FilterTerm,
  type FilterTermModus,
  type FilterTree,
  type ListElement,
} from '../../../shared/records';
import { getAllFilterTerms, lacksFilterValue } from '../../../shared/utils/filters/filterTrees';

const { CONTAINS, STARTS_WITH, ENDS_WITH, EQUALS, EMPTY, LESS_OR_EQUAL, GREATER_OR_EQUAL } = filterTermModi;

/** The field types that a term can test, with their modes. A new term gets the first mode. */
const modesByCategory: Partial<Record<ElementCategory['name'], FilterTermModus[]>> = {
  Textfield: [CONTAINS, STARTS_WITH, ENDS_WITH, EQUALS, EMPTY],
  Number: [LESS_OR_EQUAL, GREATER_OR_EQUAL, EQUALS, EMPTY],
  Categories: [CONTAINS, EQUALS, EMPTY],
  Checkbox: [EQUALS],
};

const categoryOf = (element: ListElement | null | undefined) => ELEMENT_CATEGORIES.find(({ id }) => id === element?.elementcategory);
export const categoryNameOf = (element: ListElement | null | undefined) => categoryOf(element)?.name;

function modesOf(element: ListElement | null | undefined) {
  const name = categoryNameOf(element);
  return (name && modesByCategory[name]) || [];
}

export type SelectableControl = FormControl & { element: ListElement };
export const isSelectable = (control: FormControl): control is SelectableControl => modesOf(control.element).length > 0;

export const operatorOf = (filter: FilterTree): FilterOperatorName => (filter.OR ? 'OR' : 'AND');
export const termsOf = (filter: FilterTree): FilterTerm[] => (filter.AND ?? filter.OR)?.TERMS ?? [];
export const buildFilter = (operator: FilterOperatorName, terms: FilterTerm[]): FilterTree => ({ [operator]: { TERMS: terms } });

export const numberOf = (term: FilterTerm) => (term.modus === LESS_OR_EQUAL ? term.numberTo : term.numberFrom);

/** Stores the number under the bounds that the term's mode reads. */
export const withNumber = (term: FilterTerm, number: FilterTerm['numberFrom'] = null): FilterTerm => ({
  ...term,
  numberFrom: term.modus === GREATER_OR_EQUAL || term.modus === EQUALS ? number : null,
  numberTo: term.modus === LESS_OR_EQUAL || term.modus === EQUALS ? number : null,
});

export const buildTerm = (element: ListElement): FilterTerm => ({ elementId: element.id, modus: modesOf(element)[0], negated: false });

export function withElement(term: FilterTerm, element: ListElement): FilterTerm {
  const keepsMode = term.modus && modesOf(element).includes(term.modus);
  return {
    ...term,
    ...(keepsMode ? { elementId: element.id } : buildTerm(element)),
    ...(categoryNameOf(element) === 'Checkbox' && { checked: 'selected' }),
  };
}

export function withMode(term: FilterTerm, element: ListElement, modus: FilterTermModus, negated: boolean): FilterTerm {
  const changed = { ...term, modus, negated };
  return categoryNameOf(element) === 'Number' ? withNumber(changed, numberOf(term)) : changed;
}

/** Whether a condition names a question that still exists, and a value. Without them it would apply to every answer, or to none. */
export function isComplete(term: FilterTerm, elements: readonly ListElement[]): boolean {
  const category = categoryOf(elements.find(({ id }) => id === term.elementId));
  return category !== undefined && !lacksFilterValue(term, category);
}

/** Removes terms whose field no control fills, and values that a term still has from another field. */
export const normalizeBlocks = (blocks: readonly ConditionalLogicBlock[], elements: readonly ListElement[]): ConditionalLogicBlock[] =>
  blocks.map(({ key, action, filter }) => {
    const terms = termsOf(filter).flatMap((term) => {
      const category = categoryOf(elements.find(({ id }) => id === term.elementId));
      return category ? [pick(term, ['elementId', 'modus', 'negated', ...category.filterKeys]) as FilterTerm] : [];
    });
    return { key, action, filter: buildFilter(operatorOf(filter), terms) };
  });

/**
 * Updates the rules of all pages after options of questions were renamed. Rules name an option by its title. Several pages can ask for the same
 * field, and then a rule means the question of its own page.
 */
export function renameOptionsInRules(former: readonly FormPage[], pages: readonly FormPage[]): FormPage[] {
  const controlsOf = (some: readonly FormPage[]) => some.flatMap(({ controls }) => controls);
  const present = keyBy(controlsOf(pages), 'key');
  function rename(term: FilterTerm, controls: readonly FormControl[]): FilterTerm {
    for (const { key, elementId, options } of controls) {
      const option = elementId === term.elementId && options?.find(({ title }) => title === term.text);
      const renamed = option && present[key]?.options?.find((other) => other.key === option.key);
      if (renamed) return { ...term, text: renamed.title };
    }
    return term;
  }
  return pages.map((page) => {
    const controls = controlsOf(sortBy(former, ({ key }) => key !== page.key));
    const renameIn = ({ filter, ...block }: ConditionalLogicBlock): ConditionalLogicBlock => {
      const terms = getAllFilterTerms(filter);
      return { ...block, filter: cloneDeepWith(filter, (part) => (terms.includes(part) ? rename(part, controls) : undefined)) };
    };
    return page.conditionalLogic ? { ...page, conditionalLogic: page.conditionalLogic.map(renameIn) } : page;
  });
}
