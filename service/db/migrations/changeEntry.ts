import type { DatabaseSyncInstance } from '@photostructure/sqlite';
import { now } from '../database';

/**
 * Returns a function that changes values of an entry. Null removes one. The entry keeps its timestamp, since nobody has changed it, so clients
 * download its list again, if they are shown these values. Newer texts beside the entry are moved into it, since the database deletes them with
 * the next write.
 */
export function makeEntryWriter(database: DatabaseSyncInstance, { isShown = true } = {}) {
  const texts = `coalesce((SELECT texts FROM entries_texts WHERE record = id), '{}')`;
  const write = database.prepare(`UPDATE entries SET data = json_patch(json_patch(data, ${texts}), ?) WHERE id = ? RETURNING "listId"`);
  const date = makeListDater(database);
  return (id: number, values: Record<string, unknown>): void => {
    const { listId } = write.get(JSON.stringify(values), id);
    if (isShown) date(listId);
  };
}

/** Returns a function that makes clients download a list again. */
export function makeListDater(database: DatabaseSyncInstance) {
  const date = database.prepare(`REPLACE INTO changes VALUES ('entries', 'listId', ?, ?)`);
  return (listId: number): void => void date.run(listId, now());
}
