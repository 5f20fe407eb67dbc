import { keyBy, omit, pick } from 'lodash-es';
import {
  CODES,
  ELEMENT_CATEGORIES,
  type ElementCategory,
  type ListElement,
  type PredefinedCategory,
  type Uuid,
} from '../../src/shared/records';
import { type Grant, grantOf } from '../access/rights';
import { table } from '../db/database';
import { bySortOrder } from '../db/sortOrder';
import { elements, lists } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { operandsOf, readStored } from './formulas';

export { elements };
/** The options of fields. They are separate records, so that each keeps its id. */
export const options = table<PredefinedCategory>('options', { columns: ['uuid', 'shortId', 'elementId'] });

export const categoriesById = keyBy(ELEMENT_CATEGORIES, 'id');
export const categoryOf = (element: Pick<ListElement, 'elementcategory'>): ElementCategory => categoriesById[element.elementcategory];
export const categoryIdOf = (name: ElementCategory['name']) => ELEMENT_CATEGORIES.find((category) => category.name === name)!.id;
export const isOfCategory =
  (...names: ElementCategory['name'][]) =>
  (element: Pick<ListElement, 'elementcategory'>) =>
    names.includes(categoryOf(element).name);

const known = new Map<number, ListElement[]>();
let knownFor = '';

/** Returns all fields of a list in their order, removed ones included, each with its options. */
export function allElementsOf(listId: number): readonly ListElement[] {
  const state = `${elements.version()} ${options.version()}`;
  if (state !== knownFor) known.clear();
  knownFor = state;
  if (!known.has(listId)) known.set(listId, elements.where({ listId }).map(withOptions).sort(bySortOrder));
  return known.get(listId)!;
}

export const elementsOf = (listId: number) => allElementsOf(listId).filter((element) => !element.deprecated_at);

function withOptions(element: ListElement): ListElement {
  if (categoryOf(element).name !== 'Categories') return element;
  const predefinedCategories = options.where({ elementId: element.id }).sort((one, other) => one.sortOrder - other.sortOrder);
  const chosen = (element.businessData.categories ?? []) as number[];
  const categories_sort = chosen.flatMap((id) => predefinedCategories.find((option) => option.id === id) ?? []);
  return {
    ...element,
    businessData: chosen.length ? { ...element.businessData, categories_sort } : element.businessData,
    elementData: { ...element.elementData, predefinedCategories },
  };
}

/** Finds a field by id, uuid or short id. */
export function findElement(listId: number, allId: string | number, { removed = false } = {}): ListElement {
  const element = found(elements.find(allId));
  if (element.listId !== listId || (element.deprecated_at && !removed)) throw failure('NOT_FOUND');
  return withOptions(element);
}

/** Returns the fields of its own list whose values a formula reveals directly. */
const fieldsReadBy = ({ elementData: { formulaWithIds } }: ListElement): Uuid[] =>
  (formulaWithIds ? operandsOf(readStored(formulaWithIds)) : []).flatMap((operand) =>
    operand.kind === 'field' ? [operand.uuid] : [operand.reference, operand.field],
  );

const revealing = new WeakMap<readonly ListElement[], WeakMap<readonly number[], ReadonlySet<Uuid>>>();

/** Returns the denied fields of a list, and the formulas that reveal their values, also through other formulas. */
function withFormulasOver(all: readonly ListElement[], denied: readonly number[]): ReadonlySet<Uuid> {
  const known = revealing.get(all) ?? new WeakMap<readonly number[], ReadonlySet<Uuid>>();
  revealing.set(all, known);
  if (!known.has(denied)) {
    const readers = new Map<Uuid, Uuid[]>();
    for (const element of all) for (const uuid of fieldsReadBy(element)) readers.set(uuid, [...(readers.get(uuid) ?? []), element.uuid]);
    const found = new Set(all.flatMap(({ id, uuid }) => (denied.includes(id) ? uuid : [])));
    for (const uuid of found) for (const reader of readers.get(uuid) ?? []) found.add(reader);
    known.set(denied, found);
  }
  return known.get(denied)!;
}

/**
 * Titles and system fields are never withheld. Hiding a field also hides the formulas that read it, since they reveal its values, unless
 * the formula itself is among the allowed fields.
 */
export function isVisible(element: ListElement, { elementRestrictions }: Pick<Grant, 'elementRestrictions'>) {
  if (!elementRestrictions || element.isPrimary || categoryOf(element).isStatic) return true;
  const { mode, elementIds, deniedIds = [] } = elementRestrictions;
  const isAllowList = mode === CODES.elementRestrictionModes.ALLOW_LIST;
  const denied = isAllowList ? deniedIds : elementIds;
  if (isAllowList && !elementIds.includes(element.id)) return false;
  if (!denied.length) return true;
  const hidden = withFormulasOver(allElementsOf(element.listId), denied);
  return !denied.includes(element.id) && !fieldsReadBy(element).some((uuid) => hidden.has(uuid));
}

/** Finds a field by id, uuid or short id, unless it is withheld. */
export function findVisibleElement(listId: number, allId: string | number, grant: Grant): ListElement {
  const element = findElement(listId, allId);
  if (!isVisible(element, grant)) throw failure('NOT_FOUND');
  return element;
}

/** Converts a field for the caller, who gets only those details of the referenced list that they may see there. */
export const toElement = (element: ListElement): ListElement => withChildList(element, true);

/** Old mind maps contain the titles of their entries. Callers who may not read all entries get the map without titles. */
function withoutCaptions(element: ListElement): ListElement {
  const { mindmapData } = element.elementData;
  if (!mindmapData) return element;
  const grant = grantOf(caller().holder, 'list', element.listId);
  if (grant?.permissions.includes('getListEntries') && !grant.entryRestrictions) return element;
  const bare = JSON.stringify(mindmapData, (key, value) => (key === 'caption' || key === 'title' ? '' : value));
  return { ...element, elementData: { ...element.elementData, mindmapData: JSON.parse(bare) } };
}

function withChildList(record: ListElement, withElements: boolean): ListElement {
  const element = withoutCaptions(record);
  if (!element.elementData.childList) return element;
  const { id, uuid, shortId } = element.elementData.childList;
  const list = lists.get(id);
  // its users can choose another list
  if (!list) return { ...element, elementData: omit(element.elementData, 'childList') };
  const grant = grantOf(caller().holder, 'list', id);
  const shown = grant && pick(list, ['name', 'deprecated_at', 'itemName', 'itemNamePlural']);
  const inner = grant && withElements ? elementsOf(id).filter((other) => isVisible(other, grant)) : [];
  return {
    ...element,
    elementData: {
      ...element.elementData,
      childListUUID: uuid,
      childList: { id, uuid, shortId, ...(shown ?? { name: '', ACCESS_DENIED: true }) },
      ...(withElements ? { childListElements: inner.map((other) => withChildList(other, false)) } : {}),
    },
  };
}

/** Returns the fields of a list that the caller may see. `withRemoved` is for responses that replace the client's whole set. */
export function visibleElements(listId: number, { withRemoved = false } = {}): ListElement[] {
  const grant = found(grantOf(caller().holder, 'list', listId));
  return (withRemoved ? allElementsOf(listId) : elementsOf(listId)).filter((element) => isVisible(element, grant)).map(toElement);
}
