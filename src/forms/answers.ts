/** Functions that evaluate the answers: progress, conditional logic and the search for duplicates. */

import { cloneDeepWith, difference, isEqual, keyBy, omitBy, pickBy } from 'lodash-es';
import { dateTimeFilterModi, filterTermModi } from '../shared/constants/filters';
import { ELEMENT_CATEGORIES, type FilterTerm, type FilterTree, type ListElement, type ListEntry } from '../shared/records';
import { getUniversalMoment } from '../shared/utils/dates/universalMoment';
import { getPrimaryKey } from '../shared/utils/filters/entryMatchers';
import { filterListEntries } from '../shared/utils/filters/filterEntries';
import { getAllFilterTerms, lacksFilterValue, makeFilterTreeBuilder } from '../shared/utils/filters/filterTrees';
import type {
  ConditionalLogicAction,
  ConditionalLogicActionType,
  ConditionalLogicBlock,
  FormControl,
  FormPage,
  FormService,
  ResultEntry,
} from './contracts';
import { parseChoice } from './controls/rules';

const categoryOf = ({ elementcategory }: ListElement) => ELEMENT_CATEGORIES.find(({ id }) => id === elementcategory);

const primaryKeyOf = (element: ListElement) => `${element.uuid}_${getPrimaryKey(categoryOf(element) ?? { businessDataDefinition: {} })}`;

/** False and 0 count as answers. */
const isAnswer = (value: unknown) => value !== undefined && value !== null && value !== '' && !(Array.isArray(value) && value.length === 0);

export const elementsOfPages = (pages: readonly FormPage[]): ListElement[] =>
  pages.flatMap(({ controls }) => controls.flatMap(({ element }) => element ?? []));

/**
 * Returns the answers to the questions that these pages ask. Answers on skipped pages, and to questions that a rule has hidden again, are
 * left out. Values that a link has prefilled stay.
 */
export function withoutUnasked(
  resultEntry: ResultEntry,
  { pages, asked, prefilled }: { pages: readonly FormPage[]; asked: readonly FormPage[]; prefilled: ResultEntry },
): ResultEntry {
  const uuidsOf = (some: readonly FormPage[]) => elementsOfPages(some).map(({ uuid }) => uuid);
  const unasked = difference(uuidsOf(pages), uuidsOf(asked));
  const isUnasked = (_value: unknown, key: string) => unasked.includes(key.split('_')[0]);
  return { ...omitBy(resultEntry, isUnasked), ...pickBy(prefilled, isUnasked) };
}

export const buildFormProgress: FormService['buildFormProgress'] = ({ pages, showProgress, resultEntry }) => {
  if (!showProgress) return null;
  const count = (controls: FormControl[]) => ({
    done: controls.filter(({ element }) => element && isAnswer(resultEntry[primaryKeyOf(element)])).length,
    total: controls.length,
  });
  const controls = pages.flatMap((page) => page.controls).filter(({ element }) => element);
  return { controls: count(controls), requiredControls: count(controls.filter(({ required }) => required)) };
};

export function buildFilterForDuplicateCheck(
  { findDuplicates, resultEntry, elements, elementIdsForDuplicateCheck }: Parameters<FormService['buildFilterForDuplicateCheck']>[0],
  timezone?: string | null,
): FilterTree | null {
  if (!findDuplicates) return null;
  const builder = makeFilterTreeBuilder({ listElements: elements, elementcategories: ELEMENT_CATEGORIES });

  function buildTerm(element: ListElement, value: unknown): FilterTerm {
    const equals = { elementId: element.id, modus: filterTermModi.EQUALS };
    switch (categoryOf(element)?.name) {
      case 'Checkbox':
        return builder.term({ ...equals, value: value === true ? 'selected' : 'notSelected' });
      case 'Categories':
      case 'Number':
        return builder.term({ ...equals, value });
      case 'Date': {
        const day = getUniversalMoment(timezone)(String(value));
        const [dateFrom, dateTo] = [day.clone().startOf('day'), day.clone().endOf('day')].map((end) => end.toISOString() ?? undefined);
        return builder.dateTerm({ elementId: element.id, dateType: dateTimeFilterModi.CUSTOM, dateFrom, dateTo });
      }
      default:
        return builder.term({ elementId: element.id, modus: filterTermModi.CONTAINS, value });
    }
  }

  const terms = elements
    .filter((element) => (elementIdsForDuplicateCheck?.includes(element.id) ?? true) && isAnswer(resultEntry[primaryKeyOf(element)]))
    .map((element) => buildTerm(element, resultEntry[primaryKeyOf(element)]));
  return terms.length > 0 ? builder.filterTree({ terms }) : null;
}

interface LogicContext {
  /** All pages of the form, because a rule can read the answer to any question. */
  pages: readonly FormPage[];
  currentUser: Parameters<typeof filterListEntries>[0]['currentUser'];
}

/**
 * In a question with options, "contains" compares whole options, since "No shipping" also contains "shipping". A text that is not, or no
 * longer, an option is searched for as in any other text.
 */
function compareWholeOptions(term: FilterTerm, pages: readonly FormPage[], resultEntry: ResultEntry): FilterTerm {
  if (term.modus !== filterTermModi.CONTAINS) return term;
  for (const control of pages.flatMap(({ controls }) => controls)) {
    const option = control.element?.id === term.elementId && control.options?.find(({ title }) => title === term.text);
    if (!control.element || !option) continue;
    const isChosen = parseChoice(control, String(resultEntry[primaryKeyOf(control.element)] ?? '')).keys.includes(option.key);
    // an option that is not chosen does not equal the answer either
    return { ...term, text: option.value, modus: isChosen ? filterTermModi.CONTAINS : filterTermModi.EQUALS };
  }
  return term;
}

/**
 * Returns the actions of all blocks on the page whose filter matches the answers, in the order of the blocks. A condition without a value
 * never matches, since nobody can mean that it applies to every answer.
 */
export function findMatchingActions(
  page: FormPage,
  resultEntry: ResultEntry,
  { pages, currentUser }: LogicContext,
): ConditionalLogicAction[] {
  const elements = elementsOfPages(pages);
  const context = { listElementsByUuid: keyBy(elements, 'uuid'), elementcategories: ELEMENT_CATEGORIES, currentUser };
  const isIncomplete = (term: FilterTerm) => {
    const element = elements.find(({ id }) => id === term.elementId);
    const category = element && categoryOf(element);
    return category !== undefined && lacksFilterValue(term, category);
  };
  function matches({ filter }: ConditionalLogicBlock) {
    const terms = getAllFilterTerms(filter);
    const complete = terms.filter((term) => !isIncomplete(term));
    if (complete.length < terms.length && (!filter.OR || complete.length === 0)) return false;
    const applied = cloneDeepWith(complete.length < terms.length ? { OR: { TERMS: complete } } : filter, (part) =>
      terms.includes(part) ? compareWholeOptions(part, pages, resultEntry) : undefined,
    );
    return filterListEntries({ ...context, listEntries: [resultEntry as ListEntry], filter: applied }).length > 0;
  }
  return (page.conditionalLogic ?? []).filter(matches).map(({ action }) => action);
}

/** The target of a "show" block is only visible if at least one such block matches. A matching "hide" block always takes precedence. */
export function getVisibleControls(
  { controls, conditionalLogic = [] }: FormPage,
  matching: readonly ConditionalLogicAction[],
): FormControl[] {
  const all = conditionalLogic.map(({ action }) => action);
  return controls.filter(({ key }) => {
    const targets = (actions: readonly ConditionalLogicAction[], type: ConditionalLogicActionType) =>
      actions.some((action) => action.type === type && action.targetControlKey === key);
    return !targets(matching, 'hideControl') && (!targets(all, 'showControl') || targets(matching, 'showControl'));
  });
}

export const isSubmitPage = (page: FormPage, matching: readonly ConditionalLogicAction[]) =>
  Boolean(page.isSubmitPage) || matching.some(({ type }) => type === 'submitForm');

/** Returns the index of the next page, or null if the button submits the form. */
export function getNextPageIndex(pages: readonly FormPage[], index: number, matching: readonly ConditionalLogicAction[]): number | null {
  const page = pages[index];
  if (isSubmitPage(page, matching)) return null;
  const transition = matching.find(({ type }) => type === 'pageTransition');
  const named = [transition?.targetPageKey, page.nextPageKey].map((target) => pages.findIndex(({ key }) => key === target));
  return named.find((found) => found !== -1) ?? (index < pages.length - 1 ? index + 1 : null);
}

/** Returns the page with only those questions that the answers show. */
export const withVisibleControls = (page: FormPage, resultEntry: ResultEntry, context: LogicContext): FormPage => ({
  ...page,
  controls: getVisibleControls(page, findMatchingActions(page, resultEntry, context)),
});

/** Returns the pages that a visitor with these answers passes, each with its visible questions. */
export function findAskedPages(first: number, resultEntry: ResultEntry, context: LogicContext): FormPage[] {
  const { pages } = context;
  const indexes = new Set<number>();
  // a rule may lead back to an earlier page
  for (let index: number | null = first; index !== null && !indexes.has(index); ) {
    indexes.add(index);
    index = getNextPageIndex(pages, index, findMatchingActions(pages[index], resultEntry, context));
  }
  return [...indexes].map((index) => withVisibleControls(pages[index], resultEntry, context));
}

/**
 * Returns the answers that rules read. An answer does not count while its question is hidden or its page is skipped, which may depend on
 * other answers of this kind. Each round settles at least one more question. If rules contradict each other, all answers count.
 */
export function findAnswersForRules(first: number, resultEntry: ResultEntry, prefilled: ResultEntry, context: LogicContext): ResultEntry {
  const { pages } = context;
  let answers = resultEntry;
  for (let round = 0; round <= elementsOfPages(pages).length; round += 1) {
    const next = withoutUnasked(resultEntry, { pages, asked: findAskedPages(first, answers, context), prefilled });
    if (isEqual(next, answers)) return answers;
    answers = next;
  }
  return resultEntry;
}
