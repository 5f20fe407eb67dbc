import type { Stamp } from '../../src/shared/records';
import { demand, may } from '../access/rights';
import { now, table } from '../db/database';
import { lists } from '../db/tables';
import { type Archived, archivalOf, returnArchived } from '../entries/steps';
import { getEntry, type StoredEntry } from '../entries/store';
import { undoStarted } from '../events';
import { caller, perRequest } from '../http/caller';

/** An entry that an automation has archived because of a user's change. */
interface Archival {
  id: number;
  /** The idempotency key of the change. */
  step: string;
  entry: Archived;
  /** The automations that have led to it. */
  causes: readonly number[];
  created_at: Stamp;
}

const archivals = table<Archival>('automationArchivals', { columns: ['step', 'created_at'] });

const DAYS_KEPT = 7;
/** What was made before can no longer be undone. */
export const startOfUndo = (): Stamp => new Date(Date.parse(now()) - DAYS_KEPT * 86_400_000).toISOString();

/** Lets an entry that the running automation is about to archive return if the user undoes the change that has triggered it. */
export function rememberArchival(entry: StoredEntry): void {
  const { step, automation } = caller();
  for (const { id } of archivals.select('"created_at" < ?', startOfUndo())) archivals.remove(id);
  if (step) archivals.insert({ step, entry: archivalOf(entry), causes: automation!.chain.causes });
}

/** The automations that have archived an entry which the request's undo restores. They would archive it again because of the undo. */
export const archivedBy = perRequest(() => new Map<number, readonly number[]>());

undoStarted.listen((undone) => {
  for (const { id, entry, causes, created_at } of archivals.where({ step: undone })) {
    archivals.remove(id);
    const archived = getEntry(entry.id);
    const list = lists.get(archived?.listId);
    // it is part of undoing their own change, so people who may not restore entries can do it, too
    if (!list || archived?.deprecated_at !== created_at || !may(caller().holder, 'updateListEntries', 'list', list.id)) continue;
    archivedBy().set(entry.id, causes);
    returnArchived(list, demand('updateListEntries', 'list', list.id), [entry]);
  }
});
