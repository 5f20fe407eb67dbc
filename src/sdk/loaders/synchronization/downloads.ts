import { activityTypes } from '../../../shared/constants/activities';
import type { ActivityFilter, Stamp, Watermark } from '../../../shared/records';
import { validateParameters } from '../../../shared/utils/validateParameters';
import { integer } from '../../runtime/state/offlineAvailability';
import type { ListSynchronization, TavrinFetch, WorkspaceSynchronization } from '../../types';
import type { Download } from './records';

/** Helpers shared by the synchronization of lists and workspaces. */

/** The server sends no more items at once. */
const PAGE_SIZE = 5000;

const stamp = { type: 'string', customCheck: (text: string) => !Number.isNaN(Date.parse(text)) } as const;

export const checkedStamp = (updated_at: unknown): Stamp =>
  validateParameters({ updated_at: updated_at as Stamp }, { updated_at: stamp }).updated_at;

export const checkedWatermark = (watermark: unknown): Watermark =>
  validateParameters(watermark as Watermark, { id: integer, updated_at: stamp });

/** Null: there is nothing to fetch. Absent: nobody knows, so it is fetched. */
export function shouldSyncResource({ timestamp, watermark }: { timestamp?: Stamp | null; watermark?: Stamp | null }): boolean {
  if (timestamp === null) return false;
  if (!timestamp || !watermark) return true;
  return Date.parse(timestamp) > Date.parse(watermark);
}

/** Returns the timestamp that tells whether there are new activities. Copies with comments only use that of the comments. */
export const activitiesStamp = (
  { activitiesFilter }: { activitiesFilter?: ActivityFilter },
  { activities, comments }: { activities?: Stamp | null; comments?: Stamp | null },
) => (activitiesFilter === activityTypes.FILTER.COMMENTS ? comments : activities);

/** Deletions before this time do not affect the offline copy. */
export function getExcludeBefore(created_at: Stamp | undefined, watermark: Watermark | null | undefined): Stamp | undefined {
  const stamps = [created_at, watermark?.updated_at].flatMap((text) => (text ? Date.parse(text) : []));
  return stamps.length ? new Date(Math.min(...stamps)).toISOString() : undefined;
}

/** The watermarks of a sync record, each with the field that tells whether more pages follow. */
const hasMore = { nextWatermark: 'hasMoreEntries', nextActivitiesWatermark: 'hasMoreActivities' } as const;

interface Pages<Record, Item> {
  download: Download<Record>;
  tavrinFetch: TavrinFetch;
  path: string;
  mark: keyof Record & keyof typeof hasMore;
  /** Sent with every request. */
  options?: object;
  /** The key of the items in the response. */
  items: string;
  store(items: Item[], response: Readonly<PageResponse<Item>>): Promise<unknown>;
  /** A response without items can still move the watermark, past changes that do not affect the copy. */
  canSkip?: boolean;
}

/**
 * Downloads page after page. Each is stored before the sync record moves on, so that an interrupted download continues where it
 * was. Resolves with the last response, or with nothing when the download is no longer wanted.
 */
export async function downloadPages<Record extends ListSynchronization | WorkspaceSynchronization, Item>(
  pages: Pages<Record, Item>,
): Promise<PageResponse<Item> | undefined> {
  const { download, tavrinFetch, path, mark, options, items: key, store, canSkip } = pages;
  for (;;) {
    if (!download.isWanted()) return undefined;
    const { created_at, [mark]: held } = download.record;
    const watermark = held as Watermark | null | undefined;
    const response = await tavrinFetch.post<PageResponse<Item>>(path, {
      ...options,
      watermark,
      limit: PAGE_SIZE,
      excludeDeprecatedBefore: getExcludeBefore(created_at, watermark),
    });
    const items = response[key] as Item[];
    if (!download.isWanted()) return undefined;
    if (!items.length && !(canSkip && response.nextWatermark)) {
      if (download.record[hasMore[mark] as keyof Record]) await download.update({ [hasMore[mark]]: false } as Partial<Record>);
      return response;
    }

    await store(items, response);
    const isLast = items.length < PAGE_SIZE;
    await download.update({ [mark]: checkedWatermark(response.nextWatermark), [hasMore[mark]]: !isLast } as Partial<Record>);
    if (isLast) return response;
  }
}

/** The items stand under the key that `Pages` names. */
export type PageResponse<Item> = { nextWatermark?: unknown; deletedListEntries?: Stamp | null } & { [items: string]: Item[] | unknown };

interface Whole<Record, Result> {
  download: Download<Record>;
  /** The field of the sync record that stores the timestamp up to which this kind was read. */
  mark: keyof Record;
  updatedAt: unknown;
  getHeld(): unknown;
  read(): Promise<Result>;
  store(response: Result): Promise<unknown>;
}

/** Reads a kind of thing as a whole. */
export async function downloadWhole<Record, Result>({ download, mark, updatedAt, getHeld, read, store }: Whole<Record, Result>) {
  for (;;) {
    const before = getHeld();
    const response = await read();
    if (!download.isWanted()) return;
    // changes that this user has made meanwhile may be missing in the response, and would be lost
    if (before && getHeld() !== before) continue;
    // what could not be stored must be asked for again
    await store(response);
    return download.update({ [mark]: checkedStamp(updatedAt) } as Partial<Record>);
  }
}

interface Work<Synchronization> {
  id: number;
  records: { get(id: number): Synchronization | undefined; open(id: number): Download<Synchronization> | undefined };
  status: { onDone(id: number): void; onFailed(id: number): void; queueAgain(id: number): void };
  /** Begins the line that reports a failure. */
  failure: string;
  /** Calls `open` for a copy that it brings up to date; without that the item stays in the queue, for the next run. */
  run(open: () => Download<Synchronization> | undefined): Promise<unknown>;
}

/**
 * Works on one copy and tells how it ended. Whatever fails is marked as failed, which takes it out of the queue: what stays
 * there is asked for again at once, without end.
 */
export async function workOnCopy<Synchronization extends ListSynchronization | WorkspaceSynchronization>({
  id,
  records,
  status,
  failure,
  run,
}: Work<Synchronization>) {
  let download: Download<Synchronization> | undefined;
  // made anew meanwhile: whoever did that could not queue it, since it was being worked on
  const isOutdated = () => download && !download.isWanted() && records.get(id);
  try {
    await run(() => {
      download = records.open(id);
      return download;
    });
    if (download) status.onDone(id);
  } catch (error) {
    console.error(failure, error);
    status.onFailed(id);
    // when even this cannot be stored, the log and the status tell
    if (!isOutdated()) await (records.open(id)?.update({ error } as Partial<Synchronization>) ?? Promise.resolve()).catch(() => {});
    throw error;
  } finally {
    if (isOutdated()) status.queueAgain(id);
  }
}
