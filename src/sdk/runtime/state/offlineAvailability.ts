/*
 * Answers synchronous questions about offline data by looking up synchronization records by id in
 * the current tree. The tree is fetched anew through `getData` for each question, so no answer is
 * cached and a replaced tree is seen at once. Questions about activities compare the filter a
 * record was synchronized with to the requested one, and the "all activities" variants ask the
 * same question with the widest filter.
 */
import { isEqual, omitBy, pickBy } from 'lodash-es';
import { activityTypes } from '../../../shared/constants/activities';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { InMemoryDb, ListSynchronization, StateTree, WorkspaceSynchronization } from '../../types';

type OfflineAvailability = Pick<
  InMemoryDb,
  | 'isListAvailableOffline'
  | 'isWorkspaceAvailableOffline'
  | 'areListActivitiesAvailableOffline'
  | 'areAllListActivitiesAvailableOffline'
  | 'areWorkspaceActivitiesAvailableOffline'
  | 'areAllWorkspaceActivitiesAvailableOffline'
  | 'getListSynchronization'
  | 'getActiveListSynchronizations'
  | 'getDeactivatedListSynchronizations'
  | 'getWorkspaceSynchronization'
  | 'getActiveWorkspaceSynchronizations'
>;

/**
 * Parameter description for ids, also used by the on-demand loading. The custom check rejects
 * fractions and NaN, which `type: 'number'` alone may let through.
 */
export const integer = { type: 'number', customCheck: Number.isInteger } as const;
/**
 * Without a filter everything was synchronized, so a record with this value covers every requested
 * filter.
 */
const all = activityTypes.FILTER.NONE;

const isDeactivated = (synchronization: ListSynchronization) => Boolean(synchronization.deactivated_at);

/**
 * A record that was never completely synchronized counts as holding nothing. The filters are
 * compared by content, so equal objects match. A record with the COMMENTS filter answers true for
 * COMMENTS, but false for SYSTEM_MESSAGES and for `all`.
 */
const holdsActivities = (synchronization: ListSynchronization | WorkspaceSynchronization | undefined, activitiesFilter: unknown): boolean =>
  synchronization?.wasSynchronizedAtLeastOnce === true &&
  (synchronization.activitiesFilter === all || isEqual(synchronization.activitiesFilter, activitiesFilter));

/** Tells which data is available offline, based on the synchronization records of lists and workspaces. */
export function makeOfflineAvailability(getData: () => StateTree): OfflineAvailability {
  const ofList = (listId: number): ListSynchronization | undefined => getData().listSynchronizations?.[listId];
  const ofWorkspace = (workspaceId: number): WorkspaceSynchronization | undefined => getData().workspaceSynchronizations?.[workspaceId];

  const availability: OfflineAvailability = {
    isListAvailableOffline(params) {
      const { listId } = validateParameters(params, { listId: integer });
      return ofList(listId)?.wasSynchronizedAtLeastOnce === true;
    },
    isWorkspaceAvailableOffline(params) {
      const { workspaceId } = validateParameters(params, { workspaceId: integer });
      return ofWorkspace(workspaceId)?.wasSynchronizedAtLeastOnce === true;
    },

    // Goes through the getter that hides deactivated records, so the activities of a deactivated
    // list count as unavailable.
    areListActivitiesAvailableOffline: ({ listId, activitiesFilter }) =>
      holdsActivities(availability.getListSynchronization({ listId }), activitiesFilter),
    areAllListActivitiesAvailableOffline: ({ listId }) => availability.areListActivitiesAvailableOffline({ listId, activitiesFilter: all }),
    areWorkspaceActivitiesAvailableOffline: ({ workspaceId, activitiesFilter }) =>
      holdsActivities(ofWorkspace(workspaceId), activitiesFilter),
    areAllWorkspaceActivitiesAvailableOffline: ({ workspaceId }) =>
      availability.areWorkspaceActivitiesAvailableOffline({ workspaceId, activitiesFilter: all }),

    // Returns undefined both for an unknown list and for a deactivated one, so callers cannot tell
    // the two apart.
    getListSynchronization({ listId }) {
      const synchronization = ofList(listId);
      return synchronization && !isDeactivated(synchronization) ? synchronization : undefined;
    },
    // Splits the records together with the next getter: each record is in exactly one of the two
    // results. Both build a new object per call, which is empty if the tree has no records.
    getActiveListSynchronizations: () => omitBy(getData().listSynchronizations, isDeactivated),
    getDeactivatedListSynchronizations: () => pickBy(getData().listSynchronizations, isDeactivated),
    getWorkspaceSynchronization: ({ workspaceId }) => ofWorkspace(workspaceId),
    getActiveWorkspaceSynchronizations: () => getData().workspaceSynchronizations ?? {},
  };
  return availability;
}
