import { CODES, type ResourceTag, type Uuid, type WorkspaceWithLists } from '../../src/shared/records';
import { effectiveAccesses, userIdsOf } from '../access/accesses';
import { asSeenBy, grantOf, type Holder } from '../access/rights';
import { addAccess } from '../access/store';
import { recordActivity } from '../activity/activities';
import { removeWith } from '../db/database';
import { lists, type StoredUser, workspaces } from '../db/tables';
import { deleteFilesAt } from '../files/unusedFiles';
import { pushWorkspace, syncAccesses } from '../http/pushes';
import { plainAppearance } from './appearance';
import { allVisibleLists, deleteLists } from './lists';
import { firstTags } from './resourceTags';
import { withFormOfSubmitter } from './views';

/** Returns the lists of a workspace that the holder can see, in their order, without removed ones. */
export const visibleLists = (holder: Holder, workspaceId: number) => allVisibleLists(holder, workspaceId, { deprecated_at: null });

/** Returns all workspaces and lists that the holder can see. If only a single list is shared, its workspace contains just that list. */
export function workspacesWithLists(holder: Holder): WorkspaceWithLists[] {
  const held = effectiveAccesses(holder);
  const ids = held.flatMap(({ workspaceId, listId }) => workspaceId ?? lists.get(listId)?.workspaceId ?? []);
  return workspaces
    .where({ id: [...new Set(ids)], deprecated_at: null })
    .filter(({ id }) => grantOf(holder, 'workspace', id))
    .map((workspace) => ({
      ...asSeenBy(holder, workspace),
      lists: visibleLists(holder, workspace.id).map((list) => withFormOfSubmitter(list, holder)),
    }));
}

interface NewWorkspace {
  uuid?: Uuid;
  name: string;
  organizationId: number | null;
  resourceTags?: readonly ResourceTag[] | null;
}

export function makeWorkspace({ id: userId }: StoredUser, { uuid, name, organizationId, resourceTags }: NewWorkspace): WorkspaceWithLists {
  const workspace = workspaces.insert({
    ...(uuid ? { uuid } : {}),
    name,
    ...plainAppearance,
    organizationId,
    created_by: userId,
    settings: {},
    resourceTags: firstTags('workspace', resourceTags),
  });
  addAccess({ userId, workspaceId: workspace.id, roleId: 'workspaceOwner' });
  const created = { ...workspace, lists: [] };
  pushWorkspace('create', created);
  syncAccesses(userId);
  recordActivity({ type: CODES.activityTypes.CREATED_AT, workspace });
  return created;
}

/** Permanently deletes a workspace with its lists and everything else that belongs to it. */
export function deleteWorkspace(workspaceId: number): void {
  deleteLists(lists.where({ workspaceId }));
  const users = userIdsOf({ workspaceId });
  deleteFilesAt({ workspaceId });
  removeWith('workspaceId', workspaceId);
  workspaces.remove(workspaceId);
  syncAccesses(...users);
}
