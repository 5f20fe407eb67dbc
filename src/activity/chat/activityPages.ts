import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import type { Activity, ActivityPage } from '../../shared/records';

type LoadPage = (page: { skip: number; limit: number }) => PromiseLike<ActivityPage>;

const timeOf = ({ origin_created_at, created_at }: Activity) => Date.parse(origin_created_at ?? created_at);
const isOlder = (one: Activity, other: Activity) => (timeOf(one) - timeOf(other) || one.id - other.id) < 0;

/**
 * The loaded activities of a feed or chat, one per uuid and in no particular order. Pages and live events may arrive in any order:
 * what an event brought during a request is newer than the response.
 */
export function makeActivityPages(loadPage: LoadPage) {
  const activities$ = ObservableValue<Activity[]>([]);
  const thereAreMoreResults$ = ObservableValue(false);
  const loading$ = ObservableValue(true);
  const loadingMore$ = ObservableValue(false);
  const hasFailed$ = ObservableValue(false);
  /** Raised by a reload, which drops the responses to all earlier requests. */
  let generation = 0;
  let oldestOfPages: Activity | undefined;
  /** For each running request the events since its start; null stands for a removed activity. */
  const eventLogs = new Set<Map<string, Activity | null>>();

  const join = (incoming: readonly Activity[], held = activities$.getValue()) =>
    activities$.setValue(uniqBy([...incoming, ...held], 'uuid'));

  /** An event can bring a row from beyond the loaded pages, and the server does not know a queued comment: neither counts. */
  function countRowsToSkip() {
    const oldest = oldestOfPages;
    return oldest ? activities$.getValue().filter((activity) => activity.id && !isOlder(activity, oldest)).length : 0;
  }

  async function request(skip: number, limit: number, apply: (page: ActivityPage, upToDate: Activity[]) => void) {
    const started = generation;
    const events = new Map<string, Activity | null>();
    eventLogs.add(events);
    try {
      const page = await loadPage({ skip, limit });
      if (started !== generation) return;
      const changed = [...events.values()].filter((activity) => activity !== null);
      apply(page, [...changed, ...page.activities.filter(({ uuid }) => !events.has(uuid))]);
      hasFailed$.setValue(false);
    } catch (error) {
      if (started !== generation) return;
      console.info('Activities could not be loaded.', error);
      hasFailed$.setValue(true);
    } finally {
      eventLogs.delete(events);
    }
  }

  function replace(page: ActivityPage, upToDate: Activity[]) {
    oldestOfPages = page.activities.findLast(({ id }) => id);
    join(upToDate, []);
    thereAreMoreResults$.setValue(page.thereAreMoreResults);
  }

  return {
    activities$: activities$.readOnly(),
    thereAreMoreResults$: thereAreMoreResults$.readOnly(),
    loading$: loading$.readOnly(),
    loadingMore$: loadingMore$.readOnly(),
    /** Whether the latest request failed. */
    hasFailed$: hasFailed$.readOnly(),

    /** Starts over with the first page. */
    async reload(limit: number) {
      const started = ++generation;
      oldestOfPages = undefined;
      loading$.setValue(true);
      hasFailed$.setValue(false);
      thereAreMoreResults$.setValue(false);
      activities$.setValue([]);
      await request(0, limit, replace);
      if (started === generation) loading$.setValue(false);
    },

    /** Catches up with the newest activities. When more than a page of them is new, the loaded ones go, or a gap would remain. */
    refresh: (limit: number) =>
      request(0, limit, (page, upToDate) => {
        const last = page.activities.at(-1);
        const isConnected = oldestOfPages && activities$.getValue().some(({ uuid }) => uuid === last?.uuid);
        if (isConnected) return join(upToDate);
        const queued = activities$.getValue().filter(({ id }) => !id);
        replace(page, [...upToDate, ...queued]);
      }),

    async loadMore(limit: number, beforeAdding?: (oldestSoFar: Activity) => void) {
      if (loadingMore$.getValue()) return;
      loadingMore$.setValue(true);
      await request(countRowsToSkip(), limit, (page, upToDate) => {
        if (oldestOfPages) beforeAdding?.(oldestOfPages);
        oldestOfPages = page.activities.findLast(({ id }) => id) ?? oldestOfPages;
        join(upToDate);
        thereAreMoreResults$.setValue(page.thereAreMoreResults);
      });
      loadingMore$.setValue(false);
    },

    merge(incoming: readonly Activity[]) {
      if (incoming.length === 0) return;
      for (const events of eventLogs) for (const activity of incoming) events.set(activity.uuid, activity);
      join(incoming);
    },

    remove(removed: readonly Activity[]) {
      const uuids = new Set(removed.map(({ uuid }) => uuid));
      for (const events of eventLogs) for (const uuid of uuids) events.set(uuid, null);
      activities$.setValue(activities$.getValue().filter(({ uuid }) => !uuids.has(uuid)));
    },
  };
}
