import type { ActivityType, List, ListElement, Stamp, Workspace } from '../src/shared/records';
import type { StoredEntry } from './entries/store';

/** What is known of a change at the moment it is made. */
export interface Change {
  type: ActivityType;
  list?: List;
  /** Of a change to the workspace itself. */
  workspace?: Omit<Workspace, 'lists'>;
  /** Of a change to the organization itself. */
  organizationId?: number;
  /** As it is after the change, with the values as they are stored. */
  entry?: StoredEntry;
  /** The entry before the change, and the keys that the request named. */
  before?: StoredEntry;
  changedKeys?: readonly string[];
  /** The one field of a bulk change. */
  element?: ListElement;
  /** How many entries a bulk change touched. */
  count?: number;
  /** More about it; the shape depends on the type. */
  changedData?: Record<string, unknown>;
}

/** Is told of every change that belongs into a change log. */
export function recordActivity(_change: Change): void {}

/** When the newest activity and the newest comment of a list or workspace changed; null: there is none. */
export const activityStamps = (
  _place: { listId: number } | { workspaceId: number },
): { activities: Stamp | null; comments: Stamp | null } => ({
  activities: null,
  comments: null,
});
