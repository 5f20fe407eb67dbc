import { difference, groupBy, keyBy, mapValues, memoize, omit, once } from 'lodash-es';
import {
  CODES,
  ELEMENT_CATEGORIES,
  type EntryChange,
  type FilterTree,
  type List,
  type ListElement,
  type ListEntry,
  type PredefinedCategory,
  type ReferencedEntry,
  type User,
  type Uuid,
} from '../../src/shared/records';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { compareInManualOrder } from '../../src/shared/utils/entries/manualOrder';
import { getTaskData } from '../../src/shared/utils/entries/tasks';
import { isFilterEmpty } from '../../src/shared/utils/filters/filterTrees';
import { filterEntries, isLive, type ListData } from '../../src/shared/utils/views/listData';
import { userIdsOf } from '../access/accesses';
import { type Grant, grantOf } from '../access/rights';
import { toUser } from '../auth/people';
import { accesses, lists, type StoredUser, users } from '../db/tables';
import { files, toFileRecord } from '../files/files';
import { caller, seenBy } from '../http/caller';
import { failure, found } from '../http/errors';
import { keepText } from '../http/json';
import { categoryOf, elementsOf, isVisible } from '../lists/elements';
import { hasHadForm } from '../lists/publishedForms';
import { cacheRows } from './cachedRows';
import { makeResultChecks } from './formulaValues';
import { type Readers, storedEntryOf, toRows } from './rows';
import {
  countStoredEntries,
  entriesByUuid,
  entriesOf,
  findEntry,
  getEntry,
  isMadeByThisRequest,
  type StoredEntry,
  searchTextOf,
  touchedEntries,
} from './store';
import { tagAssignments } from './tags';

type Values = Record<string, unknown>;

/** The viewer of a response: the caller, or the server itself, which may see everything. */
type Viewer = 'caller' | 'service';

/* --------------------------------------------------------------- visibility */

const mayReadEntries = (grant: Grant | null): grant is Grant => grant?.permissions.includes('getListEntries') ?? false;

/** Returns the entries that match the filter, regardless of what the caller may see. */
export function matchingEntries(
  list: List,
  entries: readonly StoredEntry[],
  filter: FilterTree | null | undefined,
  elements: readonly ListElement[] = elementsOf(list.id),
): readonly StoredEntry[] {
  if (!filter || isFilterEmpty(filter)) return entries;
  return filterEntries(contextOf(elements), toRows(entries, readersOf(list, entries, elements, 'service')).listEntries, filter).map(
    storedEntryOf,
  );
}

/** Visitors of a published list see no archived entries, except those that they have archived and may want back. */
function withoutArchived(entries: readonly StoredEntry[], { permissions }: Grant): readonly StoredEntry[] {
  const mayArchive = permissions.includes('deprecateListEntries');
  const { userId } = caller().holder;
  return entries.filter((entry) => !entry.deprecated_at || (mayArchive && (entry.deprecated_by ?? null) === userId));
}

const hasFilter = ({ entryRestrictions }: Grant) => Boolean(entryRestrictions?.filter && !isFilterEmpty(entryRestrictions.filter));

/** Returns the entries that a grant lets its holder see. */
function admitted(list: List, entries: readonly StoredEntry[], grant: Grant): readonly StoredEntry[] {
  const shown = grant.isPublic ? withoutArchived(entries, grant) : entries;
  if (!hasFilter(grant)) return shown;
  // an erased entry could match the filter only because its content is gone
  const withContent = shown.filter(({ isErased }) => !isErased);
  return matchingEntries(list, withContent, grant.entryRestrictions?.filter);
}

/** Whether the holder of a grant does not see every entry. */
export const isWithheld = (grant: Grant) => Boolean(grant.isPublic) || hasFilter(grant);

export const countEntries = (list: List, grant: Grant) =>
  hasFilter(grant) ? admitted(list, [...entriesOf(list.id).values()].filter(isLive), grant).length : countStoredEntries(list.id);

/** Returns the entries that the caller may see; none without the right to read them. */
export function visibleOf(listId: number, entries: readonly StoredEntry[]): readonly StoredEntry[] {
  const grant = grantOf(caller().holder, 'list', listId);
  return mayReadEntries(grant) && entries.length ? admitted(found(lists.get(listId)), entries, grant) : [];
}

export function isVisibleTo(userId: number, entry: StoredEntry): boolean {
  const user = users.get(userId);
  return Boolean(user && seenBy(user, () => visibleOf(entry.listId, [entry]).length > 0));
}

/** Returns the UUIDs of the entries that a user sees in a list, or null if no filter hides any. */
function findVisibleTo(user: StoredUser, listId: number): ReadonlySet<Uuid> | null {
  const grant = grantOf({ userId: user.id }, 'list', listId);
  if (!grant || !hasFilter(grant)) return null;
  return new Set(seenBy(user, () => visibleOf(listId, [...entriesOf(listId).values()])).map(({ uuid }) => uuid));
}

/** Returns those of the entries that the caller may see. */
export const findVisible = (listId: number, uuids: readonly Uuid[]): Uuid[] =>
  visibleOf(
    listId,
    entriesByUuid(uuids).filter((entry) => entry.listId === listId),
  ).map(({ uuid }) => uuid);

/**
 * Returns those of the entries to which the caller may refer. Visitors can have chosen an entry in a form before it was archived, but not if
 * that was before the list was published.
 */
export function findReferable(listId: number, uuids: readonly Uuid[]): Uuid[] {
  const { isPublic } = grantOf(caller().holder, 'list', listId) ?? {};
  const published = isPublic && accesses.first({ listId, provider: CODES.accessProviders.PUBLIC });
  const entries = entriesByUuid(uuids).filter((entry) => entry.listId === listId);
  const seen = entries.map((entry) =>
    published && entry.deprecated_at && entry.deprecated_at > published.created_at ? { ...entry, deprecated_at: null } : entry,
  );
  return visibleOf(listId, seen).map(({ uuid }) => uuid);
}

/* ----------------------------------------------------------- derived values */

/** Looks up referenced entries: those already loaded first, all others in one query. */
function referencesOf(entries: readonly StoredEntry[], elements: readonly ListElement[], viewer: Viewer, taskKey?: string) {
  const byUuid = new Map<Uuid, StoredEntry>(entries.map((entry) => [entry.uuid, entry]));
  const keys = elements.map((element) => entryValueKey(element, 'references'));
  const missing = new Set(entries.flatMap((entry) => keys.flatMap((key) => (entry[key] as Uuid[] | undefined) ?? [])));
  for (const uuid of byUuid.keys()) missing.delete(uuid);
  for (const entry of missing.size ? entriesByUuid([...missing]) : []) byUuid.set(entry.uuid, entry);

  const all = [...byUuid.values()];
  const shown = new Set(
    viewer === 'service'
      ? byUuid.keys()
      : [...new Set(all.map(({ listId }) => listId))].flatMap((listId) =>
          visibleOf(
            listId,
            all.filter((entry) => entry.listId === listId),
          ).map(({ uuid }) => uuid),
        ),
  );

  /** Null for an archived entry of a published list, which visitors cannot see. */
  return (uuid: Uuid, listId: number): ReferencedEntry | null => {
    const entry = byUuid.get(uuid);
    if (!entry || !shown.has(uuid)) {
      const isGone = entry?.deprecated_at && grantOf(caller().holder, 'list', entry.listId)?.isPublic;
      return isGone ? null : { uuid, listId, ACCESS_DENIED: true };
    }
    const { id, shortId, displayString, deprecated_at } = entry;
    const task = taskKey && taskKey in entry ? { [taskKey]: entry[taskKey] } : {};
    return { id, uuid, shortId, listId: entry.listId, displayString, deprecated_at, ...task };
  };
}

function peopleOf(list: List) {
  const { user } = caller();
  // strangers who look at a public list do not get e-mail addresses
  const withEmail = user !== null && userIdsOf({ listId: list.id }).includes(user.id);
  const known = new Map<number, User | undefined>();
  return (id: number): User | undefined => {
    if (!known.has(id)) {
      const person = users.get(id);
      known.set(id, person && toUser(person, { withEmail }));
    }
    return known.get(id);
  };
}

/** Maps each response key of a field to the function that reads its value. */
function readersOfElement(
  element: ListElement,
  list: List,
  personOf: (id: number) => User | undefined,
  referenceOf: (uuid: Uuid, listId: number) => ReferencedEntry | null,
  checkOf: ReturnType<typeof makeResultChecks>,
): Readers {
  const { uuid } = element;
  const category = categoryOf(element);
  if (category.isStatic) return {};
  const readers: Readers = {};
  function copy(suffix: string, makeEmpty: () => unknown) {
    const key = `${uuid}_${suffix}`;
    readers[key] = Object.assign((entry: StoredEntry) => entry[key] ?? makeEmpty(), { isStored: true });
  }
  /** Adds the records that the ids in a value refer to. */
  function resolve<Id>(suffix: string, target: string, toRecords: (ids: Id[]) => unknown[]) {
    const key = `${uuid}_${suffix}`;
    readers[`${uuid}_${target}`] = (entry) => {
      const ids = entry[key] as Id[] | null | undefined;
      return ids?.length ? toRecords(ids) : [];
    };
  }
  const resolveReferences = (listId: number) =>
    resolve<Uuid>('references', 'references_sort', (targets) => targets.flatMap((target) => referenceOf(target, listId) ?? []));

  for (const [suffix, { type }] of Object.entries(category.businessDataDefinition)) copy(suffix, () => (type === 'array' ? [] : null));
  switch (category.name) {
    case 'Textfield':
      copy('textType', () => 'plain');
      readers[entryValueKey(element, 'searchText')] = (entry) => searchTextOf(entry, element);
      break;
    case 'Categories': {
      const options = keyBy(element.elementData.predefinedCategories as PredefinedCategory[], 'id');
      resolve<number>('categories', 'categories_sort', (ids) => ids.flatMap((id) => options[id] ?? []));
      break;
    }
    case 'Formula': {
      const findError = checkOf(element);
      if (!findError) break;
      const [valueKey, errorKey] = [entryValueKey(element, 'value'), entryValueKey(element, 'valueErrorMessage')];
      readers[valueKey] = (entry) => (findError(entry) ? null : (entry[valueKey] ?? null));
      readers[errorKey] = (entry) => findError(entry)?.message ?? entry[errorKey] ?? null;
      break;
    }
    case 'Persons':
      resolve<number>('persons', 'persons_sort', (ids) => ids.flatMap((id) => personOf(id) ?? []));
      break;
    case 'Files':
      resolve<number>('files', 'filesData', (id) => files.where({ id }).map(toFileRecord));
      break;
    case 'References':
      resolveReferences(element.elementData.childList?.id ?? 0);
      break;
    case 'Subentries':
      resolveReferences(list.id);
      copy('connected', () => false);
      copy('parents', () => []);
      copy('path', () => null);
      break;
    case 'Dependencies':
      resolveReferences(list.id);
      copy('tags', () => ({}));
      break;
  }
  return readers;
}

/** Maps the response keys that are not stored columns, with all values of the fields as the viewer may see them. */
function readersOf(list: List, entries: readonly StoredEntry[], elements: readonly ListElement[], viewer: Viewer): Readers {
  const personOf = peopleOf(list);
  const nameOf = (id: number | null) => (id ? (personOf(id)?.displayname ?? null) : null);
  // Most queries never read referenced entries, so they are loaded on demand.
  const getReferences = once(() => {
    const task = getTaskData({ list, listElements: elementsOf(list.id), elementcategories: ELEMENT_CATEGORIES, appType: caller().appType });
    const taskKey = task && elements.some(({ id }) => id === task.listElement.id) ? task.listElementKey : undefined;
    const linking = elements.filter((element) => ['References', 'Subentries', 'Dependencies'].includes(categoryOf(element).name));
    return referencesOf(entries, linking, viewer, taskKey);
  });
  const names: Readers = {
    created_by_displayname: (entry) => nameOf(entry.created_by),
    updated_by_displayname: (entry) => nameOf(entry.updated_by),
    deprecated_by_displayname: (entry) => nameOf(entry.deprecated_by ?? null),
  };
  const referenceOf = (uuid: Uuid, listId: number) => getReferences()(uuid, listId);
  const checkOf = makeResultChecks(viewer === 'caller' ? findVisibleTo : () => null, entriesByUuid);
  return Object.assign(names, ...elements.map((element) => readersOfElement(element, list, personOf, referenceOf, checkOf)));
}

const isValueKey = (key: string) => key.charAt(36) === '_';

/** Adding keys one by one makes objects several times slower to fill and to serialize than copying one that has them already. */
function makeBlank(keys: readonly string[]): Values {
  const blank: Values = JSON.parse(JSON.stringify(Object.fromEntries(keys.map((key) => [key, null]))));
  // undefined values are not sent
  for (const key of keys) blank[key] = undefined;
  return blank;
}

/** Returns the entries that the caller has just created and may not see. */
function findWithheld(list: List, entries: readonly StoredEntry[], grant: Grant | null): ReadonlySet<StoredEntry> {
  const made = mayReadEntries(grant) && hasFilter(grant) ? entries.filter(({ uuid }) => isMadeByThisRequest(list.id, uuid)) : [];
  return new Set(made.length ? difference(made, admitted(list, made, grant as Grant)) : []);
}

function buildResponses(list: List, entries: readonly StoredEntry[], elements: readonly ListElement[]): ListEntry[] {
  const readers = Object.entries(readersOf(list, entries, elements, 'caller'));
  const blank = makeBlank([...Object.keys(entries[0] ?? {}).filter((key) => !isValueKey(key)), ...readers.map(([key]) => key)]);
  const grant = grantOf(caller().holder, 'list', list.id);
  const readsComments = grant?.permissions.includes('getListActivities');
  const withheld = findWithheld(list, entries, grant);
  const mayOpen = memoize((listId = 0) => grantOf(caller().holder, 'list', listId) !== null);
  return entries.map((entry) => {
    const response = { ...blank };
    for (const key in entry) if (!isValueKey(key)) response[key] = entry[key];
    if (!readsComments) response.comment_count = 0;
    if (withheld.has(entry)) response.isWithheld = true;
    if (entry.occurrence) response.occurrence = omit(entry.occurrence, 'countsFrom', 'isException');
    if (entry.movedTo) Object.assign(response, { movedTo: undefined, movedFields: undefined });
    if (entry.originData && !mayOpen(entry.originData.listId)) response.originData = null;
    for (const [key, read] of readers) response[key] = read(entry);
    return response as ListEntry;
  });
}

/* ---------------------------------------------------------------- responses */

const elementsFor = (listId: number) => {
  const grant = found(grantOf(caller().holder, 'list', listId));
  return elementsOf(listId).filter((element) => isVisible(element, grant));
};

/** Entries of one list, without what the caller may not see of them. */
export const toEntries = (listId: number, entries: readonly StoredEntry[]): ListEntry[] =>
  entries.length ? buildResponses(found(lists.get(listId)), entries, elementsFor(listId)) : [];

export const toEntry = (entry: StoredEntry): ListEntry => toEntries(entry.listId, [entry])[0];

/**
 * Whether somebody who may add entries, but not read them, can still correct this one. What comes through a form is for those who read it.
 * Visitors would also read what others have written into the entry since.
 */
function mayCorrect({ listId, created_at, created_by, updated_by }: StoredEntry, { isPublic }: Grant): boolean {
  const { user } = caller();
  return user !== null && created_by === user.id && (!isPublic || updated_by === user.id) && !hasHadForm(listId, created_at);
}

/** Finds an entry that the caller may read, also if only its title is left. */
export function findReadable(list: List, grant: Grant, allId: string | number): StoredEntry {
  const entry = findEntry(list.id, allId);
  const isReadable = mayReadEntries(grant) ? admitted(list, [entry], grant).length > 0 : mayCorrect(entry, grant);
  if (!isReadable) throw failure('NOT_FOUND');
  return entry;
}

/** Finds an entry that the caller may refer to. One that was deleted for good takes no changes, although its title can be left. */
export function findReachable(list: List, grant: Grant, allId: string | number): StoredEntry {
  const entry = findReadable(list, grant, allId);
  if (entry.isErased) throw failure('NOT_FOUND');
  return entry;
}

/** Beyond this many changes, clients reload the list instead. */
const MAXIMAL_CHANGES = 5000;

/** Returns an entry after a change, with all others of its list that the request has changed. */
export function toEntryChange(list: List, grant: Grant, id: number): EntryChange {
  const entry = getEntry(id);
  const isShown = entry && (!mayReadEntries(grant) || admitted(list, [entry], grant).length > 0);
  const others = touchedEntries().filter((other) => other.listId === list.id && other.id !== id);
  return {
    entry: isShown ? toEntry(entry) : null,
    ...(entry && !isShown && !entry.deprecated_at && { withheldUuids: [entry.uuid] }),
    entries: others.length > MAXIMAL_CHANGES ? null : toEntries(list.id, visibleOf(list.id, others)),
  };
}

/** Returns all entries that the request created or changed, by list; null for lists with too many. */
export function touchedPerList(): Record<number, ListEntry[] | null> {
  const perList = Object.entries(groupBy(touchedEntries(), 'listId')).map(([id, entries]) => {
    const listId = Number(id);
    const shown = entries.length > MAXIMAL_CHANGES ? null : toEntries(listId, visibleOf(listId, entries));
    return [listId, shown] as const;
  });
  return Object.fromEntries(perList.filter(([listId]) => grantOf(caller().holder, 'list', listId)));
}

/** Returns the entries that this request has created, by list. Users may see the entries that they create. */
export function madePerList(uuids: readonly Uuid[]): Record<number, ListEntry[]> {
  const made = entriesByUuid(uuids).filter(({ listId, uuid }) => isMadeByThisRequest(listId, uuid));
  return mapValues(groupBy(made, 'listId'), (entries) => toEntries(entries[0].listId, entries));
}

/** Returns the data that filters and sort orders are evaluated with for the caller. */
function contextOf(elements: readonly ListElement[]): Omit<ListData, 'listEntries'> {
  const { user } = caller();
  return {
    listElementsByUuid: keyBy(elements, 'uuid'),
    elementcategories: ELEMENT_CATEGORIES,
    currentUser: user,
    userTagAssignments: user ? tagAssignments.where({ userId: user.id }) : [],
  };
}

/** Returns the responses for everything that the caller may see of a list, for exports. Queries use `listRowsOf`, which costs far less. */
export function listDataOf(list: List): ListData {
  const elements = elementsFor(list.id);
  const entries = visibleOf(list.id, [...entriesOf(list.id).values()]);
  return { ...contextOf(elements), listEntries: buildResponses(list, entries, elements) };
}

/** Returns everything that the caller may see of a list, to filter, sort and count. Convert rows with `toResponses` before sending them. */
export function listRowsOf(list: List): ListData {
  const elements = elementsFor(list.id);
  const isRestricted = isWithheld(found(grantOf(caller().holder, 'list', list.id)));
  const rows = cacheRows(list, isRestricted, () => {
    const entries = visibleOf(list.id, [...entriesOf(list.id).values()]);
    return toRows(entries, readersOf(list, entries, elements, 'caller'));
  });
  return { ...contextOf(elements), ...rows };
}

/** Entries of any lists, in the order given. */
export function toEntriesOfLists(entries: readonly StoredEntry[]): ListEntry[] {
  const perList = Object.values(groupBy(entries, 'listId'));
  const byId = keyBy(
    perList.flatMap((ofList) => toEntries(ofList[0].listId, ofList)),
    'id',
  );
  return entries.map(({ id }) => byId[id]);
}

/** Each response takes about 5 KB with its JSON. */
const MOST_RESPONSES = 5000;
/** Cached by row, so a response is dropped with its row as soon as the row may have changed. */
let responses = new WeakMap<ListEntry, ListEntry>();
let responseCount = 0;

/** Returns the responses for rows of `listRowsOf`. Do not change them: they are cached, since views request the same entries repeatedly. */
export function toResponses(rows: readonly ListEntry[]): ListEntry[] {
  const missing = rows.filter((row) => !responses.has(row));
  const made = new Map(toEntriesOfLists(missing.map(storedEntryOf)).map((response, index) => [missing[index], response]));
  const all = rows.map((row) => responses.get(row) ?? made.get(row)!);
  if (made.size > MOST_RESPONSES) return all;

  responseCount += made.size;
  if (responseCount > MOST_RESPONSES) {
    responses = new WeakMap();
    responseCount = made.size;
  }
  for (const [row, response] of made) {
    keepText(response);
    responses.set(row, response);
  }
  return all;
}

/**
 * Which entries a bulk request means: the listed ones, or with `isInverted` all but these; in both cases those that match, in their manual order.
 * With `isInverted`, the former values name the entries that the client had. All others were added since, and are left out.
 */
export function selectEntries(
  list: List,
  { listEntryUuids, filter }: { listEntryUuids: readonly Uuid[]; filter?: FilterTree | null },
  isInverted: boolean,
  formerValues: { listEntryUuids?: unknown } = {},
): StoredEntry[] {
  const listed = new Set(listEntryUuids);
  const data = listRowsOf(list);
  const former = Array.isArray(formerValues.listEntryUuids) ? new Set(formerValues.listEntryUuids) : undefined;
  const isMeant = (uuid: Uuid) => listed.has(uuid) !== isInverted && former?.has(uuid) !== false;
  const candidates = data.listEntries.filter(({ uuid, isErased }) => !isErased && isMeant(uuid));
  const matching = filter && !isFilterEmpty(filter) ? filterEntries(data, candidates, filter) : candidates;
  return matching.map(storedEntryOf).sort(compareInManualOrder);
}
