import { activityTypes } from '../../../shared/constants/activities';
import type { ActivityFilter, Stamp, Watermark } from '../../../shared/records';
import { validateParameters } from '../../../shared/utils/validateParameters';
import { integer } from '../../runtime/state/offlineAvailability';
import type { ListSynchronization, TavrinFetch, WorkspaceSynchronization } from '../../types';
import type { Download } from './records';

/** Helpers shared by the synchronization of lists and workspaces. */

/** The maximum number of items in a response of the server. */
const PAGE_SIZE = 5000;

const stamp = { type: 'string', customCheck: (text: string) => !Number.isNaN(Date.parse(text)) } as const;

export const checkedStamp = (updated_at: unknown): Stamp =>
  validateParameters({ updated_at: updated_at as Stamp }, { updated_at: stamp }).updated_at;

export const checkedWatermark = (watermark: unknown): Watermark =>
  validateParameters(watermark as Watermark, { id: integer, updated_at: stamp });

/** Null means that there is nothing to load. If the timestamp is missing, it is unknown whether there is, so the data is loaded. */
export function shouldSyncResource({ timestamp, watermark }: { timestamp?: Stamp | null; watermark?: Stamp | null }): boolean {
  if (timestamp === null) return false;
  if (!timestamp || !watermark) return true;
  return Date.parse(timestamp) > Date.parse(watermark);
}

/** Returns the timestamp that shows whether there are new activities. Copies that only contain comments use that of the comments. */
export const activitiesStamp = (
  { activitiesFilter }: { activitiesFilter?: ActivityFilter },
  { activities, comments }: { activities?: Stamp | null; comments?: Stamp | null },
) => (activitiesFilter === activityTypes.FILTER.COMMENTS ? comments : activities);

/** Returns the time before which deletions do not affect the offline copy. */
export function getExcludeBefore(created_at: Stamp | undefined, watermark: Watermark | null | undefined): Stamp | undefined {
  const stamps = [created_at, watermark?.updated_at].flatMap((text) => (text ? Date.parse(text) : []));
  return stamps.length ? new Date(Math.min(...stamps)).toISOString() : undefined;
}

/** The watermarks of a synchronization record, each with the field that is set if more pages follow. */
const hasMore = { nextWatermark: 'hasMoreEntries', nextActivitiesWatermark: 'hasMoreActivities' } as const;

interface Pages<Record, Item> {
  download: Download<Record>;
  tavrinFetch: TavrinFetch;
  path: string;
  mark: keyof Record & keyof typeof hasMore;
  /** Included in every request. */
  options?: object;
  /** The key of the items in the response. */
  items: string;
  store(items: Item[], response: Readonly<PageResponse<Item>>): Promise<unknown>;
  /** A response without items can still move the watermark past changes that do not affect the copy. */
  canSkip?: boolean;
}

/**
 * Downloads one page after the other. Each page is stored before the synchronization record is updated, so that an interrupted
 * download can continue. Resolves with the last response, or with undefined if the download is no longer wanted.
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

/** The key of the items is named in `Pages`. */
export type PageResponse<Item> = { nextWatermark?: unknown; deletedListEntries?: Stamp | null } & { [items: string]: Item[] | unknown };

interface Whole<Record, Result> {
  download: Download<Record>;
  /** The field of the synchronization record with the timestamp up to which this data is complete. */
  mark: keyof Record;
  updatedAt: unknown;
  getHeld(): unknown;
  read(): Promise<Result>;
  store(response: Result): Promise<unknown>;
}

/** Downloads data that is only available as a whole. */
export async function downloadWhole<Record, Result>({ download, mark, updatedAt, getHeld, read, store }: Whole<Record, Result>) {
  for (;;) {
    const before = getHeld();
    const response = await read();
    if (!download.isWanted()) return;
    // changes that this user has made in the meantime may be missing in the response, so request it again
    if (before && getHeld() !== before) continue;
    // If storing fails, the timestamp stays the same and the data is requested again.
    await store(response);
    return download.update({ [mark]: checkedStamp(updatedAt) } as Partial<Record>);
  }
}

interface Work<Synchronization> {
  id: number;
  records: { get(id: number): Synchronization | undefined; open(id: number): Download<Synchronization> | undefined };
  status: { onDone(id: number): void; onFailed(id: number): void; queueAgain(id: number): void };
  /** The beginning of the log message for errors. */
  failure: string;
  /** Calls `open` for a copy that it updates. Otherwise the item stays in the queue for the next run. */
  run(open: () => Download<Synchronization> | undefined): Promise<unknown>;
}

/**
 * Updates one copy and returns the result. Every error is stored in its record, which removes the item from the queue. Otherwise it
 * would be requested again immediately, in an endless loop.
 */
export async function workOnCopy<Synchronization extends ListSynchronization | WorkspaceSynchronization>({
  id,
  records,
  status,
  failure,
  run,
}: Work<Synchronization>) {
  let download: Download<Synchronization> | undefined;
  // The copy was recreated in the meantime. Its item could not be queued, because it was already being processed.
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
    // if this cannot be stored either, it is still in the log and in the status
    if (!isOutdated()) await (records.open(id)?.update({ error } as Partial<Synchronization>) ?? Promise.resolve()).catch(() => {});
    throw error;
  } finally {
    if (isOutdated()) status.queueAgain(id);
  }
}
