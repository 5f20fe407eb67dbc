import { difference, groupBy, isEqual, pickBy, sortBy, union, zip } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { CODES, type FilterTree, type List, type ListElement, type PredefinedCategory, type Uuid } from '../../src/shared/records';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { copyDependencies } from '../../src/shared/utils/entries/dependencies';
import { getEntryValue, toEntryValues } from '../../src/shared/utils/entries/entryValue';
import { pairFields } from '../../src/shared/utils/entries/pairFields';
import type { Grant } from '../access/rights';
import { copyComments } from '../activity/comments';
import { copyReminders } from '../activity/reminders';
import { copyFile, files } from '../files/files';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { syncElements, syncEntries } from '../http/pushes';
import { changeElement } from '../lists/elementChanges';
import { mappable, rememberMapping, type SuggestionsMap } from '../lists/elementMappings';
import { categoryOf, elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { changeEntry, type GivenEntry, makeEntries, type Origin } from './changes';
import { moveRecurrences } from './recurrence';
import { archive, changeInOneStep, movedBetween } from './steps';
import { getEntry, getEntryByUuid, type StoredEntry, writeEntry } from './store';
import { arrangeTree, connectBehind, insertChildren, treesOf } from './trees';

const { activityTypes, bulkActions } = CODES;
export type BulkAction = (typeof bulkActions)[keyof typeof bulkActions];

/** The entries that a request selects. Requests name the flag differently, but it means the same. */
export interface Selection {
  listEntryUuids: readonly Uuid[];
  filter?: FilterTree | null;
}

/* -------------------------------------------------------------- bulk changes */

/** The suffix under which a field is set. */
function suffixOf(element: ListElement): string {
  const { name, businessDataDefinition } = categoryOf(element);
  if (name === 'Subentries') return 'connected';
  return Object.keys(businessDataDefinition).find((suffix) => businessDataDefinition[suffix].primary)!;
}

/** Clients send a day as a timestamp. Converts it to the day in the user's time zone. */
const toDay = (value: unknown) =>
  typeof value === 'string' && value.length > 10 ? getUniversalMoment(caller().user?.timezone)(value).format('YYYY-MM-DD') : value;

export interface BulkChange {
  action: BulkAction;
  value: unknown;
  replaceWith?: unknown;
}

/** Returns the new value of one entry, or undefined if it stays as it is. */
function newValue(current: unknown, { action, value, replaceWith }: BulkChange): unknown {
  if (action === bulkActions.SET) return value;
  if (!Array.isArray(current)) return action === bulkActions.REPLACE && isEqual(current ?? null, value ?? null) ? replaceWith : undefined;
  const given = Array.isArray(value) ? value : [value];
  if (action === bulkActions.ADD) return union(current, given);
  if (action === bulkActions.REMOVE) return difference(current, given);
  const isThere = given.length ? given.every((item) => current.includes(item)) : !current.length;
  return isThere ? union(difference(current, given), Array.isArray(replaceWith) ? replaceWith : [replaceWith]) : undefined;
}

export function changeMany(list: List, grant: Grant, element: ListElement, entries: readonly StoredEntry[], change: BulkChange): void {
  const { canSet, canAdd, canRemove, canReplace } = categoryOf(element);
  const isPossible = { set: canSet, add: canAdd, remove: canRemove, replace: canReplace }[change.action];
  if (!isPossible) throw failure('API_VALIDATION_FAILED', 'This type of field cannot be changed in this way.');
  const suffix = suffixOf(element);
  const key = `${element.uuid}_${suffix}`;
  const isDate = isOfCategory('Date')(element);
  const wanted = isDate ? { ...change, value: toDay(change.value), replaceWith: toDay(change.replaceWith) } : change;
  const extras = isDate ? toEntryValues(element, { hasTime: false, endDate: null, duration: null }) : {};
  const isList = categoryOf(element).businessDataDefinition[suffix].type === 'array';
  changeInOneStep({ list, element, keys: [key, ...Object.keys(extras)] }, () => {
    for (const entry of entries) {
      const value = newValue(entry[key] ?? (isList ? [] : null), wanted);
      if (value === undefined || isEqual(value, entry[key])) continue;
      changeEntry(list, grant, entry, { ...extras, [key]: value }, { isOneOfMany: true, isSent: true });
    }
  });
}

/* ------------------------------------------------------------------ copying */

const isDependency = isOfCategory('Dependencies');
const isOfElement = (key: string, { uuid }: ListElement) => key.startsWith(`${uuid}_`);

/** Arranges copies in the same tree as their originals, as far as these were copied. */
function linkCopies(
  entries: readonly StoredEntry[],
  nameOf: (source: Uuid) => Uuid | undefined,
  trees: readonly [ListElement, ListElement][],
) {
  for (const [from, to] of trees) {
    for (const entry of entries) {
      const children = (getEntryValue(entry, from, 'references') ?? []).flatMap((uuid) => nameOf(uuid) ?? []);
      const copy = children.length ? getEntryByUuid(nameOf(entry.uuid)!) : undefined;
      if (copy) writeEntry(copy.id, toEntryValues(to, { references: children }));
    }
    arrangeTree(to);
  }
}

/** Makes copies depend on each other as their originals do. Dependencies on entries that were not copied are only kept in the same list. */
function copyDependenciesOf(
  entries: readonly StoredEntry[],
  uuids: ReadonlyMap<Uuid, Uuid>,
  pairs: readonly [ListElement, ListElement][],
  { keepsOthers = false } = {},
): void {
  for (const [from, to] of pairs) {
    for (const entry of entries) {
      if (!getEntryValue(entry, from, 'references')?.some((uuid) => uuids.has(uuid))) continue;
      const copy = found(getEntryByUuid(uuids.get(entry.uuid)!));
      writeEntry(
        copy.id,
        copyDependencies(entry, from, to, (uuid) => uuids.get(uuid) ?? (keepsOthers ? uuid : undefined)),
      );
    }
  }
}

/** Puts copies behind their originals in a tree, unless their parent was copied too. `arrangeTree` must follow. */
function placeBesideOriginals(entries: readonly StoredEntry[], uuids: ReadonlyMap<Uuid, Uuid>, tree: ListElement): void {
  const parentOf = (entry: StoredEntry) => getEntryValue(entry, tree, 'parents')?.at(-1) ?? '';
  const inOrder = sortBy(entries, (entry) => getEntryValue(entry, tree, 'path') ?? '');
  for (const [parentUuid, originals] of Object.entries(groupBy(inOrder, parentOf))) {
    const copiesOf = (group: readonly StoredEntry[]) => group.map(({ uuid }) => uuids.get(uuid)!);
    const parent = getEntryByUuid(parentUuid);
    if (parent && !uuids.has(parentUuid)) insertChildren(parent.id, tree, copiesOf(originals), originals.at(-1)!.uuid);
    const connected = parentUuid ? [] : originals.filter((entry) => getEntryValue(entry, tree, 'connected'));
    if (connected.length) connectBehind(connected.at(-1)!, tree, copiesOf(connected));
  }
}

/** Copies entries within their list, including their places in trees. */
export function copyEntries(list: List, grant: Grant, entries: readonly StoredEntry[]): StoredEntry[] {
  const uuids = new Map(entries.map(({ uuid }) => [uuid, createUuid()]));
  const trees = elementsOf(list.id).filter(isOfCategory('Subentries'));
  const copies = entries.map((entry): GivenEntry => {
    const values = Object.entries(entry).filter(([key]) => key.charAt(36) === '_' && !trees.some((tree) => isOfElement(key, tree)));
    return { ...Object.fromEntries(values), uuid: uuids.get(entry.uuid), checklists: entry.checklists };
  });
  const made = makeEntries(list, grant, copies, { activity: { type: activityTypes.COPIED_AT } });
  for (const tree of trees) placeBesideOriginals(entries, uuids, tree);
  linkCopies(
    entries,
    (uuid) => uuids.get(uuid),
    trees.map((tree) => [tree, tree]),
  );
  const dependencies = elementsOf(list.id).filter(isOfCategory('Dependencies'));
  copyDependenciesOf(
    entries,
    uuids,
    dependencies.map((element) => [element, element]),
    { keepsOthers: true },
  );
  return made;
}

/* ------------------------------------------------------- to another list */

export interface Move {
  deprecateSourceEntries: boolean;
  /** The uuids of the new entries by those of the originals, if the client has chosen them. */
  listEntryUuidMap?: Readonly<Record<Uuid, Uuid>> | null;
  suggestionsMap?: SuggestionsMap | null;
  /** The fields whose targets the user has confirmed, and that are suggested the next time. Null if the user was not asked. */
  confirmedElements?: readonly Uuid[] | null;
}

type Side = { list: List; grant: Grant };

/** Pairs each field of the source list with the field of the target list that receives its values. */
function mappingFor(source: Side, target: Side, given: Move['suggestionsMap']): [ListElement, ListElement][] {
  const [sources, targets] = [mappable(source.list.id, source.grant), mappable(target.list.id, target.grant)];
  const isGiven = given && Object.keys(given).length > 0;
  const pairs = Object.entries(isGiven ? given : pairFields(sources, targets, categoryOf)).flatMap(([from, to]) =>
    to ? [[from, to]] : [],
  );
  const find = (elements: readonly ListElement[], uuid: Uuid) => {
    const element = elements.find((candidate) => candidate.uuid === uuid);
    if (!element) throw failure('API_VALIDATION_FAILED', 'A field of the mapping is not there.');
    return element;
  };
  if (new Set(pairs.map(([, to]) => to)).size < pairs.length)
    throw failure('API_VALIDATION_FAILED', 'A field can take one other field only.');
  return pairs
    .map(([from, to]): [ListElement, ListElement] => [find(sources, from), find(targets, to)])
    .filter(([from, to]) => from.elementcategory === to.elementcategory && !isOfCategory('Subentries')(from));
}

/** Options belong to one field. Adds the missing ones to the target field, if the caller may change it. */
function translateOptions(from: ListElement, to: ListElement, used: ReadonlySet<number>, { grant }: Side): Map<number, number> {
  const live = (element: ListElement) => (element.elementData.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at);
  const wanted = (from.elementData.predefinedCategories ?? []).filter(({ id }) => used.has(id));
  const missing = wanted.filter(({ name }) => !live(to).some((option) => option.name === name));
  let target = to;
  if (missing.length && grant.permissions.includes('updateListElements')) {
    const added = missing.map(({ name, colorHex }) => ({ name, colorHex }) as PredefinedCategory);
    const predefinedCategories = [...(to.elementData.predefinedCategories ?? []), ...added];
    target = changeElement(to, { elementData: { ...to.elementData, predefinedCategories } });
    syncElements(to.listId);
  }
  const idOf = (name: string) => live(target).find((option) => option.name === name)?.id;
  return new Map(wanted.flatMap(({ id, name }) => (idOf(name) ? [[id, idOf(name)!]] : [])));
}

/** Copies files to the other list, so that its members can read them. */
function copyFiles(ids: readonly number[], element: ListElement): number[] {
  return files.where({ id: ids }).map((file) => copyFile(file, { listId: element.listId, elementId: element.id }).id);
}

/** Takes along what belongs to the entries, besides their values. */
function takeAlong(
  { grant }: Side,
  entries: readonly StoredEntry[],
  copies: readonly StoredEntry[],
  pairs: readonly [ListElement, ListElement][],
): void {
  const fieldFor = (elementId: number | null) => pairs.find(([from]) => from.id === elementId)?.[1];
  const moved = zip(entries, copies) as [StoredEntry, StoredEntry][];
  for (const [entry, copy] of moved) {
    if (grant.permissions.includes('getListActivities')) copyComments(entry, copy);
    copyReminders(entry, copy, fieldFor);
  }
  moveRecurrences(moved, fieldFor);
}

/** Recreates the entries in another list. If they are moved, removes the originals. */
export function moveToList(source: Side, target: Side, entries: readonly StoredEntry[], move: Move): StoredEntry[] {
  const pairs = mappingFor(source, target, move.suggestionsMap);
  const translations = new Map(
    pairs
      .filter(([from]) => isOfCategory('Categories')(from))
      .map(([from, to]) => {
        const used = new Set(entries.flatMap((entry) => getEntryValue(entry, from, 'categories') ?? []));
        return [from.uuid, translateOptions(from, to, used, target)];
      }),
  );

  function valueFor(from: ListElement, to: ListElement, suffix: string, value: unknown): unknown {
    const ids = Array.isArray(value) ? value : [];
    if (suffix === 'categories') return ids.flatMap((id) => translations.get(from.uuid)?.get(id) ?? []);
    return suffix === 'files' ? copyFiles(ids, to) : value;
  }

  const uuids = new Map(entries.map(({ uuid }) => [uuid, move.listEntryUuidMap?.[uuid] ?? createUuid()]));
  const given = entries.map((entry): GivenEntry => {
    const values: Record<string, unknown> = {};
    for (const [from, to] of pairs) {
      // the entries that this one depends on have to exist first
      const suffixes = Object.keys(categoryOf(from).businessDataDefinition).filter(
        (suffix) => !isDependency(from) || suffix === 'milestone',
      );
      for (const suffix of suffixes) {
        const value = entry[`${from.uuid}_${suffix}`];
        if (value !== undefined) values[`${to.uuid}_${suffix}`] = valueFor(from, to, suffix, value);
      }
    }
    return { ...values, uuid: uuids.get(entry.uuid), checklists: entry.checklists };
  });
  const { list } = source;
  const originOf = (index: number): Origin => {
    const { id, uuid, shortId, listId, displayString, created_at, updated_at } = entries[index];
    return {
      originProvider: 'tavrin',
      originData: {
        ...{ id, uuid, shortId, listId, displayString, listShortId: list.shortId, listName: list.name },
        ...{ listEntryShortId: shortId, listEntryDisplayString: displayString, isListEntryDeprecated: move.deprecateSourceEntries },
      },
      origin_created_at: created_at,
      origin_updated_at: updated_at,
    };
  };
  const changedData = { ...movedBetween(list, target.list), listEntryFrom: { isListEntryDeprecated: move.deprecateSourceEntries } };
  const made = makeEntries(target.list, target.grant, given, { originOf, activity: { changedData } });
  const [trees, treesThere] = [source, target].map((side) => treesOf(side.list.id).filter((tree) => isVisible(tree, side.grant)));
  const areLinkedIn = (tree: ListElement) =>
    entries.some((entry) => getEntryValue(entry, tree, 'references')?.some((child) => uuids.has(child)));
  linkCopies(
    entries,
    (uuid) => uuids.get(uuid),
    zip(trees.filter(areLinkedIn), treesThere).flatMap(([from, to]): [ListElement, ListElement][] => (from && to ? [[from, to]] : [])),
  );
  copyDependenciesOf(
    entries,
    uuids,
    pairs.filter(([from]) => isDependency(from)),
  );
  if (move.deprecateSourceEntries) {
    takeAlong(source, entries, made, pairs);
    archive(list, entries, target.list, made);
  }
  const isConfirmed = (_target: unknown, source: Uuid) => move.confirmedElements!.includes(source);
  rememberMapping(list.id, target.list.id, move.confirmedElements ? pickBy(move.suggestionsMap, isConfirmed) : null);
  for (const { id } of [list, target.list]) syncEntries(id, { toSender: true });
  return made.map(({ id }) => found(getEntry(id)));
}
