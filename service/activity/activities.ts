import { originProviders } from '../../src/shared/constants/activities';
import {
  type Activity,
  type ActivityCreatedIn,
  type ActivityFilter,
  type ActivityPage,
  type ActivityType,
  CODES,
  type Enrichment,
  type List,
  type ListElement,
  type Stamp,
  type ValueChange,
  type Watermark,
  type Workspace,
} from '../../src/shared/records';
import { userIdsOf } from '../access/accesses';
import { type Grant, grantOf } from '../access/rights';
import { toUser } from '../auth/people';
import { table } from '../db/database';
import { accesses, lists, users, workspaces } from '../db/tables';
import { isWithheld, visibleOf } from '../entries/responses';
import { entriesByUuid, getEntry, type StoredEntry } from '../entries/store';
import { nameInSentence, toReadableText } from '../entries/titles';
import { activityAdded, entryWritten } from '../events';
import { files, toFileRecord } from '../files/files';
import { caller } from '../http/caller';
import { syncListActivities, syncWorkspaceActivities } from '../http/pushes';
import { allElementsOf, elements, isVisible, toElement } from '../lists/elements';
import { describeChanges } from './activityChanges';
import { linkMetadata } from './linkMetadata';
import { readReceipts } from './notificationStore';

/** Describes a change at the moment it is made. */
export interface Change {
  type: ActivityType;
  list?: List;
  /** Set for changes to the workspace itself. */
  workspace?: Omit<Workspace, 'lists'>;
  /** Set for changes to the organization itself. */
  organizationId?: number;
  /** The entry after the change, with its stored values. */
  entry?: StoredEntry;
  /** The entry before the change, and the keys that the request named. */
  before?: StoredEntry;
  changedKeys?: readonly string[];
  /** The changed field, or the one field of a bulk change. */
  element?: ListElement;
  /** How many entries a bulk change touched. */
  count?: number;
  /** Details of the change. The shape depends on the type. */
  changedData?: Record<string, unknown>;
}

/** A line of a change log, or a comment, as it is stored. Names are looked up when it is sent to a client. */
export interface StoredActivity {
  id: number;
  uuid: string;
  type: ActivityType;
  created_in: ActivityCreatedIn;
  created_at: Stamp;
  updated_at: Stamp;
  deprecated_at: Stamp | null;
  origin_created_at: Stamp | null;
  message: string | null;
  changedData: Record<string, unknown> | null;
  elementId: number | null;
  bulk_rowcount: number | null;
  parentUUID: string | null;
  enrichments: Enrichment[];
  reactions: Activity['reactions'];
  organizationId: number | null;
  /** Set for changes to the workspace itself. Changes in a list name only the list. */
  workspaceId: number | null;
  listId: number | null;
  listEntryId: number | null;
  /** The entry's uuid and, once it is permanently deleted, its title. */
  entry: { uuid: string; title: string } | null;
  userId: number | null;
  /** The password-protected access that was used by somebody without an account. */
  accessName?: string;
  /** The automation that made the change. */
  automationUUID?: string;
  automationName?: string;
}

export const activities = table<StoredActivity>('activities', {
  columns: [
    'uuid',
    'type',
    'created_in',
    'created_at',
    'updated_at',
    'deprecated_at',
    'organizationId',
    'workspaceId',
    'listId',
    'listEntryId',
    'elementId',
    'automationUUID',
  ],
  indexes: [
    ['listId', 'created_at'],
    ['listId', 'updated_at'],
  ],
});

const { activityTypes, activityCreatedIn: places, activityFilters } = CODES;

/* -------------------------------------------------------------------- recording */

const isMadeFromOthers = (type: ActivityType) => type === activityTypes.COPIED_AT || type === activityTypes.IMPORTED_AT;

/** Returns the activity type that a bulk change is logged as. */
function typeOfMany({ type, changedData }: Change): ActivityType {
  if (type === activityTypes.DEPRECATED_AT || type === activityTypes.DELETED_AT) return activityTypes.DELETED_ENTRIES;
  if (isMadeFromOthers(type)) return type;
  return changedData?.listEntryFrom ? activityTypes.COPIED_AT : activityTypes.BULK_COUNT;
}

/** The types for many entries do not say whether these were archived or deleted for good, and whether they are new. */
function dataOfMany(change: Change): Activity['changedData'] {
  if (change.type === activityTypes.DEPRECATED_AT) return { isArchived: true };
  return change.type === activityTypes.CREATED_AT && typeOfMany(change) === activityTypes.BULK_COUNT ? { isAdded: true } : null;
}

function placeOf({ list, workspace, organizationId, entry, before, element, count }: Change) {
  if (organizationId) return { created_in: places.ORGANIZATION, organizationId };
  if (!list) return { created_in: places.WORKSPACE, workspaceId: workspace!.id };
  const about = entry ?? before;
  if (about) {
    return {
      created_in: places.LIST_ENTRY,
      listId: list.id,
      listEntryId: about.id,
      entry: { uuid: about.uuid, title: about.displayString },
    };
  }
  return { created_in: element && count === undefined ? places.LIST_ELEMENT : places.LIST, listId: list.id };
}

const empty = {
  origin_created_at: null,
  message: null,
  changedData: null,
  elementId: null,
  bulk_rowcount: null,
  parentUUID: null,
  enrichments: [],
  reactions: [],
  organizationId: null,
  workspaceId: null,
  listId: null,
  listEntryId: null,
  entry: null,
};

export const syncActivitiesOf = ({ listId, workspaceId }: StoredActivity): void => {
  if (listId) syncListActivities(listId);
  else if (workspaceId) syncWorkspaceActivities(workspaceId);
};

function currentAuthor() {
  const { user, holder, automation } = caller();
  if (automation) return { userId: null, automationUUID: automation.uuid, automationName: automation.name };
  const accessName = user ? undefined : accesses.get(holder.accessId)?.providerData?.name;
  return { userId: user?.id ?? null, ...(accessName ? { accessName } : {}) };
}

/** Stores the activity, updates clients that show the list or workspace, and notifies its followers. */
export function addActivity(values: Partial<StoredActivity> & Pick<StoredActivity, 'type' | 'created_in'>): StoredActivity {
  const activity = activities.insert({ ...empty, ...currentAuthor(), ...values });
  syncActivitiesOf(activity);
  activityAdded.emit(activity);
  return activity;
}

/** Logs a change. Call this for every change that belongs in a change log. */
export function recordActivity(change: Change): void {
  const { type, list, entry, before, changedKeys, element, count, changedData = null } = change;
  const place = placeOf(change);
  if (list && entry && before && changedKeys) {
    for (const told of describeChanges(list, before, entry, changedKeys)) {
      addActivity({ ...place, type: told.type, changedData: told.changedData, elementId: told.element?.id ?? null });
    }
    return;
  }
  const isBulk = count !== undefined;
  addActivity({
    ...place,
    // a single copied or imported entry counts as a new one
    type: isBulk ? typeOfMany(change) : entry && isMadeFromOthers(type) ? activityTypes.CREATED_AT : type,
    changedData: isBulk ? dataOfMany(change) : changedData,
    elementId: element?.id ?? null,
    bulk_rowcount: count ?? null,
  });
}

/** Logs the renaming of a list, workspace or field. */
export function recordRenaming(change: Omit<Change, 'type'>, before: { name: string }, after: { name: string }): void {
  if (before.name === after.name) return;
  const changedData = { name: { valueFrom: before.name, valueTo: after.name } };
  recordActivity({ ...change, type: activityTypes.UPDATED_AT, changedData });
}

/* -------------------------------------------------------------------- visibility */

/** Removes activities about entries and fields that the caller may not see. */
function visibleActivities(listId: number, grant: Grant, held: readonly StoredActivity[]): readonly StoredActivity[] {
  if (!grant.elementRestrictions && !isWithheld(grant)) return held;
  const shown = new Set(
    allElementsOf(listId)
      .filter((element) => isVisible(element, grant))
      .map(({ id }) => id),
  );
  const ofShownFields = held.filter(({ elementId }) => !elementId || shown.has(elementId));
  if (!isWithheld(grant)) return ofShownFields;
  const entries = [...new Set(ofShownFields.flatMap(({ listEntryId }) => listEntryId ?? []))].flatMap((id) => getEntry(id) ?? []);
  const visible = new Set(visibleOf(listId, entries).map(({ id }) => id));
  return ofShownFields.filter(({ listEntryId }) => !listEntryId || visible.has(listEntryId));
}

const isRestricted = (grant: Grant) => Boolean(grant.elementRestrictions) || isWithheld(grant);

const right = { listId: 'getListActivities', workspaceId: 'getWorkspaceActivities' } as const;

/** An activity that the caller may read; null otherwise. */
export function readable(activity: StoredActivity | undefined): StoredActivity | null {
  if (!activity) return null;
  const { listId, workspaceId } = activity;
  const [resource, id] = listId ? (['list', listId] as const) : (['workspace', workspaceId ?? 0] as const);
  const grant = grantOf(caller().holder, resource, id);
  if (!grant?.permissions.includes(right[`${resource}Id`])) return null;
  return listId && !visibleActivities(listId, grant, [activity]).length ? null : activity;
}

/* --------------------------------------------------------------------- responses */

/** Titles of the entries that a change log names, as far as the caller may see these. */
function titlesOf(held: readonly StoredActivity[]): Map<string, string> {
  const uuids = held.flatMap(({ changedData }) => {
    const { valueFrom, valueTo } = (changedData?.references ?? {}) as ValueChange;
    return [valueFrom, valueTo].flatMap((value) => (Array.isArray(value) ? (value as string[]) : []));
  });
  const entries = uuids.length ? entriesByUuid([...new Set(uuids)]) : [];
  const listIds = new Set(entries.map(({ listId }) => listId));
  const visible = [...listIds].flatMap((listId) =>
    visibleOf(
      listId,
      entries.filter((entry) => entry.listId === listId),
    ),
  );
  return new Map(visible.map((entry) => [entry.uuid, nameInSentence(entry)]));
}

const once = <Key, Value>(read: (key: Key) => Value) => {
  const known = new Map<Key, Value>();
  return (key: Key): Value => {
    if (!known.has(key)) known.set(key, read(key));
    return known.get(key)!;
  };
};

/** Adds the names of everything that the activities mention, as far as the caller may see them. */
function toActivities(held: readonly StoredActivity[]): Activity[] {
  const viewer = caller().user;
  const titles = titlesOf(held);
  const listOf = once((id: number | null) => lists.get(id));
  const workspaceOf = once((id: number | null) => workspaces.get(id));
  const entryOf = once((id: number | null) => (id ? getEntry(id) : undefined));
  const nameOf = once(nameInSentence);
  const elementOf = once((id: number | null) => elements.get(id));
  // visitors of a public list do not receive e-mail addresses
  const isMember = once((listId: number | null) => viewer !== null && (!listId || userIdsOf({ listId }).includes(viewer.id)));
  const authorOf = once((key: string) => {
    const [id, withEmail] = key.split(' ');
    const user = users.get(Number(id));
    return user && toUser(user, { withEmail: withEmail === 'true' });
  });

  /** The texts of a note as the outline shows them, unless only the formatting has changed. */
  function withReadableTexts(change: ValueChange, entry: Parameters<typeof toReadableText>[1]): ValueChange {
    const stored = [change.valueFrom, change.valueTo].map((text) => (typeof text === 'string' ? text : ''));
    const [from, to] = stored.map((text) => toReadableText(text, entry));
    const isPlain = from === stored[0] && to === stored[1];
    return isPlain || from === to ? change : { valueFromAsString: from, valueToAsString: to, ...change };
  }

  const withNames = (change: Record<string, unknown> | null, entry: Parameters<typeof toReadableText>[1] | null) => {
    if (change?.text && entry) return { ...change, text: withReadableTexts(change.text, entry) };
    if (!change?.references) return change;
    // Without any name for a withheld or deleted entry, adding it would read as clearing the field.
    const namesOf = (value: unknown) => (Array.isArray(value) ? value.map((uuid) => titles.get(uuid) ?? 'Unavailable entry') : []);
    const references = change.references as { valueFrom: unknown; valueTo: unknown };
    const { valueFrom, valueTo } = references;
    return { references: { ...references, valueFromAsStrings: namesOf(valueFrom), valueToAsStrings: namesOf(valueTo) } };
  };

  return held.map(({ entry: kept, elementId, accessName, automationUUID, automationName, ...activity }) => {
    const list = listOf(activity.listId);
    const workspace = workspaceOf(activity.workspaceId ?? list?.workspaceId ?? null);
    const entry = entryOf(activity.listEntryId);
    const named = entry ?? (kept && { displayString: kept.title, listId: activity.listId! });
    const element = elementOf(elementId);
    const author = activity.userId ? authorOf(`${activity.userId} ${isMember(activity.listId)}`) : undefined;
    const isBulk = activity.bulk_rowcount !== null;
    return {
      ...activity,
      changedData: withNames(activity.changedData, named),
      changedDataElementId: elementId,
      ...(element ? { elementName: element.name, elementData: toElement(element).elementData } : {}),
      isBulk,
      bulk_rowcount: activity.bulk_rowcount ?? undefined,
      enrichments: activity.enrichments.map((enrichment) => {
        const file = enrichment.fileId ? files.get(enrichment.fileId) : undefined;
        if (file) return { ...enrichment, file: toFileRecord(file) };
        return enrichment.data ? { ...enrichment, data: { ...enrichment.data, metadata: linkMetadata(enrichment.data.url) } } : enrichment;
      }),
      ...(activity.workspaceId && activity.type === activityTypes.COMMENT ? readReceipts(activity.id) : {}),
      workspaceId: workspace?.id ?? null,
      workspaceShortId: workspace?.shortId,
      workspaceName: workspace?.name,
      listShortId: list?.shortId,
      listName: list?.name,
      listEntryUUID: kept?.uuid ?? null,
      listEntryShortId: entry?.shortId,
      listEntryDisplayString: named ? nameOf(named) : undefined,
      listEntryDeprecated_at: entry ? entry.deprecated_at : activity.listEntryId ? activity.updated_at : null,
      userDisplayname: author?.displayname,
      userFullname: author?.fullname,
      userEmail: author?.email,
      userUsername: author?.username,
      userInitials: author?.initials,
      userImagelink: author?.imageLink,
      userIsImagePreferred: author?.isImagePreferred,
      originProvider: activity.userId ? null : originProviders.tavrin.id,
      originData: accessName ? { accessName } : null,
      ...(automationUUID && { originProvider: originProviders.automation.id, originData: { automationUUID, automationName } }),
    };
  });
}

export const toActivity = (activity: StoredActivity): Activity => toActivities([activity])[0];

/* ------------------------------------------------------------------------- pages */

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
  const [condition, ...values] = conditionOf(sources, wanted);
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

/** Call this when something that is shown with an activity has changed. */
export function touchActivity(id: number): void {
  const activity = activities.get(id);
  if (activity) syncActivitiesOf(activities.update(id, {}));
}

// comments name their entry, also in the copies that clients keep for offline use
entryWritten.listen(({ id, listId, displayString }, before) => {
  if (!before || before.displayString === displayString) return;
  const comments = activities.where({ listEntryId: id, type: activityTypes.COMMENT });
  for (const comment of comments) activities.update(comment.id, {});
  if (comments.length) syncListActivities(listId, { toSender: true });
});
