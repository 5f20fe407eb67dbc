import type { Step } from '../database';
import { makeEntryWriter } from './changeEntry';

/** Only the entry in the other list named its origin. Now the archived one also names the entry to which its links lead. */
export const linkMovedEntries: Step = (database) => {
  const left = database
    .prepare(
      `SELECT id, data ->> '$.originData.id' AS origin FROM entries
        WHERE "deprecated_at" IS NOT NULL AND "movedTo" IS NULL AND data ->> '$.isMoved'`,
    )
    .all();
  if (!left.length) return;
  const copies = database
    .prepare(`SELECT id, data ->> '$.originData.id' AS origin FROM entries WHERE data ->> '$.originData.isListEntryDeprecated'`)
    .all();
  const copyOf = new Map<number, number>(copies.map(({ id, origin }) => [origin, id]));
  const find = database.prepare('SELECT id FROM entries WHERE id = ?');
  const write = makeEntryWriter(database);
  for (const { id, origin } of left) {
    // after an undo, the entry is where it came from
    const movedTo = find.get(copyOf.get(id) ?? origin)?.id ?? null;
    write(id, { movedTo, isMoved: movedTo !== null });
  }
};
