import { CODES, type List, type Workspace } from '../../src/shared/records';
import { userIdsOf } from '../access/accesses';
import { asSeenBy, demand, type Grant, grantOf, holdsInOrganization, may, seesWholeWorkspace } from '../access/rights';
import { recordActivity, recordRenaming } from '../activity/activities';
import { demandOwnSession } from '../auth/accounts';
import { stopAutomationsOfMoved } from '../automations/movedLists';
import { now } from '../db/database';
import { accesses, lists, organizations, workspaces } from '../db/tables';
import { deleteFile, storeImage } from '../files/files';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { integer, listOf, optional, orNull, record, text, uuid } from '../http/parameters';
import { pushList, pushWorkspace, syncAccesses, syncOrganization } from '../http/pushes';
import { route } from '../http/route';
import { appearance } from '../lists/appearance';
import { changeDescribed } from '../lists/descriptions';
import { allVisibleLists, sortList } from '../lists/lists';
import { fillNotebook } from '../lists/notebooks';
import { givenTag } from '../lists/resourceTags';
import { withFormOfSubmitter } from '../lists/views';
import { makeWorkspace, visibleLists, workspacesWithLists } from '../lists/workspaces';

type StoredWorkspace = Omit<Workspace, 'lists'>;

function change(workspace: StoredWorkspace, { settings, ...values }: Partial<StoredWorkspace>): StoredWorkspace {
  const merged = settings ? { settings: { ...workspace.settings, ...settings } } : {};
  const changed = workspaces.update(workspace.id, { ...values, ...merged });
  pushWorkspace('update', changed);
  recordRenaming({ workspace: changed }, workspace, changed);
  return changed;
}

/** Notifies those who were invited to the single list, since the push for its workspace goes to the members of the workspace only. */
function pushToInvited(action: 'create' | 'update', list: List): void {
  const members = new Set(userIdsOf({ workspaceId: list.workspaceId }));
  const users = userIdsOf({ listId: list.id }).filter((id) => !members.has(id));
  if (users.length) pushList(action, list, { to: { users } });
}

type Picture = 'imageId' | 'coverImageId';
function setPicture(workspace: StoredWorkspace, key: Picture, id: number | null): StoredWorkspace {
  deleteFile(workspace[key]);
  return change(workspace, { [key]: id });
}

/**
 * Administrators of an organization can take over everything in it. So moving a workspace takes the consent of its former organization,
 * or an owner who can see all its lists. Otherwise the owner would gain access to lists that others keep to themselves.
 */
function demandMayMove({ id, organizationId }: StoredWorkspace, { roleId }: Grant): void {
  const { holder } = caller();
  if (organizationId && may(holder, 'transferOwnershipOfOrganizationResource', 'organization', organizationId)) return;
  if (roleId !== 'workspaceOwner') throw describedFailure('MISSING_PERMISSIONS', 'ERRORS.ONLY_OWNER_MOVES_WORKSPACE');
  if (!seesWholeWorkspace(holder, id)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.HIDDEN_LISTS_IN_WORKSPACE');
}

const listsOf = ({ id }: StoredWorkspace) => visibleLists(caller().holder, id).map((list) => withFormOfSubmitter(list, caller().holder));
const withLists = (workspace: StoredWorkspace) => ({ ...workspace, lists: listsOf(workspace) });

export default [
  // public, since the token of a password-protected access may belong to no user
  route('GET /api/v1/users/me/workspacesWithLists', 'public', {
    handle() {
      if (!caller().session && !caller().user) throw failure('UNAUTHENTICATED');
      return workspacesWithLists(caller().holder);
    },
  }),

  route('POST /api/v1/workspaces', 'user', {
    body: {
      uuid: optional(uuid),
      name: text,
      organizationId: optional(orNull(integer)),
      resourceTags: optional(orNull(listOf(givenTag))),
    },
    handle({ user, body }) {
      const organizationId = body.organizationId ?? user.organizationId;
      if (organizationId) demand('createWorkspaceInOrganization', 'organization', organizationId);
      return fillNotebook(makeWorkspace(user, { ...body, organizationId }));
    },
  }),
  route('GET /api/v1/workspaces/:workspaceAllId', 'workspace: getWorkspace', {
    handle: ({ workspace }) => asSeenBy(caller().holder, workspace),
  }),
  route('PUT /api/v1/workspaces/:workspaceAllId', 'workspace: updateWorkspace', {
    body: {
      name: optional(orNull(text)),
      ...appearance,
      settings: optional(record),
    },
    handle({ workspace, body: { name, ...given }, formerValues, demandUnchanged }) {
      demandUnchanged(workspace);
      return changeDescribed(workspace, given, formerValues, (values) =>
        change(workspace, { ...values, ...(name === undefined ? {} : { name: name ?? '' }) }),
      );
    },
  }),

  route('DELETE /api/v1/workspaces/:workspaceAllId', 'workspace: deprecateWorkspace', {
    alsoFor: holdsInOrganization('deprecateOrganizationResource'),
    handle({ workspace }) {
      if (workspace.deprecated_at) return workspace;
      const concerned = new Set(userIdsOf({ workspaceId: workspace.id }));
      for (const list of lists.where({ workspaceId: workspace.id, deprecated_at: null })) {
        for (const userId of userIdsOf({ listId: list.id })) concerned.add(userId);
        pushToInvited('update', lists.update(list.id, { deprecated_at: now() }));
      }
      const removed = workspaces.update(workspace.id, { deprecated_at: now() });
      pushWorkspace('delete', removed);
      recordActivity({ type: CODES.activityTypes.DEPRECATED_AT, workspace });
      syncAccesses(...concerned);
      return removed;
    },
  }),
  route('PUT /api/v1/workspaces/:workspaceAllId/restore', 'workspace: deprecateWorkspace', {
    handle({ workspace }) {
      // lists that were removed individually stay removed
      const gone = workspace.deprecated_at ? lists.where({ workspaceId: workspace.id, deprecated_at: workspace.deprecated_at }) : [];
      for (const list of gone) pushToInvited('create', lists.update(list.id, { deprecated_at: null }));
      const restored = withLists(workspaces.update(workspace.id, { deprecated_at: null }));
      pushWorkspace('create', restored);
      recordActivity({ type: CODES.activityTypes.RESTORED_AT, workspace });
      syncAccesses(...new Set([...userIdsOf({ workspaceId: workspace.id }), ...gone.flatMap(({ id }) => userIdsOf({ listId: id }))]));
      return restored;
    },
  }),
  route('GET /api/v1/users/me/deprecated-workspaces', 'user', {
    handle({ user }) {
      const held = accesses.where({ userId: user.id }).flatMap(({ workspaceId }) => workspaceId ?? []);
      return workspaces
        .where({ id: held })
        .filter(
          ({ id, deprecated_at }) => deprecated_at && grantOf(caller().holder, 'workspace', id)?.permissions.includes('deprecateWorkspace'),
        )
        .map((workspace) => {
          const gone = lists.where({ workspaceId: workspace.id, deprecated_at: workspace.deprecated_at });
          return { ...workspace, lists: gone.filter(({ id }) => grantOf(caller().holder, 'list', id)) };
        });
    },
  }),

  route('GET /api/v1/workspaces/:workspaceAllId/lists', 'workspace: getWorkspace', {
    handle: ({ workspace }) => listsOf(workspace as StoredWorkspace),
  }),
  route('GET /api/v1/workspaces/:workspaceAllId/deprecated-lists', 'workspace: getWorkspace', {
    handle: ({ workspace }) => allVisibleLists(caller().holder, workspace.id).filter((list) => list.deprecated_at),
  }),
  route('PUT /api/v1/workspaces/:workspaceAllId/lists/sort', 'workspace: reorderListsInWorkspace', {
    body: { toSortId: integer, beforeAnchorId: integer },
    handle({ workspace, body }) {
      sortList(workspace.id, body.toSortId, body.beforeAnchorId);
      return allVisibleLists(caller().holder, workspace.id);
    },
  }),

  route('PUT /api/v1/workspaces/:workspaceAllId/organizations/:organizationId', 'workspace: transferWorkspaceToOrganization', {
    alsoFor: ({ isSuperAdmin }) => isSuperAdmin,
    handle({ workspace, grant, params }) {
      demandOwnSession();
      const organizationId = found(organizations.find(params.organizationId)).id;
      if (!caller().user?.isSuperAdmin) {
        demand('transferWorkspaceToOrganization', 'organization', organizationId);
        demandMayMove(workspace, grant);
      }
      const former = workspace.organizationId;
      const changed = change(workspace, { organizationId });
      stopAutomationsOfMoved({ workspaceId: workspace.id });
      for (const id of new Set([former, organizationId])) if (id) syncOrganization(id);
      return changed;
    },
  }),

  route('POST /api/v1/workspaces/:workspaceAllId/image', 'workspace: updateWorkspace', {
    handle: ({ workspace, file }) => setPicture(workspace, 'imageId', storeImage(file, { workspaceId: workspace.id }).id),
  }),
  route('DELETE /api/v1/workspaces/:workspaceAllId/image', 'workspace: updateWorkspace', {
    handle: ({ workspace }) => setPicture(workspace, 'imageId', null),
  }),
  route('POST /api/v1/workspaces/:workspaceAllId/cover', 'workspace: updateWorkspace', {
    handle: ({ workspace, file }) => setPicture(workspace, 'coverImageId', storeImage(file, { workspaceId: workspace.id }).id),
  }),
  route('DELETE /api/v1/workspaces/:workspaceAllId/cover', 'workspace: updateWorkspace', {
    handle: ({ workspace }) => setPicture(workspace, 'coverImageId', null),
  }),
];
