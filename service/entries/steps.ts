import { difference, invert, isEmpty, isEqual, mapValues, partition, pick, sortBy, uniq, uniqBy, without } from 'lodash-es';
import { CODES, type List, type ListElement, type Stamp, type UndoneStep, type Uuid, type ValueChange } from '../../src/shared/records';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { demand, type Grant } from '../access/rights';
import { activities, recordActivity, recordOneOfMany } from '../activity/activities';
import { readable } from '../activity/activityResponses';
import { followWhenAssigned, moveNotifications } from '../activity/notifications';
import { follow, moveFollowers, unfollow } from '../activity/subscriptions';
import { now, table } from '../db/database';
import { lists } from '../db/tables';
import { assigneeFollowed, entryWritten, stepEnded, undoStarted } from '../events';
import { caller, perRequest } from '../http/caller';
import { failure, found } from '../http/errors';
import { syncEntries } from '../http/pushes';
import { elementsOf, findVisibleElement, isOfCategory } from '../lists/elements';
import { changeEntry, oneOrMany, removeEntries, restoreEntries, withoutDeleted } from './changes';
import { contentOf, forgetOwnChanges } from './contents';
import { visibleOf } from './responses';
import { entriesOf, findMoved, getEntry, getEntryByUuid, type StoredEntry, withTotalsAtEnd, writeEntry } from './store';
import { moveTags } from './tagging';
import { arrangeTree, descendantsOf, insertChildren, parentIn, treesOf } from './trees';

const { activityTypes } = CODES;
type Values = Record<string, unknown>;

/** The values of one field that a step has changed. */
interface ValueChanges {
  elementId: number;
  /** The task with which the others were completed or reopened. */
  taskId?: number;
  entries: { id: number; before: Values; after: Values }[];
}

/** What an entry loses when it is archived: its references, and its place below a parent that stays. */
interface Links {
  references: Values;
  /** Those of its references that another entry had too, although they can refer to one entry only. */
  shared?: Uuid[];
  parents: { treeId: number; parent: Uuid; index: number; previous: Uuid | null }[];
}

/** An entry that a step, or an automation, has archived. If the step has moved it, `otherId` is its copy in the other list. */
export interface Archived {
  id: number;
  links: Links;
  otherId?: number;
}

/** Entries that were archived together. */
interface Removal {
  listId: number;
  archived?: Archived[];
  /** The list to which the archived entries were moved. */
  otherListId?: number;
  /** Whether the archived entries also left the references of others. */
  isUnlinked?: boolean;
  /** What the same step archived before, for example in another list. */
  earlier?: Removal;
}

/** A change of entries, as far as it is needed to undo it. */
interface Step extends Removal {
  id: number;
  /** The idempotency key of its request. Other users can have the same one. */
  key: string;
  /** 0 for visitors. */
  userId: number;
  created_at: Stamp;
  /**
   * All entries that the step has added or restored, with the contents that it has left them with. Those of one family, which have the
   * same ancestor, are only undone together.
   */
  added: { id: number; family: Uuid; content: string }[];
  /** In order. */
  values?: ValueChanges[];
  /** Users who began to follow an entry when the step assigned them to it. */
  followers?: { userId: number; listId: number; listEntryId: number }[];
}

const steps = table<Step>('entrySteps', { columns: ['key', 'userId', 'listId', 'created_at'] });

const DAYS_KEPT = 7;

const findStep = (key: string): Step | undefined => steps.first({ key, userId: caller().user?.id ?? 0 });

const emptyNotes = () => ({
  addedIds: new Set<number>(),
  families: new Map<Uuid, Uuid>(),
  /** The entries of the undone step that nobody has changed since. */
  unchanged: new Set<number>() as ReadonlySet<number>,
  done: {} as Partial<Step>,
});
/** What the current request has done so far. */
const notes = perRequest(emptyNotes);

entryWritten.listen(({ id, deprecated_at }, before) => {
  if (!deprecated_at && (!before || before.deprecated_at)) notes().addedIds.add(id);
});

/** Returns the topmost ancestor of each entry that is among them, or the entry itself. */
function familiesOf(entries: readonly StoredEntry[]): Map<number, Uuid> {
  const uuids = new Set(entries.map(({ uuid }) => uuid));
  const trees = entries.length ? treesOf(entries[0].listId) : [];
  const ancestorsOf = (entry: StoredEntry) => trees.flatMap((tree) => getEntryValue(entry, tree, 'parents') ?? []);
  return new Map(entries.map((entry) => [entry.id, ancestorsOf(entry).find((ancestor) => uuids.has(ancestor)) ?? entry.uuid]));
}

assigneeFollowed.listen((userId, { listId, listEntryId }) => {
  const { done } = notes();
  done.followers = [...(done.followers ?? []), { userId, listId, listEntryId }];
});

/**
 * An undo can consist of several changes, and is compared before the first one. Those who are no longer assigned must not be notified of it.
 * The others follow again when it ends.
 */
undoStarted.listen((undone) => {
  const step = findStep(undone);
  const { followers = [] } = step ?? {};
  if (step) notes().unchanged = findUnchanged(step);
  for (const { userId, ...entry } of followers) unfollow(userId, { ...entry, filterId: null });
  if (followers.length) notes().done.followers = followers;
});

function followIfAssigned({ userId, ...place }: { userId: number; listId: number; listEntryId: number }): void {
  const entry = getEntry(place.listEntryId);
  const persons = elementsOf(place.listId).filter(isOfCategory('Persons'));
  const isAssigned = !entry?.deprecated_at && persons.some((element) => getEntryValue(entry, element, 'persons')?.includes(userId));
  if (isAssigned) follow(userId, { ...place, filterId: null });
}

/** Stores the step at the end of the action, when its entries have their final contents. */
stepEnded.listen((key) => {
  const { addedIds, families, done } = notes();
  // a request can consist of several steps
  Object.assign(notes(), emptyNotes());
  const live = [...addedIds].flatMap((id) => getEntry(id) ?? []).filter(({ deprecated_at }) => !deprecated_at);
  // the entries of an imported or duplicated list are not undone without it
  const entries = lists.get(live[0]?.listId)?.created_at === now() ? [] : live;
  if (!entries.length && isEmpty(done)) return;
  done.followers?.forEach(followIfAssigned);
  const end = new Date(Date.parse(now()) - DAYS_KEPT * 86_400_000).toISOString();
  for (const { id } of steps.select('"created_at" < ?', end)) steps.remove(id);
  forgetOwnChanges(end);
  const ancestors = familiesOf(entries);
  const added = entries.map((entry) => {
    const ancestor = ancestors.get(entry.id)!;
    return { id: entry.id, family: families.get(ancestor) ?? ancestor, content: contentOf(entry) };
  });
  steps.insert({ key, userId: caller().user?.id ?? 0, listId: entries[0]?.listId ?? done.followers?.[0].listId, ...done, added });
});

/**
 * Decides which entries an undo may take back: those of the step that nobody has changed since. An undone change does not count, and
 * neither do changes by the system itself.
 */
function findUnchanged({ added = [], created_at }: Step): ReadonlySet<number> {
  const live = added.filter(({ id }) => getEntry(id)?.deprecated_at === null);
  const changed = live.filter(({ id, content }) => contentOf(found(getEntry(id)), created_at) !== content);
  const families = new Set(changed.map(({ family }) => family));
  return new Set(live.filter(({ family }) => !families.has(family)).map(({ id }) => id));
}

/**
 * Returns those of the entries that the undo of a step may archive. The others get a new timestamp, so that the response contains them, and
 * clients that have already hidden them show them again.
 */
export function withoutChanged(entries: readonly StoredEntry[]): readonly StoredEntry[] {
  if (!caller().undone) return entries;
  const { unchanged } = notes();
  const [free, kept] = partition(entries, ({ id, deprecated_at }) => deprecated_at || unchanged.has(id));
  for (const entry of kept) {
    const below = treesOf(entry.listId).flatMap((tree) => descendantsOf(entry, tree));
    for (const { id } of uniqBy([entry, ...below], 'id')) writeEntry(id);
  }
  return free;
}

/* ------------------------------------------------------------------- one value */

interface ValueStep {
  list: List;
  element: ListElement;
  /** The keys of the field that change. */
  keys: readonly string[];
  /** An undo notifies nobody of assignments that were there before. */
  isUndo?: boolean;
  taskId?: number;
}

/** Runs a change of one field in many entries in a way that can be undone. Returns the changed entries. */
export function rememberValues(list: List, element: ListElement, keys: readonly string[], change: () => void) {
  const valuesOf = (entry: StoredEntry): Values => Object.fromEntries(keys.map((key) => [key, entry[key] ?? null]));
  const former = new Map([...entriesOf(list.id).values()].map((entry) => [entry.id, valuesOf(entry)]));
  withTotalsAtEnd(change);
  const changed = [...entriesOf(list.id).values()].flatMap((entry) => {
    const [before, after] = [former.get(entry.id), valuesOf(entry)];
    return before && !isEqual(before, after) ? { entry, before, after } : [];
  });
  const entries = changed.map(({ entry, before, after }) => ({ id: entry.id, before, after }));
  const { done } = notes();
  Object.assign(done, { listId: list.id, values: [...(done.values ?? []), { elementId: element.id, entries }] });
  return changed;
}

/**
 * Does the same, but logs the change as one, and notifies each person assigned by it once. The former values are added to the history of each
 * entry.
 */
export function changeInOneStep({ list, element, keys, isUndo = false, taskId }: ValueStep, change: () => void): void {
  const changed = rememberValues(list, element, keys, change);
  syncEntries(list.id, { toSender: true });
  if (!changed.length) return;

  const histories = changed.map(({ entry, before }) => ({
    ...{ type: activityTypes.UPDATED_AT, list, entry, changedKeys: keys },
    before: { ...entry, ...before } as StoredEntry,
  }));
  const single = histories.length === 1 ? histories[0] : histories.find(({ entry }) => entry.id === taskId);
  if (single) {
    recordActivity({ ...single, toggledWith: without(histories, single) });
    return;
  }
  for (const history of histories) recordOneOfMany(history);

  const assigned = new Set<number>();
  const key = !isUndo && isOfCategory('Persons')(element) ? entryValueKey(element, 'persons') : '';
  for (const { entry, before, after } of changed) {
    for (const userId of difference(after[key] as number[], before[key] as number[])) {
      assigned.add(userId);
      followWhenAssigned(userId, { listId: list.id, listEntryId: entry.id });
    }
  }
  const changedData = assigned.size ? { persons: { valueFrom: null, valueTo: [...assigned] } } : undefined;
  recordActivity({ type: activityTypes.UPDATED_AT, list, element, count: changed.length, changedData });
}

/** Gives an entry back what it had before the step. Nobody needs to see the people and links among it for that. */
function giveBack(list: List, grant: Grant, id: number, former: Values): void {
  changeEntry(list, grant, found(getEntry(id)), withoutDeleted(former), { isOneOfMany: true, keeps: () => true });
}

/** Returns the entries that have changed since, and therefore keep their values. Those that already have their former values do not count. */
function changeBack(list: List, grant: Grant, { elementId, taskId, entries }: ValueChanges): number[] {
  const element = findVisibleElement(list.id, elementId, grant);
  const visible = new Set(
    visibleOf(
      list.id,
      entries.flatMap(({ id }) => getEntry(id) ?? []),
    ).map(({ id }) => id),
  );
  const has = (id: number, values: Values) => {
    const entry = visible.has(id) ? getEntry(id) : undefined;
    return entry && !entry.deprecated_at && Object.keys(values).every((key) => isEqual(entry[key] ?? null, values[key]));
  };
  const [free, changed] = partition(entries, ({ id, after }) => has(id, after));
  const kept = changed.filter(({ id, before }) => !has(id, before));
  changeInOneStep({ list, element, keys: Object.keys(entries[0]?.after ?? {}), isUndo: true, taskId }, () => {
    for (const { id, before } of free) giveBack(list, grant, id, before);
  });
  return kept.map(({ id }) => id);
}

/* ----------------------------------------------------------------- other lists */

/** Returns those of an entry's references that can refer to one entry only, and refer to another live one. */
function findTaken({ uuid, listId }: StoredEntry, references: Values): Uuid[] {
  return Object.entries(references).flatMap(([key, targets]) => {
    const field = elementsOf(listId).find((element) => entryValueKey(element, 'references') === key)?.elementData;
    const mirror = elementsOf(field?.childList?.id ?? 0).find((element) => element.uuid === field?.mirrorElementUUID);
    if (mirror?.elementData.multiple !== false) return [];
    const othersOf = (target: Uuid) => without(getEntryValue(getEntryByUuid(target), mirror, 'references'), uuid);
    return (targets as Uuid[]).filter((target) => othersOf(target).some((other) => getEntryByUuid(other)?.deprecated_at === null));
  });
}

function linksOf(entry: StoredEntry, archived: ReadonlySet<Uuid>, elements: readonly ListElement[]): Links {
  const keys = elements.filter(isOfCategory('References')).map((element) => entryValueKey(element, 'references'));
  const references: Values = pick(
    entry,
    keys.filter((key) => (entry[key] as Uuid[] | null)?.length),
  );
  return {
    references,
    shared: findTaken(entry, references),
    parents: elements.filter(isOfCategory('Subentries')).flatMap((tree) => {
      const parent = parentIn(entry, tree);
      if (!parent || archived.has(parent.uuid)) return [];
      const siblings = (parent[entryValueKey(tree, 'references')] ?? []) as Uuid[];
      const index = siblings.indexOf(entry.uuid);
      return { treeId: tree.id, parent: parent.uuid, index, previous: siblings[index - 1] ?? null };
    }),
  };
}

/** Leaves out references that have found another entry since. */
function withoutTaken(entry: StoredEntry, { references, shared = [] }: Links): Values {
  const taken = difference(findTaken(entry, references), shared);
  return mapValues(references, (targets) => difference(targets as Uuid[], taken));
}

function restoreLinks(list: List, grant: Grant, entries: readonly Archived[]): void {
  // also those in fields that are hidden from the user
  const everywhere = { ...grant, elementRestrictions: null };
  for (const { id, links } of entries) {
    if (!isEmpty(links.references)) giveBack(list, everywhere, id, withoutTaken(found(getEntry(id)), links));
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

/** Notes where an entry stands, before an automation archives it. */
export const archivalOf = (entry: StoredEntry): Archived => ({
  id: entry.id,
  links: linksOf(entry, new Set([entry.uuid]), elementsOf(entry.listId)),
});

/** Restores archived entries in their former places. */
export function returnArchived(list: List, grant: Grant, archived: readonly Archived[]): void {
  const entries = archived.map(({ id }) => found(getEntry(id)));
  restoreEntries(list, entries);
  restoreLinks(list, grant, archived);
  if (entries.length) recordActivity({ type: activityTypes.RESTORED_AT, list, ...oneOrMany(entries) });
}

interface Archiving {
  /** The list where the entries are now. */
  other?: List;
  /** The same entries there, to which their followers, tags and notifications go. */
  others?: readonly StoredEntry[];
  /** The fields that have received their values. */
  movedFields?: StoredEntry['movedFields'];
  /** Removes the entries from the references of others, as a move always does. */
  isUnlinked?: boolean;
  deprecatedAt?: Stamp;
  /** How many of the entries the user has chosen, if others go along. The activity is about these. They come first. */
  chosen?: number;
}

/** Archives entries in a way that can be undone. */
export function archive(
  list: List,
  entries: readonly StoredEntry[],
  { other, others = [], movedFields, isUnlinked, deprecatedAt, chosen }: Archiving = {},
): void {
  const uuids = new Set(entries.map(({ uuid }) => uuid));
  const elements = elementsOf(list.id);
  const families = familiesOf(entries);
  const archived = entries.map((entry, index) => ({ id: entry.id, otherId: others[index]?.id, links: linksOf(entry, uuids, elements) }));
  const step = notes();
  const earlier = step.done.archived && pick(step.done as Step, 'listId', 'otherListId', 'archived', 'isUnlinked', 'earlier');
  Object.assign(step.done, { listId: list.id, otherListId: other?.id, archived, isUnlinked, earlier });
  // the other list may have no field for subentries
  for (const [index, { uuid }] of others.entries()) step.families.set(uuid, families.get(entries[index].id)!);
  const movedTo = new Map(others.map(({ id }, index) => [entries[index].id, id]));
  removeEntries(list, entries, { deprecatedAt, removeEntriesFromReferences: Boolean(other) || isUnlinked, movedTo, movedFields });
  const changedData = other && { ...movedBetween(list, other), listEntryFrom: { isListEntryDeprecated: true } };
  if (entries.length) recordActivity({ type: activityTypes.DEPRECATED_AT, list, ...oneOrMany(entries.slice(0, chosen)), changedData });
  for (const [index, there] of others.entries()) {
    moveFollowers(entries[index], there);
    moveTags(entries[index], there);
    moveNotifications(entries[index], there);
  }
}

/** Archives the entries that a step has added, and restores those that it has archived. Returns those that stay. */
function exchangeBack({ listId, otherListId, added = [], archived = [], isUnlinked, earlier }: Removal & Partial<Step>): number[] {
  const [list, other] = [listId, otherListId ?? listId].map((id) => found(lists.get(id)));
  const grant = demand('deprecateListEntries', 'list', list.id);
  demand('deprecateListEntries', 'list', other.id);
  const { unchanged } = notes();
  const mayReturn = ({ id, otherId }: Archived) => {
    const entry = getEntry(id);
    return entry?.deprecated_at && !entry.isErased && (!otherId || unchanged.has(otherId));
  };
  const [returning, staying] = partition(archived, mayReturn);
  const back = returning.map(({ id }) => found(getEntry(id)));
  const leaving = otherListId ? returning.map(({ otherId = 0 }) => otherId) : [...unchanged];
  const gone = leaving.map((id) => found(getEntry(id)));
  if (otherListId) archive(other, gone, { other: list, others: back, movedFields: invert(back[0]?.movedFields ?? {}) });
  else archive(list, gone, { isUnlinked });
  returnArchived(list, grant, returning);
  for (const { id } of uniq([list, other])) syncEntries(id, { toSender: true });
  const kept = otherListId
    ? staying.map(({ otherId = 0 }) => otherId)
    : added.map(({ id }) => id).filter((id) => !getEntry(id)?.deprecated_at);
  return earlier ? [...kept, ...exchangeBack(earlier)] : kept;
}

/** Returns the uuids of the entries that an undo had to spare, and the lists where they are now. */
function describeKept(ids: readonly number[]): UndoneStep['kept'] {
  const entries = ids.flatMap((id) => getEntry(id) ?? []);
  const names = entries.map((entry) => {
    const moved = findMoved(entry.uuid);
    const { listId } = moved && visibleOf(moved.listId, [moved]).length ? moved : entry;
    return found(lists.get(listId)).name;
  });
  return entries.length ? { uuids: entries.map(({ uuid }) => uuid), listName: uniq(names).join(', ') } : undefined;
}

/** The completion or reopening of a task with others, as its activity describes it. Anybody who may edit the list can undo it, also years later. */
function findToggledTasks({ id: listId }: List, activityUuid: string): ValueChanges[] {
  const activity = readable(activities.find(activityUuid));
  const element = elementsOf(listId).find(({ id }) => id === activity?.elementId);
  if (!activity?.hasToggledOthers || !element) return [];
  const key = entryValueKey(element, 'categories');
  const others = activities.where({ listId, created_at: activity.created_at }).filter(({ toggledWith }) => toggledWith === activity.uuid);
  const entries = [activity, ...others].flatMap(({ listEntryId, changedData }) => {
    const { valueFrom, valueTo } = (changedData?.categories ?? {}) as ValueChange;
    const entry = getEntry(listEntryId ?? 0);
    // the user has chosen this task, so it changes back in any case
    const after = listEntryId === activity.listEntryId ? (entry?.[key] ?? null) : valueTo;
    return entry ? { id: entry.id, before: { [key]: valueFrom }, after: { [key]: after } } : [];
  });
  return [{ elementId: element.id, taskId: activity.listEntryId ?? undefined, entries }];
}

/** Undoes a step of the caller, or the change of an activity. The undo is a step too. */
export function undoStep(list: List, grant: Grant, undone: string): UndoneStep['kept'] {
  const step = findStep(undone);
  // entries that were moved back and forth are in either list, and copies may be in another one
  if (step && !step.values) return describeKept(withTotalsAtEnd(() => exchangeBack(step)));
  const fields = new Set(elementsOf(list.id).map(({ id }) => id));
  const changes = (step?.values ?? findToggledTasks(list, undone)).filter(({ elementId }) => fields.has(elementId));
  if (!changes.length) throw failure('NOT_FOUND');
  demand('updateListEntries', 'list', list.id);
  return describeKept(uniq(changes.reverse().flatMap((change) => changeBack(list, grant, change))));
}
