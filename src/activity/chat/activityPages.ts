import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import type { Activity, ActivityPage } from '../../shared/records';

type LoadPage = (page: { skip: number; limit: number }) => PromiseLike<ActivityPage>;

const timeOf = ({ origin_created_at, created_at }: Activity) => Date.parse(origin_created_at ?? created_at);
const isOlder = (one: Activity, other: Activity) => (timeOf(one) - timeOf(other) || one.id - other.id) < 0;

/**
 * The loaded activities of a feed or chat, unsorted and without duplicates. Pages and live events may arrive in any order: data
 * from an event that arrives during a request is newer than the response.
 */
export function makeActivityPages(loadPage: LoadPage) {
  const activities$ = ObservableValue<Activity[]>([]);
  const thereAreMoreResults$ = ObservableValue(false);
  const loading$ = ObservableValue(true);
  const loadingMore$ = ObservableValue(false);
  const hasFailed$ = ObservableValue(false);
  /** Incremented by each reload, which drops the responses to all earlier requests. */
  let generation = 0;
  let oldestOfPages: Activity | undefined;
  /** For each running request, the events since its start. Null means that the activity was removed. */
  const eventLogs = new Set<Map<string, Activity | null>>();

  const join = (incoming: readonly Activity[], held = activities$.getValue()) =>
    activities$.setValue(uniqBy([...incoming, ...held], 'uuid'));

  /**
   * Returns the number of rows to skip for the next page. Excludes activities beyond the loaded pages, which events can add, and
   * queued comments, which the server does not know yet.
   */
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

    /** Replaces everything by the first page. */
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

    /** Loads the newest activities. If there are more new ones than a page, the loaded ones are replaced, to avoid a gap. */
    refresh: (limit: number) =>
      request(0, limit, (page, upToDate) => {
        const last = page.activities.at(-1);
        const held = activities$.getValue();
        const isConnected = oldestOfPages && held.some(({ uuid }) => uuid === last?.uuid);
        // changes of an entry or field are erased when it is deleted for good
        const kept = held.filter((activity) => !activity.id || (isConnected && isOlder(activity, last!)));
        if (isConnected) join(upToDate, kept);
        else replace(page, [...upToDate, ...kept]);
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
