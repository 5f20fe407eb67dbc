import { intersection, isEmpty, isEqual, mapValues, pickBy } from 'lodash-es';
import { filterTermModi } from '../../src/shared/constants/filters';
import { CODES, type FilterTerm, type List, type ListElement, type ListEntry, type Stamp, type Uuid } from '../../src/shared/records';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { getEntryDefaultsForElement } from '../../src/shared/utils/entries/entryDefaults';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { findPlaceBetween, planMove, type WantedPlace } from '../../src/shared/utils/entries/manualOrder';
import { putParentsFirst } from '../../src/shared/utils/entries/subentries';
import { subentryPathToDepth } from '../../src/shared/utils/entries/subentryPaths';
import { isTaskDone, type TaskData } from '../../src/shared/utils/entries/tasks';
import { getAllFilterTerms } from '../../src/shared/utils/filters/filterTrees';
import { type Grant, grantOf } from '../access/rights';
import { type Change, type EntryVersions, recordActivity } from '../activity/activities';
import { now } from '../db/database';
import { lists } from '../db/tables';
import { entryDeleted, entryWritten, taskToggled } from '../events';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { type Check, oneOf, optional, orNull, place, record, stamp, uuid } from '../http/parameters';
import { mirrorOf } from '../lists/elementChanges';
import { categoryOf, elements, elementsOf, isOfCategory } from '../lists/elements';
import { formOfSubmitter } from '../lists/views';
import { adjustDependencies } from './dependencies';
import { clearReferences, findReferredTo, mirrorReferences, refreshThoseThatShow, removeFromReferrers } from './references';
import { isWithheld, matchingEntries, toEntry, visibleOf } from './responses';
import { demandTaken } from './sentValues';
import {
  deleteEntry,
  entriesOf,
  getEntry,
  getEntryByUuid,
  insertEntry,
  isPlaceTaken,
  nextPlace,
  outermostPlace,
  type StoredEntry,
  withTotalsAtEnd,
  writeEntry,
  writtenBy,
} from './store';
import { taskDataOf } from './tasks';
import { adoptChildren, arrangeTrees, descendantsOf, findHoldersInTrees, insertChildren, leaveParents, treesOf } from './trees';
import { checklists, checkValues, isSameValue, withoutEmptied } from './values';
import { written } from './writtenDates';

const { activityTypes, listEntryReorderConfig: places } = CODES;

/* ------------------------------------------------------------------- making */

export type GivenEntry = { [valueKey: string]: unknown } & {
  uuid?: Uuid;
  created_at?: Stamp;
  sortOrder?: number | 'highest' | 'lowest' | null;
  checklists?: ListEntry['checklists'];
};

const columns = {
  uuid: optional(orNull(uuid)),
  created_at: optional(orNull(stamp)),
  sortOrder: optional(
    orNull((value: unknown, name: string) => (typeof value === 'number' ? place : oneOf('highest', 'lowest'))(value, name)),
  ),
  checklists: optional(orNull(checklists)),
};

/** A new entry as it is sent: its own columns are checked here, its values against the fields of the list. */
export const givenEntry: Check<GivenEntry> = (value, name) => {
  const given = record(value ?? {}, name);
  const checked = Object.entries(columns).map(([key, check]) => [key, given[key] == null ? undefined : check(given[key], key)]);
  return { ...given, ...Object.fromEntries(checked) };
};

/** As many rows as a CSV file has that clients import in one request. */
const MAXIMAL_NEW_ENTRIES = 50_000;
/** The limit for visitors of a public list. */
const MAXIMAL_NEW_ENTRIES_OF_VISITORS = 1000;

export function demandFew(grant: Grant, given: readonly unknown[]): void {
  const most = grant.isPublic ? MAXIMAL_NEW_ENTRIES_OF_VISITORS : MAXIMAL_NEW_ENTRIES;
  if (given.length > most) throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.TOO_MANY_ENTRIES', { count: most });
}

/** Fields can default to the day on which an entry is created: offline, that was before it is sent. The device decides which day it is. */
function defaultsOf(element: ListElement, createdAt = now()): Record<string, unknown> {
  const defaults = getEntryDefaultsForElement(element);
  const { date, hasTime } = element.businessData;
  if (date !== CODES.dateElementBusinessDataNow) return defaults;
  const { timezone, user } = caller();
  // the clock of a device can be fast
  const created = getUniversalMoment(timezone ?? user?.timezone)([createdAt, now()].sort()[0]);
  return { ...defaults, [entryValueKey(element, 'date')]: written(created, Boolean(hasTime)) };
}

/**
 * Returns the wanted place, or one right behind it if another entry has it, also a removed one. Devices choose places without knowing
 * what others add at the same time.
 */
function findFreePlace(listId: number, wanted: number, entryId?: number): number {
  let free = wanted;
  while (isPlaceTaken(listId, free, entryId)) {
    const next = findPlaceBetween(free, nextPlace(listId, free));
    // the numbers in between are used up
    if (next === free) break;
    free = next;
  }
  return free;
}

function placeOf(list: List, wanted: GivenEntry['sortOrder']): number {
  if (typeof wanted === 'number') return findFreePlace(list.id, wanted);
  const end = wanted ?? caller().user?.settings.defaultSortOrderForNewEntries;
  const outermost = outermostPlace(list.id, end === 'highest' ? 'highest' : 'lowest');
  if (outermost === undefined) return places.defaultStart;
  return end === 'highest' ? outermost + places.step : outermost - places.step;
}

/** Users who may not read entries can add them only through the list's form, with its captcha, required questions and fields. */
function demandForm(list: List, grant: Grant): void {
  if (formOfSubmitter(list, grant)) throw failure('MISSING_PERMISSIONS', 'This role adds entries through the form of the list.');
}

interface Sending {
  /** The caller has sent these values, and they do not come from another entry or a file. */
  isSent?: boolean;
}

interface Storing extends Sending {
  /** Columns that only the server sets. */
  columns?: Partial<StoredEntry>;
  /** The fields that take the values of another entry. Where that has none, the copy has none either, and no default value. */
  copiedIds?: ReadonlySet<number>;
  /** Whether what is named under this key stays, although the caller may not see it. For values that the server copies, never for sent ones. */
  keeps?: (key: string) => boolean;
}

/** Copied files belong to no entry yet, so the caller may not be able to read them. */
export const isFile = (key: string): boolean => key.endsWith('_files');
/** For copies within a list: they also refer to entries that the caller cannot see. */
export const isFileOrLink = (key: string): boolean => isFile(key) || key.endsWith('_references');

/**
 * Returns the assignments without which a new entry would vanish at once, because its author sees only what is assigned to them. If they have
 * chosen somebody else in any of these fields, that stays.
 */
function ownAssignments(list: List, { entryRestrictions }: Grant, entry: Readonly<Record<string, unknown>>): Record<string, unknown> {
  const filter = entryRestrictions?.filter;
  const { user } = caller();
  if (!filter || !user) return {};
  const isAboutUser = ({ modus, filterPersons, negated }: FilterTerm) =>
    !negated && (modus === filterTermModi.CONTAINS_CURRENT_USER || filterPersons?.includes(user.id));
  const terms = getAllFilterTerms(filter).filter(isAboutUser);
  const fields = elementsOf(list.id)
    .filter(isOfCategory('Persons'))
    .flatMap((element) => {
      const ofField = terms.filter(({ elementId }) => elementId === element.id);
      // the filter may ask for one of several people
      const people = [user.id, ...ofField.flatMap(({ filterPersons }) => filterPersons ?? [])];
      return ofField.length > 0 ? { key: entryValueKey(element, 'persons'), people } : [];
    });
  const assigned: Record<string, unknown> = {};
  if (fields.some(({ key, people }) => !isEmpty(entry[key]) && isEmpty(intersection(entry[key] as number[], people)))) return assigned;
  for (const { key } of fields.filter((field) => isEmpty(entry[field.key]))) {
    // another term may show it already
    if (matchingEntries(list, [{ ...entry, ...assigned } as StoredEntry], filter).length === 0) assigned[key] = [user.id];
  }
  return assigned;
}

/** Stores a new entry. The caller has to mirror references and to arrange the trees, once for all new entries. */
function storeEntry(
  list: List,
  grant: Grant,
  given: GivenEntry,
  sortOrder: number,
  { columns, isSent, copiedIds, keeps }: Storing = {},
): StoredEntry {
  if (list.deprecated_at) throw failure('LIST_IS_DEPRECATED');
  const values = checkValues(list, grant, given, keeps && pickBy(given, (_value, key) => keeps(key)));
  const withDefaults = elementsOf(list.id).filter(({ id }) => !copiedIds?.has(id));
  const ofFields = withDefaults.map((element) => defaultsOf(element, given.created_at));
  const defaults = checkValues(list, { ...grant, elementRestrictions: null }, Object.assign({}, ...ofFields));
  const made = {
    ...defaults,
    ...values,
    ...(given.uuid ? { uuid: given.uuid } : {}),
    ...(given.created_at ? { created_at: given.created_at } : {}),
    listId: list.id,
    displayString: '',
    sortOrder,
    created_by: caller().user?.id ?? null,
    updated_by: caller().user?.id ?? null,
    deprecated_by: null,
    checklists: given.checklists ?? [],
    comment_count: 0,
    occurrence: null,
    ...columns,
  };
  const entry = insertEntry({ ...made, ...ownAssignments(list, grant, made) });
  if (isSent) demandTaken({ list, grant, given, read: () => toEntry(entry) }, values);
  if (!copiedIds) adjustDependencies(entry);
  return entry;
}

export function makeEntry(
  list: List,
  grant: Grant,
  given: GivenEntry,
  { isFromForm = false, ...storing }: Pick<Storing, 'isSent' | 'keeps'> & { isFromForm?: boolean } = {},
): StoredEntry {
  if (!isFromForm) demandForm(list, grant);
  const { id } = withTotalsAtEnd(() => {
    const stored = storeEntry(list, grant, given, placeOf(list, given.sortOrder), storing);
    mirrorReferences([stored]);
    arrangeTrees(list.id);
    return stored;
  });
  const entry = found(getEntry(id));
  recordActivity({ type: activityTypes.CREATED_AT, list, entry });
  return entry;
}

/** Deeper than any real outline. */
const MAXIMAL_DEPTH = 200;

/** A new entry below another one: its depth decides to which one. */
export interface GivenSubentry {
  entry: GivenEntry;
  targetDepth?: number | null;
}

/**
 * Creates entries below a parent: after one of its children, first (null) or last (undefined). An entry deeper than a child belongs to
 * the nearest entry before it that is less deep.
 */
export function makeSubentries(
  list: List,
  grant: Grant,
  { parent, element, anchor }: { parent: StoredEntry; element: ListElement; anchor?: Uuid | null },
  given: readonly GivenSubentry[],
  sending: Sending = {},
): StoredEntry[] {
  demandForm(list, grant);
  const top = subentryPathToDepth(getEntryValue(parent, element, 'path')) + 1;
  const childrenOf = new Map<number, Uuid[]>();
  /** The last entry of each depth that can still get children. */
  const branch = [{ id: parent.id, depth: top - 1 }];
  const make = ({ entry: values, targetDepth }: GivenSubentry, index: number) => {
    const depth = index === 0 ? top : Math.max(top, targetDepth ?? top);
    while (branch.length > 1 && branch[branch.length - 1].depth >= depth) branch.pop();
    // each entry stores the uuids of all its ancestors
    if (top + branch.length > MAXIMAL_DEPTH)
      throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.TOO_MANY_LEVELS', { count: MAXIMAL_DEPTH });
    const entry = storeEntry(list, grant, values, placeOf(list, values.sortOrder ?? 'highest'), sending);
    const above = branch[branch.length - 1].id;
    const siblings = childrenOf.get(above);
    if (siblings) siblings.push(entry.uuid);
    else childrenOf.set(above, [entry.uuid]);
    branch.push({ id: entry.id, depth });
    return entry;
  };
  const made = withTotalsAtEnd(() => {
    const stored = given.map(make);
    mirrorReferences(stored);
    for (const [id, children] of childrenOf) insertChildren(id, element, children, id === parent.id ? anchor : undefined);
    arrangeTrees(list.id);
    return stored;
  });
  const entries = made.map(({ id }) => found(getEntry(id)));
  if (entries.length) recordActivity({ type: activityTypes.CREATED_AT, list, ...oneOrMany(entries) });
  return entries;
}

/** Logs a change of one entry with that entry, and a change of several with their number. */
export const oneOrMany = (entries: readonly StoredEntry[]): Partial<Change> =>
  entries.length === 1 ? { entry: getEntry(entries[0].id) ?? entries[0] } : { count: entries.length };

export interface ManyOptions extends Pick<Storing, 'isSent' | 'copiedIds' | 'keeps'> {
  /** Keeps the given places instead of going to the end. */
  keepPlaces?: boolean;
  columnsOf?: (index: number) => Storing['columns'];
  activity?: Partial<Change>;
  /** How many of them the user has chosen, if others go along. The activity is about these. They come first. */
  chosen?: number;
}

/** Creates many entries at the end of the list, in order. */
export function makeEntries(
  list: List,
  grant: Grant,
  given: readonly GivenEntry[],
  { keepPlaces, columnsOf, activity, chosen, ...storing }: ManyOptions = {},
): StoredEntry[] {
  demandForm(list, grant);
  const last = outermostPlace(list.id, 'highest');
  const start = last === undefined ? places.defaultStart : last + 1;
  const placeAt = ({ sortOrder }: GivenEntry, index: number) =>
    keepPlaces && typeof sortOrder === 'number' ? sortOrder : start + index * places.step;
  const store = (values: GivenEntry, index: number) =>
    storeEntry(list, grant, values, placeAt(values, index), { ...storing, columns: columnsOf?.(index) });
  const ids = withTotalsAtEnd(() => {
    const stored = given.map(store);
    mirrorReferences(stored);
    arrangeTrees(list.id);
    return stored.map(({ id }) => id);
  });
  const entries = ids.map((id) => found(getEntry(id)));
  if (ids.length) recordActivity({ type: activityTypes.CREATED_AT, list, ...oneOrMany(entries.slice(0, chosen)), ...activity });
  return entries;
}

/* ----------------------------------------------------------------- changing */

/**
 * Completing a task completes all tasks below it, and reopening one reopens all tasks above it. Returns those. An undo names all tasks that it
 * completes again, because others may have been added below since.
 */
function passTaskStateOn(task: TaskData, before: StoredEntry, after: StoredEntry, tree: ListElement): EntryVersions[] {
  const [was, is] = [isTaskDone(before, task), isTaskDone(after, task)];
  if (was === is || (is && caller().undone)) return [];
  const ancestors = () => (getEntryValue(after, tree, 'parents') ?? []).flatMap((parent) => getEntryByUuid(parent) ?? []);
  const concerned = is ? descendantsOf(after, tree) : task.todo ? ancestors() : [];
  return concerned.flatMap((other) => {
    if (isTaskDone(other, task) === is) return [];
    const entry = writeEntry(other.id, { [task.listElementKey]: [is ? task.done!.id : task.todo!.id] });
    taskToggled.emit(entry, is);
    return { before: other, entry };
  });
}

/** Updates everything that depends on the changed values of an entry. Returns the tasks that were completed or reopened with it. */
export function followUp(list: List, before: StoredEntry, after: StoredEntry): EntryVersions[] {
  mirrorReferences([after], [before]);
  adjustDependencies(after, before);
  const task = taskDataOf(list);
  const showsOtherState = task && !isEqual(before[task.listElementKey], after[task.listElementKey]);
  if (before.displayString !== after.displayString || showsOtherState) refreshThoseThatShow([after]);
  if (task && isTaskDone(before, task) !== isTaskDone(after, task)) taskToggled.emit(after, isTaskDone(after, task));
  return treesOf(list.id).flatMap((tree) => {
    const passesOn = task && list.settings.autoCheckSubentries !== false;
    const toggled = passesOn ? passTaskStateOn(task, before, after, tree) : [];
    adoptChildren(found(getEntry(after.id)), before, tree);
    return toggled;
  });
}

/** Changes the given values of an entry; null clears a value. A change of many entries is logged as one. */
export function changeEntry(
  list: List,
  grant: Grant,
  before: StoredEntry,
  given: Readonly<Record<string, unknown>>,
  { isOneOfMany = false, isSent, keeps }: Pick<Storing, 'isSent' | 'keeps'> & { isOneOfMany?: boolean } = {},
): StoredEntry {
  const taken = checkValues(list, grant, given, { ...before, ...(keeps && pickBy(given, (_value, key) => keeps(key))) });
  if (isSent) demandTaken({ list, grant, given, before, read: () => toEntry(before) }, taken);
  const values = withoutEmptied(taken, given);
  const own = {
    ...('checklists' in given ? { checklists: checklists(given.checklists ?? [], 'checklists') } : {}),
    ...(typeof given.sortOrder === 'number' ? { sortOrder: findFreePlace(list.id, place(given.sortOrder, 'sortOrder'), before.id) } : {}),
  };
  const current = found(getEntry(before.id));
  const changes: Record<string, unknown> = { ...values, ...own };
  // clients load again what has a new timestamp, and webhooks report it
  if (Object.keys(changes).every((key) => isSameValue(current[key], changes[key]))) return current;
  const toggledWith = withTotalsAtEnd(() => followUp(list, before, writeEntry(before.id, { ...changes, ...writtenBy() })));
  const entry = found(getEntry(before.id));
  const changedKeys = Object.keys(changes).filter((key) => !isSameValue(before[key], entry[key]));
  if (changedKeys.length && !isOneOfMany) recordActivity({ type: activityTypes.UPDATED_AT, list, entry, before, changedKeys, toggledWith });
  return entry;
}

/** Leaves out references to entries that were deleted for good since the entry had these values. */
export const withoutDeleted = (former: Readonly<Record<string, unknown>>): Record<string, unknown> =>
  mapValues(former, (value, key) =>
    key.endsWith('_references') && value ? (value as Uuid[]).filter((uuid) => getEntryByUuid(uuid) !== undefined) : value,
  );

/* ------------------------------------------------------- removing, restoring */

export interface Removal {
  deprecatedAt?: Stamp;
  removeEntriesFromReferences?: boolean;
  /** The ids in another list of the entries that were moved there. */
  movedTo?: ReadonlyMap<number, number>;
  movedFields?: StoredEntry['movedFields'];
}

/** Entries that the caller cannot see stay as they are when an entry above them is removed or restored. */
function findShown(list: List): (entry: StoredEntry) => boolean {
  const grant = grantOf(caller().holder, 'list', list.id);
  if (!grant || !isWithheld(grant)) return () => true;
  const shown = new Set(visibleOf(list.id, [...entriesOf(list.id).values()]).map(({ id }) => id));
  return ({ id }) => shown.has(id);
}

/** Whether the entries to which a field refers show a moved entry in its new list instead. Otherwise they keep the archived one, which leads there. */
function isShownThere(there: Uuid, here: Uuid): boolean {
  const findMirror = (uuid: Uuid) => elements.where({ uuid }).map(mirrorOf)[0];
  const mirror = findMirror(there);
  return mirror !== undefined && mirror.listId === findMirror(here)?.listId;
}

/** Removes entries with all their descendants, and detaches them from their parents. */
export function removeEntries(
  list: List,
  entries: readonly StoredEntry[],
  { deprecatedAt = now(), removeEntriesFromReferences = false, movedTo, movedFields }: Removal = {},
): void {
  const removal = { deprecated_at: deprecatedAt, deprecated_by: caller().user?.id ?? null };
  const removalOf = (id: number) => (movedTo?.has(id) ? { ...removal, isMoved: true, movedTo: movedTo.get(id), movedFields } : removal);
  const trees = treesOf(list.id);
  const holders = findHoldersInTrees(list.id);
  const isShown = findShown(list);
  const remove = ({ id }: StoredEntry) => {
    // one that went with its parent is removed already
    const entry = found(getEntry(id));
    if (entry.deprecated_at) return [];
    for (const [tree, holdersInTree] of holders) {
      leaveParents(entry, tree, holdersInTree);
      for (const below of descendantsOf(entry, tree, isShown)) if (!below.deprecated_at) writeEntry(below.id, removalOf(below.id));
    }
    return writeEntry(id, { ...removalOf(id), ...writtenBy() });
  };
  const removed = withTotalsAtEnd(() => {
    const live = entries.map(({ id }) => found(getEntry(id))).filter(({ deprecated_at }) => !deprecated_at);
    // what did not go along to another list stays
    if (removeEntriesFromReferences) clearReferences(live, movedFields && pickBy(movedFields, isShownThere));
    return putParentsFirst(entries, trees).flatMap(remove);
  });
  refreshThoseThatShow(removed);
  arrangeTrees(list.id);
}

/** Restores entries with all their descendants, at the top level of their trees. */
export function restoreEntries(list: List, entries: readonly StoredEntry[]): void {
  const restoralOf = ({ isMoved }: StoredEntry) => ({
    deprecated_at: null,
    deprecated_by: null,
    ...(isMoved && { isMoved: false, movedTo: undefined, movedFields: undefined }),
  });
  const trees = treesOf(list.id);
  const holders = findHoldersInTrees(list.id);
  const isShown = findShown(list);
  const restore = ({ id }: StoredEntry) => {
    const entry = found(getEntry(id));
    if (!entry.deprecated_at) return [];
    for (const [tree, holdersInTree] of holders) {
      leaveParents(entry, tree, holdersInTree);
      for (const below of descendantsOf(entry, tree, isShown)) if (below.deprecated_at) writeEntry(below.id, restoralOf(below));
    }
    return writeEntry(id, { ...restoralOf(entry), ...writtenBy() });
  };
  refreshThoseThatShow(withTotalsAtEnd(() => putParentsFirst(entries, trees).flatMap(restore)));
  arrangeTrees(list.id);
}

/** Deletes the content of a moved entry to which others refer. They go on showing its title, which leads to where it is now. */
function eraseContent(entry: StoredEntry): void {
  const isMirrored = ({ elementData }: ListElement) => Boolean(elementData.mirrorElementUUID);
  const kept = elementsOf(entry.listId).filter((element) => element.isPrimary || isMirrored(element));
  const content = Object.keys(entry).filter((key) => key.charAt(36) === '_' && !kept.some(({ uuid }) => key.startsWith(uuid)));
  const columns = { checklists: [], comment_count: 0, occurrence: null, originData: null, isErased: true };
  writeEntry(entry.id, { ...Object.fromEntries(content.map((key) => [key, undefined])), ...columns });
  entryDeleted.emit(entry);
}

/** Permanently deletes removed entries. */
export function deleteForGood(list: List, entries: readonly StoredEntry[]): void {
  if (entries.some(({ deprecated_at }) => !deprecated_at)) throw failure('NOT_ELIGIBLE', 'Only removed entries can be deleted.');
  const referredTo = findReferredTo(entries.filter(({ isMoved }) => isMoved));
  removeFromReferrers(entries.filter(({ uuid }) => !referredTo.has(uuid)));
  const holders = findHoldersInTrees(list.id);
  for (const { id } of entries) {
    const entry = found(getEntry(id));
    for (const [tree, holdersInTree] of holders) leaveParents(entry, tree, holdersInTree);
    if (referredTo.has(entry.uuid)) eraseContent(entry);
    else {
      clearReferences([entry]);
      deleteEntry(entry);
    }
  }
}

// what is left of a moved entry goes with it
entryWritten.listen((entry) => {
  if (entry.isErased && !entry.isMoved) deleteForGood(found(lists.get(entry.listId)), [entry]);
});

/* ----------------------------------------------------------------- ordering */

/**
 * Finds the place of an entry in the manual order. Moves others if there is no room for it. A card goes to the end of its new column if the
 * one above it was deleted since, because the column matters more.
 */
export function makePlace(listId: number, entry: StoredEntry, wanted: WantedPlace, { isOnBoard = false } = {}): number {
  const plan = (place: WantedPlace) => planMove(entriesOf(listId).values(), entry.uuid, place);
  const move = plan(wanted) ?? (isOnBoard ? plan({ beforeAnchorUuid: null, shouldBeLastInGroup: true }) : undefined);
  if (!move) throw failure('NOT_FOUND', 'The entry before the new place is not there.');
  for (const [{ id }, sortOrder] of move.shifted) writeEntry(id, { sortOrder });
  return move.sortOrder;
}

/** The key that a move on a board writes. */
export function boardKey(listId: number, elementId: number): string {
  const element = found(elementsOf(listId).find(({ id }) => id === elementId));
  if (!isOfCategory('Categories', 'Persons')(element))
    throw failure('API_VALIDATION_FAILED', 'A board has no columns for this type of field.');
  return entryValueKey(element, categoryOf(element).name === 'Categories' ? 'categories' : 'persons');
}
