import { omit } from 'lodash-es';
import { categoryColors } from '../../src/shared/constants/lists';
import {
  CODES,
  ELEMENT_CATEGORIES,
  type ElementCategory,
  type ElementData,
  type List,
  type ListElement,
  type PredefinedCategory,
  type ResourceTag,
} from '../../src/shared/records';
import { grantOf } from '../access/rights';
import { lists } from '../db/tables';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import {
  allId,
  boolean,
  type Check,
  dayOrStamp,
  fields,
  integer,
  listOf,
  nullable,
  number,
  oneOf,
  optional,
  orNull,
  recordWith,
  text,
  uuid,
} from '../http/parameters';
import { syncElements } from '../http/pushes';
import { type DefaultName, defaultName } from './defaultNames';
import { settleFormulas } from './elementFormulas';
import { categoriesById, categoryOf, elements, findElement, options } from './elements';
import { givenTag } from './resourceTags';

const MAXIMAL_DESCRIPTION = 65_535;

const option = fields({
  id: optional(orNull(integer)),
  uuid: optional(uuid),
  name: text,
  colorHex: optional(orNull(text)),
  deprecated_at: optional(orNull(text)),
  resourceTags: optional(orNull(listOf(givenTag))),
});

const orEmpty = <Value>(check: Check<Value>) => optional((value, name) => (value === null || value === '' ? null : check(value, name)));
/** The default values of new entries. They are validated, since a malformed one would make every later entry fail. */
const defaults = recordWith({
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

/** The server creates the options. */
type GivenElementData = Omit<ElementData, 'predefinedCategories'> & { predefinedCategories?: Partial<PredefinedCategory>[] };
const data = recordWith({
  formula: nullable(text),
  childListUUID: nullable(text),
  format: nullable(recordWith({ name: nullable(text) })),
  currencyFormat: nullable(recordWith({ symbol: nullable(text) })),
}) as Check<GivenElementData>;

export const elementValues = {
  name: optional(text),
  description: optional(orNull(text)),
  businessData: optional(orNull(defaults)),
  elementData: nullable(data),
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
const withoutWorkedOut = (elementData: GivenElementData): ElementData =>
  omit(elementData, ['predefinedCategories', 'childListElements', 'hasMirror']);

/** A field names the other list by its uuid. The server derives the rest, since it leads into lists of other people. */
function resolveChildList({
  childList: _,
  mirrorElementUUID: __,
  formulaWithIds: ___,
  ...elementData
}: GivenElementData): GivenElementData {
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

/** Archived ones included. With their number grows how long each further one takes, and each entry. */
const MOST_FIELDS = 1000;

function insertElement(
  list: List,
  { uuid, name, description, elementcategory, businessData, elementData, ...rest }: NewElement,
): ListElement {
  const category = categoriesById[elementcategory];
  if (!category) throw failure('API_VALIDATION_FAILED', 'There is no such type of field.');
  checkDescription(description);
  const inList = <Value>(expression: string) => elements.value<Value>(expression, '"listId" = ?', list.id);
  if (inList<number>('count(*)') >= MOST_FIELDS)
    throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.TOO_MANY_FIELDS', { list: list.name, count: MOST_FIELDS });
  if (category.singleton && elements.first({ listId: list.id, elementcategory: category.id, deprecated_at: null }))
    throw describedFailure('NOT_ELIGIBLE', 'ERRORS.ONE_SUCH_FIELD');
  const data: GivenElementData = { ...category.elementDataDefaults, ...elementData };
  const element = elements.insert({
    ...(uuid ? { uuid } : {}),
    listId: list.id,
    name,
    description: description ?? null,
    elementcategory,
    isPrimary: rest.isPrimary ?? false,
    sortOrder: (inList<number | null>('max("sortOrder")') ?? -1) + 1,
    businessData: { ...category.businessDataDefaults, ...businessData },
    elementData: withoutWorkedOut(data),
    resourceTags: rest.resourceTags ?? [],
  });
  if (category.name === 'Categories') storeOptions(element, data.predefinedCategories);
  return storeDefaults(element);
}

/** Creates a field from a user's request. */
export function makeElement(list: List, values: NewElement, { isLast = true } = {}): ListElement {
  const category = categoriesById[values.elementcategory];
  if (category?.isStatic) throw failure('CANNOT_UPDATE_STATIC_LIST_ELEMENT');
  const elementData = resolveChildList(values.elementData ?? {});
  const element = insertElement(list, { ...values, isPrimary: false, elementData });
  if (category?.name === 'References') makeMirror(element, list);
  // a formula may refer to a new field that is created after it
  if (isLast) settleFormulas(list.id, [element]);
  return findElement(list.id, element.id);
}

export function changeElement(element: ListElement, changes: Partial<Omit<NewElement, 'isPrimary' | 'uuid'>>): ListElement {
  checkDescription(changes.description);
  const { elementData, businessData, name, description, resourceTags } = changes;
  const { isStatic, name: category } = categoryOf(element);
  if (isStatic && (elementData || businessData)) throw failure('CANNOT_UPDATE_STATIC_LIST_ELEMENT');
  const given = elementData && keepLinks(element, elementData);
  const changed = elements.update(element.id, {
    ...(name === undefined ? {} : { name }),
    ...(description === undefined ? {} : { description }),
    ...(resourceTags ? { resourceTags } : {}),
    ...(businessData ? { businessData } : {}),
    ...(given ? { elementData: withoutWorkedOut(given) } : {}),
  });
  if (given?.predefinedCategories && category === 'Categories') storeOptions(changed, given.predefinedCategories);
  storeDefaults(changed);
  if (given && given.formula !== element.elementData.formula) settleFormulas(element.listId, [changed]);
  return findElement(element.listId, element.id, { removed: true });
}

/**
 * Keeps the referenced list and the mirrored field, which cannot be changed while the list exists. The fields that a formula reads come from its
 * text alone.
 */
function keepLinks({ elementData }: ListElement, { formulaWithIds: _, ...given }: GivenElementData): GivenElementData {
  const { childList, childListUUID, mirrorElementUUID, formula, formulaWithIds } = elementData;
  const isKept = childList && (lists.get(childList.id) || given.childListUUID === childListUUID);
  const linked = isKept ? { ...given, childList, childListUUID, mirrorElementUUID } : resolveChildList(given);
  return given.formula && given.formula === formula ? { ...linked, formulaWithIds } : linked;
}

/** Returns the field of the other list that stores the same references, archived or not. */
export const mirrorOf = ({ elementData: { mirrorElementUUID } }: ListElement) =>
  mirrorElementUUID ? elements.first({ uuid: mirrorElementUUID }) : undefined;

export function deleteElement(element: ListElement): void {
  for (const { id } of options.where({ elementId: element.id })) options.remove(id);
  elements.remove(element.id);
  // the other side keeps its references, and is the only one that has them from now on
  const mirror = mirrorOf(element);
  if (!mirror) return;
  elements.update(mirror.id, { elementData: omit(mirror.elementData, 'mirrorElementUUID') });
  syncElements(mirror.listId, { toSender: true });
}

export const systemFields: Partial<Record<ElementCategory['name'], DefaultName>> = {
  Created_at: 'Created at',
  Updated_at: 'Changed at',
  Deprecated_at: 'Removed at',
  Created_by: 'Created by',
  Updated_by: 'Changed by',
  Deprecated_by: 'Removed by',
};

const titleField = (): NewElement => ({ name: defaultName('Title'), elementcategory: 1 });

/** Creates the fields of a new list. The first text field marked as primary, else the first text field, is the title. */
export function makeFirstElements(list: List, given: readonly NewElement[] = [titleField()]): void {
  const texts = given.filter(({ elementcategory }) => categoriesById[elementcategory]?.name === 'Textfield');
  const title = texts.find(({ isPrimary }) => isPrimary) ?? texts[0];
  if (!title) throw failure('API_VALIDATION_FAILED', 'A list needs a text field for its titles.');
  const made = given.map((values) => {
    const element = makeElement(list, values, { isLast: false });
    return values === title ? elements.update(element.id, { isPrimary: true }) : element;
  });
  settleFormulas(list.id, made);
  for (const { id, name, isStatic } of ELEMENT_CATEGORIES) {
    if (isStatic) insertElement(list, { name: defaultName(systemFields[name]!), elementcategory: id });
  }
}
