import { buildEntryIdentifiersExpression } from '../src/shared/automations/expressions';
import { buildCreatedEntryTrigger, buildDeprecateEntryAction } from '../src/shared/automations/steps';
import { CODES } from '../src/shared/records';
import { makeGroup, refreshGroupOfAll } from './access/groups';
import { addAccess } from './access/store';
import { sendMail } from './activity/mails';
import { createUser, isEmailTaken } from './auth/accounts';
import { sampleCertificate } from './auth/sampleCertificate';
import { codeAt, finishTwoFactor, startTwoFactor } from './auth/twoFactor';
import { automations, recordRun } from './automations/store';
import { now } from './db/database';
import { groups, organizations, type StoredUser, users } from './db/tables';
import { seedForms } from './demoForms';
import { seedProject } from './demoProject';
import { attempt, seenBy } from './http/caller';
import { makeList } from './lists/lists';
import { webhooks } from './lists/webhooks';
import { makeWorkspace } from './lists/workspaces';

const firstNames = ['Mara', 'Tomas', 'Ines', 'Priya', 'Jonas', 'Lena', 'Amir', 'Sofia', 'Erik', 'Noor'];
const lastNames = ['Berg', 'Okafor', 'Lindqvist'];
const operatorEmail = 'operator@tavrin.localhost';

/**
 * People to try the client with, all with the password in TAVRIN_SEED_PASSWORD: `user` and `operator`, and an organization of
 * thirty members, a group in a group and two guests, which belongs to `user`, as does the sample project. Without the setting there are none.
 */
export function seedDemo() {
  const password = process.env.TAVRIN_SEED_PASSWORD;
  // the sample user can take another name
  if (!password || users.first({ username: 'user' }) || isEmailTaken(operatorEmail)) return;
  // the server also starts if somebody has signed up with one of the addresses
  attempt('Creating the sample users', () => addSamples(password));
}

function addSamples(password: string) {
  const user = createUser({ fullname: 'Uma User', email: 'user@tavrin.localhost', password, isVerified: true });
  // past the first run: the sample project is the first thing to see
  users.update(user.id, { appInstances: [{ uuid: crypto.randomUUID(), appType: 'fendra', created_at: now() }] });
  const operator = createUser({ fullname: 'Olaf Operator', email: operatorEmail, password, isVerified: true });
  users.update(operator.id, { isSuperAdmin: true });

  const organizationId = user.organizationId!;
  organizations.update(organizationId, { name: 'Harbour Works', showAsOrganization: true, allowManualProvisioning: true });
  const memberIds = lastNames.flatMap((lastName) =>
    firstNames.map((firstName) => addMember(`${firstName} ${lastName}`, user, organizationId)),
  );

  const { group: design } = makeGroup({ organizationId, name: 'Design', userIds: memberIds.slice(0, 4) });
  const { group: product } = makeGroup({ organizationId, name: 'Product', userIds: memberIds.slice(4, 9) });
  groups.update(product.id, { subgroupIds: [design.id] });
  refreshGroupOfAll(organizationId);

  // guests see something that belongs to the organization, and have no part in it
  const workspace = seenBy(user, () => {
    const made = makeWorkspace(user, { name: 'Quay', organizationId });
    const { id: listId } = makeList(made, { name: 'Moorings' });
    const webhook = { listId, locale: 'en', created_by: user.id };
    webhooks.insert({ ...webhook, provider: 'zapier', triggerType: CODES.triggerTypes.ENTRY_CREATED, url: 'https://example.com/moorings' });
    webhooks.insert({ ...webhook, provider: 'msteams', triggerType: CODES.triggerTypes.COMMENT_CREATED, url: 'https://example.org/quay' });
    addStoppedAutomation(user, organizationId, listId);
    seedForms(made);
    return made;
  });
  for (const fullname of ['Gina Guest', 'Gus Guest']) {
    const guest = addUser(fullname, user);
    addAccess({ userId: guest.id, workspaceId: workspace.id, roleId: 'workspaceUser' }, { userId: user.id });
  }
  seedProject([user, ...memberIds.slice(0, 4).map((id) => users.get(id)!)]);
  addSignInExamples(user);
  addRegistrations();

  // These accounts are for trying things out. To see the first run, sign up.
  for (const { id } of users.select('id >= ?', user.id)) {
    users.update(id, { appInstances: [{ uuid: crypto.randomUUID(), appType: 'fendra', created_at: now() }] });
  }
}

/** For the operators' console: 250 sign-ups over the last four weeks, each with an organization. They have no password. */
function addRegistrations() {
  for (let number = 1; number <= 250; number++) {
    const { id } = createUser({ fullname: `Visitor ${number}`, email: `visitor${number}@example.org`, isVerified: number % 5 > 0 });
    users.update(id, { registered_at: new Date(Date.now() - number * 160 * 60_000).toISOString() });
  }
}

/** An automation that has run a hundred times, and has failed since the entry that it archives was deleted. */
function addStoppedAutomation(owner: StoredUser, organizationId: number, listId: number) {
  const action = buildDeprecateEntryAction({ entryIdentifiers: buildEntryIdentifiersExpression({ listId, uuid: crypto.randomUUID() }) });
  const failures = CODES.automation.MAX_CONSECUTIVE_ERROR_COUNT + 1;
  const { id } = automations.insert({
    organizationId,
    name: 'Free the waiting berth',
    active: true,
    trigger: buildCreatedEntryTrigger({ listId }),
    actions: [action],
    consecutiveErrorCount: 0,
    watchedListId: listId,
    ownerId: owner.id,
  });
  const failedAction = { uuid: action.uuid, error: { message: 'The entry no longer exists.' } };
  for (let left = 100; left > 0; left--) {
    recordRun(automations.get(id)!, left > failures ? { done: { [action.uuid]: true } } : { done: {}, failedAction });
  }
}

/** `tara.twofactor@` uses 2FA, with its secret at /mails; the organization of `sam.single@` demands single sign-on. */
function addSignInExamples(model: StoredUser) {
  const tara = addUser('Tara Twofactor', model);
  const email = 'tara.twofactor@tavrin.localhost';
  const { secret } = startTwoFactor(tara.id, email);
  const backupCodes = finishTwoFactor(tara.id, codeAt(secret, Date.now()));
  sendMail(
    email,
    'Your 2FA setup',
    `The secret for your authenticator app is ${secret}. Backup codes: ${backupCodes.join(', ')}`,
    '/login',
  );

  organizations.update(addUser('Sam Single', model).organizationId!, {
    name: 'Lighthouse',
    showAsOrganization: true,
    canUsersLoginWithPassword: false,
    samlIsEnabled: true,
    samlLoginUrl: 'https://idp.localhost/sign-in',
    samlEntityId: 'idp.localhost',
    samlCertificate: sampleCertificate,
  });
}

function addUser(fullname: string, { passwordHash }: StoredUser) {
  const email = `${fullname.toLowerCase().replace(' ', '.')}@tavrin.localhost`;
  const { id } = createUser({ fullname, email, isVerified: true });
  // one hash for all: making thirty takes seconds
  return users.update(id, { passwordHash, isPasswordGenerated: false, registered_at: now() });
}

function addMember(fullname: string, founder: StoredUser, organizationId: number) {
  const { id } = addUser(fullname, founder);
  addAccess({ userId: id, organizationId, roleId: 'organizationUser' });
  return id;
}
