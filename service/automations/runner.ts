import { isEmpty } from 'lodash-es';
import { actionTypes, getListIdFromStep } from '../../src/shared/automations/steps';
import { type AutomationAction, type AutomationInputs, CODES } from '../../src/shared/records';
import { withoutMentions } from '../../src/shared/utils/names';
import { recordActivity } from '../activity/activities';
import { makeComment } from '../activity/comments';
import { removeWith, table, withSavepoint } from '../db/database';
import { lists, users } from '../db/tables';
import { changeEntry, makeEntry, removeEntries } from '../entries/changes';
import { getEntry, type StoredEntry } from '../entries/store';
import { runStep } from '../events';
import { attempt, caller, queuePush, runForCaller } from '../http/caller';
import { failure, toFailure } from '../http/errors';
import { evaluateEntry, evaluatePrototype, evaluateText, type Run } from './evaluate';
import { openList, organizationIdOfList, stepFailure } from './places';
import { automations, isRunning, type Outcome, recordRun, type StoredAutomation } from './store';
import { type EntryEvent, entryEvents, fires, keepForUndo } from './triggers';
import { rememberArchival } from './undo';

/** Limits how many further runs a single change by a user can trigger. */
const MAXIMAL_CHAINED_RUNS = 100;
/** Requests wait during a turn. The rest of the queue runs a second later. */
const MILLISECONDS_PER_TURN = 150;

/** Limits the size of the entries that a run writes. A change of a very long one keeps requests waiting, and a run can have 20 of them. */
const MAXIMAL_WRITTEN_LENGTH = 1_000_000;

/** How many runs have followed from a change, by the id of its event. */
const chains = table<{ id: number; chainId: number; runs: number }>('automationChains', { columns: ['chainId'] });

/** Each function performs one type of action, and returns the entry that it created or worked on. */
const performers: Record<AutomationAction['type'], (inputs: AutomationInputs, run: Run) => StoredEntry> = {
  [actionTypes.CREATE_ENTRY](inputs, run) {
    const listId = getListIdFromStep({ step: { type: actionTypes.CREATE_ENTRY, inputs } });
    const place = openList(listId, 'createListEntries');
    return makeEntry(place.list, place.grant, evaluatePrototype(inputs.entryPrototype, place, run));
  },
  [actionTypes.UPDATE_ENTRY]({ entryIdentifiers, entryPrototype }, run) {
    const entry = evaluateEntry(entryIdentifiers, run);
    const place = openList(entry.listId, 'updateListEntries');
    if (entry.deprecated_at) throw stepFailure('ERRORS.AUTOMATION_ENTRY_ARCHIVED');
    const values = evaluatePrototype(entryPrototype, place, run, entry);
    run.isIdle = isEmpty(values);
    return changeEntry(place.list, place.grant, entry, values);
  },
  [actionTypes.DEPRECATE_ENTRY]({ entryIdentifiers }, run) {
    const entry = evaluateEntry(entryIdentifiers, run);
    const { list } = openList(entry.listId, 'deprecateListEntries');
    if (entry.deprecated_at) return entry;
    rememberArchival(entry);
    removeEntries(list, [entry]);
    recordActivity({ type: CODES.activityTypes.DEPRECATED_AT, list, entry: getEntry(entry.id) });
    return entry;
  },
  [actionTypes.CREATE_ENTRY_COMMENT]({ entryIdentifiers, message }, run) {
    const entry = evaluateEntry(entryIdentifiers, run);
    const { list } = openList(entry.listId, 'createListActivities');
    const text = evaluateText(message, run, withoutMentions);
    if (text.trim()) makeComment({ list, entry }, { message: text });
    return entry;
  },
};

/** Runs with the rights of the automation's owner. Work that fails leaves neither changes nor pushes. */
function actAs({ id, ownerId, ...automation }: StoredAutomation, { appType, step, ...event }: EntryEvent) {
  const lastEventId = entryEvents.value<number | null>('max(id)', 'true') ?? 0;
  const chain = { causes: [...(event.causes ?? []), id], chainId: event.chainId ?? event.id, lastEventId };
  return <Result>(work: () => Result): Result => {
    const user = users.get(ownerId);
    if (!user || user.deprecated_at) throw stepFailure('ERRORS.AUTOMATION_OWNER_GONE');
    if (user.deactivated_at) throw stepFailure('ERRORS.AUTOMATION_OWNER_DEACTIVATED');
    const { result, pushes } = runForCaller(
      { ...caller(), user, holder: { userId: user.id }, appType, step, automation: { ...automation, chain } },
      () => withSavepoint(() => runStep(undefined, undefined, work)),
    );
    pushes.forEach(queuePush);
    return result;
  };
}

/** Returns what the run's activity says about the failure. The id is that of a text in the user's language. */
function reasonOf(error: unknown): NonNullable<Outcome['failedAction']>['error'] {
  const known = toFailure(error);
  if (!known) console.error('An automation failed.', error);
  const { message, record, translation } = known ?? failure('UNKNOWN_ERROR');
  return { message, descriptionId: record.descriptionTranslateId, ...translation };
}

/** Returns null if the trigger does not fire. A failure before any action is reported for the first one. */
function runAutomation(automation: StoredAutomation, event: EntryEvent, isOverLimit: boolean): Outcome | null {
  const act = actAs(automation, event);
  const run: Run = { triggerEntryId: event.entryId, triggeredAt: event.created_at, entryIds: new Map(), read: new Map(), textLength: 0 };
  const done: Outcome['done'] = {};
  let [current] = automation.actions;
  let written = 0;
  try {
    if (!act(() => fires(automation.trigger, event))) return null;
    if (isOverLimit) throw stepFailure('ERRORS.AUTOMATION_TOO_MANY_RUNS', { count: MAXIMAL_CHAINED_RUNS });
    for (const action of automation.actions) {
      current = action;
      if (written > MAXIMAL_WRITTEN_LENGTH) throw stepFailure('ERRORS.AUTOMATION_TEXT_TOO_LONG');
      run.isIdle = false;
      run.read.clear();
      const entry = act(() => performers[action.type](action.inputs, run));
      run.entryIds.set(action.uuid, entry.id);
      written += JSON.stringify(entry).length;
      if (!run.isIdle) done[action.uuid] = true;
    }
    if (isEmpty(done)) throw stepFailure('ERRORS.AUTOMATION_PERSON_WITHOUT_ACCESS');
    return { done };
  } catch (error) {
    return { done, failedAction: { uuid: current.uuid, error: reasonOf(error) } };
  }
}

/** Runs an automation if the event triggers it. None is triggered by its own effects, also not by way of others. */
function handleEvent(event: EntryEvent, automationId: number): void {
  const { after, chainId, causes = [] } = event;
  const automation = automations.get(automationId);
  if (!automation || causes.includes(automationId) || !isRunning(automation)) return;
  if (automation.watchedListId !== after.listId || automation.organizationId !== organizationIdOfList(after.listId)) return;
  const chain = chainId ? (chains.first({ chainId }) ?? chains.insert({ chainId, runs: 0 })) : undefined;
  const isOverLimit = chain !== undefined && chain.runs >= MAXIMAL_CHAINED_RUNS;
  const outcome = runAutomation(automation, event, isOverLimit);
  if (!outcome) return;
  recordRun(automation, outcome);
  if (isOverLimit) removeWith('chainId', chainId);
  else if (chain) chains.update(chain.id, { runs: chain.runs + 1 });
}

/** Whether the entry or its list was deleted before the first automation runs. A new one that is archived by then was a mistake. */
function isOver({ listId, entryId, before, hasBegun }: EntryEvent): boolean {
  const entry = getEntry(entryId);
  return !entry || Boolean(lists.get(listId)?.deprecated_at) || (!before && !hasBegun && entry.deprecated_at !== null);
}

/** Whether an undo or a redo can still restore the new entry. Then it is new once more. */
const mayReturn = ({ entryId, before, chainId }: EntryEvent): boolean => !before && !chainId && Boolean(getEntry(entryId)?.deprecated_at);

/** Handles the next event in the queue for one automation. Returns whether there was one. */
function runNext(): boolean {
  const [event] = entryEvents.select('"turn" IS NOT NULL ORDER BY "turn", id LIMIT 1');
  if (!event) return false;
  const { id, entryId, chainId } = event;
  const [automationId, ...automationIds] = isOver(event) ? [] : event.automationIds;
  if (automationIds.length) entryEvents.update(id, { automationIds, hasBegun: true });
  else if (!automationId && mayReturn(event)) keepForUndo(id);
  else entryEvents.remove(id);
  if (automationId) attempt(`Automation ${automationId} for entry ${entryId}`, () => handleEvent(event, automationId));
  if (chainId && !entryEvents.value('count(*)', '"chainId" = ?', chainId)) removeWith('chainId', chainId);
  return true;
}

export function runDueAutomations(): void {
  const end = performance.now() + MILLISECONDS_PER_TURN;
  while (runNext() && performance.now() < end);
}
