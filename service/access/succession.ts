import { intersection, pick, sortBy } from 'lodash-es';
import { CODES, type Fate, type List, type RoleId, type Stamp, type Succession, type Workspace } from '../../src/shared/records';
import { roles } from '../../src/shared/roles';
import { deleteUser } from '../auth/accounts';
import {
  accesses,
  lists,
  organizations,
  type StoredAccess,
  type StoredOrganization,
  type StoredUser,
  users,
  workspaces,
} from '../db/tables';
import { describedFailure } from '../http/errors';
import { pushAccess, syncAccesses, syncOrganization } from '../http/pushes';
import { endFormMails } from '../lists/formRecipients';
import { deleteLists, moveList } from '../lists/lists';
import { deleteWorkspace, makeWorkspace } from '../lists/workspaces';
import { isManaged } from './organizations';
import { announcePerson } from './renamedPeople';
import { accessesOf, grantOf, holderIdsOf, may, ownerOfOrganization, seesAll } from './rights';
import { inheritList, takeAlong, transferTo } from './sharing';
import { addAccess, updateAccess } from './store';

/** What somebody else can edit does not end with the account of its owner, and nobody sees more afterwards. */

type StoredWorkspace = Omit<Workspace, 'lists'>;

/**
 * What becomes of an organization, workspace or list. If a workspace or list does not end and has no heir, it stays where it is without an
 * owner. An organization that does not end needs an heir before the account can be deleted.
 */
interface Bequest<Resource> {
  resource: Resource;
  heir: StoredUser | undefined;
  ends: boolean;
}

/** The person whose account is deleted, or those who manage it: the organization, or an operator. */
type Decider = 'owner' | 'manager';

/** Works out what becomes of what the user owns when the account is deleted. */
function planSuccession(user: StoredUser, decider: Decider) {
  const { id: leaverId, organizationId } = user;
  const owned = accesses.where({ userId: leaverId });
  // what is in an organization stays there if an account that it manages is deleted for its owner
  const keeper = isManaged(user) && decider === 'manager' ? ownerOfOrganization(organizationId!) : undefined;
  const isKept = (workspace?: StoredWorkspace) => keeper !== undefined && workspace?.organizationId === organizationId;
  const ofWorkspaces = workspaces
    .where({ id: withRole(owned, 'workspaceOwner').map(({ workspaceId }) => workspaceId!) })
    .map((resource): Bequest<StoredWorkspace> => {
      const heir = isKept(resource) ? keeper : findHeirOfWorkspace(resource, leaverId);
      return { resource, heir, ends: !heir };
    });
  const around = new Map(ofWorkspaces.map((bequest) => [bequest.resource.id, bequest]));
  const ofLists = lists
    .where({ id: withRole(owned, 'listOwner').map(({ listId }) => listId!) })
    .map((list) =>
      isKept(workspaces.get(list.workspaceId))
        ? { resource: list, heir: keeper, ends: false }
        : planForList(list, leaverId, around.get(list.workspaceId)),
    );
  const ofOrganizations = organizations
    .where({ id: withRole(owned, 'organizationOwner').map((access) => access.organizationId!) })
    .map((organization) => planForOrganization(organization, user, decider));
  return { organizations: ofOrganizations, workspaces: ofWorkspaces, lists: ofLists };
}

/** Names what passes on and what ends, for the question before the deletion. */
export function describeSuccession(user: StoredUser, decider: Decider): Succession {
  const plan = planSuccession(user, decider);
  const toFates = <Resource>(bequests: Bequest<Resource>[]): Fate<Resource>[] =>
    bequests.map(({ heir, ...rest }) => ({ ...rest, heir: heir?.fullname ?? null }));
  // the user has already removed what is archived, so it is named only if others keep it
  const isNamed = ({ resource, ends }: Bequest<{ deprecated_at: Stamp | null }>) => !(resource.deprecated_at && ends);
  const inherited = plan.organizations.filter(({ heir }) => heir);
  return {
    organizations: toFates(inherited).map((fate) => ({ ...fate, resource: pick(fate.resource, 'id', 'name') })),
    workspaces: toFates(plan.workspaces.filter(isNamed)),
    lists: toFates(plan.lists.filter(isNamed)),
  };
}

/** Deletes an account, and does with its workspaces and lists what `planSuccession` says. */
export function deleteAccount(user: StoredUser, decider: Decider): void {
  const plan = planSuccession(user, decider);
  // guests of lists that end know the name too
  announcePerson(user);
  for (const bequest of plan.organizations) if (!bequest.ends) handOverOrganization(bequest, user);
  for (const { resource, heir } of plan.workspaces) {
    if (!heir) continue;
    transferTo({ workspaceId: resource.id }, heir, 'consequence');
  }
  deleteLists(plan.lists.flatMap(({ resource, ends }) => (ends ? resource : [])));
  for (const { resource, heir } of plan.lists) if (heir) inheritList(resource.id, heir);
  for (const { resource, heir } of plan.workspaces) {
    if (!heir) {
      moveListsOfOthers(resource, user.id);
      deleteWorkspace(resource.id);
    } else if (!isManaged(heir)) takeAlong(resource, heir);
  }
  // without an activity, which would keep the name of the deleted person
  for (const access of accesses.where({ userId: user.id })) pushAccess('delete', access);
  endFormMails(accessesOf(user.id, { mayReturn: true }), () => deleteUser(user));
}

type Held = readonly StoredAccess[];
const withRole = (held: Held, wanted: RoleId) => held.filter(({ roleId }) => roleId === wanted);

/** Returns the registered users among the holders of these accesses, also those with deactivated accounts, who may return. */
const peopleAmong = (held: Held, exceptId: number) =>
  users
    .where({ id: holderIdsOf(held, { mayReturn: true }) })
    .filter(({ id, registered_at, deprecated_at }) => id !== exceptId && registered_at && !deprecated_at);

const isActive = ({ deactivated_at }: StoredUser) => !deactivated_at;

/** Returns the people among these who can edit, with their rights: the most rights first, and deactivated accounts last. */
function editorsAmong(people: StoredUser[], resource: 'list' | 'workspace', id: number) {
  const editors = people.flatMap((person) => {
    const grant = grantOf({ userId: person.id, mayReturn: true }, resource, id);
    const needed = ['getListEntries', 'updateListEntries'] as const;
    return grant && needed.every((permission) => grant.permissions.includes(permission)) ? { person, grant } : [];
  });
  return sortBy(
    editors,
    ({ person }) => !isActive(person),
    ({ grant }) => -intersection(grant.permissions, roles.listOwner.permissions).length,
    ({ grant }) => -grant.permissions.length,
  );
}

/**
 * A workspace passes to the owner of its organization, else to the member with the most rights who can edit. Guests of single lists never
 * get the others too.
 */
function findHeirOfWorkspace({ id: workspaceId, organizationId }: StoredWorkspace, leaverId: number): StoredUser | undefined {
  const members = accesses.where({ workspaceId });
  const guests = accesses.where({ listId: lists.where({ workspaceId, deprecated_at: null }).map(({ id }) => id) });
  const isUsed = peopleAmong([...members, ...guests], leaverId).length > 0;
  const owner = isUsed && organizationId ? nextOwnerOf(organizationId, leaverId) : undefined;
  return owner ?? editorsAmong(peopleAmong(members, leaverId), 'workspace', workspaceId)[0]?.person;
}

/** A list passes to the person with the most rights who can edit it and sees all of it. The new owner of its workspace comes last. */
function planForList(list: List, leaverId: number, around: Bequest<StoredWorkspace> | undefined): Bequest<List> {
  const { id: listId, workspaceId, visibility } = list;
  const isOpen = visibility === CODES.listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS;
  const people = peopleAmong([...accesses.where({ listId }), ...(isOpen ? accesses.where({ workspaceId }) : [])], leaverId);
  const editors = editorsAmong(people, 'list', listId);
  const newOwner = isOpen ? around?.heir : undefined;
  // who has no access yet will see everything as the owner of the workspace
  const isHidden = newOwner && !seesAll(grantOf({ userId: newOwner.id, mayReturn: true }, 'list', listId) ?? roles.listOwner);
  const heir = editors.find(({ grant }) => seesAll(grant))?.person ?? (isHidden ? undefined : newOwner);
  return { resource: list, heir, ends: !heir && (Boolean(around?.ends) || !editors.length) };
}

/**
 * Saves lists that the leaving user has handed over, archived ones included, from a workspace that is deleted: each owner gets a workspace
 * with theirs.
 */
export function moveListsOfOthers({ id: workspaceId, name, organizationId, resourceTags }: StoredWorkspace, leaverId: number): void {
  const homes = new Map<number, number>();
  for (const list of lists.where({ workspaceId })) {
    const [owner] = peopleAmong(withRole(accesses.where({ listId: list.id }), 'listOwner'), leaverId);
    if (!owner) continue;
    // an organization that manages the owner's account does not get the list
    const home = { name, organizationId: isManaged(owner) ? organizationId : owner.organizationId, resourceTags };
    homes.set(owner.id, homes.get(owner.id) ?? makeWorkspace(owner, home).id);
    moveList(list, homes.get(owner.id)!);
  }
}

/** Returns the owner of an organization, and after the leaver the first administrator, or the first member if there is none. */
function nextOwnerOf(organizationId: number, leaverId: number): StoredUser | undefined {
  const held = accesses.where({ organizationId });
  const candidates = [withRole(held, 'organizationOwner'), withRole(held, 'organizationAdmin'), held];
  return candidates.flatMap((some) => peopleAmong(some, leaverId)).find(isActive);
}

/** Without an administrator, only those who manage the account may decide who owns an organization next. */
function planForOrganization(organization: StoredOrganization, leaver: StoredUser, decider: Decider): Bequest<StoredOrganization> {
  const next = nextOwnerOf(organization.id, leaver.id);
  const isChosen = next && (decider === 'manager' || may({ userId: next.id }, 'updateOrganization', 'organization', organization.id));
  return { resource: organization, heir: isChosen ? next : undefined, ends: !next };
}

function handOverOrganization({ resource, heir }: Bequest<StoredOrganization>, leaver: StoredUser): void {
  if (!heir) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.ORGANIZATION_NEEDS_OWNER');
  const organizationId = resource.id;
  const [own, role] = [leaver, heir].map(({ id: userId }) => accesses.first({ organizationId, userId }));
  updateAccess(own!, { roleId: 'organizationUser' });
  if (role) updateAccess(role, { roleId: 'organizationOwner' });
  else addAccess({ organizationId, userId: heir.id, roleId: 'organizationOwner' });
  syncAccesses(heir.id);
  syncOrganization(organizationId, [heir.id]);
}
