import { isEmpty, isEqual, omitBy, union, uniq } from 'lodash-es';
import {
  type Checklist,
  CODES,
  type DependencyTag,
  type ElementCategoryName,
  type List,
  type ListElement,
  type PredefinedCategory,
} from '../../src/shared/records';
import { normalizeDurationString } from '../../src/shared/utils/dates/durations';
import { entryValueKey, getEntryValue, toEntryValues } from '../../src/shared/utils/entries/entryValue';
import { userIdsOf } from '../access/accesses';
import { collaboratorIdsOf, type Grant, grantOf } from '../access/rights';
import { activities } from '../activity/activities';
import { users } from '../db/tables';
import { mayReadFile } from '../files/downloads';
import { files, type StoredFile } from '../files/files';
import { caller } from '../http/caller';
import {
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
  place,
  record,
  text,
  uuid,
} from '../http/parameters';
import { allElementsOf, categoryOf, isVisible } from '../lists/elements';
import { findReferable } from './responses';
import { entriesOf, isMadeByThisRequest, type StoredEntry } from './store';
import { toDay } from './writtenDates';

/** The data that a value is validated against. */
interface Context {
  list: List;
  element: ListElement;
  /** The current value of the entry. Parts that it already has may stay, no matter who sends them. */
  before: unknown;
  /** Undefined for a new entry. */
  entryId?: number;
}

type Values = Record<string, unknown>;

const duration: Check<string> = (value, name) => normalizeDurationString(text(value, name));

const tags = (value: unknown, name: string): Record<string, DependencyTag> => {
  const check = fields({ type: oneOf('fs', 'ss', 'sf', 'ff'), lag: duration, text: optional(text) });
  return Object.fromEntries(Object.entries(record(value, name)).map(([key, tag]) => [uuid(key, name), { text: '', ...check(tag, name) }]));
};

const formerIds = ({ before }: Context) => new Set(Array.isArray(before) ? before : []);

const filled = (value: unknown) => (value === '' ? null : value);

/** Options are identified by id, or by uuid if the client does not know the id yet. */
function toOptionIds(value: unknown, name: string, { element }: Context): number[] {
  const options = (element.elementData.predefinedCategories ?? []) as PredefinedCategory[];
  return uniq(
    listOf((key) => options.find(({ id, uuid }) => id === key || uuid === key))(value, name).flatMap((option) => option?.id ?? []),
  );
}

/** Returns the people whom a change has removed from the field of this entry. They may have left the list since. */
const removedIds = ({ element, entryId }: Context): number[] =>
  entryId === undefined
    ? []
    : activities
        .where({ listEntryId: entryId, elementId: element.id })
        .flatMap(({ changedData }) => (changedData as { persons?: { valueFrom: number[] | null } } | null)?.persons?.valueFrom ?? []);

/**
 * Only members of the list, and people whom the caller knows already, can be assigned, since user ids are easy to guess. An undo also
 * assigns those who have left the list.
 */
function toPersonIds(value: unknown, name: string, context: Context): number[] {
  const ids = uniq(listOf(integer)(value, name));
  const former = formerIds(context);
  if (ids.every((id) => former.has(id))) return ids;
  const { user } = caller();
  const known = new Set([...userIdsOf({ listId: context.list.id }), ...(user ? [user.id] : [])]);
  const isKnown = (id: number) => former.has(id) || known.has(id);
  if (user && !ids.every(isKnown)) for (const id of collaboratorIdsOf(user.id)) known.add(id);
  if (user && !ids.every(isKnown)) for (const id of removedIds(context)) known.add(id);
  return ids.filter((id) => isKnown(id) && users.get(id));
}

/** Visitors who fill in a form refer to a new upload by its claim id, and cannot read the file. */
function findClaimed(claimId: number, { element, list }: Context): StoredFile | undefined {
  const file = files.first({ claimId, elementId: element.id });
  return file && ![...entriesOf(list.id).values()].some((entry) => getEntryValue(entry, element, 'files')?.includes(file.id))
    ? file
    : undefined;
}

function toFileIds(value: unknown, name: string, context: Context): number[] {
  const former = formerIds(context);
  return uniq(listOf(integer)(value, name)).flatMap((id) => {
    const file = files.get(id);
    return file && (former.has(id) || mayReadFile(file)) ? id : (findClaimed(id, context)?.id ?? []);
  });
}

/** Drops new references to entries that are deleted, or that the caller may not see. */
function toReferences(value: unknown, name: string, context: Context): string[] {
  const former = formerIds(context);
  const uuids = uniq(listOf(uuid)(value, name));
  const { element, list } = context;
  const targetId = categoryOf(element).name === 'References' ? element.elementData.childList?.id : list.id;
  // a visitor who may only write can refer to the entries of subforms, which are created in the same transaction
  const isOwn = (uuid: string) => targetId !== undefined && isMadeByThisRequest(targetId, uuid);
  const added = uuids.filter((uuid) => !former.has(uuid) && !isOwn(uuid));
  const visible = new Set(added.length && targetId && grantOf(caller().holder, 'list', targetId) ? findReferable(targetId, added) : []);
  return uuids.filter((uuid) => former.has(uuid) || visible.has(uuid) || isOwn(uuid));
}

type ValueCheck = (value: unknown, name: string, context: Context) => unknown;
const plain =
  <Value>(check: Check<Value>): ValueCheck =>
  (value, name) =>
    orNull(check)(value, name);
const ids =
  (check: ValueCheck): ValueCheck =>
  (value, name, context) =>
    value === null ? [] : check(value, name, context);

/** Validates values by field type and key suffix. The server computes all other values. */
const checks: Partial<Record<ElementCategoryName, Record<string, ValueCheck>>> = {
  Textfield: { text: plain(text), textType: plain(oneOf(...Object.values(CODES.textTypes))) },
  Number: { number: (value, name) => orNull(number)(filled(value), name) },
  Link: { link: plain(text) },
  Date: {
    date: (value, name) => orNull(dayOrStamp)(filled(value), name),
    endDate: (value, name) => orNull(dayOrStamp)(filled(value), name),
    hasTime: plain(boolean),
    duration: (value, name) => orNull(duration)(filled(value), name) || null,
  },
  Checkbox: { checked: plain(boolean) },
  Categories: { categories: ids(toOptionIds) },
  Persons: { persons: ids(toPersonIds) },
  Files: { files: ids(toFileIds) },
  References: { references: ids(toReferences) },
  Subentries: {
    references: ids(toReferences),
    connected: (value, name) => orNull(boolean)(value, name) ?? false,
    sortOrder: plain(place),
  },
  Dependencies: {
    references: ids(toReferences),
    milestone: plain(boolean),
    tags: (value, name) => (value === null ? {} : tags(value, name)),
  },
};

/** Validates the values that were sent for an entry. Drops those that the caller cannot see or that the server computes. */
export function checkValues(list: List, grant: Grant, given: Readonly<Values>, before: Readonly<Values> = {}): Values {
  const elements = new Map(allElementsOf(list.id).map((element) => [element.uuid, element]));
  const values: Values = {};
  for (const [key, value] of Object.entries(given)) {
    const [elementUuid, suffix, ...rest] = key.split('_');
    const element = elements.get(elementUuid);
    const bySuffix = (element && checks[categoryOf(element).name]) ?? {};
    const check = rest.length === 0 && Object.hasOwn(bySuffix, suffix) ? bySuffix[suffix] : undefined;
    if (!element || !check || value === undefined || !isVisible(element, grant)) continue;
    values[key] = check(value, key, { list, element, before: before[key], entryId: before.id as number | undefined });
  }
  if (!caller().holder.isDelegated) return settleDates(values, before, elements);
  const dates = [...elements.values()].filter((element) => categoryOf(element).name === 'Date');
  return settleDates(Object.assign({}, ...dates.map((element) => impliedByDate(element, values, before)), values), before, elements);
}

/** Leaves out the fields that a change would empty only because nothing in it can be taken, such as somebody who has left the list. */
export const withoutEmptied = (taken: Values, given: Readonly<Values>): Values =>
  omitBy(taken, (value, key) => Array.isArray(value) && !value.length && !isEmpty(given[key]));

/**
 * Scripts send a date alone. Then a day has no time, unless they also send `hasTime` or an end with a time, and without a date there is no end.
 * Our own clients send all parts that they change, and keep the end of an entry without a date.
 */
function impliedByDate(element: ListElement, values: Readonly<Values>, before: Readonly<Values>): Values {
  const [date, end] = [getEntryValue(values, element, 'date'), getEntryValue(before, element, 'endDate')];
  if (date === null) return toEntryValues(element, { endDate: null, duration: null });
  const isTimed = getEntryValue(values, element, 'hasTime') || (getEntryValue(values, element, 'endDate')?.length ?? 0) > 10;
  if (date?.length !== 10 || isTimed) return {};
  return toEntryValues(element, { hasTime: false, ...(end && { endDate: toDay(end) }) });
}

/** A date has either an end or a duration: setting one clears the other. */
function settleDates(values: Values, before: Readonly<Values>, elements: ReadonlyMap<string, ListElement>): Values {
  for (const key of Object.keys(values)) {
    const [elementUuid, suffix] = key.split('_');
    const element = elements.get(elementUuid);
    if (!element || categoryOf(element).name !== 'Date' || !values[key]) continue;
    const [endKey, durationKey] = [entryValueKey(element, 'endDate'), entryValueKey(element, 'duration')];
    if (suffix === 'duration' && (values[endKey] ?? before[endKey])) values[endKey] = null;
    if (suffix === 'endDate' && !values[durationKey] && before[durationKey]) values[durationKey] = null;
  }
  return values;
}

const checklist = fields({
  uuid,
  name: text,
  items: listOf(fields({ uuid: optional(uuid), text, checked: boolean })),
  shouldCheckedItemsBeHidden: optional(boolean),
});
export const checklists: Check<Checklist[]> = (value, name) =>
  listOf(checklist)(value, name).map((list) => ({ shouldCheckedItemsBeHidden: false, ...list }));

/** Whether a field of the entry holds nothing. */
export const isEmptyValue = (value: unknown) =>
  value === null || value === undefined || value === '' || (typeof value === 'object' && isEmpty(value));

/** Fields that were never filled in have no value, and are read as null or an empty list. */
export const isSameValue = (one: unknown, other: unknown) => isEqual(one, other) || (isEmptyValue(one) && isEmptyValue(other));

const isBlank = (value: unknown) => isEmptyValue(value) || value === false;

/** Returns the columns and values in which two states of an entry differ. */
export const findChangedKeys = (before: StoredEntry, after: StoredEntry): string[] =>
  union(Object.keys(before), Object.keys(after)).filter(
    (key) => !isEqual(before[key], after[key]) && !(isBlank(before[key]) && isBlank(after[key])),
  );

export type { StoredEntry };
