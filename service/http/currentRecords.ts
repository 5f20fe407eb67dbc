/*
 * Brings an earlier response up to date for the caller of the current request. withCurrentRecords
 * descends through arrays and plain objects until it meets a record with a numeric id and a uuid.
 * If that record was permanently deleted since the stamp, it becomes null; otherwise readCurrent
 * offers it to the readers in turn. The first reader that finds the record and may show it to the
 * caller decides the result, and a record that no reader answers for stays as it was stored.
 */
import { isPlainObject, mapValues, pick } from 'lodash-es';
import type { Stamp } from '../../src/shared/records';
import { asSeenBy, grantOf } from '../access/rights';
import { activities } from '../activity/activities';
import { readable, toActivity } from '../activity/activityResponses';
import { toCurrentUser } from '../auth/people';
import type { Table } from '../db/database';
import { lists, views, workspaces } from '../db/tables';
import { toEntry, visibleOf } from '../entries/responses';
import { deletedEntries, getEntry } from '../entries/store';
import { visibleElements } from '../lists/elements';
import { filters } from '../lists/filters';
import { asSetBy } from '../lists/ownViewSettings';
import { isSeenBy, withFormOfSubmitter } from '../lists/views';
import { caller } from './caller';

interface Named {
  id: number;
  uuid: string;
  listId?: number | null;
}

const isNamed = (value: Partial<Named>): value is Named => typeof value.id === 'number' && typeof value.uuid === 'string';

/** Ids are unique only within a table, so the uuid tells whether a record comes from this one. */
function rowOf<Row extends Named>(source: Pick<Table<Row>, 'get'>, { id, uuid }: Named): Row | undefined {
  // If an entry and a view both have id 7, the views reader finds a row here, but its uuid
  // differs, so the next reader gets its turn.
  const row = source.get(id);
  return row?.uuid === uuid ? row : undefined;
}

/**
 * A missing id gives false without asking for a grant, so a view without a list can still be
 * reached through its workspace.
 */
const mayUse = (resource: 'list' | 'workspace', id: number | null | undefined) => Boolean(id && grantOf(caller().holder, resource, id));
const isPublicOrOwn = ({ isPublic, userId }: { isPublic?: boolean; userId?: number | null }) => isPublic || userId === caller().user?.id;

/** One function for each kind of record that other users can change. Returns nothing for other kinds, or if the caller may not see it. */
const readers: ((record: Named) => object | null | undefined | false)[] = [
  (record) => {
    const entry = rowOf({ get: (id) => getEntry(id as number) }, record);
    // The row does not supply `changedIn`, so it is taken over from the stored record; `pick` adds
    // nothing if it is absent.
    return entry && visibleOf(entry.listId, [entry]).length > 0 && { ...toEntry(entry), ...pick(record, 'changedIn') };
  },
  (record) => {
    const activity = readable(rowOf(activities, record));
    // the response to a late comment also contains its entry
    const { entry } = record as { entry?: Partial<Named> };
    return activity && { ...toActivity(activity), ...(entry && isNamed(entry) && { entry: readCurrent(entry) }) };
  },
  ({ listId, uuid }) =>
    mayUse('list', listId) && visibleElements(listId as number, { withRemoved: true }).find((element) => element.uuid === uuid),
  (record) => {
    const view = rowOf(views, record);
    // One way to reach the view is enough, but isSeenBy must agree as well.
    const isReachable = view && (mayUse('list', view.listId) || mayUse('workspace', view.workspaceId) || view.userId === caller().user?.id);
    return isReachable && isSeenBy(caller().holder, view) && asSetBy(caller().holder, view);
  },
  (record) => {
    const filter = rowOf(filters, record);
    return filter && mayUse('list', filter.listId) && isPublicOrOwn(filter) && filter;
  },
  (record) => {
    const list = rowOf(lists, record);
    // The stored record is spread first, so current values win and properties that only the
    // response had are kept.
    return list && mayUse('list', list.id) && { ...record, ...withFormOfSubmitter(list, caller().holder) };
  },
  (record) => {
    const workspace = rowOf(workspaces, record);
    return workspace && mayUse('workspace', workspace.id) && { ...record, ...asSeenBy(caller().holder, workspace) };
  },
  (record) => record.uuid === caller().user?.uuid && 'emails' in record && toCurrentUser(record.id),
];

/**
 * Only deletions later than the response count. The search is limited to the list named in the
 * stored record.
 */
const wasDeletedSince = ({ uuid, listId }: Named, since: Stamp) =>
  deletedEntries.select('"listId" = ? AND "updated_at" > ?', listId, since).some((deleted) => deleted.uuid === uuid);

function readCurrent(record: Named): object {
  for (const read of readers) {
    const current = read(record);
    if (current) return current;
  }
  return record;
}

/** Returns a response that was made at `since`, with its records in their current state. Permanently deleted entries are left out. */
export function withCurrentRecords(response: unknown, since: Stamp): unknown {
  if (Array.isArray(response)) {
    return response.flatMap((item) => {
      const current = withCurrentRecords(item, since);
      // Null stands for a deleted record and is dropped, while a null that was already in the
      // stored array stays. The wrapping array keeps flatMap from flattening nested lists.
      return current === null && item !== null ? [] : [current];
    });
  }
  if (!isPlainObject(response)) return response;
  const record = response as Partial<Named>;
  // An object without id and uuid is only a container: its values are updated one by one, and a
  // deleted record in it becomes null under its key.
  if (!isNamed(record)) return mapValues(record, (value) => withCurrentRecords(value, since));
  return wasDeletedSince(record, since) ? null : readCurrent(record);
}
