import type { DatabaseSyncInstance } from '@photostructure/sqlite';
import { now } from '../database';

/**
 * Returns a function that changes values of an entry, whose clients load it again. Null removes a value. Newer texts that lie beside the entry
 * are moved into it, since the database deletes them with the next write.
 */
export function makeEntryWriter(database: DatabaseSyncInstance) {
  const beside = `coalesce((SELECT texts FROM entries_texts WHERE record = id), '{}')`;
  const write = database.prepare(`UPDATE entries SET data = json_patch(json_patch(data, ${beside}), ?) WHERE id = ?`);
  return (id: number, values: Record<string, unknown>): void => void write.run(JSON.stringify({ ...values, updated_at: now() }), id);
}
