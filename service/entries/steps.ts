import { isEqual, pick, sortBy } from 'lodash-es';
import { CODES, type List, type ListElement, type UndoneStep, type Uuid } from '../../src/shared/records';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { demand, type Grant } from '../access/rights';
import { recordActivity, recordOneOfMany } from '../activity/activities';
import { followWhenAssigned, moveNotifications } from '../activity/notifications';
import { moveFollowers } from '../activity/subscriptions';
import { now, table } from '../db/database';
import { lists } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { syncEntries } from '../http/pushes';
import { elementsOf, findVisibleElement, isOfCategory } from '../lists/elements';
import { changeEntry, oneOrMany, removeEntries, restoreEntries } from './changes';
import { visibleOf } from './responses';
import { entriesOf, getEntry, getEntryByUuid, type StoredEntry } from './store';
import { arrangeTree, insertChildren, parentIn, treesOf } from './trees';

const { activityTypes } = CODES;
type Values = Record<string, unknown>;

/** The values of one field that a step has changed. */
interface ValueChanges {
  elementId: number;
  entries: { id: number; before: Values; after: Values }[];
}

/** What an entry loses when it is archived: its references, and its place below a parent that stays. */
interface Links {
  references: Values;
  parents: { treeId: number; parent: Uuid; index: number; previous: Uuid | null }[];
}

/** Entries that were archived because they are in another list now. */
interface Exchange {
  otherListId: number;
  entries: { id: number; otherId: number; commentCount: number; links: Links }[];
}

/** Entries that a step has copied, or that its undo has archived again. */
interface Copies {
  entryIds: number[];
  areArchived: boolean;
}

/** A change of many entries, as far as it is needed to undo it. Its user has given it the uuid. */
interface Step {
  id: number;
  uuid: Uuid;
  userId: number;
  listId: number;
  created_at: string;
  values?: ValueChanges;
  exchange?: Exchange;
  copies?: Copies;
}

const steps = table<Step>('entrySteps', { columns: ['uuid', 'userId', 'listId', 'created_at'] });

const DAYS_KEPT = 7;

function remember(uuid: Uuid | undefined, listId: number, step: Pick<Step, 'values' | 'exchange' | 'copies'>): void {
  const { user } = caller();
  if (!uuid || !user) return;
  const end = new Date(Date.parse(now()) - DAYS_KEPT * 86_400_000).toISOString();
  for (const { id } of steps.select('"created_at" < ?', end)) steps.remove(id);
  steps.insert({ uuid, userId: user.id, listId, ...step });
}

/* ------------------------------------------------------------------- one value */

interface ValueStep {
  list: List;
  element: ListElement;
  /** The keys of the field that change. */
  keys: readonly string[];
  stepUuid?: Uuid;
  /** An undo notifies nobody of assignments that were there before. */
  isUndo?: boolean;
}

/**
 * Runs a change of one field in many entries. It is logged as one, and each person assigned by it is notified once. The former values
 * are added to the history of each entry.
 */
export function changeInOneStep({ list, element, keys, stepUuid, isUndo = false }: ValueStep, change: () => void): void {
  const valuesOf = (entry: StoredEntry): Values => Object.fromEntries(keys.map((key) => [key, entry[key] ?? null]));
  const former = new Map([...entriesOf(list.id).values()].map((entry) => [entry.id, valuesOf(entry)]));
  change();
  const changed = [...entriesOf(list.id).values()].flatMap((entry) => {
    const [before, after] = [former.get(entry.id), valuesOf(entry)];
    return before && !isEqual(before, after) ? { entry, before, after } : [];
  });
  syncEntries(list.id, { toSender: true });
  if (!changed.length) return;
  const entries = changed.map(({ entry, before, after }) => ({ id: entry.id, before, after }));
  remember(stepUuid, list.id, { values: { elementId: element.id, entries } });

  const histories = changed.map(({ entry, before }) => ({
    ...{ type: activityTypes.UPDATED_AT, list, entry, changedKeys: keys },
    before: { ...entry, ...before } as StoredEntry,
  }));
  if (histories.length === 1) {
    recordActivity(histories[0]);
    return;
  }
  for (const history of histories) recordOneOfMany(history);

  const assigned = new Set<number>();
  for (const { entry, before, after } of changed) {
    if (isUndo || !isOfCategory('Persons')(element)) continue;
    const key = entryValueKey(element, 'persons');
    const held = (before[key] ?? []) as number[];
    for (const userId of (after[key] ?? []) as number[]) {
      if (held.includes(userId)) continue;
      assigned.add(userId);
      followWhenAssigned(userId, { listId: list.id, listEntryId: entry.id });
    }
  }
  const persons = assigned.size ? { persons: { valueFrom: null, valueTo: [...assigned] } } : null;
  const entryIds = entries.map(({ id }) => id);
  recordActivity({ type: activityTypes.UPDATED_AT, list, element, count: changed.length, entryIds, changedData: persons ?? undefined });
}

/** Returns the entries that have changed since, and therefore keep their values. */
function changeBack(list: List, grant: Grant, { elementId, entries }: ValueChanges, stepUuid: Uuid): number {
  const element = findVisibleElement(list.id, elementId, grant);
  const visible = new Set(
    visibleOf(
      list.id,
      entries.flatMap(({ id }) => getEntry(id) ?? []),
    ).map(({ id }) => id),
  );
  const isUnchanged = ({ id, after }: ValueChanges['entries'][number]) => {
    const entry = visible.has(id) ? getEntry(id) : undefined;
    return entry && !entry.deprecated_at && Object.keys(after).every((key) => isEqual(entry[key] ?? null, after[key]));
  };
  const free = entries.filter(isUnchanged);
  changeInOneStep({ list, element, keys: Object.keys(entries[0].after), stepUuid, isUndo: true }, () => {
    for (const { id, before } of free) changeEntry(list, grant, found(getEntry(id)), before, { isOneOfMany: true });
  });
  return entries.length - free.length;
}

/* ----------------------------------------------------------------- other lists */

function linksOf(entry: StoredEntry, archived: ReadonlySet<Uuid>, elements: readonly ListElement[]): Links {
  const keys = elements.filter(isOfCategory('References')).map((element) => entryValueKey(element, 'references'));
  return {
    references: pick(
      entry,
      keys.filter((key) => (entry[key] as Uuid[] | null)?.length),
    ),
    parents: elements.filter(isOfCategory('Subentries')).flatMap((tree) => {
      const parent = parentIn(entry, tree);
      if (!parent || archived.has(parent.uuid)) return [];
      const siblings = (parent[entryValueKey(tree, 'references')] ?? []) as Uuid[];
      const index = siblings.indexOf(entry.uuid);
      return { treeId: tree.id, parent: parent.uuid, index, previous: siblings[index - 1] ?? null };
    }),
  };
}

function restoreLinks(list: List, grant: Grant, entries: Exchange['entries']): void {
  for (const { id, links } of entries) {
    if (Object.keys(links.references).length) changeEntry(list, grant, found(getEntry(id)), links.references, { isOneOfMany: true });
  }
  const places = entries.flatMap(({ id, links }) => links.parents.map((place) => ({ ...place, uuid: found(getEntry(id)).uuid })));
  for (const tree of treesOf(list.id)) {
    // an entry may follow another one that returns too
    for (const { treeId, parent, previous, uuid } of sortBy(places, 'index')) {
      const holder = treeId === tree.id ? getEntryByUuid(parent) : undefined;
      if (holder && !holder.deprecated_at) insertChildren(holder.id, tree, [uuid], previous);
    }
    arrangeTree(tree);
  }
}

/** How the activities of moved and copied entries name both lists. */
export const movedBetween = (from: List, to: List) => ({
  listFrom: pick(from, 'shortId', 'name'),
  listTo: pick(to, 'shortId', 'name'),
});

/** Archives entries that are in another list now. Their followers and notifications go there. */
export function archiveMoved(
  list: List,
  other: List,
  moved: readonly (readonly [entry: StoredEntry, other: StoredEntry])[],
  stepUuid?: Uuid,
): void {
  if (!moved.length) return;
  const archived = new Set(moved.map(([{ uuid }]) => uuid));
  const elements = elementsOf(list.id);
  const entries = moved.map(([entry, { id: otherId }]) => ({
    // the comments have been copied since the entry was made
    ...{ id: entry.id, otherId, commentCount: found(getEntry(otherId)).comment_count },
    links: linksOf(entry, archived, elements),
  }));
  const left = moved.map(([entry]) => entry);
  removeEntries(list, left, { removeEntriesFromReferences: true, movedTo: new Map(moved.map(([entry, there]) => [entry.id, there.id])) });
  remember(stepUuid, list.id, { exchange: { otherListId: other.id, entries } });
  const changedData = { ...movedBetween(list, other), listEntryFrom: { isListEntryDeprecated: true } };
  recordActivity({ type: activityTypes.DEPRECATED_AT, list, ...oneOrMany(left), changedData });
  for (const [entry, copy] of moved) {
    moveFollowers(entry, copy);
    moveNotifications(entry, copy);
  }
}

/** Returns the number of entries that others have changed or archived since, and that therefore stay where they are. */
function moveBack(list: List, { otherListId, entries }: Exchange, stepUuid: Uuid): number {
  const other = found(lists.get(otherListId));
  const grant = demand('deprecateListEntries', 'list', list.id);
  demand('deprecateListEntries', 'list', other.id);
  const userId = caller().user?.id;
  const free = entries.filter(({ id, otherId, commentCount }) => {
    const [entry, copy] = [getEntry(id), getEntry(otherId)];
    return entry?.deprecated_at && copy && !copy.deprecated_at && copy.updated_by === userId && copy.comment_count === commentCount;
  });
  const pairs = free.map(({ id, otherId }) => [found(getEntry(otherId)), found(getEntry(id))] as const);
  if (!pairs.length) return entries.length;
  archiveMoved(other, list, pairs, stepUuid);
  restoreEntries(
    list,
    pairs.map(([, entry]) => entry),
  );
  restoreLinks(list, grant, free);
  const back = pairs.map(([, entry]) => found(getEntry(entry.id)));
  recordActivity({ type: activityTypes.RESTORED_AT, list, ...oneOrMany(back) });
  for (const { id } of [list, other]) syncEntries(id, { toSender: true });
  return entries.length - free.length;
}

/* ---------------------------------------------------------------------- copies */

export function rememberCopies(list: List, copies: readonly StoredEntry[], stepUuid?: Uuid): void {
  if (copies.length) remember(stepUuid, list.id, { copies: { entryIds: copies.map(({ id }) => id), areArchived: false } });
}

/** Archives the copies, or restores them. Returns the number of those that others have changed, or that have comments, and that stay. */
function toggleCopies(list: List, { entryIds, areArchived }: Copies, stepUuid: Uuid): number {
  demand('deprecateListEntries', 'list', list.id);
  const userId = caller().user?.id;
  const free = entryIds
    .flatMap((id) => getEntry(id) ?? [])
    .filter((entry) => Boolean(entry.deprecated_at) === areArchived && entry.updated_by === userId && !entry.comment_count);
  if (!free.length) return entryIds.length;
  if (areArchived) restoreEntries(list, free);
  else removeEntries(list, free);
  remember(stepUuid, list.id, { copies: { entryIds: free.map(({ id }) => id), areArchived: !areArchived } });
  recordActivity({ type: areArchived ? activityTypes.RESTORED_AT : activityTypes.DEPRECATED_AT, list, ...oneOrMany(free) });
  syncEntries(list.id, { toSender: true });
  return entryIds.length - free.length;
}

/** Undoes a step of the caller. The undo is a step too, with its own uuid. Returns how many entries it had to spare, and where. */
export function undoStep(list: List, grant: Grant, undone: Uuid, stepUuid: Uuid): UndoneStep['kept'] {
  const step = found(steps.first({ uuid: undone, userId: caller().user?.id ?? 0 }));
  const keptIn = (place: Pick<List, 'name'>, count: number) => (count ? { count, listName: place.name } : undefined);
  // entries that were moved back and forth are in either list, and copies may be in another one
  const held = found(lists.get(step.listId));
  if (step.exchange) return keptIn(found(lists.get(step.exchange.otherListId)), moveBack(held, step.exchange, stepUuid));
  if (step.copies) return keptIn(held, toggleCopies(held, step.copies, stepUuid));
  if (!step.values || step.listId !== list.id) throw failure('NOT_FOUND');
  demand('updateListEntries', 'list', list.id);
  return keptIn(list, changeBack(list, grant, step.values, stepUuid));
}
