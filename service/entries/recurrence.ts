import { groupBy, intersection, pickBy, sortBy, uniq } from 'lodash-es';
import { v5 as deriveUuid } from 'uuid';
import { type Moment, moment } from '../../src/shared/dateTime';
import { CODES, type List, type ListElement, type RecurrenceRule, type Stamp, type Uuid } from '../../src/shared/records';
import { roles } from '../../src/shared/roles';
import { getEntryValue, toEntryValues } from '../../src/shared/utils/entries/entryValue';
import { userIdsOf } from '../access/accesses';
import { type Grant, grantOf, ownerOf } from '../access/rights';
import { firstAlarmOf, reminders, reminderTemplates, repeatReminders } from '../activity/reminders';
import { now, table } from '../db/database';
import { lists, users } from '../db/tables';
import { dateRemindersChanged, entryDeleted, entryWritten, taskToggled, timezoneChanged } from '../events';
import type { StoredFile } from '../files/files';
import { attempt, caller, seenBy } from '../http/caller';
import { describedFailure, found } from '../http/errors';
import { pushRecurrenceRule, syncEntries } from '../http/pushes';
import { elements, elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { isFileOrLink, makeEntry, removeEntries } from './changes';
import { type FieldPair, filesIn, type IdMapping, makeIdMapping } from './idMapping';
import { asBegun, isNew, repeatedFieldsOf } from './recurrenceAdditions';
import { dateAfterTask, dateOfSequence, dayOrLastOf, EARLIEST_START, hasTimeFor, movedDate, numberedDates } from './recurrenceDates';
import { isTakenByOne } from './references';
import { isWithheld, visibleOf } from './responses';
import { entriesOf, getEntry, getEntryByUuid, type StoredEntry, versionOf, writeEntry } from './store';
import { ownTaskDataOf } from './tasks';
import { written } from './writtenDates';

const { types, states } = CODES.recurrence;

export interface StoredRule extends RecurrenceRule {
  /** The user who created the rule. Its entries are created in their name. */
  userId: number;
  /**
   * The next occurrence to create, and when: its day begins then, so that the entry is there before its time. `nextAt` is null if there
   * is none, or if the last one has to be completed first.
   */
  nextSequence: number;
  nextAt: Stamp | null;
  /** Occurrences without an entry that stay away: theirs was detached from the rule, or deleted before its day. */
  released: number[];
  /**
   * The id of the newest entry, while the recurrence waits until that is restored. Usually the entry was moved to another list, and the
   * recurrence went with it.
   */
  leftWith?: number;
  /** What the present entry, which has this id, had before it was changed on its day. */
  began?: { id: number; values: Readonly<Record<string, unknown>> };
}

export const recurrenceRules = table<StoredRule>('recurrenceRules', {
  columns: ['listId', 'elementId', 'deprecated_at', 'nextAt'],
  dated: ['listId'],
});

export const toRule = ({
  userId: _,
  nextAt: __,
  nextSequence: ___,
  released: ____,
  leftWith: _____,
  began: ______,
  ...rule
}: StoredRule): RecurrenceRule => rule;

/* ------------------------------------------------------------------- occurrences */

/** The entries of all recurrences in the list that was asked for last, since a list can have hundreds of them. */
let latest = { listId: 0, version: 0, byRule: {} as Record<number, StoredEntry[]> };

export function occurrencesOf({ id, listId }: RecurrenceRule): readonly StoredEntry[] {
  const [entries, version] = [entriesOf(listId), versionOf(listId)];
  if (latest.listId !== listId || latest.version !== version) {
    const recurring = [...entries.values()].filter(({ occurrence }) => occurrence);
    const inOrder = sortBy(recurring, ({ occurrence }) => occurrence!.sequence);
    latest = { listId, version, byRule: groupBy(inOrder, ({ occurrence }) => occurrence!.ruleId) };
  }
  return latest.byRule[id] ?? [];
}

export const findOccurrence = (rule: RecurrenceRule, sequence: number) =>
  occurrencesOf(rule).find(({ occurrence }) => occurrence!.sequence === sequence);

/** A rule reveals the dates of its entries. So it is shown only to users who see its field and at least one of these entries. */
function isFieldShown({ elementId }: StoredRule, grant: Grant): boolean {
  const element = elements.get(elementId);
  return !grant.elementRestrictions || (element !== undefined && isVisible(element, grant));
}

/** The rules of a list that the caller may see. */
export function visibleRules(list: List, grant: Grant): readonly StoredRule[] {
  const rules = recurrenceRules.where({ listId: list.id }).filter((rule) => isFieldShown(rule, grant));
  if (!rules.length || !isWithheld(grant)) return rules;
  const recurring = [...entriesOf(list.id).values()].filter(({ occurrence }) => occurrence);
  const shown = new Set(visibleOf(list.id, recurring).map(({ occurrence }) => occurrence!.ruleId));
  return rules.filter(({ id }) => shown.has(id));
}

/** Notifies users who may see the rule. An ended rule has no entries any more, so the caller passes the former ones. */
function pushRule(action: 'create' | 'delete', rule: StoredRule, held: readonly StoredEntry[]): void {
  pushRecurrenceRule(action, toRule(rule), () => {
    const grant = grantOf(caller().holder, 'list', rule.listId);
    return grant !== null && isFieldShown(rule, grant) && (!isWithheld(grant) || visibleOf(rule.listId, held).length > 0);
  });
}

const isLive = ({ deprecated_at }: StoredEntry) => !deprecated_at;

/**
 * Whether coming occurrences look like this one, or like one before it. One that was cancelled before its day, and one that somebody has
 * changed before it, are exceptions.
 */
export function counts({ occurrence, deprecated_at }: StoredEntry): boolean {
  const { countsFrom, isException } = occurrence!;
  const isCancelled = countsFrom && deprecated_at && deprecated_at < countsFrom;
  return !isException && !isCancelled && (!countsFrom || countsFrom <= now());
}

/** Whether the recurrence creates entries by itself, and not when a task is done. */
export const isRunning = ({ type, deprecated_at, leftWith }: StoredRule): boolean => type === types.auto && !deprecated_at && !leftWith;

/** Whether the entry is there before its day, and nobody has changed it. */
export const isComing = ({ occurrence }: StoredEntry): boolean =>
  Boolean(occurrence?.countsFrom && occurrence.countsFrom > now() && !occurrence.isException);

/** Returns the occurrences that count. If none is left, the others decide: first those that nobody has changed. */
function regularOccurrencesOf(rule: StoredRule): readonly StoredEntry[] {
  const held = occurrencesOf(rule);
  if (rule.type === types.task) return held;
  const regular = [counts, isComing].map((isRegular) => held.filter(isRegular)).find(({ length }) => length);
  return regular ?? held;
}

/**
 * Returns the entry that the coming occurrences look like: the newest, also if it was archived, since people tidy up what is done. A task that
 * recurs on completion has to be there to be completed.
 */
export function presentEntryOf(rule: StoredRule): StoredEntry | undefined {
  if (rule.leftWith) return undefined;
  return regularOccurrencesOf(rule).findLast((entry) => rule.type === types.auto || isLive(entry));
}

/** Returns the present entry as the next one begins. If it has lost its date, it gets the time and duration of the newest one that has a date. */
export function modelOf(rule: StoredRule): StoredEntry | undefined {
  const [entry, element] = [presentEntryOf(rule), elements.get(rule.elementId)];
  const present = entry && asBegun(rule, entry);
  if (!present || !element || rule.type === types.task || getEntryValue(present, element, 'date')) return present;
  const dated = regularOccurrencesOf(rule).findLast((other) => getEntryValue(other, element, 'date'));
  return Object.assign(
    {},
    present,
    pickBy(dated, (_value, key) => key.startsWith(element.uuid)),
  );
}

/** Returns the archived entries that the next occurrences are modelled on. */
export const archivedModelsIn = (listId: number): StoredEntry[] =>
  recurrenceRules.where({ listId, deprecated_at: null }).flatMap((rule) => {
    const present = presentEntryOf(rule);
    return present?.deprecated_at ? present : [];
  });

/** Returns the entry that decides who may end the recurrence, and to which list it goes. */
export const currentEntryOf = (rule: StoredRule): StoredEntry | undefined => {
  const regular = regularOccurrencesOf(rule);
  return regular.findLast(isLive) ?? regular.at(-1);
};

/** Cancelled occurrences stay away: those whose entry was archived or deleted, or is independent now. */
export const takenSequences = (rule: StoredRule): ReadonlySet<number> =>
  new Set([...rule.released, ...occurrencesOf(rule).map(({ occurrence }) => occurrence!.sequence)]);

/** Occurrences are copied completely, whatever the creator of the rule may see by now. */
export const everything: Grant = { roleId: 'listOwner', permissions: roles.listOwner.permissions };

/**
 * Returns the entry as the next occurrence begins: neither done nor archived, with unchecked steps, and without people who have left and links
 * that only one entry may have.
 */
export function reopened(list: List, entry: StoredEntry): StoredEntry {
  const task = ownTaskDataOf(list);
  const checklists = entry.checklists.map((checklist) => ({
    ...checklist,
    items: checklist.items.map((item) => ({ ...item, checked: false })),
  }));
  const state = task && { [task.listElementKey]: task.todo ? [task.todo.id] : [] };
  const members = userIdsOf({ listId: list.id });
  const changed = elementsOf(list.id).flatMap((field) => {
    if (isTakenByOne(field)) return toEntryValues(field, { references: [] });
    const persons = isOfCategory('Persons')(field) && getEntryValue(entry, field, 'persons');
    return persons ? toEntryValues(field, { persons: intersection(persons, members) }) : [];
  });
  return Object.assign({}, entry, ...changed, state, { checklists, isMoved: false, deprecated_at: null, deprecated_by: null });
}

/**
 * Returns the values that are copied to the next occurrence, or those of some fields. `copyOf` returns the copies of files that its entry already
 * has.
 */
export function repeatedValues(
  list: List,
  model: StoredEntry,
  {
    fields = repeatedFieldsOf(list.id),
    copyOf = () => undefined,
  }: { fields?: ListElement[]; copyOf?: (file: StoredFile) => StoredFile | undefined } = {},
): Record<string, unknown> {
  const entry = reopened(list, model);
  const held = filesIn([entry], repeatedFieldsOf(list.id));
  // its texts show the copied pictures, also when the earlier entry is deleted
  const { copyValues } = makeIdMapping(({ id, elementId }) => (held.has(id) ? { listId: list.id, elementId } : undefined), copyOf);
  const pairs = fields.map((field): FieldPair => [field, field]);
  const checklists = entry.checklists.map((checklist) => ({
    ...checklist,
    uuid: crypto.randomUUID(),
    items: checklist.items.map((item) => ({ ...item, uuid: crypto.randomUUID() })),
  }));
  return { ...copyValues(entry, pairs), checklists };
}

/** The same before and after the entry of an occurrence is created, so that calendars take it for the same event. */
export const nameOccurrence = (rule: StoredRule, sequence: number): Uuid =>
  deriveUuid(`${rule.id}-${sequence}`, found(lists.get(rule.listId)).uuid);

/** Creates the entry of an occurrence, in the name of the rule's creator. */
export function makeOccurrence(rule: StoredRule, model: StoredEntry, sequence: number, date: Moment): StoredEntry {
  const list = found(lists.get(rule.listId));
  const element = found(elements.get(rule.elementId));
  const maker = found(grantOf({ userId: rule.userId }, 'list', list.id) ? users.get(rule.userId) : ownerOf(list));
  const name = nameOccurrence(rule, sequence);
  const uuid = getEntryByUuid(name) ? undefined : name;
  const { id } = seenBy(maker, () =>
    makeEntry(
      list,
      everything,
      { ...repeatedValues(list, model), ...movedDate(element, model, date, rule.timezone), uuid },
      { keeps: isFileOrLink },
    ),
  );
  const countsFrom = rule.type === types.auto ? { countsFrom: date.clone().startOf('day').toISOString() } : {};
  const entry = writeEntry(id, { occurrence: { ruleId: rule.id, sequence, id, ...countsFrom } });
  // whoever has just ticked off a task needs no reminder of the next one that was due before
  repeatReminders(model, entry, element.id, rule.type === types.task ? now() : rule.created_at);
  syncEntries(list.id, { toSender: true });
  return entry;
}

/* ------------------------------------------------------------------------- rules */

export type GivenRule = Omit<RecurrenceRule, 'id' | 'listId' | 'elementId' | 'created_at' | 'updated_at' | 'deprecated_at'>;

/** How many entries of a recurrence can be there before their day. A reminder "100 years before" would create thousands. */
const MAXIMAL_AHEAD = 100;

/** An entry is created when its day begins, or earlier if somebody is reminded of it before. */
function next(rule: StoredRule, nextSequence: number): Pick<StoredRule, 'nextSequence' | 'nextAt'> {
  const date = rule.type === types.auto ? dateOfSequence(rule, nextSequence) : null;
  if (!date) return { nextSequence, nextAt: null };
  const [model, element] = [modelOf(rule), elements.get(rule.elementId)];
  const alarm = model && element && firstAlarmOf(model, element.id, written(date, hasTimeFor(element, model, date)));
  const beginningOf = (one: Moment) => one.clone().startOf('day').toISOString();
  const day = beginningOf(date);
  if (!alarm || alarm >= day) return { nextSequence, nextAt: day };
  const earlier = nextSequence > MAXIMAL_AHEAD && dateOfSequence(rule, nextSequence - MAXIMAL_AHEAD);
  const earliest = earlier ? beginningOf(earlier) : alarm;
  return { nextSequence, nextAt: [alarm, earliest].sort()[1] };
}

/** Plans the next occurrence again, after something has changed that decides when its entry is created. */
export function planAgain(rule: StoredRule): void {
  const { id, nextSequence, nextAt, updated_at } = rule;
  const planned = next(rule, nextSequence);
  if (planned.nextAt !== nextAt) recurrenceRules.update(id, { ...planned, updated_at });
}

export function makeRule(list: List, element: ListElement, entry: StoredEntry, given: GivenRule): StoredRule {
  if (entry.occurrence) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.ENTRY_REPEATS');
  const dateTimeStart = given.dateTimeStart ?? getEntryValue(entry, element, 'date') ?? now();
  if (dateTimeStart < EARLIEST_START)
    throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.RECURRENCE_TOO_EARLY', { year: EARLIEST_START });
  const start = moment.tz(dateTimeStart, given.timezone);
  const dayOrLast = dayOrLastOf(given, start);
  const rule = recurrenceRules.insert({
    ...given,
    ...(dayOrLast && { dayOrLast }),
    dateTimeStart: new Date(start.valueOf()).toISOString(),
    listId: list.id,
    elementId: element.id,
    userId: caller().user!.id,
    nextSequence: 1,
    nextAt: null,
    released: [],
  });
  writeEntry(entry.id, { occurrence: { ruleId: rule.id, sequence: 0, id: entry.id } });
  // skip occurrences that are already in the past; a day without a time lasts until midnight
  const end = getEntryValue(entry, element, 'hasTime') ? moment(now()) : moment.tz(now(), rule.timezone).startOf('day');
  const started = recurrenceRules.update(rule.id, next(rule, numberedDates(rule, end).count + 1));
  pushRule('create', started, [entry]);
  return started;
}

export const findRule = (list: List, grant: Grant, id: string): StoredRule =>
  found(visibleRules(list, grant).find((rule) => rule.id === Number(id)));

/** Ends a recurrence. Its entries stay as independent ones, unless `remove` is given: it is called with the entries to remove. */
export function endRule(rule: StoredRule, remove?: (entries: readonly StoredEntry[]) => void): StoredRule {
  const held = occurrencesOf(rule);
  if (remove) remove(held.filter(({ deprecated_at }) => !deprecated_at));
  for (const { id } of held) writeEntry(id, { occurrence: null });
  const ended = recurrenceRules.update(rule.id, { deprecated_at: rule.deprecated_at ?? now(), nextAt: null });
  pushRule('delete', ended, held);
  return ended;
}

/**
 * Adds the coming entries of new recurrences that continue in another list, because their present entry moves there: those that nobody has changed,
 * as far as the caller may see them.
 */
export function withComing(listId: number, entries: readonly StoredEntry[], isMapped: (elementId: number) => boolean): StoredEntry[] {
  const ids = new Set(entries.map(({ id }) => id));
  const rules = uniq(entries.flatMap(({ occurrence }) => occurrence?.ruleId ?? [])).flatMap((id) => recurrenceRules.get(id) ?? []);
  const coming = rules.flatMap((rule) => {
    const isLeaving = isRunning(rule) && isNew(rule) && isMapped(rule.elementId) && ids.has(currentEntryOf(rule)?.id ?? 0);
    return isLeaving ? occurrencesOf(rule).filter((entry) => isLive(entry) && isComing(entry) && !ids.has(entry.id)) : [];
  });
  return [...entries, ...visibleOf(listId, coming)];
}

/**
 * Continues recurrences in the list to which their newest entry was copied, and ends them here if the entries move there. Call this before moved
 * entries are removed from their former list.
 */
export function continueRecurrences(
  copied: readonly (readonly [entry: StoredEntry, copy: StoredEntry])[],
  pairs: readonly FieldPair[],
  { copyValues }: IdMapping,
  { isMove = false, isWhole = false } = {},
): void {
  const copies = new Map(copied.map(([{ id }, copy]) => [id, copy]));
  for (const ruleId of new Set(copied.flatMap(([{ occurrence }]) => occurrence?.ruleId ?? []))) {
    const rule = recurrenceRules.get(ruleId);
    if (!rule || rule.deprecated_at || rule.leftWith) continue;
    // people file what is done in another list, and the next entry still comes here
    if (isMove && !isWhole && rule.type === types.auto && !isNew(rule)) continue;
    const [model, element] = [currentEntryOf(rule), pairs.find(([{ id }]) => id === rule.elementId)?.[1]];
    if (!model || !element || !copies.has(model.id)) continue;
    const { id: _, created_at, updated_at: __, ...values } = rule;
    // a copy is new work
    const made = isMove ? { created_at } : { userId: caller().user!.id };
    const begun = copies.get(rule.began?.id ?? 0);
    const began = begun && { id: begun.id, values: copyValues(rule.began!.values as StoredEntry, pairs) };
    const along = new Set(copied.flatMap(([{ occurrence }]) => (occurrence?.ruleId === ruleId ? occurrence.sequence : [])));
    const released = [...takenSequences(rule)].filter((sequence) => sequence >= rule.nextSequence && !along.has(sequence));
    const continued = recurrenceRules.insert({ ...values, ...made, began, released, listId: element.listId, elementId: element.id });
    const held = occurrencesOf(rule).flatMap(({ id, occurrence }) => {
      const copy = copies.get(id);
      return copy ? writeEntry(copy.id, { occurrence: { ...occurrence, ruleId: continued.id, id: copy.id } }) : [];
    });
    if (isMove) recurrenceRules.update(rule.id, { leftWith: model.id });
    pushRule('create', continued, held);
  }
}

/* --------------------------------------------------------------- due occurrences */

/**
 * Creates the next entries of recurrences that would end when these entries are deleted for good, because all others are gone. Somebody has only
 * filed them in another list, and now tidies up.
 */
export function makeNextOfFiled(entries: readonly StoredEntry[]): void {
  const ids = new Set(entries.map(({ id }) => id));
  for (const ruleId of new Set(entries.flatMap(({ occurrence }) => occurrence?.ruleId ?? []))) {
    const rule = recurrenceRules.get(ruleId);
    if (!rule || !isRunning(rule) || !occurrencesOf(rule).every(({ id }) => ids.has(id))) continue;
    const taken = takenSequences(rule);
    let sequence = rule.nextSequence;
    while (taken.has(sequence)) sequence++;
    const [model, date] = [modelOf(rule), dateOfSequence(rule, sequence)];
    if (model?.isMoved && date) makeOccurrence(rule, model, sequence, date);
  }
}

/** All other users wait during a turn. The other occurrences are created a second later. */
const MAXIMAL_AT_ONCE = 25;
const MILLISECONDS_PER_TURN = 200;

/** Creates the entries of all occurrences that are due. Lists take turns, so that one with thousands of them does not keep others waiting. */
export function makeDueOccurrences(): void {
  const due = recurrenceRules.select(
    `"deprecated_at" IS NULL AND "nextAt" <= ?
      ORDER BY row_number() OVER (PARTITION BY "listId" ORDER BY "nextAt", id), "nextAt", id LIMIT ?`,
    now(),
    MAXIMAL_AT_ONCE,
  );
  const deadline = performance.now() + MILLISECONDS_PER_TURN;
  for (const rule of due) {
    if (performance.now() > deadline) return;
    const { nextSequence, updated_at } = rule;
    attempt(`The next date of recurrence ${rule.id}`, () => {
      const isActive = lists.get(rule.listId)?.deprecated_at === null && elements.get(rule.elementId)?.deprecated_at === null;
      const model = isActive && modelOf(rule);
      const date = dateOfSequence(rule, nextSequence);
      if (model && date && !takenSequences(rule).has(nextSequence)) makeOccurrence(rule, model, nextSequence, date);
    });
    // occurrences that become due while the list or the field is archived are skipped, so that the recurrence continues with it
    const planned = attempt(`Planning recurrence ${rule.id}`, () => next(rule, nextSequence + 1));
    const tomorrow = moment(now()).add(1, 'day').toISOString();
    recurrenceRules.update(rule.id, { ...(planned ?? { nextAt: tomorrow }), updated_at });
  }
}

/** Archives the task that came when the one before was completed, unless somebody has changed it or commented on it since. */
function takeBackTask({ listId, ...task }: StoredEntry): void {
  if (task.deprecated_at || task.updated_at !== task.created_at) return;
  // detached, so that completing the task before creates a new one
  writeEntry(task.id, { occurrence: null });
  removeEntries(found(lists.get(listId)), [found(getEntry(task.id))]);
}

/** If a task recurs on completion, the next date is counted from that of the completed task. */
function followTask(entry: StoredEntry, isDone: boolean): void {
  const { occurrence, listId } = entry;
  const rule = occurrence && recurrenceRules.get(occurrence.ruleId);
  if (!rule || rule.deprecated_at || rule.type !== types.task) return;
  const { state: _, ...open } = occurrence;
  writeEntry(entry.id, { occurrence: isDone ? { ...open, state: states.taskDone } : open });
  const sequence = occurrence.sequence + 1;
  const follower = findOccurrence(rule, sequence);
  if (isDone) {
    if ((rule.count && sequence >= rule.count) || follower) return;
    const { changedAt = now(), timezone, user } = caller();
    const today = moment.tz(changedAt, timezone || user?.timezone || rule.timezone).format('YYYY-MM-DD');
    const nextDate = dateAfterTask(rule, getEntryValue(entry, elements.get(rule.elementId), 'date'), today);
    if (nextDate) makeOccurrence(rule, found(getEntry(entry.id)), sequence, nextDate);
  } else if (follower) takeBackTask(follower);
  syncEntries(listId, { toSender: true });
}

taskToggled.listen(followTask);

/* ----------------------------------------------------------- following the entries */

/** A recurrence that has left with an entry goes on when the entry is restored. */
entryWritten.listen((entry, before) => {
  const rule = before?.deprecated_at && !entry.deprecated_at ? recurrenceRules.get(entry.occurrence?.ruleId) : undefined;
  if (!rule || rule.deprecated_at || rule.leftWith !== entry.id) return;
  planAgain(recurrenceRules.update(rule.id, { leftWith: undefined }));
  // if the move was undone, the copy in the other list has been archived
  const copy = getEntry(before?.movedTo);
  if (copy?.deprecated_at && copy.occurrence) recurrenceRules.update(copy.occurrence.ruleId, { leftWith: copy.id });
});

/** A recurrence ends when its last entry is deleted for good, or the one with which it has left. */
entryDeleted.listen(({ id, occurrence }) => {
  const rule = recurrenceRules.get(occurrence?.ruleId);
  if (!rule || rule.deprecated_at) return;
  const current = currentEntryOf(rule);
  if (rule.leftWith === id || !current) {
    endRule(rule);
    return;
  }
  const { sequence } = occurrence!;
  const isAhead = sequence >= rule.nextSequence;
  const changed = isAhead ? recurrenceRules.update(rule.id, { released: [...rule.released, sequence] }) : rule;
  if (sequence > current.occurrence!.sequence) planAgain(changed);
});

dateRemindersChanged.listen((elementId, entryId) => {
  const ruleId = getEntry(entryId)?.occurrence?.ruleId;
  if (entryId && !ruleId) return;
  for (const rule of recurrenceRules.where({ elementId, deprecated_at: null, ...(ruleId && { id: ruleId }) })) planAgain(rule);
});
timezoneChanged.listen((userId) => {
  const elementIds = [...reminders.where({ userId }), ...reminderTemplates.where({ userId })].flatMap(({ elementId }) => elementId ?? []);
  for (const rule of recurrenceRules.where({ elementId: uniq(elementIds), deprecated_at: null })) planAgain(rule);
});
