/*
 * Checks filters and orders of delegated callers and throws at the first thing that isn't
 * understood, naming the key at fault. The two exported functions are the entry points, and both
 * return at once for other callers. A filter is walked node by node; each term is checked for its
 * keys, then its modus, its field and its value, where the category of the field decides which
 * comparisons and values are possible. Nothing is returned or changed, so reaching the end means
 * that the query is accepted.
 */
import { difference } from 'lodash-es';
import {
  CODES,
  ELEMENT_CATEGORIES,
  type ElementCategory,
  type ElementCategoryName,
  type FilterKey,
  type FilterNode,
  type FilterTerm,
  type FilterTermModus,
  type FilterTree,
  type ListElement,
  type OrderTerm,
} from '../../src/shared/records';
import { grantOf } from '../access/rights';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { dayOrStamp, number, oneOf } from '../http/parameters';
import { allElementsOf, categoryOf, elements, isVisible } from '../lists/elements';

/**
 * Refuses queries of API keys and OAuth clients that are not understood. A term with a misspelt key or an unknown modus matches every
 * entry, and a script may archive or share what it finds. Our own clients leave out terms that the user has not completed.
 */

const { dateTimeFilterModi, filterTermModi: modi } = CODES;

/**
 * The keys to compare with come from the categories themselves, so those of a new category are
 * known here without a change.
 */
const termKeys = [
  ...['elementId', 'modus', 'negated', 'type', 'tagIds', ...ELEMENT_CATEGORIES.flatMap(({ filterKeys }) => filterKeys)],
  // our clients store these for display
  ...['filterPersonsObjects', 'filterReferencesObjects', 'ancestor'],
];
const orderKeys = ['elementId', 'elementShortId', 'column', 'direction'];
/**
 * A field can't be named here by its title: `column: 'Group'` is refused, and `elementId` or
 * `elementShortId` is needed instead.
 */
const orderColumns = [
  ...['id', 'uuid', 'shortId', 'displayString', 'sortOrder', 'comment_count', 'taskIsDone', 'sourceIndex'],
  ...['created_at', 'updated_at', 'deprecated_at', 'origin_created_at', 'origin_updated_at'],
  ...['created_by', 'updated_by', 'deprecated_by', 'created_by_displayname', 'updated_by_displayname'],
];

/**
 * Builds the failure without throwing it. Callers write `throw` themselves, which lets TypeScript
 * see that the code after it isn't reached.
 */
const refuse = (message: string) => failure('API_VALIDATION_FAILED', message);
/**
 * 0, false and '' count as given, so `numberFrom: 0` isn't reported as missing.
 */
const isMissing = (value: unknown) => value === undefined || value === null;

/**
 * Names just the first unknown key. Case matters: `Text` is refused although `text` is known.
 */
function demandKnownKeys(value: object, known: readonly string[], name: string): void {
  const [unknown] = difference(Object.keys(value), known);
  if (unknown !== undefined) throw refuse(`"${unknown}" is unknown in "${name}".`);
}

/** Finds a field that the caller may see. */
function findShown(key: 'id' | 'shortId', value: unknown): ListElement {
  // This first look-up ignores rights and serves to find the list. The field is then taken from
  // the fields of that list, provided that the caller has a grant for it.
  const record = elements.first({ [key]: value });
  const grant = record && grantOf(caller().holder, 'list', record.listId);
  const element = grant && allElementsOf(record.listId).find(({ id, deprecated_at }) => id === record.id && !deprecated_at);
  // An unknown id, a list without a grant, a removed field and an invisible one share this
  // message, so the answer doesn't reveal which of them it was.
  if (!element || !isVisible(element, grant)) throw refuse(`"${key === 'id' ? 'elementId' : 'elementShortId'}" names no field: ${value}.`);
  return element;
}

/* ------------------------------------------------------------------ filters */

const dates: readonly ElementCategoryName[] = ['Date', 'Created_at', 'Updated_at', 'Deprecated_at'];
const withoutValue: readonly FilterTermModus[] = [modi.EMPTY, modi.FILLED, modi.CONTAINS_CURRENT_USER];

/** The comparisons that work for a type of field. With the others, every entry matches. */
function modiFor(name: ElementCategoryName): FilterTermModus[] {
  const { EQUALS, CONTAINS, EMPTY, FILLED, STARTS_WITH, ENDS_WITH, GREATER_OR_EQUAL, LESS_OR_EQUAL, IN_RANGE } = modi;
  if (name === 'Number' || name === 'Formula')
    return [EQUALS, GREATER_OR_EQUAL, LESS_OR_EQUAL, IN_RANGE, EMPTY, FILLED, STARTS_WITH, ENDS_WITH];
  if (name === 'Hierarchy') return [EQUALS, GREATER_OR_EQUAL, LESS_OR_EQUAL, EMPTY];
  if (name === 'Textfield' || name === 'Link' || name === 'Files' || name === 'Subentries')
    return [EQUALS, CONTAINS, STARTS_WITH, ENDS_WITH, EMPTY, FILLED];
  // Categories not named above end up here, for example Checkbox, and so would a new one until it
  // gets its own line.
  return [EQUALS, CONTAINS, EMPTY, FILLED, ...(name === 'Persons' ? [modi.CONTAINS_CURRENT_USER] : [])];
}

/** The comparisons that agree with the type and the bounds of a date. They alone are read, so any other comparison would be ignored. */
function modiForDate({ dateType, dateFrom, dateTo }: FilterTerm): FilterTermModus[] {
  if (dateType === dateTimeFilterModi.EMPTY) return [modi.EMPTY];
  if (dateType === dateTimeFilterModi.FILLED) return [modi.FILLED];
  // One bound alone leaves a custom range open. With just `dateFrom`, the modus must be
  // GREATER_OR_EQUAL; with just `dateTo`, LESS_OR_EQUAL. A custom range without both has already
  // been refused by `demandDate`.
  const isOpen = dateType === dateTimeFilterModi.CUSTOM && (isMissing(dateFrom) || isMissing(dateTo));
  if (isOpen) return [isMissing(dateTo) ? modi.GREATER_OR_EQUAL : modi.LESS_OR_EQUAL];
  return [modi.IN_RANGE, modi.EQUALS, modi.CONTAINS];
}

/**
 * The type and the bounds are checked before the modus because `modiForDate` derives the possible
 * comparisons from them.
 */
function demandDate(term: FilterTerm): void {
  if (isMissing(term.dateType)) throw refuse('"dateType" is missing.');
  oneOf(...Object.values(dateTimeFilterModi))(term.dateType, 'dateType');
  const bounds = (['dateFrom', 'dateTo'] as const).filter((key) => !isMissing(term[key]));
  for (const key of bounds) dayOrStamp(term[key], key);
  if (term.dateType === dateTimeFilterModi.CUSTOM && !bounds.length) throw refuse('"dateFrom" or "dateTo" is missing.');
  if (term.modus) oneOf(...modiForDate(term))(term.modus, 'modus');
}

function demandIds(term: FilterTerm, key: 'filterCategories' | 'filterPersons', isKnown: (id: unknown) => boolean): void {
  // `find` gives undefined if all ids are known or the key is absent, so a null among the ids
  // still counts as wrong.
  const wrong = term[key]?.find((id) => !isKnown(id));
  // `JSON.stringify` keeps the quotation marks of a text, which shows a caller that "12" was sent
  // instead of 12.
  if (wrong !== undefined) throw refuse(`"${key}" cannot contain ${JSON.stringify(wrong)}.`);
}

/** The keys of which a term needs one to compare with. */
function valueKeysOf({ modus }: FilterTerm, { name, filterKeys }: ElementCategory): FilterKey[] {
  if (modus && withoutValue.includes(modus)) return [];
  const isNumber = name === 'Number' || name === 'Formula';
  // For numbers, the modus decides which bound is read: LESS_OR_EQUAL needs `numberTo`, a range is
  // content with either bound, and the rest, including a term without a modus, need `numberFrom`.
  if (!isNumber || modus === modi.IN_RANGE) return filterKeys;
  return [modus === modi.LESS_OR_EQUAL ? 'numberTo' : 'numberFrom'];
}

function demandValue(term: FilterTerm, element: ListElement): void {
  const keys = valueKeysOf(term, categoryOf(element));
  const given = keys.filter((key) => !isMissing(term[key]));
  if (keys.length && !given.length) throw refuse(`${keys.map((key) => `"${key}"`).join(' or ')} is missing.`);
  for (const key of given) if (key.startsWith('number') || key === 'level') number(term[key], key);
  if (given.includes('checked')) oneOf('selected', 'notSelected')(term.checked, 'checked');
  const options = element.elementData.predefinedCategories ?? [];
  // The comparison is strict and covers the options of this field, so an id sent as text or taken
  // from another field is refused.
  if (given.includes('filterCategories')) demandIds(term, 'filterCategories', (value) => options.some(({ id }) => id === value));
  if (given.includes('filterPersons')) demandIds(term, 'filterPersons', Number.isSafeInteger);
}

function demandClearTerm(term: FilterTerm, name: string): void {
  demandKnownKeys(term, termKeys, name);
  // Catches a modus that doesn't exist at all, such as `between`. Whether an existing one suits
  // the field is checked further down, once its category is known.
  if (!isMissing(term.modus)) oneOf(...Object.values(modi))(term.modus, 'modus');
  // A term on tags refers to no field, so it must end here, before `elementId` is demanded.
  if (term.type === 'userTags') {
    if (isMissing(term.tagIds)) throw refuse('"tagIds" is missing.');
    return;
  }
  if (isMissing(term.elementId)) throw refuse('"elementId" is missing.');
  // This id skips the look-up of a field. The term is treated like one on a text field and can't
  // do without `text`, whatever its modus.
  if (term.elementId === CODES.allElementsFilterId) {
    if (isMissing(term.text)) throw refuse('"text" is missing.');
    if (term.modus) oneOf(...modiFor('Textfield'))(term.modus, 'modus');
    return;
  }
  const element = findShown('id', term.elementId);
  const { name: category } = categoryOf(element);
  if (dates.includes(category)) demandDate(term);
  else {
    if (term.modus) oneOf(...modiFor(category))(term.modus, 'modus');
    demandValue(term, element);
  }
}

/**
 * Calls itself for nested branches and extends the name on the way, so that with the name `filter`
 * a message can point to `filter.AND.TERMS`. Branches that are null are skipped.
 */
function demandClearNode(node: FilterNode, name: string): void {
  demandKnownKeys(node, ['TERMS', 'AND', 'OR'], name);
  for (const term of node.TERMS ?? []) demandClearTerm(term, `${name}.TERMS`);
  for (const key of ['AND', 'OR'] as const) if (node[key]) demandClearNode(node[key], `${name}.${key}`);
}

/**
 * The nodes are checked before the branches are counted, so a misspelt key is reported first.
 * `TERMS` next to `AND` counts as two and is refused, even if one of them is empty.
 */
export function demandClearFilter(filter: FilterTree, name: string): void {
  if (!caller().holder.isDelegated) return;
  demandClearNode(filter, name);
  // only one key is read at the top
  if (Object.values(filter).filter(Boolean).length > 1) throw refuse(`"${name}" must have either "AND" or "OR", and all else inside it.`);
}

/* -------------------------------------------------------------------- order */

export function demandClearOrder(value: unknown, name: string): void {
  if (!caller().holder.isDelegated) return;
  // Accepts a single term as well as an array of them. An empty array passes, since there is
  // nothing to check.
  for (const term of (Array.isArray(value) ? value : [value]) as OrderTerm[]) {
    demandKnownKeys(term, orderKeys, name);
    // `elementId` takes precedence over `elementShortId`, and a column is demanded if both are
    // missing.
    if (!isMissing(term.elementId)) findShown('id', term.elementId);
    else if (!isMissing(term.elementShortId)) findShown('shortId', term.elementShortId);
    else oneOf(...orderColumns)(term.column, 'column');
  }
}
