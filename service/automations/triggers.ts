import { difference } from 'lodash-es';
import { getFilterOfTrigger, getWatchedElementUUIDs, triggerTypes } from '../../src/shared/automations/steps';
import { filterTermModi } from '../../src/shared/constants/filters';
import type { AppType, AutomationTrigger, FilterNode, FilterTerm, FilterTree, ListElement, Stamp, Uuid } from '../../src/shared/records';
import { getAllFilterTerms } from '../../src/shared/utils/filters/filterTrees';
import { now, table } from '../db/database';
import { matchingEntries, visibleOf } from '../entries/responses';
import type { StoredEntry } from '../entries/store';
import { findChangedKeys } from '../entries/values';
import { entryDeleted, entryWritten } from '../events';
import { caller } from '../http/caller';
import { openList, stepFailure } from './places';
import { findWatching } from './store';
import { archivedBy, startOfUndo } from './undo';

/** A change that one transaction made to an entry of a watched list. */
export interface EntryEvent {
  id: number;
  listId: number;
  entryId: number;
  /**
   * The place in the queue. Lists take turns, so that one with many changes does not keep the others waiting. Null for a new entry that was
   * archived before its turn: it has none until an undo restores it.
   */
  turn: number | null;
  created_at: Stamp;
  /** Null: the entry is new. */
  before: StoredEntry | null;
  after: StoredEntry;
  /** The automations that watched the list at that moment, and have not run yet. */
  automationIds: number[];
  /** Whether others have run already. */
  hasBegun?: boolean;
  appType: AppType;
  /** The idempotency key of the user's change, if the entry was there before. */
  step?: string;
  /** If an automation has made the change: see `AutomationChain`. */
  causes?: readonly number[];
  chainId?: number;
}

export const entryEvents = table<EntryEvent>('automationEvents', {
  columns: ['listId', 'entryId', 'turn', 'chainId', 'created_at'],
  indexes: [['listId', 'turn']],
});

/** The first waiting events of all lists come first, then the second ones. */
function nextTurnOf(listId: number): number {
  const last = entryEvents.value<number | null>('max("turn")', '"listId" = ?', listId);
  return last === null ? (entryEvents.value<number | null>('min("turn")', 'true') ?? 0) : last + 1;
}

/** Keeps the event of a new entry that was archived before its turn, as long as an undo can restore it. */
export function keepForUndo(id: number): void {
  for (const old of entryEvents.select('"turn" IS NULL AND "created_at" < ?', startOfUndo())) entryEvents.remove(old.id);
  entryEvents.update(id, { turn: null });
}

function forgetKept({ id: entryId }: Pick<StoredEntry, 'id'>): void {
  for (const { id } of entryEvents.where({ entryId, turn: null })) entryEvents.remove(id);
}

/** Derived from an entry's place in a tree, so they change whenever a neighbour moves. */
const derivedParts = new Set(['path', 'parents', 'sortOrder']);

const changedElementUUIDs = (before: StoredEntry, after: StoredEntry): Uuid[] =>
  findChangedKeys(before, after)
    .filter((key) => key.charAt(36) === '_' && !derivedParts.has(key.slice(37)))
    .map((key) => key.slice(0, 36));

/**
 * Queues an event. A request, or a run, may write an entry several times: automations see one change, from the first state to the last. They
 * do not see a change that is undone before they run.
 */
function queueEvent(after: StoredEntry, before?: StoredEntry): void {
  const { isUnwatched, automation, appType, step, undone } = caller();
  const { lastEventId = 0, ...chain } = automation?.chain ?? {};
  const { id: entryId, listId } = after;
  // somebody who takes an entry out of the archive, maybe months later, does not expect mails about a new one
  if (before?.deprecated_at && !after.deprecated_at && !undone) forgetKept(after);
  const automationIds = isUnwatched ? [] : difference(findWatching(listId), archivedBy().get(entryId) ?? []);
  if (automationIds.length === 0) return;
  const [queued] = entryEvents.select('"entryId" = ? AND id > ? ORDER BY id DESC LIMIT 1', entryId, lastEventId);
  const isSeen = queued?.hasBegun || queued?.causes;
  if (queued && (queued.created_at === now() || (undone && !isSeen)))
    entryEvents.update(queued.id, { after, turn: queued.turn ?? nextTurnOf(listId) });
  else if (!before || changedElementUUIDs(before, after).length > 0) {
    entryEvents.insert({
      listId,
      entryId,
      turn: nextTurnOf(listId),
      before: before ?? null,
      after,
      automationIds,
      appType,
      step: before && step,
      ...chain,
    });
  }
}

entryWritten.listen(queueEvent);
entryDeleted.listen(forgetKept);

const findRemovedLabels = ({ elementData }: ListElement) =>
  (elementData.predefinedCategories ?? []).filter(({ deprecated_at }) => deprecated_at).map(({ id }) => id);

/** Whether no entry can match a filter, because none matches these terms. */
function matchesNothing({ TERMS = [], AND, OR }: FilterNode, isUnmatched: (term: FilterTerm) => boolean, isOr = false): boolean {
  const parts = TERMS.map(isUnmatched);
  if (AND) parts.push(matchesNothing(AND, isUnmatched));
  if (OR) parts.push(matchesNothing(OR, isUnmatched, true));
  return isOr ? parts.length > 0 && parts.every(Boolean) : parts.some(Boolean);
}

/** Checks whether a trigger fires, based on what the caller, the automation's owner, may see. */
export function fires(trigger: AutomationTrigger, { before, after }: EntryEvent): boolean {
  if (after.deprecated_at || (before ? trigger.type === triggerTypes.CREATED_ENTRY : trigger.type === triggerTypes.UPDATED_ENTRY))
    return false;
  const { list, elements } = openList(after.listId, 'getListEntries');
  if (visibleOf(list.id, [after]).length === 0) return false;
  if (trigger.type === triggerTypes.CREATED_ENTRY) return true;

  if (trigger.type === triggerTypes.UPDATED_ENTRY) {
    const watched = getWatchedElementUUIDs(trigger);
    if (watched?.length && !elements.some(({ uuid }) => watched.includes(uuid))) throw stepFailure('ERRORS.AUTOMATION_WATCHED_FIELDS_GONE');
    const changed = before ? changedElementUUIDs(before, after) : [];
    return elements.some(({ uuid }) => changed.includes(uuid) && (!watched || watched.includes(uuid)));
  }

  const [from, to] = [getFilterOfTrigger(trigger, 'fromFilter'), getFilterOfTrigger(trigger, 'toFilter')];
  const isGone = ({ elementId }: FilterTerm) => Number(elementId) > 0 && !elements.some(({ id }) => id === elementId);
  const removed = new Set<unknown>(elements.flatMap(findRemovedLabels));
  // a filter for empty fields can still contain labels that were chosen before
  const asksForRemoved = ({ modus, negated, filterCategories = [] }: FilterTerm) =>
    !negated && modus !== filterTermModi.EMPTY && filterCategories.length > 0 && filterCategories.every((label) => removed.has(label));
  if ([from, to].some((filter) => getAllFilterTerms(filter).some(isGone) || matchesNothing(filter ?? {}, asksForRemoved))) {
    throw stepFailure('ERRORS.AUTOMATION_FILTER_FIELD_GONE');
  }
  const matches = (entry: StoredEntry, filter: FilterTree | null) => matchingEntries(list, [entry], filter, elements).length > 0;
  if (!before) return !from && matches(after, to);
  // An entry that stays inside the filters has not gone from one to the other.
  return matches(before, from) && matches(after, to) && !(matches(before, to) && matches(after, from));
}
