import { createHash } from 'node:crypto';
import type { List, ListTimestamps, Stamp, Workspace, WorkspaceTimestamps } from '../../src/shared/records';
import type { Permission } from '../../src/shared/roles';
import { type Grant, grantOf } from '../access/rights';
import { activityStamps } from '../activity/activityPages';
import { accesses, lists, views } from '../db/tables';
import { withheldFromFormulas } from '../entries/formulaValues';
import { recurrenceRules } from '../entries/recurrence';
import { countEntries } from '../entries/responses';
import { entriesConvertedAt, newestEntryStamp } from '../entries/store';
import { caller } from '../http/caller';
import { boardOrders } from '../lists/boardOrders';
import { allElementsOf, elements, elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { filters } from '../lists/filters';
import { ownSettingsStamp } from '../lists/ownViewSettings';
import { newestDeletion } from './entriesAfter';

/**
 * Clients fetch a kind of record when its timestamp is newer than their own. So it must be exactly that of the newest change. Null
 * means that there is nothing to fetch, or nothing that the caller may read.
 */

const newest = (...stamps: (Stamp | null | undefined)[]): Stamp | null =>
  stamps.reduce<Stamp | null>((best, stamp) => (stamp && (!best || stamp > best) ? stamp : best), null);

/** Fields show data of the lists that they refer to, so changes there count too. */
function elementStamp(list: List): Stamp | null {
  const children = elementsOf(list.id).flatMap(({ elementData }) => elementData.childList?.id ?? []);
  return newest(
    ...[list.id, ...children].map((id) => elements.changedAt('listId', id)),
    ...children.map((id) => lists.get(id)?.updated_at),
  );
}

/** Describes which entries and fields the caller may not see in the other lists to which this one refers. Clients also store those fields. */
const withheldReferences = (listId: number): unknown[] =>
  elementsOf(listId)
    .filter(isOfCategory('References'))
    .flatMap(({ id, elementData }): unknown[] => {
      const grant = grantOf(caller().holder, 'list', elementData.childList?.id ?? 0);
      if (!grant?.permissions.includes('getListEntries')) return [[id, false]];
      const { elementRestrictions, entryRestrictions } = grant;
      return elementRestrictions || entryRestrictions ? [[id, elementRestrictions, entryRestrictions]] : [];
    });

/**
 * Changes whenever different data is withheld from the caller, or entries have changed without new timestamps: only a new download corrects
 * the client's copy.
 */
function syncIdOf({ id, uuid }: List, grant: Grant): string {
  const { elementRestrictions, entryRestrictions } = grant;
  const fromOthers = [...withheldFromFormulas(id), ...withheldReferences(id)];
  const convertedAt = entriesConvertedAt(id);
  if (convertedAt) fromOthers.push(convertedAt);
  if (!elementRestrictions && !entryRestrictions && !fromOthers.length) return uuid;
  // These also change without the restrictions, when a formula begins or ceases to read a withheld field.
  const formulas = allElementsOf(id).filter((element) => isOfCategory('Formula')(element) && !isVisible(element, grant));
  const withheld = [elementRestrictions, entryRestrictions, ...formulas.map((element) => element.id), ...fromOthers];
  const hash = createHash('sha256').update(JSON.stringify(withheld));
  return `${uuid}-${hash.digest('hex').slice(0, 16)}`;
}

/** A changed role can add or remove the user's own settings of views, so changes of accesses count too. */
function ownViewsStamp({ id, workspaceId }: List): Stamp | null {
  const own = ownSettingsStamp(id, caller().holder.userId);
  return own && newest(own, accesses.changedAt('listId', id), accesses.changedAt('workspaceId', workspaceId));
}

export function listStamps(list: List, grant: Grant): ListTimestamps {
  const listId = list.id;
  const allowed = <Value>(permission: Permission, value: () => Value) => (grant.permissions.includes(permission) ? value() : null);
  const since = (stamp: Stamp | null) => stamp ?? list.created_at;
  const { activities, comments } = allowed('getListActivities', () => activityStamps({ listId })) ?? { activities: null, comments: null };
  return {
    listEntries: allowed('getListEntries', () => newestEntryStamp(listId)),
    listElements: allowed('getListElements', () => since(elementStamp(list))),
    categorySortOrders: allowed('getListElements', () => since(boardOrders.changedAt('listId', listId))),
    views: allowed('getListViews', () => newest(since(views.changedAt('listId', listId)), ownViewsStamp(list))),
    filters: allowed('getListFilters', () => since(filters.changedAt('listId', listId))),
    recurrenceRules: allowed('getListEntries', () => since(recurrenceRules.changedAt('listId', listId))),
    deletedListEntries: allowed('getListEntries', () => newestDeletion(list, grant)),
    activities,
    comments,
    listAccesses: allowed('getListAccesses', () => since(accesses.changedAt('listId', listId))),
    listEntryCount: allowed('getListEntries', () => countEntries(list, grant)) ?? 0,
    syncId: syncIdOf(list, grant),
  };
}

export function workspaceStamps({ id: workspaceId, created_at }: Omit<Workspace, 'lists'>, { permissions }: Grant): WorkspaceTimestamps {
  const allowed = (permission: Permission, value: () => Stamp | null) => (permissions.includes(permission) ? value() : null);
  const stamps = activityStamps({ workspaceId });
  return {
    activities: allowed('getWorkspaceActivities', () => stamps.activities),
    comments: allowed('getWorkspaceActivities', () => stamps.comments),
    accesses: allowed('getWorkspaceAccesses', () => accesses.changedAt('workspaceId', workspaceId) ?? created_at),
    views: allowed('getWorkspaceViews', () => views.changedAt('workspaceId', workspaceId) ?? created_at),
  };
}
