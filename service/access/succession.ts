import { deleteUser } from '../auth/accounts';
import { accesses, lists, type StoredUser, users, workspaces } from '../db/tables';
import { caller } from '../http/caller';
import { describedFailure } from '../http/errors';
import { syncAccesses, syncOrganization } from '../http/pushes';
import { memberIdsOf } from './rights';
import { transferTo } from './sharing';

/** Deletes an account. Workspaces that others use, and the user's organization, get another owner first. */
export function deleteAccount(user: StoredUser): void {
  handOverOrganizations(user);
  for (const { workspaceId } of accesses.where({ userId: user.id }).filter(({ roleId }) => roleId === 'workspaceOwner')) {
    const heir = workspaces.get(workspaceId)?.deprecated_at === null && findHeir(workspaceId!, user.id);
    if (heir) transferTo({ workspaceId: workspaceId! }, heir);
  }
  deleteUser(user);
}

/** Returns the registered users among the holders of these accesses. */
const peopleAmong = (held: readonly { userId?: number | null; groupId?: number | null }[], exceptId: number) =>
  users
    .where({ id: [...new Set(held.flatMap(({ userId, groupId }) => (groupId ? memberIdsOf(groupId) : (userId ?? []))))] })
    .filter(({ id, registered_at, deprecated_at }) => id !== exceptId && registered_at && !deprecated_at);

/** Picks the new owner of a leaving user's workspace. Returns undefined when nobody else has access to anything in it. */
function findHeir(workspaceId: number, leaverId: number): StoredUser | undefined {
  const around = accesses.where({ workspaceId });
  const inLists = accesses.where({ listId: lists.where({ workspaceId, deprecated_at: null }).map(({ id }) => id) });
  if (!peopleAmong([...around, ...inLists], leaverId).length) return undefined;
  const { organizationId } = workspaces.get(workspaceId)!;
  const candidates = [
    organizationId ? accesses.where({ organizationId }).filter(({ roleId }) => roleId === 'organizationOwner') : [],
    around.filter(({ roleId }) => roleId === 'workspaceAdmin'),
    inLists.filter(({ roleId }) => roleId === 'listOwner'),
    around,
    inLists,
  ];
  for (const held of candidates) {
    const [heir] = peopleAmong(held, leaverId);
    if (heir) return heir;
  }
  return undefined;
}

/** Makes an administrator the new owner, since nobody could manage an organization without one. */
function handOverOrganizations({ id }: StoredUser): void {
  for (const own of accesses.where({ userId: id }).filter(({ roleId }) => roleId === 'organizationOwner')) {
    const organizationId = own.organizationId!;
    const roles = accesses.where({ organizationId });
    const members = peopleAmong(roles, id);
    if (!members.length) continue;
    const [administrator] = peopleAmong(
      roles.filter(({ roleId }) => roleId === 'organizationAdmin'),
      id,
    );
    if (!administrator && caller().user?.id === id) {
      throw describedFailure(
        'NOT_ELIGIBLE',
        'Your organization has other members. Make one of them an administrator first, who then owns it.',
      );
    }
    const heir = administrator ?? members[0];
    const role = accesses.first({ organizationId, userId: heir.id });
    accesses.update(own.id, { roleId: 'organizationUser' });
    if (role) accesses.update(role.id, { roleId: 'organizationOwner' });
    else accesses.insert({ organizationId, userId: heir.id, roleId: 'organizationOwner' });
    syncAccesses(heir.id);
    syncOrganization(organizationId, [heir.id]);
  }
}
