import {
  type Activity,
  type ActivityCreatedIn,
  type ActivityFilter,
  type ActivityPage,
  CODES,
  type Stamp,
  type Watermark,
} from '../../src/shared/records';
import { type Grant, grantOf } from '../access/rights';
import { caller } from '../http/caller';
import { activities } from './activities';
import { isRestricted, right, toActivities, visibleActivities } from './activityResponses';

const { activityTypes, activityFilters } = CODES;

/** The places whose activities are requested. Those of lists are limited to what the caller may read. */
export interface Sources {
  listIds?: readonly number[];
  workspaceIds?: readonly number[];
  organizationId?: number;
  listEntryId?: number;
}

interface Wanted {
  filter?: ActivityFilter;
  created_in?: readonly ActivityCreatedIn[];
  elementIds?: readonly number[];
}

type Condition = [sql: string, ...values: (string | number)[]];

function conditionOf(
  { listIds = [], workspaceIds = [], organizationId, listEntryId }: Sources,
  { filter, created_in, elementIds }: Wanted,
): Condition {
  const { holder } = caller();
  const granted = (resource: 'list' | 'workspace', ids: readonly number[]) =>
    [...new Set(ids)].flatMap((id): [number, Grant][] => {
      const grant = grantOf(holder, resource, id);
      return grant?.permissions.includes(right[`${resource}Id`]) ? [[id, grant]] : [];
    });
  const grants = granted('list', listIds);
  const open = grants.filter(([, grant]) => !isRestricted(grant)).map(([id]) => id);
  // where something is withheld, each activity is checked
  const single = grants.flatMap(([id, grant]) =>
    isRestricted(grant) ? visibleActivities(id, grant, activities.where({ listId: id })).map((activity) => activity.id) : [],
  );
  const among = (column: string, values: readonly number[]): Condition => [
    `"${column}" IN (SELECT value FROM json_each(?))`,
    JSON.stringify(values),
  ];
  const own = among(
    'workspaceId',
    granted('workspace', workspaceIds).map(([id]) => id),
  );
  const sources: Condition[] = [among('listId', open), own, among('id', single)];
  if (organizationId) sources.push(['"organizationId" = ?', organizationId]);
  const conditions: Condition[] = [
    [`(${sources.map(([sql]) => sql).join(' OR ')})`, ...sources.flatMap(([, ...values]) => values)],
    ...(filter === activityFilters.COMMENTS ? [['"type" = ?', activityTypes.COMMENT] as Condition] : []),
    ...(filter === activityFilters.SYSTEM_MESSAGES ? [['"type" <> ?', activityTypes.COMMENT] as Condition] : []),
    ...(created_in?.length ? [among('created_in', created_in)] : []),
    ...(elementIds?.length ? [among('elementId', elementIds)] : []),
    ...(listEntryId ? [['"listEntryId" = ?', listEntryId] as Condition] : []),
  ];
  return [conditions.map(([sql]) => sql).join(' AND '), ...conditions.flatMap(([, ...values]) => values)];
}

const newestFirst = `ORDER BY coalesce(data ->> 'origin_created_at', "created_at") DESC, id DESC LIMIT ? OFFSET ?`;

/** Returns one page, newest first. `includeParentActivities` adds the comments that those on the page reply to. */
export function activityPage(
  sources: Sources,
  {
    skip = 0,
    limit = 25,
    includeParentActivities,
    ...wanted
  }: Wanted & { skip?: number; limit?: number; includeParentActivities?: boolean },
): ActivityPage {
  const [allowed, ...values] = conditionOf(sources, wanted);
  const condition = sources.listEntryId ? allowed : `${allowed} AND "isOneOfMany" IS NULL`;
  const total = activities.value<number>('count(*)', condition, ...values);
  const held = activities.select(`${condition} ${newestFirst}`, ...values, Math.min(Math.max(limit, 0), 1000), Math.max(skip, 0));
  const page = { activities: toActivities(held), thereAreMoreResults: total > skip + held.length, total };
  if (!includeParentActivities) return page;
  const parentUuids = page.activities.flatMap(({ parentUUID }) => parentUUID ?? []);
  const isParent = '"uuid" IN (SELECT value FROM json_each(?))';
  const parents = toActivities(activities.select(`${condition} AND ${isParent}`, ...values, JSON.stringify(parentUuids)));
  return { ...page, parentActivitiesByUuid: Object.fromEntries(parents.map((parent) => [parent.uuid, parent])) };
}

export const latestActivity = (sources: Sources, filter?: ActivityFilter): Activity | null =>
  activityPage(sources, { limit: 1, filter }).activities[0] ?? null;

/* --------------------------------------------------------------- synchronization */

type Home = { listId: number } | { workspaceId: number };

const sourcesOf = (place: Home): Sources => ('listId' in place ? { listIds: [place.listId] } : { workspaceIds: [place.workspaceId] });

/** Returns when the newest activity and the newest comment of a list or workspace changed, or null if the caller may see none. */
export function activityStamps(place: Home): { activities: Stamp | null; comments: Stamp | null } {
  const newest = (filter: ActivityFilter) => {
    const [condition, ...values] = conditionOf(sourcesOf(place), { filter });
    return activities.value<Stamp | null>('max("updated_at")', condition, ...values);
  };
  return { activities: newest(activityFilters.NONE), comments: newest(activityFilters.COMMENTS) };
}

/** Returns the changes after a watermark, oldest first. */
export function activitiesAfter(
  place: Home,
  {
    filter,
    watermark,
    limit,
    excludeDeprecatedBefore,
  }: { filter?: ActivityFilter; watermark?: Watermark | null; limit: number; excludeDeprecatedBefore?: Stamp | null },
) {
  const [condition, ...values] = conditionOf(sourcesOf(place), { filter });
  const held = activities.select(
    `${condition} AND ("updated_at", id) > (?, ?) AND ("deprecated_at" IS NULL OR "deprecated_at" >= ?) ORDER BY "updated_at", id LIMIT ?`,
    ...values,
    watermark?.updated_at ?? '',
    watermark?.id ?? 0,
    excludeDeprecatedBefore ?? '',
    limit,
  );
  const last = held.at(-1);
  return {
    activities: toActivities(held),
    nextWatermark: last ? { id: last.id, updated_at: last.updated_at } : (watermark ?? null),
  };
}
