import { createHash } from 'node:crypto';
import { isEqual, pickBy } from 'lodash-es';
import { CODES, type Stamp, type Uuid } from '../../src/shared/records';
import { activities } from '../activity/activities';
import { table } from '../db/database';
import { entryWritten } from '../events';
import { caller } from '../http/caller';
import { entriesByUuid, type StoredEntry } from './store';
import { isEmptyValue } from './values';

/** Values that the server computes, and those that only say where an entry is placed. */
const computed = /_(value|valueErrorMessage|hierarchy|path|connected|sortOrder|textType)$/;

type Values = Record<string, unknown>;

const valuesOf = (entry: StoredEntry): Values => pickBy(entry, (_value, key) => key.charAt(36) === '_' && !computed.test(key));

/** Values that the system itself has changed, for example an automation, and not a user. */
interface OwnChange {
  id: number;
  listId: number;
  entryId: number;
  created_at: Stamp;
  before: Values;
  after: Values;
}
const ownChanges = table<OwnChange>('ownChanges', { columns: ['listId', 'entryId', 'created_at'] });

entryWritten.listen((entry, before) => {
  if (!before || !caller().isSystem) return;
  const [was, is] = [valuesOf(before), valuesOf(entry)];
  const isChanged = (_value: unknown, key: string) => !isEqual(was[key], is[key]);
  const after = pickBy(is, isChanged);
  if (Object.keys(after).length) ownChanges.insert({ listId: entry.listId, entryId: entry.id, before: pickBy(was, isChanged), after });
});

export function forgetOwnChanges(before: Stamp): void {
  for (const { id } of ownChanges.select('"created_at" < ?', before)) ownChanges.remove(id);
}

/** Archived entries count as removed from their parents and references. The order does not matter. */
function withoutArchived(uuids: readonly Uuid[]): Uuid[] {
  const live = entriesByUuid(uuids).filter(({ deprecated_at }) => !deprecated_at);
  return live.map(({ uuid }) => uuid).sort();
}

function valueIn(values: Values, key: string): unknown {
  const value = values[key];
  if (isEmptyValue(value) || value === false) return null;
  if (key.endsWith('_references')) return withoutArchived(value as Uuid[]);
  return key.endsWith('_parents') ? (value as Uuid[]).at(-1) : value;
}

const commentsOn = ({ id }: StoredEntry) =>
  activities
    .where({ listEntryId: id, type: CODES.activityTypes.COMMENT })
    .filter(({ deprecated_at, automationUUID }) => !deprecated_at && !automationUUID)
    .map(({ message, enrichments, reactions }) => [message, enrichments, reactions]);

/** Returns a checksum of everything that users have put into an entry, without what the system has changed `since`. */
export function contentOf(entry: StoredEntry, since?: Stamp): string {
  const values = valuesOf(entry);
  const own = since ? ownChanges.select('"entryId" = ? AND "created_at" > ? ORDER BY id DESC', entry.id, since) : [];
  for (const { before, after } of own) {
    for (const key of Object.keys({ ...before, ...after })) if (isEqual(values[key], after[key])) values[key] = before[key];
  }
  const filled = Object.keys(values)
    .sort()
    .map((key) => [key, valueIn(values, key)])
    .filter(([, value]) => !isEmptyValue(value));
  const comments = entry.comment_count ? commentsOn(entry) : [];
  return createHash('sha1')
    .update(JSON.stringify([filled, entry.checklists, comments]))
    .digest('base64');
}
