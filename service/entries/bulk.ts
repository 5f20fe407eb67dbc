import { difference, groupBy, isEqual, partition, pick, pickBy, sortBy, union, uniqBy, zip } from 'lodash-es';
import { CODES, type List, type ListElement, type PredefinedCategory, type Uuid } from '../../src/shared/records';
import { getEntryValue, toEntryValues } from '../../src/shared/utils/entries/entryValue';
import { fits, pairFields } from '../../src/shared/utils/entries/pairFields';
import type { Grant } from '../access/rights';
import { copyComments } from '../activity/comments';
import { copyReminders } from '../activity/reminders';
import { failure, found } from '../http/errors';
import { syncElements, syncEntries } from '../http/pushes';
import { changeElement, makeElement } from '../lists/elementChanges';
import { findHiddenTargets, mappable, rememberMapping, type Side, type SuggestionsMap } from '../lists/elementMappings';
import { categoryOf, elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { changeEntry, isFile, isFileOrLink, type ManyOptions, makeEntries } from './changes';
import { type FieldPair, filesIn, filesNamedIn, type IdMapping, makeIdMapping } from './idMapping';
import { findMatchingOption } from './matchingOptions';
import { continueRecurrences, withComing } from './recurrence';
import { isTakenByOne, referToReturned } from './references';
import { archive, changeInOneStep, movedBetween } from './steps';
import { getEntry, getEntryByUuid, type StoredEntry, withTotalsAtEnd, writeEntry } from './store';
import { arrangeTree, connectBehind, insertChildren, treesOf } from './trees';
import { toDay } from './writtenDates';

const { activityTypes, bulkActions } = CODES;
export type BulkAction = (typeof bulkActions)[keyof typeof bulkActions];

/* -------------------------------------------------------------- bulk changes */

/** The suffix under which a field is set. */
function suffixOf(element: ListElement): string {
  const { name, businessDataDefinition } = categoryOf(element);
  if (name === 'Subentries') return 'connected';
  return Object.keys(businessDataDefinition).find((suffix) => businessDataDefinition[suffix].primary)!;
}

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

/** Arranges copies in the same tree as their originals, as far as these were copied. */
function linkCopies(entries: readonly StoredEntry[], { newNameOf }: IdMapping, trees: readonly FieldPair[]) {
  for (const [from, to] of trees) {
    for (const entry of entries) {
      const children = (getEntryValue(entry, from, 'references') ?? []).flatMap((uuid) => newNameOf(uuid) ?? []);
      const copy = children.length ? getEntryByUuid(newNameOf(entry.uuid)!) : undefined;
      if (copy) writeEntry(copy.id, toEntryValues(to, { references: children }));
    }
    arrangeTree(to);
  }
}

/** Puts copies behind their originals in a tree, unless their parent was copied too. `arrangeTree` must follow. */
function placeBesideOriginals(entries: readonly StoredEntry[], { newNameOf }: IdMapping, tree: ListElement): void {
  const parentOf = (entry: StoredEntry) => getEntryValue(entry, tree, 'parents')?.at(-1) ?? '';
  const inOrder = sortBy(entries, (entry) => getEntryValue(entry, tree, 'path') ?? '');
  for (const [parentUuid, originals] of Object.entries(groupBy(inOrder, parentOf))) {
    const copiesOf = (group: readonly StoredEntry[]) => group.map(({ uuid }) => newNameOf(uuid)!);
    const parent = getEntryByUuid(parentUuid);
    if (parent && !newNameOf(parentUuid)) insertChildren(parent.id, tree, copiesOf(originals), originals.at(-1)!.uuid);
    const connected = parentUuid ? [] : originals.filter((entry) => getEntryValue(entry, tree, 'connected'));
    if (connected.length) connectBehind(connected.at(-1)!, tree, copiesOf(connected));
  }
}

/** Creates copies of entries, with the values of these fields. They go to the end of the list, or to the given places. */
export function makeCopies(
  { list, grant }: Side,
  entries: readonly StoredEntry[],
  pairs: readonly FieldPair[],
  { copyValues, replaceIds, newNameOf }: IdMapping,
  { places, ...options }: Pick<ManyOptions, 'columnsOf' | 'activity' | 'keeps' | 'chosen'> & { places?: ReadonlyMap<StoredEntry, number> },
): StoredEntry[] {
  const given = entries.map((entry) => ({
    ...copyValues(entry, pairs),
    uuid: newNameOf(entry.uuid),
    checklists: replaceIds(entry.checklists),
    sortOrder: places?.get(entry),
  }));
  return makeEntries(list, grant, given, {
    ...options,
    keepPlaces: Boolean(places),
    copiedIds: new Set(pairs.map(([, { id }]) => id)),
    columnsOf: (index) => ({ shortId: newNameOf(entries[index].shortId), ...options.columnsOf?.(index) }),
  });
}

/** What members copy also fills in fields that are hidden from them. */
const everythingIn = (grant: Grant): Grant => (grant.isPublic ? grant : { ...grant, elementRestrictions: null });

/** Copies entries within their list, including their places in trees, and what is hidden from a member who copies them. */
export function copyEntries(list: List, grant: Grant, entries: readonly StoredEntry[]): StoredEntry[] {
  const everything = everythingIn(grant);
  const [trees, others] = partition(elementsOf(list.id), isOfCategory('Subentries'));
  const fields = others.filter((field) => isVisible(field, everything) && !isTakenByOne(field));
  const held = filesIn(entries, fields);
  const idMapping = makeIdMapping(({ id, elementId }) => (held.has(id) ? { listId: list.id, elementId } : undefined));
  idMapping.addEntries(entries, list);
  const pairs = fields.map((field): FieldPair => [field, field]);
  const options = { activity: { type: activityTypes.COPIED_AT }, keeps: grant.isPublic ? isFile : isFileOrLink };
  return withTotalsAtEnd(() => {
    const made = makeCopies({ list, grant: everything }, entries, pairs, idMapping, options);
    for (const tree of trees) placeBesideOriginals(entries, idMapping, tree);
    linkCopies(
      entries,
      idMapping,
      trees.map((tree) => [tree, tree]),
    );
    return made;
  });
}

/* ------------------------------------------------------- to another list */

export interface Move {
  deprecateSourceEntries: boolean;
  /** Whether the user moves the whole list. */
  isWhole: boolean;
  /** The uuids of the new entries by those of the originals, if the client has chosen them. */
  listEntryUuidMap?: Readonly<Record<Uuid, Uuid>> | null;
  suggestionsMap?: SuggestionsMap | null;
  /** The fields whose targets the user has confirmed, and that are suggested the next time. Null if the user was not asked. */
  confirmedElements?: readonly Uuid[] | null;
}

/** Pairs each field of the source list with the field of the target list that receives its values. */
function mappingFor(source: Side, target: Side, given: Move['suggestionsMap']): FieldPair[] {
  const [sources, targets] = [mappable(source.list.id, source.grant), mappable(target.list.id, target.grant)];
  const hidden = findHiddenTargets(source, target);
  const isGiven = given && Object.keys(given).length > 0;
  const offered = sources.filter(({ uuid }) => !hidden[uuid]);
  const map = isGiven ? given : pairFields(offered, targets, categoryOf);
  const pairs = Object.entries(map).flatMap(([from, to]) => (to ? [[from, to]] : []));
  const find = (elements: readonly ListElement[], uuid: Uuid) => {
    const element = elements.find((candidate) => candidate.uuid === uuid);
    if (!element) throw failure('API_VALIDATION_FAILED', 'A field of the mapping is not there.');
    return element;
  };
  if (new Set(pairs.map(([, to]) => to)).size < pairs.length)
    throw failure('API_VALIDATION_FAILED', 'A field can take one other field only.');
  const isSameKind = ([from, to]: FieldPair) => from.elementcategory === to.elementcategory && !isOfCategory('Subentries')(from);
  const seen = pairs.map(([from, to]): FieldPair => [find(sources, from), find(targets, to)]).filter(isSameKind);
  const unseen = sources.flatMap((from): FieldPair[] => (hidden[from.uuid] && !(from.uuid in map) ? [[from, hidden[from.uuid]]] : []));
  return [...seen, ...uniqBy(unseen, ([, to]) => to.uuid)];
}

/** Pairs the options that these entries use with those of another field. Adds the missing ones there, or restores them if they were removed. */
function pairOptions([from, to]: FieldPair, entries: readonly StoredEntry[], { grant }: Side): [PredefinedCategory, PredefinedCategory][] {
  const used = new Set(entries.flatMap((entry) => getEntryValue(entry, from, 'categories') ?? []));
  const wanted = (from.elementData.predefinedCategories ?? []).filter(({ id }) => used.has(id));
  const missing = grant.isPublic ? [] : wanted.filter((option) => !findMatchingOption(option, to));
  let target = to;
  if (missing.length) {
    const there = to.elementData.predefinedCategories ?? [];
    const removedAs = ({ name }: PredefinedCategory) => there.find((option) => option.name === name);
    const back = new Set(missing.map(removedAs));
    const predefinedCategories = [
      ...there.map((option) => (back.has(option) ? { ...option, deprecated_at: null } : option)),
      ...missing.filter((option) => !removedAs(option)).map(({ name, colorHex }) => ({ name, colorHex }) as PredefinedCategory),
    ];
    target = changeElement(to, { elementData: { ...to.elementData, predefinedCategories } });
    syncElements(to.listId);
  }
  return wanted.flatMap((option): [PredefinedCategory, PredefinedCategory][] => {
    const same = findMatchingOption(option, target);
    return same ? [[option, same]] : [];
  });
}

/**
 * Pictures in texts are files of their entry, so they come along even if the user leaves out its other files. A list without a field for
 * files gets one for them.
 */
function pairPictures(pairs: readonly FieldPair[], entries: readonly StoredEntry[], source: Side, { list, grant }: Side) {
  const isFiles = isOfCategory('Files');
  const picturesOf = (entry: StoredEntry, field: ListElement) => {
    const named = filesNamedIn(pairs.map(([from]) => getEntryValue(entry, from, 'text') ?? '').join('\n'));
    return [...filesIn([entry], [field])].filter((id) => named.has(id));
  };
  for (const from of mappable(source.list.id, source.grant).filter(isFiles)) {
    const pictures = pairs.some(([{ id }]) => id === from.id) ? [] : entries.flatMap((entry) => picturesOf(entry, from));
    if (!pictures.length) continue;
    const there = elementsOf(list.id).filter(isFiles);
    const free = there.find((field) => isVisible(field, grant) && !pairs.some(([, { id }]) => id === field.id));
    const mayAdd = !there.length && grant.permissions.includes('createListElements');
    const to = free ?? (mayAdd ? makeElement(list, pick(from, ['name', 'elementcategory', 'elementData'])) : undefined);
    if (mayAdd) syncElements(list.id, { toSender: true });
    if (to) return { pictures, pair: [from, to] as const };
  }
  return undefined;
}

/** Pairs the trees in which some of the entries are below others with those of the target list. */
function pairTrees(entries: readonly StoredEntry[], { newNameOf }: IdMapping, source: Side, target: Side): FieldPair[] {
  const [trees, treesThere] = [source, target].map(({ list, grant }) => treesOf(list.id).filter((tree) => isVisible(tree, grant)));
  const areLinkedIn = (tree: ListElement) => entries.some((entry) => getEntryValue(entry, tree, 'references')?.some(newNameOf));
  return zip(trees.filter(areLinkedIn), treesThere).flatMap(([from, to]): FieldPair[] => (from && to ? [[from, to]] : []));
}

/** Takes along what belongs to the entries, besides their values. */
function takeAlong({ grant }: Side, moved: readonly [StoredEntry, StoredEntry][], pairs: readonly FieldPair[]): void {
  const fieldFor = (elementId: number | null) => pairs.find(([from]) => from.id === elementId)?.[1];
  for (const [entry, copy] of moved) {
    if (grant.permissions.includes('getListActivities')) copyComments(entry, copy);
    copyReminders(entry, copy, fieldFor);
  }
}

/** Recreates the entries in another list. If they are moved, removes the originals. */
export function moveToList(source: Side, target: Side, wanted: readonly StoredEntry[], move: Move): StoredEntry[] {
  const mapping = mappingFor(source, target, move.suggestionsMap);
  const isMapped = (elementId: number) => mapping.some(([from]) => from.id === elementId);
  const entries = move.deprecateSourceEntries ? withComing(source.list.id, wanted, isMapped) : wanted;
  const added = pairPictures(mapping, entries, source, target);
  const pairs = added ? [...mapping, added.pair] : mapping;
  const fieldFor = (elementId: number | null) => pairs.find(([from]) => from.id === elementId)?.[1];
  const mapped = mapping.map(([from]) => from);
  const held = new Set([...filesIn(entries, mapped), ...(added?.pictures ?? [])]);
  const idMapping = makeIdMapping(({ id, elementId }) =>
    held.has(id) ? { listId: target.list.id, elementId: fieldFor(elementId)?.id ?? null } : undefined,
  );
  idMapping.addEntries(entries, target.list, ({ uuid }) => move.listEntryUuidMap?.[uuid]);
  for (const pair of pairs.filter(([from]) => isOfCategory('Categories')(from)))
    for (const [from, to] of pairOptions(pair, entries, target)) idMapping.add('option', from, to);

  const { list } = source;
  const columnsOf = (index: number) => {
    const { id, uuid, shortId, listId, displayString, created_at, updated_at, origin_created_at } = entries[index];
    return {
      originProvider: 'tavrin',
      originData: {
        ...{ id, uuid, shortId, listId, displayString, listShortId: list.shortId, listName: list.name },
        ...{ listEntryShortId: shortId, listEntryDisplayString: displayString, isListEntryDeprecated: move.deprecateSourceEntries },
      },
      // of the first move, if there were several
      origin_created_at: origin_created_at ?? created_at,
      origin_updated_at: updated_at,
    };
  };
  const changedData = { ...movedBetween(list, target.list), listEntryFrom: { isListEntryDeprecated: move.deprecateSourceEntries } };
  const fitting = new Set(pairs.flatMap(([from, to]) => (fits(from, to) ? to.uuid : [])));
  /** A moved entry keeps its people and links, whoever moves it. A copy is new work, for which people who have left are not assigned. */
  const isKept = (key: string) => {
    const [field, suffix] = key.split('_');
    return fitting.has(field) && (suffix === 'references' || (suffix === 'persons' && move.deprecateSourceEntries));
  };
  const keeps = (key: string) => isFile(key) || (!source.grant.isPublic && isKept(key));
  const made = withTotalsAtEnd(() => {
    const chosen = wanted.length;
    const options = { columnsOf, keeps, activity: { changedData }, chosen };
    const copies = makeCopies({ list: target.list, grant: everythingIn(target.grant) }, entries, pairs, idMapping, options);
    linkCopies(entries, idMapping, pairTrees(entries, idMapping, source, target));
    if (move.deprecateSourceEntries) {
      const moved = zip(entries, copies) as [StoredEntry, StoredEntry][];
      takeAlong(source, moved, pairs);
      continueRecurrences(moved, pairs, idMapping, { isMove: true, isWhole: move.isWhole });
      const movedFields = Object.fromEntries(pairs.map(([from, to]) => [from.uuid, to.uuid]));
      archive(list, entries, { other: target.list, others: copies, movedFields, chosen });
      referToReturned(copies);
    }
    return copies;
  });
  const isConfirmed = (_target: unknown, source: Uuid) => move.confirmedElements!.includes(source);
  rememberMapping(list.id, target.list.id, move.confirmedElements ? pickBy(move.suggestionsMap, isConfirmed) : null);
  for (const { id } of [list, target.list]) syncEntries(id, { toSender: true });
  return made.map(({ id }) => found(getEntry(id)));
}
