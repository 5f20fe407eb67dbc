import { difference, groupBy, omit } from 'lodash-es';
import { type Checklist, CODES, type List, type ListElement } from '../../src/shared/records';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { recordOneOfMany } from '../activity/activities';
import { followWhenAssigned } from '../activity/notifications';
import { repeatReminderChange } from '../activity/reminders';
import { now } from '../db/database';
import { lists } from '../db/tables';
import { changesMade, dateRemindersChanged, entryWritten } from '../events';
import { deleteFile, files, type StoredFile } from '../files/files';
import { caller, perRequest, unwatched } from '../http/caller';
import { found } from '../http/errors';
import { syncEntries } from '../http/pushes';
import { elements, isOfCategory } from '../lists/elements';
import { visibleViews } from '../lists/views';
import { changeEntry } from './changes';
import { copiedFields, keysOf } from './fields';
import {
  counts,
  everything,
  isComing,
  isRunning,
  modelOf,
  occurrencesOf,
  presentEntryOf,
  recurrenceRules,
  reopened,
  repeatedValues,
  type StoredRule,
} from './recurrence';
import { asBegun, isNew, isSameKindOfDate, repeatedFieldsOf } from './recurrenceAdditions';
import { dateOfSequence, movedDate } from './recurrenceDates';
import { isTakenByOne } from './references';
import { getEntry, type StoredEntry, withTotalsAtEnd, writeEntry } from './store';
import { ownTaskDataOf } from './tasks';
import { isSameValue } from './values';

/**
 * A coming occurrence looks like the present one until somebody changes it, also if its entry exists already: because somebody is reminded of it
 * before its day, or has opened it. So these entries follow the changes of the present one.
 */

type Values = Record<string, unknown>;

/** The entries of recurrences that the request has changed, as they were before. */
const notes = perRequest(() => new Map<number, StoredEntry>());

entryWritten.listen((entry, before) => {
  const ruleId = before?.occurrence?.ruleId;
  if (before && ruleId && entry.occurrence?.ruleId === ruleId && !notes().has(entry.id)) notes().set(entry.id, before);
});

/** Returns the keys of all values that the next occurrences have, too. */
const repeatedKeysOf = (listId: number): string[] => [
  'checklists',
  ...repeatedFieldsOf(listId)
    .filter((field) => !isTakenByOne(field))
    .flatMap(keysOf),
];

/** Returns what can be compared with another occurrence, which has files and steps of its own. */
function withoutIds(key: string, value: unknown): unknown {
  if (key.endsWith('_files')) return ((value ?? []) as number[]).map((id) => files.get(id)?.fileName);
  if (key !== 'checklists') return typeof value === 'string' ? value.replace(/\/files\/[\w-]+/g, '') : value;
  return (value as Checklist[]).map(({ name, items }) => [name, items.map(({ text, checked }) => [text, checked])]);
}

interface Series {
  rule: StoredRule;
  list: List;
  /** The date field. */
  element: ListElement;
  model: StoredEntry;
}

/** Returns the values of the date field that another occurrence has. */
function datesOf({ rule, element }: Series, entry: StoredEntry, sequence: number): Values {
  const date = dateOfSequence(rule, sequence);
  return date ? movedDate(element, entry, date, rule.timezone) : {};
}

/* ------------------------------------------------------------- the present entry */

/**
 * Whether the labels of a field are the columns of a board, and so say how far an entry is. In task lists, the state does, which begins anew with
 * each entry.
 */
const isOnBoard = ({ listId, shortId }: ListElement): boolean =>
  !ownTaskDataOf(found(lists.get(listId))) && visibleViews({ listId }).some(({ settings }) => settings.sortByX === shortId);

/**
 * Notes what the present entry had before it was changed on its day, and which references it had before it was archived. Titles and people always go
 * on. While the recurrence is new, all but ticks, dates and moves on a board do.
 */
function noteBeginning(rule: StoredRule, written: readonly StoredEntry[]): StoredRule {
  const entry = presentEntryOf(rule);
  const before = written.find(({ id }) => id === entry?.id);
  if (!entry || !before) return rule;
  const noted = rule.began?.id === entry.id ? rule.began.values : {};
  const isArchived = entry.deprecated_at && !before.deprecated_at;
  const isSettingUp = isNew(rule);
  const goesOn = (field: ListElement) =>
    isOfCategory('Persons')(field) || (isSettingUp && !isOfCategory('Checkbox', 'Date')(field) && !isOnBoard(field));
  const changed = repeatedFieldsOf(rule.listId).filter((field) => {
    if (isOfCategory('References')(field)) return isArchived;
    const [key] = keysOf(field);
    if (field.isPrimary || key in noted || copiedFields().has(field.uuid)) return false;
    if (field.id === rule.elementId) return !isSameKindOfDate(field, before, entry);
    return !isSameValue(before[key], entry[key]) && !goesOn(field);
  });
  if (!changed.length) return rule;
  const values = Object.fromEntries(changed.flatMap(keysOf).map((key) => [key, before[key] ?? null]));
  return recurrenceRules.update(rule.id, { began: { id: entry.id, values: { ...noted, ...values } }, updated_at: rule.updated_at });
}

/* -------------------------------------------------------------------- exceptions */

/** Notes whether a user has changed an occurrence before its day. If the change is taken back, it looks like the present one again. */
function noteException(series: Series, before: StoredEntry): void {
  const entry = found(getEntry(before.id));
  const occurrence = entry.occurrence!;
  const wasException = Boolean(occurrence.isException);
  // one that was cancelled and returns after its day has begun has missed the changes since then
  let isException = wasException || (counts(entry) && !counts(before));
  if (occurrence.countsFrom && occurrence.countsFrom > now()) {
    const keys = repeatedKeysOf(entry.listId);
    const changed = keys.filter((key) => !isSameValue(before[key], entry[key]));
    if (changed.length) {
      const { list, model } = series;
      const expected: Values = { ...reopened(list, model), ...datesOf(series, model, occurrence.sequence) };
      const differs = (key: string) => !isSameValue(withoutIds(key, expected[key]), withoutIds(key, entry[key]));
      isException = (wasException ? keys : changed).some(differs);
    }
  }
  if (isException === wasException) return;
  writeEntry(entry.id, { occurrence: { ...omit(occurrence, 'isException'), ...(isException && { isException }) } });
}

/* --------------------------------------------------------------------- following */

/** Pairs the files of the present entry with the copies that a coming one has. */
function findCopies(model: StoredEntry, entry: StoredEntry, fields: readonly ListElement[]) {
  const copies = new Map<number, StoredFile>();
  for (const field of fields.filter(isOfCategory('Files'))) {
    const free = (getEntryValue(entry, field, 'files') ?? []).flatMap((id) => files.get(id) ?? []);
    for (const id of getEntryValue(model, field, 'files') ?? []) {
      const file = files.get(id);
      const index = free.findIndex(({ fileName, size }) => fileName === file?.fileName && size === file.size);
      if (index >= 0) copies.set(id, free.splice(index, 1)[0]);
    }
  }
  return copies;
}

/** Gives a coming entry the new values of the present one. */
function follow(series: Series, before: StoredEntry, keys: readonly string[]): void {
  const { list, model } = series;
  const fields = repeatedFieldsOf(list.id);
  const copies = findCopies(model, before, fields);
  const isChanged = ({ uuid }: ListElement) => keys.some((key) => key.startsWith(uuid));
  const values: Values = {
    ...repeatedValues(list, model, { fields: fields.filter(isChanged), copyOf: ({ id }) => copies.get(id) }),
    ...datesOf(series, model, before.occurrence!.sequence),
  };
  const wanted = Object.fromEntries(keys.map((key) => [key, values[key] ?? null]));
  const entry = changeEntry(list, everything, before, wanted, { isOneOfMany: true, keeps: () => true });
  if (keys.every((key) => isSameValue(before[key], entry[key]))) return;
  recordOneOfMany({ type: CODES.activityTypes.UPDATED_AT, list, entry, before, changedKeys: keys });
  const added = (field: ListElement, part: 'persons' | 'files', [from, to]: [StoredEntry, StoredEntry]) =>
    difference(getEntryValue(to, field, part) ?? [], getEntryValue(from, field, part) ?? []);
  for (const field of fields.filter(isChanged)) {
    for (const userId of added(field, 'persons', [before, entry])) followWhenAssigned(userId, { listId: list.id, listEntryId: entry.id });
    for (const id of added(field, 'files', [entry, before])) deleteFile(id);
  }
}

interface Changed extends Series {
  held: readonly StoredEntry[];
  /** The changed entries of the recurrence, as they were before. */
  written: readonly StoredEntry[];
}

function findChanged(ruleId: number, written: readonly StoredEntry[]): Changed | [] {
  const stored = recurrenceRules.get(ruleId);
  if (!stored || !isRunning(stored)) return [];
  const rule = noteBeginning(stored, written);
  const [model, element] = [modelOf(rule), elements.get(rule.elementId)];
  return model && element ? { rule, list: found(lists.get(rule.listId)), element, model, held: occurrencesOf(rule), written } : [];
}

function passOn({ held, written, ...series }: Changed): void {
  const { list, model } = series;
  const former = written.find(({ id }) => id === model.id);
  if (!former) return;
  const [was, is] = [asBegun(series.rule, former), model].map(
    (entry): Values => ({ ...reopened(list, entry), ...datesOf(series, entry, 0) }),
  );
  const keys = repeatedKeysOf(list.id).filter((key) => !isSameValue(was[key], is[key]));
  const others = keys.length ? held.filter(({ id, occurrence }) => id !== model.id && occurrence!.countsFrom) : [];
  const coming = others.map(({ id }) => found(getEntry(id))).filter(isComing);
  for (const entry of coming) follow(series, entry, keys);
  if (coming.length) syncEntries(list.id, { toSender: true });
}

changesMade.listen(() => {
  const written = [...notes().values()].filter(({ id }) => getEntry(id)?.occurrence);
  if (!written.length) return;
  // others keep copies of the entries and have to learn of it, but it is no new work for automations
  unwatched(() =>
    withTotalsAtEnd(() => {
      // first of all, since the entries of a long list are grouped again after each write
      const changed = Object.entries(groupBy(written, ({ occurrence }) => occurrence!.ruleId)).flatMap(([id, ofRule]) =>
        findChanged(Number(id), ofRule),
      );
      if (!caller().isSystem) for (const series of changed) for (const before of series.written) noteException(series, before);
      changed.forEach(passOn);
    }),
  );
  notes().clear();
});

dateRemindersChanged.listen((elementId, entryId, change) => {
  const rule = change && recurrenceRules.get(getEntry(entryId)?.occurrence?.ruleId);
  if (!rule || !isRunning(rule) || rule.elementId !== elementId || presentEntryOf(rule)?.id !== entryId) return;
  for (const entry of occurrencesOf(rule)) if (isComing(entry) && entry.id !== entryId) repeatReminderChange(entry, elementId, change);
});
