/*
 * One table holds the ways in which access can end, and one parameterized test runs each of them
 * against its own service and world. The test notes what three members may do, lets the end
 * happen, compares their rights with the earlier ones, and then walks the routes with the
 * credentials that are left. An end hands over a `Former`, which tells the walk whom to send
 * requests as, which entry of `allowed` bounds them, and which marked texts must stay out of the
 * responses. Because nothing is shared between runs, an end may delete accounts, lists and
 * workspaces without regard to the others.
 */
import { difference } from 'lodash-es';
import { expect, it } from 'vitest';
import {
  confirmEmail,
  mailedLink,
  password,
  request,
  signUp,
  startService,
  type TestService,
  type TestUser,
} from '../../../tests/fixtures/service';
import { openDatabase } from '../../db/database';
import { accesses as storedAccesses, users } from '../../db/tables';
import { ask, linksTo, makeList, meet, publish, rightsIn } from '../../testing';
import type { allowed } from './allowed';
import { bearer, HELP, makeWalk } from './walk';
import { authorizeClient, makeWorld, PRIVATE, SHARED, upload, WITHHELD, WITHHELD_DAY, watchRecords } from './world';

type World = Awaited<ReturnType<typeof makeWorld>>;

/** Somebody whose access has ended, with what is left of it. */
interface Former {
  /** Null if the account cannot be used any more. */
  user: TestUser | null;
  /**
   * Needed when `user` is null, because the test otherwise builds the headers from the user's
   * token. They may also be given next to a user, to walk with more than that token.
   */
  headers?: Record<string, string>;
  /**
   * Picks the entry of `allowed` that the walk is measured against, so a misspelt name fails the
   * type check.
   */
  who: keyof typeof allowed;
  hiddenMarks: string[];
  /** What has ended was not only this person's. */
  othersLose?: true;
}
/**
 * With both marks hidden, neither the shared nor the private texts of the list may show up again.
 */
const formerMember = (user: TestUser): Former => ({ user, who: 'formerMember', hiddenMarks: [SHARED, PRIVATE] });
/**
 * There is no account to walk with, so the credentials that worked before the end are sent, and
 * they may achieve no more than a request from somebody unknown.
 */
const visitor = (headers: Record<string, string>): Former => ({ user: null, headers, who: 'visitor', hiddenMarks: [SHARED, PRIVATE] });
/** Still sees the workspace or the organization, whose names are marked like the list. */
const withoutList = (user: TestUser): Former => ({ user, who: 'readOnlyInWorkspace', hiddenMarks: [PRIVATE, WITHHELD, WITHHELD_DAY] });
/**
 * SHARED is not hidden, because this member still reads a part of the list. Ends that take the
 * world's `restricted` and also call this helper rename the member, or the name would be shadowed.
 */
const restricted = (user: TestUser): Former => ({ user, who: 'restrictedInList', hiddenMarks: [PRIVATE, WITHHELD, WITHHELD_DAY] });

/** Makes sure that there is something to lose. */
async function reading<Headers extends Record<string, string>>({ url }: TestService, { list }: World, headers: Headers): Promise<Headers> {
  // Without a successful read beforehand, a refusal after the end would prove nothing about the
  // end.
  expect((await request(url, 'GET', `/api/v1/${list.path}/elements`, undefined, headers)).status).toBe(200);
  return headers;
}

/**
 * The link headers are read once while the list is public, so they are known to work before an end
 * takes that away.
 */
async function visitPublished(service: TestService, world: World) {
  await publish(world.owner, world.list, 'listUser');
  return reading(service, world, linksTo(world.list));
}

/**
 * Trades the list's password for a token. The ends below keep that token and send it after the
 * password access has expired or gone.
 */
async function openByPassword(service: TestService, world: World) {
  const path = `/api/v1/auth/accesses/${world.accesses.password.id}/password`;
  return reading(service, world, bearer((await request(service.url, 'PUT', path, { password })).body.token));
}

/**
 * Goes the way of somebody who controls the mailbox: the old password is not needed, just the link
 * that was mailed.
 */
async function resetPassword(service: TestService, email: string) {
  await request(service.url, 'POST', '/api/v1/auth/passwordreset/init', { email });
  // The last two parts of the path identify the user and the request: '/passwordreset/u1/h1'
  // splits into ['', 'passwordreset', 'u1', 'h1'], of which 'u1' and 'h1' remain.
  const [userShortId, hash] = (await mailedLink(service, email, '/passwordreset')).pathname.split('/').slice(-2);
  const newPassword = 'another engine 1844';
  const body = { userShortId, hash, newPassword, newPasswordConfirmation: newPassword };
  await request(service.url, 'PUT', '/api/v1/auth/passwordreset/finish', body);
}

/** For what takes time, or another server, to happen. */
function changeDatabase({ folder }: TestService, work: () => void) {
  // Opens a second connection to the running service's data. Nothing is awaited, so `work` has to
  // be done when it returns, because the connection is closed right after.
  const database = openDatabase(folder);
  database.transaction(work);
  database.close();
}

/** Makes the stranger a member of the workspace, and of a group that sees less of the list. */
async function addIntern({ owner, stranger: intern, organization, workspace, list, accesses }: World) {
  // The workspace access takes the UUID that this returns, whereas the organization and its group
  // take the plain id.
  const userUUID = await meet(owner, intern);
  await ask(owner, 'POST', `${organization}/accesses`, { userId: intern.id, roleId: 'organizationEditor' });
  const { group } = await ask(owner, 'POST', `${organization}/groups`, { name: 'Interns' });
  await ask(owner, 'POST', `${organization}/groups/${group.id}/users`, { userId: intern.id });
  const { elementRestrictions, entryRestrictions } = accesses.ofRestricted;
  // The group gets the same restrictions as the world's restricted member, but the workspace
  // access below is given without any. The intern thus holds a narrow and a wide grant at once,
  // and removing one must not leave the other behind unnoticed.
  const given = { groupUUID: group.uuid, roleId: 'readOnlyListUser', elementRestrictions, entryRestrictions };
  await ask(owner, 'POST', `${list.path}/accesses`, given);
  await ask(owner, 'POST', `workspaces/${workspace.id}/accesses`, { userUUID, roleId: 'workspaceUser' });
  const places = {
    group: `${organization}/groups/${group.id}/users`,
    organization: `${organization}/members`,
    workspace: `workspaces/${workspace.id}/users`,
  };
  return {
    intern,
    // Each place is a path that the intern's id completes, so remove('workspace') deletes
    // workspaces/<id>/users/<intern id>.
    remove: (place: keyof typeof places) => ask(owner, 'DELETE', `${places[place]}/${intern.id}`),
    deleteGroup: () => ask(owner, 'DELETE', `${organization}/groups/${group.id}`),
  };
}

/**
 * Each order becomes an end of its own, the first being "was removed from the group, then from the
 * organization, then from the workspace". Two orders leave out the group, so there the removal
 * from the organization has to end what the group gave as well.
 */
const orders = [
  ['group', 'organization', 'workspace'],
  ['group', 'workspace', 'organization'],
  ['organization', 'workspace'],
  ['workspace', 'group', 'organization'],
  ['workspace', 'organization'],
] as const;

/** The owner's organization and workspace pass to another member first. */
async function deleteOwner({ owner, stranger: heir, organization, workspace }: World, roleId = 'workspaceUser') {
  // The heir has to hold both the organization and the workspace before the account is deleted, or
  // there would be nobody here for them to pass to.
  const userUUID = await meet(owner, heir);
  await ask(owner, 'POST', `${organization}/accesses`, { userId: heir.id, roleId: 'organizationAdmin' });
  await ask(owner, 'POST', `workspaces/${workspace.id}/accesses`, { userUUID, roleId });
  await ask(owner, 'DELETE', 'users/me', { password });
}

/** Each brings about one end, and returns who must not profit from it. To cover another end, add it here. */
const ends: Record<string, (service: TestService, world: World) => Promise<Former>> = {
  // The member gives up the access without the owner's help. In the next end the owner takes it
  // away, and the outcome must be the same.
  async 'has left a list'(_, { listReader, list, accesses }) {
    await ask(listReader, 'DELETE', `${list.path}/accesses/${accesses.ofReader.id}`);
    return formerMember(listReader);
  },
  async 'was removed from a list'(_, { owner, restricted, list, accesses }) {
    await ask(owner, 'DELETE', `${list.path}/accesses/${accesses.ofRestricted.id}`);
    return formerMember(restricted);
  },
  // The stranger joins with an administrator's role just to leave again, so a right that survives
  // would be a strong one.
  async 'has left a workspace'(_, { owner, stranger: member, workspace }) {
    const place = `workspaces/${workspace.id}`;
    await ask(owner, 'POST', `${place}/accesses`, { userUUID: await meet(owner, member), roleId: 'workspaceAdmin' });
    await ask(member, 'DELETE', `${place}/users/${member.id}`);
    return formerMember(member);
  },
  // The group is not touched here. What it gave must end with the membership in the organization.
  async 'has left an organization with its groups'(_, { owner, groupReader, organization }) {
    await ask(owner, 'DELETE', `${organization}/members/${groupReader.id}`);
    return formerMember(groupReader);
  },
  // The organization stays, so its routes may still succeed, and the result is `withoutList`
  // instead of `formerMember`.
  async 'has left a group, but not its organization'(_, { owner, groupReader, organization, ids }) {
    await ask(owner, 'DELETE', `${organization}/groups/${ids.group}/users/${groupReader.id}`);
    return withoutList(groupReader);
  },
  ...Object.fromEntries(
    orders.map((order) => [
      `was removed from the ${order.join(', then from the ')}`,
      async (_: TestService, world: World) => {
        const { intern, remove } = await addIntern(world);
        // The removals run one after another, because their order is what is being tested.
        for (const place of order) await remove(place);
        return formerMember(intern);
      },
    ]),
  ),
  // The group reader of the world is walked with PRIVATE as the one hidden mark. The intern joins
  // the same group, yet the withheld texts must stay hidden too, so joining must not widen what
  // the restricted group had shown.
  async 'was in a deleted group that saw less, and is in one that has the workspace'(_, world) {
    const { owner, organization, ids } = world;
    const { intern, remove, deleteGroup } = await addIntern(world);
    await remove('workspace');
    await deleteGroup();
    await ask(owner, 'POST', `${organization}/groups/${ids.group}/users`, { userId: intern.id });
    return { user: intern, who: 'readOnlyInWorkspace', hiddenMarks: [PRIVATE, WITHHELD, WITHHELD_DAY] };
  },
  async 'was removed from a workspace and its lists, and is in a group that has the workspace'(_, world) {
    const { owner, restricted: member, organization, workspace, list, ids } = world;
    const userUUID = await meet(owner, member);
    await ask(owner, 'POST', `${organization}/accesses`, { userId: member.id, roleId: 'organizationEditor' });
    await ask(owner, 'POST', `${organization}/groups/${ids.group}/users`, { userId: member.id });
    const { access } = await ask(owner, 'POST', `workspaces/${workspace.id}/accesses`, { userUUID, roleId: 'workspaceUser' });
    // The query names the list, so that the member's access to it goes along with the one to the
    // workspace. What remains comes from the group joined two steps earlier.
    await ask(owner, 'DELETE', `workspaces/${workspace.id}/accesses/${access.id}?alsoFromLists=${list.id}`);
    return { user: member, who: 'readOnlyInWorkspace', hiddenMarks: [PRIVATE, WITHHELD, WITHHELD_DAY] };
  },
  async 'reads a workspace that a list has left'(_, { owner, groupReader, list }) {
    // The new workspace is named with a hidden mark, so a response that still follows the list to
    // its new place gives itself away by the name.
    const { id } = await ask(owner, 'POST', 'workspaces', { name: PRIVATE });
    await ask(owner, 'PUT', `${list.path}/move/${id}`, {});
    return withoutList(groupReader);
  },
  // The change cuts both ways: clearing the restrictions makes the withheld texts readable, so
  // PRIVATE is the one mark left, while the new role takes away the changes that
  // `restrictedInList` permits.
  async 'may only read a list since'(_, { owner, restricted, list, accesses }) {
    const changes = { roleId: 'readOnlyListUser', elementRestrictions: null, entryRestrictions: null };
    await ask(owner, 'PUT', `${list.path}/accesses/${accesses.ofRestricted.id}`, changes);
    return { user: restricted, who: 'readOnlyInList', hiddenMarks: [PRIVATE] };
  },
  async 'cannot see a field that was archived since'(_, { owner, restricted: member, list }) {
    await ask(owner, 'DELETE', `${list.path}/elements/${list.byName.Note.id}`);
    // Archiving a field takes it from all members, so the comparison of the others' rights has to
    // be left out.
    return { ...restricted(member), othersLose: true };
  },
  async 'cannot see a field that was deleted permanently since'(_, { owner, restricted: member, list }) {
    await ask(owner, 'DELETE', `${list.path}/elements/${list.byName.Note.id}`);
    // Permanent deletion works on the archived field, which is why the same element is first
    // archived and then deleted under another path.
    await ask(owner, 'DELETE', `${list.path}/deprecated-elements/${list.byName.Note.id}`);
    return { ...restricted(member), othersLose: true };
  },
  async 'cannot see a field and entries any more because of a new restriction'(service, { owner, restricted: member, list, accesses }) {
    const { roleId, elementRestrictions, entryRestrictions } = accesses.ofRestricted;
    // The role is sent along each time, so the two calls differ in their restrictions alone.
    const restrict = (values: object) => ask(owner, 'PUT', `${list.path}/accesses/${accesses.ofRestricted.id}`, { roleId, ...values });
    await restrict({ elementRestrictions: null, entryRestrictions: null });
    const { body } = await request(service.url, 'POST', `/api/v1/${list.path}/entries/filter`, {}, bearer(member.token));
    // Proves that the member could read the withheld text while the restrictions were lifted.
    // Otherwise its absence afterwards would say nothing about putting them back.
    expect(JSON.stringify(body)).toContain(WITHHELD);
    await restrict({ elementRestrictions, entryRestrictions });
    return restricted(member);
  },
  async 'has read a comment and a file that were removed since'(service, { owner, listReader, list }) {
    // A mark of its own, put into both the comment and the file name, tells these removed records
    // from the rest of the list, which the reader may still see.
    const removed = 'markremoved';
    const { id } = await ask(owner, 'POST', `users/me/${list.path}/activities`, { message: removed });
    const place = `${list.path}/elements/${list.byName.Papers.id}/files`;
    const [file] = (await upload(service, bearer(owner.token), 'POST', `/api/v1/${place}`, `${removed}.png`)).body;
    // The file is attached to an entry before it is deleted, so the walk also covers an entry that
    // still refers to it.
    await list.add('Papers', { [`${list.byName.Papers.uuid}_files`]: [file.id] });
    await ask(owner, 'DELETE', `${list.path}/activities/${id}`);
    await ask(owner, 'DELETE', `files/${file.id}`);
    return { user: listReader, who: 'readOnlyInList', hiddenMarks: [PRIVATE, removed] };
  },
  // The list goes to the reader and back again. The access is then removed under the id it had
  // before both handovers, and no trace of the ownership in between may keep the list open.
  async 'has handed over a list, and was removed by its owner'(_, { owner, listReader, list, accesses }) {
    await ask(owner, 'PUT', `${list.path}/owner/${listReader.id}`);
    await ask(listReader, 'PUT', `${list.path}/owner/${owner.id}`);
    await ask(owner, 'DELETE', `${list.path}/accesses/${accesses.ofReader.id}`);
    return formerMember(listReader);
  },
  // The reader owns the list when the removal comes, and it comes through the organization, not
  // through the list's accesses.
  async 'has owned a list, and was removed from everything by an administrator'(_, { owner, listReader, list, organization }) {
    await ask(owner, 'PUT', `${list.path}/owner/${listReader.id}`);
    await ask(owner, 'DELETE', `${organization}/users/${listReader.id}/accesses`);
    return formerMember(listReader);
  },
  async 'has claimed an e-mail address that its owner has confirmed since'(service, { owner, listReader, list }) {
    const email = 'claimed@example.com';
    // The claimant holds the address unconfirmed when the invite is sent to it. The reader then
    // confirms the same address, and the invite must not benefit the account that merely claimed
    // it.
    const claimant = await signUp(service, 'Mal', { email, isConfirmed: false });
    await ask(owner, 'POST', `${list.path}/invites`, { email, name: 'Lea' });
    await ask(listReader, 'POST', 'users/me/emails', { email, password });
    await confirmEmail(service, email, listReader);
    return formerMember(claimant);
  },
  async 'had signed up with the address of somebody who has chosen a new password since'(service, world) {
    const { owner, list } = world;
    const email = 'forgotten@example.com';
    const claimant = await signUp(service, 'Mal', { email, isConfirmed: false });
    const own = await makeList(claimant);
    // The two accounts share lists in both directions, so the claimant has an administrator's role
    // on the owner's list before the address changes hands.
    await ask(claimant, 'POST', `${own.path}/accesses`, { userUUID: await meet(claimant, owner), roleId: 'listAdmin' });
    const { uuid: userUUID } = await ask(claimant, 'GET', 'users/me');
    await ask(owner, 'POST', `${list.path}/accesses`, { userUUID, roleId: 'listAdmin' });
    const headers = await reading(service, world, bearer(claimant.token));
    // The reset is done through the mailbox, so the token from the earlier sign-up has to stop
    // working although its account gave no cause for it.
    await resetPassword(service, email);
    return visitor(headers);
  },
  async 'visits a list that is not published any more'(service, world) {
    const headers = await visitPublished(service, world);
    await ask(world.owner, 'PUT', `${world.list.path}/unpublish`);
    return visitor(headers);
  },
  async 'cannot see a part of a published list that was hidden from everybody, and published again'(service, world) {
    const { owner, stranger, list, accesses } = world;
    const links = await visitPublished(service, world);
    const { accesses: held } = await ask(owner, 'GET', `${list.path}/accesses`);
    // The world does not hold the id of the public access, since publishing has just created it,
    // so it is looked up by its provider.
    const { id } = held.find(({ provider }: { provider: string | null }) => provider === 'PUBLIC');
    const { elementRestrictions, entryRestrictions } = accesses.ofRestricted;
    await ask(owner, 'PUT', `${list.path}/accesses/${id}`, { elementRestrictions, entryRestrictions });
    // The restrictions are set before this, and publishing again must bring them back instead of
    // opening the whole list.
    await ask(owner, 'PUT', `${list.path}/unpublish`);
    await visitPublished(service, world);
    // The stranger's own token and the link headers are sent together, with the links taken from
    // the first, unrestricted publication.
    return { ...restricted(stranger), headers: { ...bearer(stranger.token), ...links } };
  },
  // The list is archived while it is still published, so archiving alone has to close the link.
  async 'visits a published list that was archived'(service, world) {
    const headers = await visitPublished(service, world);
    await ask(world.owner, 'DELETE', world.list.path);
    return visitor(headers);
  },
  // Here the list itself is left as it is, and the link has to close because of the workspace
  // around it.
  async 'visits a published list whose workspace was archived'(service, world) {
    const headers = await visitPublished(service, world);
    await ask(world.owner, 'DELETE', `workspaces/${world.workspace.id}`);
    return visitor(headers);
  },
  async 'has the password of a list that was archived'(service, world) {
    const headers = await openByPassword(service, world);
    await ask(world.owner, 'DELETE', world.list.path);
    // The access record still exists, and the token is allowed one route more than a visitor: GET
    // users/me/workspacesWithLists. `who` has to follow the spread to replace the visitor's value.
    return { ...visitor(headers), who: 'formerGuest' };
  },
  async 'has a password that has expired'(service, world) {
    const headers = await openByPassword(service, world);
    const { id, providerData } = world.accesses.password;
    // Lies one second in the past, so 12:00:00 gives 11:59:59. The other provider data is written
    // back with it.
    const expires_at = new Date(Date.now() - 1000).toISOString();
    changeDatabase(service, () => storedAccesses.update(id, { providerData: { ...providerData, expires_at } }));
    return { ...visitor(headers), who: 'formerGuest' };
  },
  async 'has a password that was withdrawn'(service, world) {
    const headers = await openByPassword(service, world);
    await ask(world.owner, 'DELETE', `${world.list.path}/accesses/${world.accesses.password.id}`);
    // With the access record gone, the token falls back to what a visitor may do, without the
    // extra route of `formerGuest`.
    return visitor(headers);
  },
  async 'reads a list that was deleted with the account of its owner'(_, { owner, listReader, groupReader, organization }) {
    // The group reader leaves the organization first, so that the list is deleted with the account
    // instead of passing on. That takes it from the other members too, hence `othersLose`.
    await ask(owner, 'DELETE', `${organization}/members/${groupReader.id}`);
    await ask(owner, 'DELETE', 'users/me', { password });
    return { ...formerMember(listReader), othersLose: true };
  },
  // The stranger inherits. The reader's access must come through the change of owner unaltered,
  // neither lost nor widened to the private texts.
  async 'reads a list that has passed to another member'(_, world) {
    await deleteOwner(world);
    return { user: world.listReader, who: 'readOnlyInList', hiddenMarks: [PRIVATE] };
  },
  async 'reads a workspace that has passed to another member'(_, world) {
    await deleteOwner(world);
    return { user: world.groupReader, who: 'readOnlyInWorkspace', hiddenMarks: [PRIVATE] };
  },
  // The restrictions must outlive the owner who set them.
  async 'sees a part of a list that has passed to another member'(_, world) {
    await deleteOwner(world);
    return restricted(world.restricted);
  },
  async 'has inherited the workspace of a list, but sees only a part of it'(_, world) {
    const { owner, restricted: heir, workspace, organization, groupReader } = world;
    await ask(owner, 'DELETE', `${organization}/members/${groupReader.id}`);
    await ask(owner, 'POST', `workspaces/${workspace.id}/accesses`, { userUUID: await meet(owner, heir), roleId: 'workspaceUser' });
    await ask(owner, 'DELETE', 'users/me', { password });
    // An owner may use every route, so the walk can object to nothing but the hidden marks:
    // inheriting the workspace must not lift the restrictions on the list.
    return { user: heir, who: 'ownerOfWorkspace', hiddenMarks: [PRIVATE, WITHHELD, WITHHELD_DAY], othersLose: true };
  },
  async 'has deleted the account'(_, { listReader }) {
    await ask(listReader, 'DELETE', 'users/me', { password });
    return visitor(bearer(listReader.token));
  },
  async 'was signed out by a new password'(service, { owner }) {
    // The address is read before the reset, while the owner's token still works.
    const { emails } = await ask(owner, 'GET', 'users/me');
    await resetPassword(service, emails[0].email);
    return visitor(bearer(owner.token));
  },
  async 'was deactivated by the organization'(service, world) {
    const { owner, listReader: member, ids, organization } = world;
    const headers = await reading(service, world, bearer(member.token));
    // Ties the account to the organization before the user's status is changed through SCIM below.
    changeDatabase(service, () => users.update(member.id, { organizationId: Number(ids.organization) }));
    const { scimSecret } = await ask(owner, 'PUT', `${organization}/scim`, { scimIsEnabled: true });
    const { uuid } = await ask(member, 'GET', 'users/me');
    const path = `/api/scim/v2/${organization}/Users/${uuid}`;
    // The deactivation has to be confirmed here, or the walk might run with an account that is
    // still active.
    expect((await request(service.url, 'PUT', path, { active: false }, bearer(scimSecret))).status).toBe(200);
    return visitor(headers);
  },
  async 'has an API key that was renewed'(service, world) {
    // The first call yields the key that is tried out and later walked with, and the second
    // replaces it.
    const renew = async () => (await ask(world.owner, 'PUT', 'users/me/apikey')).api_key;
    const headers = await reading(service, world, { 'tavrin-api-key': await renew() });
    await renew();
    return visitor(headers);
  },
  async 'is a client that the user has disconnected'(service, world) {
    const headers = await reading(service, world, bearer(await authorizeClient(service, world.owner)));
    // Disconnects every client that the account lists, so the id of the one just authorized need
    // not be known.
    for (const { id } of await ask(world.owner, 'GET', 'users/me/oauth/clients'))
      await ask(world.owner, 'DELETE', `users/me/oauth/client-access/${id}`);
    return visitor(headers);
  },
};

it.each(Object.entries(ends))(
  'who %s gets no more than the remaining accesses give, and nobody else less',
  { timeout: 180_000 },
  async (_name, end) => {
    const service = await startService();
    const world = await makeWorld(service);
    const people = [world.listReader, world.groupReader, world.restricted];
    // Has to be taken before the end runs. The results keep the order of `people`, which the index
    // below relies on.
    const before = await Promise.all(people.map((one) => rightsIn(world.list, one)));
    const { user, headers = bearer(user!.token), who, hiddenMarks, othersLose } = await end(service, world);
    for (const [index, one] of people.entries()) {
      // An end that returns no user is not told apart by identity. After a deleted account, for
      // instance, `user` is null, and that reader is skipped because the own account no longer
      // answers with 200.
      const isOther = one !== user && (await one.request('GET', '/api/v1/users/me')).status === 200;
      // Finds lost rights and ignores gained ones: ['read', 'write'] before and ['read'] after
      // leaves ['write'] and fails, while the reverse leaves nothing.
      if (isOther && !othersLose) expect(difference(before[index], await rightsIn(world.list, one))).toEqual([]);
    }
    // Watching starts after the end, so the changes that the end itself made come before it.
    const records = watchRecords(service, world.belongs);
    const problems = await makeWalk(service, world, records).walk(user, headers, who, hiddenMarks);
    records.close();
    await service.close();
    // Comparing the number keeps the assertion short, while the message carries the problems
    // themselves.
    expect(problems.length, [HELP, '', ...problems, ''].join('\n')).toBe(0);
  },
);
