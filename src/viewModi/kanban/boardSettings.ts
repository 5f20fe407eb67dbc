/*
 * Translates the settings of a board, which name fields by short id, into request parameters with
 * element ids. It also checks whether settings still fit the fields of a list and derives default
 * ones. Run `areSettingsValid` before `buildApiParameters`, which throws if a grouping or sorting
 * field is missing.
 */
import { aggegrateModi } from '../../shared/constants/aggregations';
import type { ElementCategory, FilterTree, ListElement } from '../../shared/records';
import { groupBoardBy } from '../../shared/utils/views/boards';
import type { KanbanApiParameters, KanbanViewSettings } from './contracts';

type CategoryMap = Readonly<Record<number, ElementCategory>>;

const named = (categories: CategoryMap, names: string[]) => Object.values(categories).filter(({ name }) => names.includes(name));
export const getGroupingCategories = (categories: CategoryMap) => named(categories, ['Categories', 'Persons']);
export const getAggregationCategories = (categories: CategoryMap) => named(categories, ['Number', 'Formula']);

export const findByShortId = (listElements: readonly ListElement[], shortId: string | null | undefined) =>
  shortId ? listElements.find((element) => element.shortId === shortId) : undefined;

/**
 * A missing field yields false, since no category has an undefined id.
 */
const canGroup = (element: ListElement | undefined, categories: CategoryMap) =>
  getGroupingCategories(categories).some(({ id }) => id === element?.elementcategory);

/**
 * Columns need a groupable field, while sections are optional. Sort terms without a short id pass
 * unchecked. The aggregation field is not checked, because `buildApiParameters` copes with its
 * absence.
 */
export function areSettingsValid({ sortByX, sortByY, orderBy }: KanbanViewSettings, listElements: ListElement[], categories: CategoryMap) {
  return (
    canGroup(findByShortId(listElements, sortByX), categories) &&
    (!sortByY || canGroup(findByShortId(listElements, sortByY), categories)) &&
    (orderBy ?? []).every(({ elementShortId }) => !elementShortId || findByShortId(listElements, elementShortId))
  );
}

export function getDefaultSettings(listElements: ListElement[], categories: CategoryMap): KanbanViewSettings {
  // The first groupable field in the order of the list wins.
  const element = listElements.find((candidate) => canGroup(candidate, categories));
  if (!element) throw new Error('No categories or persons element found.');
  return { ...groupBoardBy(element), orderBy: null };
}

export function buildApiParameters(
  settings: KanbanViewSettings,
  listElements: ListElement[],
  filter: FilterTree | null,
): KanbanApiParameters {
  const idOf = (shortId: string | null | undefined) => {
    const element = findByShortId(listElements, shortId);
    if (!element) throw new Error(`The board's field ${shortId} does not exist.`);
    return element.id;
  };
  // A field that is not found leads to null parameters below, not to an error.
  const summed = findByShortId(listElements, settings.aggregateBy);
  const orderBy = (settings.orderBy ?? []).map((term) =>
    term.elementShortId ? { elementId: idOf(term.elementShortId), direction: term.direction } : term,
  );
  // An empty order becomes null because the board model falls back to the manual order only for
  // null or undefined. An empty array would be used as it is.
  return {
    elementIdX: idOf(settings.sortByX),
    elementIdY: settings.sortByY ? idOf(settings.sortByY) : null,
    filter,
    aggregateParams: summed ? { elementId: summed.id, aggregateModus: aggegrateModi.SUM, identifier: 'kanban-aggregations' } : null,
    orderBy: orderBy.length > 0 ? orderBy : null,
  };
}
