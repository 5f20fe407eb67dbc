import { groupBy, keyBy, omit } from 'lodash-es';
import { categoryColors } from '../../src/shared/constants/lists';
import {
  CODES,
  ELEMENT_CATEGORIES,
  type ElementCategory,
  type ElementData,
  type FormulaBuildingBlock,
  type List,
  type ListElement,
  type PredefinedCategory,
  type ResourceTag,
} from '../../src/shared/records';
import { type Grant, grantOf } from '../access/rights';
import { table } from '../db/database';
import { bySortOrder } from '../db/sortOrder';
import { lists } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import {
  allId,
  boolean,
  type Check,
  dayOrStamp,
  fields,
  integer,
  listOf,
  number,
  oneOf,
  optional,
  orNull,
  record,
  text,
  uuid,
} from '../http/parameters';
import { formulaFailure, functionBlocks, type Names, operandsOf, parseFormula, readStored } from './formulas';
import { givenTag } from './resourceTags';

/** The fields of lists. Options of a field are separate records, so that each keeps its id. */
export const elements = table<ListElement>('elements', {
  columns: ['uuid', 'shortId', 'listId', 'elementcategory', 'deprecated_at'],
  dated: ['listId'],
});
export const options = table<PredefinedCategory>('options', { columns: ['uuid', 'shortId', 'elementId'] });

const MAXIMAL_DESCRIPTION = 65_535;
const categoriesById = keyBy(ELEMENT_CATEGORIES, 'id');
export const categoryOf = (element: Pick<ListElement, 'elementcategory'>): ElementCategory => categoriesById[element.elementcategory];
const idOfCategory = (name: ElementCategory['name']) => ELEMENT_CATEGORIES.find((category) => category.name === name)!.id;
export const isOfCategory =
  (...names: ElementCategory['name'][]) =>
  (element: Pick<ListElement, 'elementcategory'>) =>
    names.includes(categoryOf(element).name);

/* ----------------------------------------------------------------- reading */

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

let referring: Record<number, ListElement[]> = {};
let referringFor = -1;

/** Returns the fields of any list that refer to entries of this one. */
export function elementsReferringTo(listId: number): readonly ListElement[] {
  if (referringFor !== elements.version()) {
    const references = elements.where({ elementcategory: idOfCategory('References'), deprecated_at: null });
    referring = groupBy(references, ({ elementData }) => elementData.childList?.id);
    referringFor = elements.version();
  }
  return referring[listId] ?? [];
}

/** Finds a field by id, uuid or short id. */
export function findElement(listId: number, allId: string | number, { removed = false } = {}): ListElement {
  const element = found(elements.find(allId));
  if (element.listId !== listId || (element.deprecated_at && !removed)) throw failure('NOT_FOUND');
  return found(allElementsOf(listId).find(({ id }) => id === element.id));
}

/** Returns the fields of the same list whose values a formula reveals, also through other formulas. */
function sourcesOf(formula: ListElement): Set<ListElement> {
  const sources = new Set([formula]);
  for (const { elementData } of sources) {
    const operands = elementData.formulaWithIds ? operandsOf(readStored(elementData.formulaWithIds)) : [];
    const uuids = operands.flatMap((operand) => (operand.kind === 'field' ? [operand.uuid] : [operand.reference, operand.field]));
    for (const source of uuids.length ? allElementsOf(formula.listId) : []) if (uuids.includes(source.uuid)) sources.add(source);
  }
  return sources;
}

/**
 * Titles and system fields are never withheld. Hiding a field also hides the formulas that read it, since they reveal its values, unless
 * the formula itself is among the allowed fields.
 */
export function isVisible(element: ListElement, { elementRestrictions }: Pick<Grant, 'elementRestrictions'>) {
  if (!elementRestrictions || element.isPrimary || categoryOf(element).isStatic) return true;
  const { mode, elementIds } = elementRestrictions;
  if (mode === CODES.elementRestrictionModes.ALLOW_LIST) return elementIds.includes(element.id);
  return ![...sourcesOf(element)].some(({ id }) => elementIds.includes(id));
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
  const child = element.elementData.childList && lists.get(element.elementData.childList.id);
  if (!child) return element;
  const grant = grantOf(caller().holder, 'list', child.id);
  const inner = grant && withElements ? elementsOf(child.id).filter((other) => isVisible(other, grant)) : [];
  const { id, uuid, shortId, name, deprecated_at, itemName, itemNamePlural } = child;
  return {
    ...element,
    elementData: {
      ...element.elementData,
      childListUUID: uuid,
      childList: {
        ...{ id, uuid, shortId, name: grant ? name : '' },
        ...(grant ? { deprecated_at, itemName, itemNamePlural } : { ACCESS_DENIED: true }),
      },
      ...(withElements ? { childListElements: inner.map((other) => withChildList(other, false)) } : {}),
    },
  };
}

/** Returns the fields of a list that the caller may see. `withRemoved` is for responses that replace the client's whole set. */
export function visibleElements(listId: number, { withRemoved = false } = {}): ListElement[] {
  const grant = found(grantOf(caller().holder, 'list', listId));
  return (withRemoved ? allElementsOf(listId) : elementsOf(listId)).filter((element) => isVisible(element, grant)).map(toElement);
}

/* ---------------------------------------------------------------- changing */

const option = fields({
  id: optional(orNull(integer)),
  uuid: optional(uuid),
  name: text,
  colorHex: optional(orNull(text)),
  deprecated_at: optional(orNull(text)),
  resourceTags: optional(orNull(listOf(givenTag))),
});

const orEmpty = <Value>(check: Check<Value>) => optional((value, name) => (value === null || value === '' ? null : check(value, name)));
const knownDefaults = fields({
  text: orEmpty(text),
  textType: orEmpty(oneOf(...Object.values(CODES.textTypes))),
  number: orEmpty(number),
  link: orEmpty(text),
  date: orEmpty((value, name) => (value === CODES.dateElementBusinessDataNow ? value : dayOrStamp(value, name))),
  endDate: orEmpty(dayOrStamp),
  hasTime: orEmpty(boolean),
  duration: orEmpty(text),
  checked: orEmpty(boolean),
  categories: orEmpty(listOf(allId)),
  persons: orEmpty(listOf(integer)),
  files: orEmpty(listOf(integer)),
  references: orEmpty(listOf(uuid)),
  connected: orEmpty(boolean),
  sortOrder: orEmpty(number),
  milestone: orEmpty(boolean),
  tags: orEmpty(fields({})),
});
/** The default values of new entries. They are validated, since a malformed one would make every later entry fail. */
const defaults: Check<Record<string, unknown>> = (value, name) => ({ ...record(value, name), ...knownDefaults(value, name) });

export const categoryIdOf = (name: (typeof ELEMENT_CATEGORIES)[number]['name']) =>
  ELEMENT_CATEGORIES.find((category) => category.name === name)!.id;

export const elementValues = {
  name: optional(text),
  description: optional(orNull(text)),
  businessData: optional(orNull(defaults)),
  elementData: optional(orNull(record)),
  resourceTags: optional(orNull(listOf(givenTag))),
};
export const newElement = fields({
  ...elementValues,
  uuid: optional(uuid),
  name: text,
  elementcategory: integer,
  isPrimary: optional(orNull(boolean)),
});
export type NewElement = ReturnType<typeof newElement>;

const checkDescription = (description: string | null | undefined) => {
  if (description && description.length > MAXIMAL_DESCRIPTION) throw failure('LIST_ELEMENT_DESCRIPTION_TOO_LONG');
};

/**
 * Stores the options in the given order. Clients remove an option by setting `deprecated_at`. Missing ones were added by somebody else
 * in the meantime, so they are kept and come last.
 */
function storeOptions(element: ListElement, given: unknown): void {
  const stored = options.where({ elementId: element.id });
  const named = new Set<number>();
  const wanted = listOf(option)(given ?? [], 'predefinedCategories');
  wanted.forEach((values, index) => {
    const before = stored.find(({ id, uuid }) => id === values.id || uuid === values.uuid);
    const { id: _, resourceTags, ...rest } = values;
    const changes = {
      ...rest,
      colorHex: values.colorHex ?? categoryColors[index % categoryColors.length].colorHex,
      sortOrder: index,
      deprecated_at: values.deprecated_at ?? null,
    };
    if (before) {
      named.add(before.id);
      const isSame = Object.entries(changes).every(([key, value]) => before[key as keyof PredefinedCategory] === value);
      if (!isSame) options.update(before.id, changes);
    } else if (values.id) throw failure('NOT_FOUND', 'There is no such category.');
    else options.insert({ ...changes, elementId: element.id, listId: element.listId, resourceTags: resourceTags ?? [] });
  });
  const others = stored.filter(({ id }) => !named.has(id)).sort((one, other) => one.sortOrder - other.sortOrder);
  others.forEach(({ id, sortOrder }, index) => {
    if (sortOrder !== wanted.length + index) options.update(id, { sortOrder: wanted.length + index });
  });
}

/** Adds or removes an edition's tag of an option. */
export const changeOptionTags = (id: number, change: (tags: ResourceTag[]) => ResourceTag[]) => {
  const { resourceTags, elementId } = found(options.get(id));
  options.update(id, { resourceTags: change(resourceTags) });
  elements.update(elementId, {});
};

/** Clients refer to new options by uuid in default values. Replaces these uuids by ids. */
function storeDefaults(element: ListElement): ListElement {
  const chosen = element.businessData.categories;
  if (!Array.isArray(chosen)) return element;
  const own = options.where({ elementId: element.id });
  const ids = chosen.flatMap((key) => own.find(({ id, uuid }) => id === key || uuid === key)?.id ?? []);
  return elements.update(element.id, { businessData: { ...omit(element.businessData, 'categories_sort'), categories: ids } });
}

/** Removes the properties that every response computes anew, so that they are not stored. */
const withoutWorkedOut = (elementData: ElementData): ElementData =>
  omit(elementData, ['predefinedCategories', 'childListElements', 'hasMirror']);

/** A field names the other list by its uuid. The server derives the rest, since it leads into lists of other people. */
function resolveChildList({ childList: _, mirrorElementUUID: __, formulaWithIds: ___, ...elementData }: ElementData): ElementData {
  if (!elementData.childListUUID) return elementData;
  const child = lists.first({ uuid: elementData.childListUUID });
  if (!child || !grantOf(caller().holder, 'list', child.id)) throw failure('NOT_FOUND', 'There is no such list to refer to.');
  const { id, uuid, shortId, name } = child;
  return { ...elementData, childList: { id, uuid, shortId, name } };
}

/** Creates the mirrored field in the other list, if the caller may create fields there. */
function makeMirror(element: ListElement, list: List): void {
  const child = element.elementData.childList;
  if (!child || element.elementData.mirrorElementUUID) return;
  if (!grantOf(caller().holder, 'list', child.id)?.permissions.includes('createListElements')) return;
  const { id, uuid, shortId, name } = list;
  const mirror = insertElement(found(lists.get(child.id)), {
    name: list.name,
    elementcategory: element.elementcategory,
    elementData: { childListUUID: uuid, childList: { id, uuid, shortId, name }, mirrorElementUUID: element.uuid },
  });
  elements.update(element.id, { elementData: { ...element.elementData, mirrorElementUUID: mirror.uuid } });
}

function insertElement(
  list: List,
  { uuid, name, description, elementcategory, businessData, elementData, ...rest }: NewElement,
): ListElement {
  const category = categoriesById[elementcategory];
  if (!category) throw failure('API_VALIDATION_FAILED', 'There is no such type of field.');
  checkDescription(description);
  const siblings = elements.where({ listId: list.id });
  const isThere = category.singleton && siblings.some((element) => element.elementcategory === category.id && !element.deprecated_at);
  if (isThere) throw failure('NOT_ELIGIBLE', 'A list has one such field at most.');
  const data: ElementData = { ...category.elementDataDefaults, ...elementData };
  const element = elements.insert({
    ...(uuid ? { uuid } : {}),
    listId: list.id,
    name,
    description: description ?? null,
    elementcategory,
    isPrimary: rest.isPrimary ?? false,
    sortOrder: Math.max(-1, ...siblings.map(({ sortOrder }) => sortOrder)) + 1,
    businessData: { ...category.businessDataDefaults, ...businessData },
    elementData: withoutWorkedOut(data),
    resourceTags: rest.resourceTags ?? [],
  });
  if (category.name === 'Categories') storeOptions(element, data.predefinedCategories);
  return storeDefaults(element);
}

/* ---------------------------------------------------------------- formulas */

/** Returns the fields that a formula can read through a reference: those of the other list that the caller may see, or of the same list. */
function elementsBehind(reference: ListElement): readonly ListElement[] {
  const child = reference.elementData.childList;
  if (!child) return elementsOf(reference.listId);
  if (!lists.get(child.id) || lists.get(child.id)?.deprecated_at) throw formulaFailure('FORMULA_DEPRECATED_LIST', reference.name);
  const grant = grantOf(caller().holder, 'list', child.id);
  return grant ? elementsOf(child.id).filter((element) => isVisible(element, grant)) : [];
}

/** Finds fields by name, as users write them, or by uuid. */
function namesIn(listId: number): Names {
  const own = elementsOf(listId);
  const find = (elements: readonly ListElement[], name: string, ...types: ElementCategory['name'][]) =>
    elements.filter(isOfCategory(...types)).find((element) => element.uuid === name || element.name.trim() === name);
  return {
    field(name) {
      const element = find(own, name, 'Number', 'Formula');
      if (!element) throw formulaFailure('FORMULA_UNKNOWN_ELEMENT', name);
      return element.uuid;
    },
    reference(name) {
      const element = find(own, name, 'References', 'Subentries');
      if (!element) throw formulaFailure('FORMULA_UNKNOWN_REFERENCE', name);
      return element.uuid;
    },
    fieldOf(reference, name) {
      const link = own.find(({ uuid }) => uuid === reference)!;
      const element = find(elementsBehind(link), name, 'Number', 'Formula');
      if (!element) throw formulaFailure('FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE', name, link.name);
      return element.uuid;
    },
  };
}

/** Returns the fields that a formula reads. A formula may sum itself over its subentries, since trees have an end. */
function operandsIn({ uuid, listId, elementData }: ListElement): string[] {
  if (!elementData.formulaWithIds) return [];
  const isTree = (reference: string) =>
    elementsOf(listId).some((element) => element.uuid === reference && isOfCategory('Subentries')(element));
  return operandsOf(readStored(elementData.formulaWithIds)).flatMap((operand) => {
    if (operand.kind === 'field') return [operand.uuid];
    return operand.field === uuid && isTree(operand.reference) ? [] : [operand.field];
  });
}

/** Validates the formula that a user has written, and stores it with the uuids of its fields. */
function settleFormula(element: ListElement): void {
  const { formula } = element.elementData;
  if (!isOfCategory('Formula')(element) || !formula) return;
  const { withIds } = parseFormula(String(formula), namesIn(element.listId));
  const settled = elements.update(element.id, { elementData: { ...element.elementData, formulaWithIds: withIds } });
  const read = new Set(operandsIn(settled));
  for (const uuid of read) {
    if (uuid === element.uuid) throw formulaFailure('FORMULA_CYCLIC');
    const next = elements.first({ uuid });
    for (const inner of next ? operandsIn(next) : []) read.add(inner);
  }
}

/** Returns everything that formulas of the list can use. */
export function formulaBuildingBlocks(listId: number): FormulaBuildingBlock[] {
  const seen = visibleElements(listId);
  const isComputable = isOfCategory('Number', 'Formula');
  const typeOf = (element: ListElement) => categoryOf(element).name as 'Number' | 'Formula';
  const numbers = seen.filter(isComputable).map((element) => ({ name: element.name, type: typeOf(element) }));
  const references = seen.filter(isOfCategory('References', 'Subentries')).map((element) => {
    const behind = isOfCategory('References')(element) ? (element.elementData.childListElements ?? []) : seen;
    return {
      name: element.name,
      type: 'Reference' as const,
      elementcategory: element.elementcategory,
      formulaElements: behind.filter(isComputable).map((inner) => ({ name: inner.name, type: typeOf(inner) })),
    };
  });
  return [...functionBlocks, ...numbers, ...references];
}

/** Creates a field from a user's request. */
export function makeElement(list: List, values: NewElement, { isLast = true } = {}): ListElement {
  const category = categoriesById[values.elementcategory];
  if (category?.isStatic) throw failure('CANNOT_UPDATE_STATIC_LIST_ELEMENT');
  const elementData = resolveChildList((values.elementData ?? {}) as ElementData);
  const element = insertElement(list, { ...values, isPrimary: false, elementData });
  if (category?.name === 'References') makeMirror(element, list);
  // a formula may refer to a new field that is created after it
  if (isLast) settleFormula(element);
  return findElement(list.id, element.id);
}

export function changeElement(element: ListElement, changes: Partial<Omit<NewElement, 'isPrimary' | 'uuid'>>): ListElement {
  checkDescription(changes.description);
  const { elementData, businessData, name, description, resourceTags } = changes;
  const { isStatic, name: category } = categoryOf(element);
  if (isStatic && (elementData || businessData)) throw failure('CANNOT_UPDATE_STATIC_LIST_ELEMENT');
  const given = elementData && keepLinks(element, elementData as ElementData);
  const changed = elements.update(element.id, {
    ...(name === undefined ? {} : { name }),
    ...(description === undefined ? {} : { description }),
    ...(resourceTags ? { resourceTags } : {}),
    ...(businessData ? { businessData } : {}),
    ...(given ? { elementData: withoutWorkedOut(given) } : {}),
  });
  if (given?.predefinedCategories && category === 'Categories') storeOptions(changed, given.predefinedCategories);
  storeDefaults(changed);
  if (given && given.formula !== element.elementData.formula) settleFormula(changed);
  return findElement(element.listId, element.id, { removed: true });
}

/** Keeps the referenced list and the mirrored field, which cannot be changed after the field was created. */
function keepLinks({ elementData }: ListElement, given: ElementData): ElementData {
  const { childList, childListUUID, mirrorElementUUID, formula, formulaWithIds } = elementData;
  const linked = childList ? { ...given, childList, childListUUID, mirrorElementUUID } : resolveChildList(given);
  return given.formula && given.formula === formula ? { ...linked, formulaWithIds } : linked;
}

export function deleteElement(element: ListElement): void {
  for (const { id } of options.where({ elementId: element.id })) options.remove(id);
  elements.remove(element.id);
}

/* --------------------------------------------------------------- new lists */

const systemFields: Partial<Record<ElementCategory['name'], string>> = {
  Created_at: 'Created at',
  Updated_at: 'Changed at',
  Deprecated_at: 'Removed at',
  Created_by: 'Created by',
  Updated_by: 'Changed by',
  Deprecated_by: 'Removed by',
};

const titleField: NewElement = { name: 'Title', elementcategory: 1 };

/** Creates the fields of a new list. The first text field marked as primary, else the first text field, is the title. */
export function makeFirstElements(list: List, given: readonly NewElement[] = [titleField]): void {
  const texts = given.filter(({ elementcategory }) => categoriesById[elementcategory]?.name === 'Textfield');
  const title = texts.find(({ isPrimary }) => isPrimary) ?? texts[0];
  if (!title) throw failure('API_VALIDATION_FAILED', 'A list needs a text field for its titles.');
  const made = given.map((values) => {
    const element = makeElement(list, values, { isLast: false });
    return values === title ? elements.update(element.id, { isPrimary: true }) : element;
  });
  made.forEach(settleFormula);
  for (const { id, name, isStatic } of ELEMENT_CATEGORIES) {
    if (isStatic) insertElement(list, { name: systemFields[name]!, elementcategory: id });
  }
}
