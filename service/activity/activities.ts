import {
  type Activity,
  type ActivityCreatedIn,
  type ActivityType,
  CODES,
  type Enrichment,
  type List,
  type ListElement,
  type Stamp,
  type ValueChange,
  type Workspace,
} from '../../src/shared/records';
import { table } from '../db/database';
import { accesses } from '../db/tables';
import type { StoredEntry } from '../entries/store';
import { activityAdded, entryWritten } from '../events';
import { caller } from '../http/caller';
import { syncListActivities, syncWorkspaceActivities } from '../http/pushes';
import { describeChanges } from './activityChanges';

/** An entry before and after a change. */
export interface EntryVersions {
  before: StoredEntry;
  entry: StoredEntry;
}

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
  /** The tasks that were completed or reopened with the entry. */
  toggledWith?: readonly EntryVersions[];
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
  /** Set for the change of one entry in a step that changed many. Only the history of the entry shows it. */
  isOneOfMany?: true;
  /** Set for the completion or reopening of a task that has also changed tasks below or above it. */
  hasToggledOthers?: true;
  /** For one of these others: the uuid of that activity. */
  toggledWith?: string;
  /** The id of the comment's copy, if its entry was moved to another list. */
  movedTo?: number;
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
    'isOneOfMany',
  ],
  indexes: [
    ['listId', 'created_at'],
    ['listId', 'updated_at'],
  ],
});

const { activityTypes, activityCreatedIn: places } = CODES;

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
  if (change.type === activityTypes.UPDATED_AT && change.changedData?.persons) return { persons: change.changedData.persons };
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

/**
 * Stores the activity, updates clients that show the list or workspace, and notifies its followers. If a comment was also made where its entry
 * is now, they are notified of that one.
 */
export function addActivity(values: Partial<StoredActivity> & Pick<StoredActivity, 'type' | 'created_in'>): StoredActivity {
  const activity = activities.insert({ ...empty, ...currentAuthor(), ...values });
  syncActivitiesOf(activity);
  if (!activity.movedTo) activityAdded.emit(activity);
  return activity;
}

/** Logs a change. Call this for every change that belongs in a change log. */
export function recordActivity(change: Change): void {
  const { type, list, entry, before, changedKeys, toggledWith = [], element, count, changedData = null } = change;
  const place = placeOf(change);
  if (list && entry && before && changedKeys) {
    for (const logged of describeChanges(list, before, entry, changedKeys)) {
      const { valueFromIsDone, valueToIsDone } = (logged.changedData.categories ?? {}) as ValueChange;
      const others = valueFromIsDone === valueToIsDone ? [] : toggledWith;
      const { uuid } = addActivity({
        ...place,
        type: logged.type,
        changedData: logged.changedData,
        elementId: logged.element?.id ?? null,
        ...(others.length > 0 && { hasToggledOthers: true }),
      });
      const keys = changedKeys.filter((key) => key.startsWith(logged.element?.uuid ?? ''));
      for (const other of others) recordOneOfMany({ type, list, ...other, changedKeys: keys }, uuid);
    }
    return;
  }
  const isBulk = count !== undefined;
  const values = {
    ...place,
    // a single copied or imported entry counts as a new one
    type: isBulk ? typeOfMany(change) : entry && isMadeFromOthers(type) ? activityTypes.CREATED_AT : type,
    changedData: isBulk ? dataOfMany(change) : changedData,
    elementId: element?.id ?? null,
    bulk_rowcount: count ?? null,
  };
  addActivity(values);
}

/** Adds a change to the history of one entry only. Notifies nobody: the change of all entries is logged too. */
export function recordOneOfMany(
  change: Required<Pick<Change, 'type' | 'list' | 'entry' | 'before' | 'changedKeys'>>,
  toggledWith?: string,
): void {
  const { list, before, entry, changedKeys } = change;
  for (const { type, changedData, element } of describeChanges(list, before, entry, changedKeys)) {
    const values = { ...empty, ...currentAuthor(), ...placeOf(change), type, changedData, elementId: element?.id ?? null };
    activities.insert({ ...values, isOneOfMany: true, ...(toggledWith && { toggledWith }) });
  }
}

/** Logs the renaming of a list, workspace or field. */
export function recordRenaming(change: Omit<Change, 'type'>, before: { name: string }, after: { name: string }): void {
  if (before.name === after.name) return;
  const changedData = { name: { valueFrom: before.name, valueTo: after.name } };
  recordActivity({ ...change, type: activityTypes.UPDATED_AT, changedData });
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
