import { CODES, type Stamp } from '../../src/shared/records';
import { may } from '../access/rights';
import { recordActivity } from '../activity/activities';
import { now, table } from '../db/database';
import { lists } from '../db/tables';
import { restoreEntries } from '../entries/changes';
import { getEntry, type StoredEntry } from '../entries/store';
import { undoStarted } from '../events';
import { caller } from '../http/caller';

/** The entries that automations have archived because of a user's change, by its idempotency key. */
const archivals = table<{ id: number; step: string; entryId: number; created_at: Stamp }>('automationArchivals', {
  columns: ['step', 'created_at'],
});

const DAYS_KEPT = 7;

/** Lets an entry that the running automation archives return if the user undoes the change that has triggered it. */
export function rememberArchival({ id: entryId }: StoredEntry): void {
  const { step } = caller();
  const end = new Date(Date.parse(now()) - DAYS_KEPT * 86_400_000).toISOString();
  for (const { id } of archivals.select('"created_at" < ?', end)) archivals.remove(id);
  if (step) archivals.insert({ step, entryId });
}

undoStarted.listen((undone) => {
  for (const { id, entryId, created_at } of archivals.where({ step: undone })) {
    archivals.remove(id);
    const entry = getEntry(entryId);
    const list = lists.get(entry?.listId);
    if (!entry || !list || entry.deprecated_at !== created_at || !may(caller().holder, 'deprecateListEntries', 'list', list.id)) continue;
    restoreEntries(list, [entry]);
    recordActivity({ type: CODES.activityTypes.RESTORED_AT, list, entry: getEntry(entryId) });
  }
});
