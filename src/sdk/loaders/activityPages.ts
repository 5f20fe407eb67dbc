import { keyBy, orderBy } from 'lodash-es';
import { activityTypes } from '../../shared/constants/activities';
import type { Activity, ActivityPage } from '../../shared/records';

const { FILTER, TYPE } = activityTypes;

/** Matches comments, other activities, or both. The text is compared case-insensitively. */
export function makeActivityTest({ filter, query = '', isOfEntry = false }: { filter: number; query?: string; isOfEntry?: boolean }) {
  const text = query.toLowerCase();
  return ({ type, message, isOneOfMany }: Activity): boolean =>
    (isOfEntry || !isOneOfMany) &&
    (filter === FILTER.NONE || (filter === FILTER.COMMENTS) === (type === TYPE.COMMENT)) &&
    (message ?? '').toLowerCase().includes(text);
}

/** Sorts activities, newest first. Copied activities are sorted by the time of the original. */
export const sortActivities = (activities: Activity[]): Activity[] =>
  orderBy(activities, [(activity) => Date.parse(activity.origin_created_at ?? activity.created_at), 'id'], ['desc', 'desc']);

/** Returns one page of sorted activities. `includeParentActivities` adds the comments that those on the page reply to. */
export function toActivityPage(
  activities: Activity[],
  { skip, limit, includeParentActivities = false }: { skip: number; limit: number; includeParentActivities?: boolean },
): ActivityPage {
  const page = activities.slice(skip, skip + limit);
  const result = { activities: page, thereAreMoreResults: activities.length > skip + limit, total: activities.length };
  if (!includeParentActivities) return result;
  const byUuid = keyBy(activities, 'uuid');
  const parentUuids = page.flatMap(({ parentUUID }) => parentUUID ?? []);
  return { ...result, parentActivitiesByUuid: Object.fromEntries(parentUuids.map((uuid) => [uuid, byUuid[uuid]])) };
}
