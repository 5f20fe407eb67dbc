/*
 * These tests check who sees and may do what on lists, workspaces and organizations, and how pages
 * that are already open follow a change. The situation is set up through `ask`, which sends
 * requests as a given user, while the steps under test go through the dialogs. A second person
 * gets a browser context of their own, so that sessions don't mix. Access can come from a list,
 * its workspace or a group, and the tests often give somebody several at once, so the order of the
 * setup requests matters.
 */
import type { Browser, Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { row, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, shareList, type TestList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { addLine, openAs, signIn, titles, waitAfterMove } from '../fixtures/screens';
import { ask, mailedLink, meet, password, signUp, skipFirstRun, type TestService, type TestUser } from '../fixtures/service';

/**
 * The dialog on top is looked up at each use, so the same call reaches a question once it has
 * opened over another dialog. The exact name keeps "Add" from matching "Add a group".
 */
const button = (page: Page, name: string) => topDialog(page).getByRole('button', { name, exact: true }).last();

/**
 * Opens the list as the given user and goes from the dropdown to the full access dialog, which
 * stays open for the caller. The last line waits for a row of that dialog, so callers can use it
 * at once.
 */
async function openMembers(page: Page, user: TestUser, list: TestList) {
  await openAs(page, user, list.path);
  await page.getByTitle('Members', { exact: true }).click();
  await row(page, 'Manage access').click();
  await expect(row(page, 'Open to everybody in the workspace')).toBeVisible();
}

/**
 * Every call makes a new browser context with its own cookies and storage. Closing
 * `page.context()` ends it.
 */
const newPage = async (browser: Browser, { url }: TestService) => (await browser.newContext({ baseURL: url })).newPage();

async function removeRow(page: Page, text: string) {
  // Both lookups expect a single row with this text, so the text must not occur in a second one.
  await row(page, text).hover();
  await row(page, text).getByTitle('Remove').click();
  // This confirms the question. The click needs exactly one such button on the whole page.
  await page.locator('.tavrin-button-danger').click();
}

test("adds, restricts and removes a member and changes the member's role, and the member's open page follows", async ({
  page,
  browser,
  service,
}) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const list = await makeList(ada, { titles: ['Secret plan'] });
  const salary = await makeField(ada, list, 'Salary', 'Number');
  // The number is unusual enough to search the page for. The two titles matter too: the filter
  // "Open" below keeps this entry and drops "Secret plan".
  await makeEntry(ada, list, 'Open day', { [`${salary.uuid}_number`]: 4711 });
  await openMembers(page, ada, list);
  await row(page, 'Add somebody to the list').click();
  await topDialog(page)
    .getByPlaceholder('Name or e-mail address')
    .fill((await ask(zoe, 'GET', 'users/me')).email);
  // The pattern allows an initial in front but nothing after the name: "Z Zoe" matches, "Zoe
  // Admin" does not.
  await row(page, /^\s*Z?\s*Zoe\s*$/).click();
  await expect(row(page, 'Zoe')).toContainText('Admin');
  await expectAccessible(page);

  const other = await newPage(browser, service);
  await openAs(other, zoe, list.path);
  // Two entries and the line for adding are the starting point. The page stays open from here on
  // and must follow each change without a reload.
  await expect(titles(other)).toHaveCount(2);
  await expect(addLine(other)).toBeVisible();

  await row(page, 'Zoe').click();
  await row(page, 'Viewer').click();
  await expectAccessible(page);
  await row(page, 'Restrictions').click();
  await row(page, 'Some fields').click();
  await row(page, 'fields hidden').click();
  await row(page, 'Salary').click();
  await button(page, 'Done').click();
  // The number of all fields is left open, as the list can have more than the one made here.
  await expect(row(page, /1 of \d+ fields hidden/)).toContainText('Salary');
  await row(page, 'Filter').click();
  const filter = page.getByRole('dialog', { name: 'Filter' });
  await filter.getByRole('textbox').fill('Open');
  // The condition is counted once the typed text has been taken over, so the filter is not closed
  // too early.
  await expect(page.getByText('1 condition')).toBeVisible();
  await filter.getByTitle('Close').click();
  await expect(filter).toBeHidden();
  await button(page, 'Back').click();
  // Leaving with unsaved changes brings up the question below. Role, hidden field and filter are
  // saved together by its answer.
  await button(page, 'Back').click();
  await page.getByRole('alertdialog', { name: 'Save your changes?' }).getByRole('button', { name: 'Save' }).click();
  await expect(row(page, 'Zoe')).toContainText('Viewer (Some entries, Some fields)');

  await expect(titles(other)).toHaveText(['Open day']);
  await expect(addLine(other)).toBeHidden();
  await waitAfterMove(other);
  await titles(other).click();
  await expect(other.getByRole('heading', { name: 'Open day' })).toBeVisible();
  // Neither the name of the field nor its value may remain, with or without a separator: the
  // pattern finds both "4711" and "4,711".
  await expect(other.getByText(/Salary|4,?711/)).toHaveCount(0);

  // The page must also follow without an offline copy.
  await other.getByRole('button', { name: 'List settings' }).click();
  await row(other, 'Available offline').click();
  await expect(row(other, 'Available offline')).toHaveAttribute('aria-checked', 'false');
  await other.keyboard.press('Escape');

  // Admins cannot be restricted, so saving needs a confirmation. Cancelling it sends no request.
  await row(page, 'Zoe').click();
  await row(page, 'Can change the list').click();
  await button(page, 'Save').click();
  await expect(page.getByText('Remove the restrictions?')).toBeVisible();
  await button(page, 'Cancel').click();
  // Cancelling has kept the chosen role in the dialog, so the same button can be pressed again,
  // and this time the question is confirmed.
  await button(page, 'Save').click();
  await button(page, 'Remove restrictions').click();
  await expect(titles(other)).toHaveCount(2);
  // The hidden value comes back as well as the second entry, now written with a separator.
  await expect(other.getByText('4,711').first()).toBeVisible();

  await removeRow(page, 'Zoe');
  await expect(row(page, 'Zoe')).toBeHidden();
  // With her access gone, the open page must lose the entries too.
  await expect(titles(other)).toHaveCount(0);
  await other.context().close();
});

test('the members of a list show from whom a former group has hidden a field, until somebody shows it', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const userUUID = await meet(ada, zoe);
  const list = await makeList(ada);
  const salary = await makeField(ada, list, 'Salary', 'Number');
  await ask(ada, 'PUT', `lists/${list.id}/visibility`, { visibility: 1 });
  const organization = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
  await ask(ada, 'POST', `${organization}/members`, { userId: zoe.id });
  const { group } = await ask(ada, 'POST', `${organization}/groups`, { name: 'Interns' });
  await ask(ada, 'POST', `${organization}/groups/${group.id}/users`, { userId: zoe.id });
  // A deny list names what is hidden, so every field but Salary stays visible.
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [salary.id] };
  await ask(ada, 'POST', `lists/${list.id}/accesses`, { groupUUID: group.uuid, roleId: 'readOnlyListUser', elementRestrictions });
  // The group goes, but what it has hidden stays with its former members. This is the state that
  // the dialog has to explain.
  await ask(ada, 'DELETE', `${organization}/groups/${group.id}`);
  // Zoe gets her access to the workspace only now. The role shown below comes from here, and the
  // restriction from the deleted group.
  await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID, roleId: 'workspaceUser' });

  await openMembers(page, ada, list);
  await expect(row(page, 'Zoe')).toContainText('Editor (Some fields)');
  await row(page, 'Zoe').click();
  await row(page, 'Restrictions').click();
  await expect(row(page, 'fields hidden')).toContainText('Salary');
  await row(page, 'Some fields').click();
  // Clicking the chosen "Some fields" has taken the restriction off, so its detail row must go as
  // well.
  await expect(row(page, 'fields hidden')).toHaveCount(0);
  await button(page, 'Back').click();
  // Zoe has no access of her own to this list so far, so the dialog offers Add where it has Save
  // for an existing one.
  await button(page, 'Add').click();
  // The pattern is fixed at the end, so "Editor (Some fields)" would fail.
  await expect(row(page, 'Zoe')).toHaveText(/Editor\s*$/);
  // The question is put to the server as Zoe, because the dialog only shows what Ada's client
  // believes.
  await expect.poll(() => ask(zoe, 'GET', `lists/${list.id}/elements`)).toContainEqual(expect.objectContaining({ name: 'Salary' }));
});

// The group has no title and is there to limit the settings below to its test. Reading the copied
// link back needs the clipboard permissions.
test.describe(() => {
  test.use({ colorScheme: 'dark', permissions: ['clipboard-read', 'clipboard-write'] });

  test('publishes a list, which opens by a link with a password until the link expires', async ({ page, browser, service }) => {
    // This triples the time limit, which the long wait for the preview frame below needs.
    test.slow();
    const ada = await signUp(service, 'Ada');
    const list = await makeList(ada, { titles: ['Open day'] });
    const providerData = { name: 'Last year', password: 'old', expires_at: '2020-01-01T00:00:00Z' };
    // This access is made by a request so that it has expired from the start.
    const { access: expired } = await ask(ada, 'POST', `lists/${list.id}/accesses`, { provider: 'PASSWORD', providerData });
    await openMembers(page, ada, list);
    await expect(row(page, 'Last year')).toContainText('Expired on');
    await row(page, 'Add a link with a password').click();
    await expect(button(page, 'Create')).toBeDisabled();
    // The input can carry either label. The name contains characters of markup, which the row must
    // later show as they are.
    await page
      .getByLabel('Who is the link for?')
      .or(page.getByLabel('Name', { exact: true }))
      .last()
      .fill('Press <b>& co');
    await page.getByPlaceholder('Password').fill('sesame');
    await row(page, 'Expires').click();
    await row(page, 'On a date').click();
    // The calendar row is recognized by a year, any four digits in a row.
    await row(page, /\d{4}/).click();
    await button(page, 'Done').click();
    await expect(button(page, 'Create')).toBeEnabled();
    // The date chosen before is replaced, so the dialog must also allow changing from a date to a
    // period.
    await row(page, 'Expires').click();
    await row(page, '7 days').click();
    await expectAccessible(page);
    await button(page, 'Create').click();
    await expect(row(page, 'Press <b>& co')).toContainText('Expires on');
    await row(page, 'Press').getByTitle('Copy the link').click();
    const link = await page.evaluate(() => navigator.clipboard.readText());

    const guest = await newPage(browser, service);
    const tryPassword = async (text: string) => {
      await guest.getByLabel('Password', { exact: true }).fill(text);
      await guest.keyboard.press('Enter');
    };
    // The password is right here, so only the expiry can be the reason for the refusal.
    await guest.goto(`/pw/${expired.uuid}`);
    await tryPassword('old');
    await expect(guest.getByText('This link has expired.')).toBeVisible();
    await guest.goto(link);
    // The wrong password comes first, as the form must still accept the right one after a failure.
    await tryPassword('wrong');
    await expect(guest.getByText('The password is wrong.')).toBeVisible();
    await tryPassword('sesame');
    await expect(titles(guest)).toHaveText(['Open day']);
    await guest.getByTitle('Activity').last().click();
    await expect(topDialog(guest).getByText('Nothing has happened yet')).toBeVisible();
    // The guest has a home screen, but one without the means to make a workspace or to keep files.
    await guest.goto('/');
    await expect(guest.getByText('Shared with me')).toBeVisible();
    await expect(guest.getByRole('button', { name: 'New workspace' })).toHaveCount(0);
    await expect(guest.getByRole('link', { name: 'My files' })).toHaveCount(0);
    await guest.getByTitle('Search').first().click();
    // The search must work for a guest too, and "open" must find "Open day" despite its capital
    // letter.
    await guest.keyboard.type('open');
    await expect(row(guest, 'Open day')).toBeVisible();
    await guest.context().close();

    await row(page, 'Publish the list').click();
    await row(page, 'Published').click();
    await button(page, 'Publish').click();
    // The role can be chosen only after the publishing has gone through, so the test waits for the
    // row to lose `disabled`.
    await expect(row(page, 'Role of visitors')).not.toHaveAttribute('disabled');
    await row(page, 'Role of visitors').click();
    await row(page, 'Contributor').click();
    await button(page, 'Save').click();
    await expect(row(page, 'Role of visitors')).toContainText('Contributor');
    await row(page, 'Share the link').click();
    // the frame starts a second client from another host, without any cached files
    await expect(page.frameLocator('.tavrin-publish-preview-dialog__frame').getByText('Open day')).toBeVisible({ timeout: 90_000 });
    await row(page, 'Filters').click();
    // Switching the filters off must show up in the code for embedding.
    await expect(row(page, '<iframe')).toContainText('hide=filters');

    const visitor = await newPage(browser, service);
    // The visitor comes with neither session nor password, so the published link has to be enough.
    await visitor.goto((await row(page, 'Open the link').getAttribute('href')) as string);
    await expect(titles(visitor)).toHaveText(['Open day']);
    await visitor.context().close();
  });
});

test('adds a new group and an invited user to a workspace, and changes the owner of a list', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  await ask(ada, 'PUT', `organizations/${organizationId}/permissions`, { allowManualProvisioning: true });
  const list = await makeList(ada);
  await shareList(ada, list, zoe);
  await openMembers(page, ada, list);

  await row(page, 'Add a group').click();
  await row(page, 'New group').click();
  await topDialog(page).getByPlaceholder('Name').fill('Design');
  await page.keyboard.press('Enter');
  // The new group is a member right after it was made, with the same first role as a person who is
  // added.
  await expect(row(page, 'Design')).toContainText('Admin');
  await row(page, 'Add somebody to the list').click();
  await topDialog(page).getByPlaceholder('Name or e-mail address').fill('ivy@example.com');
  // Nobody has this address yet, so the dialog offers an invitation instead of a person.
  await row(page, 'Invite ivy').click();
  // wait for the focus, or it would move out of the next input while the test types
  await expect(topDialog(page).getByLabel('E-mail address', { exact: true })).toBeFocused();
  await topDialog(page).getByLabel('Full name').fill('Ivy Green');
  await button(page, 'Send invitation').click();
  await expect(row(page, 'Ivy Green')).toContainText('Not signed up yet');

  await row(page, 'Transfer ownership').click();
  await expect(row(page, 'Zoe')).toBeVisible();
  // Somebody who has not signed up yet can't become the owner. Waiting for Zoe first makes sure
  // that the people are loaded, or Ivy would be missing for the wrong reason.
  await expect(row(page, 'Ivy')).toBeHidden();
  await row(page, 'Zoe').click();
  await button(page, 'OK').click();
  await expect(row(page, 'Zoe')).toContainText('Owner');
  // Ada has just given the list away, so she can't transfer it a second time.
  await expect(row(page, 'Transfer ownership')).toBeHidden();

  // The list has a new owner, but the workspace is still Ada's, so the requests below go on in her
  // name.
  await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID: await meet(ada, zoe) });
  await page.goto(`/w/${(await ask(ada, 'GET', `workspaces/${list.workspaceId}`)).shortId}`);
  await page.locator('tavrin-workspace-users-dialog-toggle button').first().click();
  await row(page, 'Add a group').click();
  // The group was made in a list's dialog, and must be on offer for the workspace as well.
  await row(page, 'Design').click();
  await row(page, 'Zoe').click();
  await row(page, 'Viewer').click();
  await button(page, 'Save').click();
  await expect(row(page, 'Zoe')).toContainText('Viewer');
  await expectAccessible(page);
  await removeRow(page, 'Design');
  const held = async () => (await ask(ada, 'GET', `workspaces/${list.workspaceId}/accesses`)).accesses;
  // The array must match in length too. Apart from the owner only Zoe's access is left, which
  // proves that the one of the group is gone.
  await expect.poll(held).toMatchObject([{ roleId: 'workspaceOwner' }, { roleId: 'readOnlyWorkspaceUser' }]);
});

test('a user joins an organization by its invitation, and lets it manage the account', async ({ page, service }) => {
  const ada = await signUp(service, 'Ada');
  const organization = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
  const email = 'joiner@example.com';
  const { user } = await ask(ada, 'POST', `${organization}/members/invites`, { email, name: 'Jo' });
  await page.goto((await mailedLink(service, email)).href);
  await page.getByPlaceholder('Password').first().fill(password);
  // The first attempt differs on purpose. The form must stay open and accept the corrected second
  // input.
  await page.getByPlaceholder('Password').last().fill('another1');
  await button(page, 'Continue').click();
  await expect(page.getByText('The two passwords differ')).toBeVisible();
  await page.getByPlaceholder('Password').last().fill(password);
  await page.keyboard.press('Enter');
  await expect(page).toHaveURL(/\/login/);

  // Signing in by a request shows that the password typed in the page has been stored.
  const { token } = await ask(ada, 'POST', 'auth/login', { emailOrUsername: email, password });
  // Ada's request function is used again with another authorization header, so that `jo` acts
  // under his own token.
  const request: TestUser['request'] = (method, path, body) => ada.request(method, path, body, { authorization: `Bearer ${token}` });
  const jo = { id: user.id, token, request };
  await skipFirstRun(jo);
  await signIn(page, jo);
  await ask(ada, 'POST', `${organization}/acquisition`, { userId: user.id });
  // The same address has now got a second mail, whose link belongs to the request above.
  await page.goto((await mailedLink(service, email)).href);
  // The space at the end makes this wrong. Further down, "Manage My Account" is accepted, so
  // capital letters don't matter but an extra character does.
  await page.getByPlaceholder('manage my account').fill('manage my account ');
  await row(page, 'Join the organization').click();
  await expect(page.getByText('Type the words exactly')).toBeVisible();
  await page.getByPlaceholder('manage my account').fill('Manage My Account');
  await row(page, 'Join the organization').click();
  await button(page, 'OK').click();
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
  // The account must now belong to Ada's organization, as the server sees it.
  expect(`organizations/${(await ask(jo, 'GET', 'users/me')).organizationId}`).toBe(organization);
});

test('the members dropdown changes a role while offline, and removes a member', { tag: '@offline' }, async ({ page, service }) => {
  // The page runs through this network, while `ask` talks to the service directly. Going offline
  // therefore cuts off the page but not the setup or the checks.
  const network = await startNetwork(service.url);
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const list = await makeList(ada);
  await shareList(ada, list, zoe);
  const roles = async () => (await ask(ada, 'GET', `lists/${list.id}/accesses`)).accesses.map(({ roleId }: { roleId: string }) => roleId);
  await openAs(page, ada, network.url + list.path);
  await page.getByTitle('Members', { exact: true }).click();
  await row(page, 'Zoe').click();
  // The role is chosen while the page is online and saved when it no longer is.
  await row(page, 'Commenter').click();
  await goOffline(page, network);
  await button(page, 'Save').click();
  // The new role shows at once, before the server knows of it.
  await expect(row(page, 'Zoe')).toContainText('Commenter');
  await row(page, 'Add somebody to the list').click();
  await topDialog(page).getByPlaceholder('Name or e-mail address').fill('somebody@example.com');
  // Searching for people needs the server. This must end in a message, not in an empty result.
  await expect(topDialog(page).getByRole('alert')).toHaveText('The people could not be loaded.');
  await topDialog(page).getByRole('button', { name: 'Close' }).click();
  network.mend();
  // Nobody saves again. The waiting change is sent by itself once the network is back.
  await expect.poll(roles).toEqual(['listOwner', 'commentOnlyListUser']);
  await expectAccessible(page);

  // The owner can't be removed, so her row has no button for it.
  await expect(row(page, 'Ada').getByTitle('Remove')).toHaveCount(0);
  await removeRow(page, 'Zoe');
  await expect.poll(roles).toEqual(['listOwner']);
  network.close();
});

test('members can leave a list, unless they would see more of it afterwards', async ({ page, browser, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const userUUID = await meet(ada, zoe);
  const list = await makeList(ada);
  const { workspaceId } = await ask(ada, 'GET', `lists/${list.id}`);
  await ask(ada, 'PUT', `lists/${list.id}/visibility`, { visibility: 1 });
  await shareList(ada, list, zoe);
  await openMembers(page, zoe, list);
  // `toBeAttached` is enough, as the button need not be visible before the pointer is over the
  // row.
  await expect(row(page, 'Zoe').getByTitle('Remove')).toBeAttached();

  // the workspace now gives her more than the list's own access
  const { accesses } = await ask(ada, 'GET', `lists/${list.id}/accesses`);
  const { uuid } = accesses.find(({ userId }: { userId: number }) => userId === zoe.id);
  // She may now only read the list but edit through the workspace. Leaving the list would raise
  // her from "Viewer" to "Editor", so the button must disappear from the open dialog.
  await ask(ada, 'PUT', `lists/${list.id}/accesses/${uuid}`, { roleId: 'readOnlyListUser' });
  await ask(ada, 'POST', `workspaces/${workspaceId}/accesses`, { userUUID, roleId: 'workspaceUser' });
  await expect(row(page, 'Zoe').getByTitle('Remove')).toHaveCount(0);

  const other = await newPage(browser, service);
  await openMembers(other, ada, list);
  // The owner may still remove the list's own access. Zoe's row stays because of the workspace,
  // but now without anything to remove here.
  await removeRow(other, 'Zoe');
  await expect(row(other, 'Zoe').getByTitle('Remove')).toHaveCount(0);
});

test('who removes somebody learns what that person keeps, and can end that too', async ({ page, service }) => {
  const [ada, zoe] = [await signUp(service, 'Ada'), await signUp(service, 'Zoe')];
  const userUUID = await meet(ada, zoe);
  const pay = await makeList(ada, { name: 'Pay' });
  const workspace = `workspaces/${pay.workspaceId}`;
  await ask(ada, 'PUT', `lists/${pay.id}/visibility`, { visibility: 1 });
  // Gives Zoe the stronger role through the workspace and the weaker one on the list. It is called
  // again later, as the test ends both accesses in between.
  const share = async () => {
    await ask(ada, 'POST', `${workspace}/accesses`, { userUUID, roleId: 'workspaceUser' });
    await ask(ada, 'POST', `lists/${pay.id}/accesses`, { userUUID, roleId: 'readOnlyListUser' });
  };
  const question = page.getByRole('alertdialog');
  const box = question.getByRole('checkbox');
  // Opens the question and leaves it open, so that each caller can check its text and decide on
  // the answer.
  const askToRemove = async () => {
    await row(page, 'Zoe').hover();
    await row(page, 'Zoe').getByTitle('Remove').click();
    await expect(question).toContainText('Zoe loses this access');
  };
  // The server is asked as Zoe, which tells whether she can really still open the list.
  const opens = async () => (await zoe.request('GET', `/api/v1/lists/${pay.id}`)).status === 200;

  await share();
  await openMembers(page, ada, pay);
  await askToRemove();
  await expect(question).toContainText('Zoe keeps the role “Editor”');
  // In the dialog of a list, ending the access to the whole workspace has to be chosen. In the
  // workspace's dialog below, the box is ticked from the start.
  await expect(box).not.toBeChecked();
  await expectAccessible(page);
  await question.locator('.tavrin-button-danger').click();
  // Her row changes from "Viewer" to "Editor", because now only the role from the workspace
  // counts.
  await expect(row(page, 'Zoe')).toContainText('Editor');
  // Only the list's own access is given again, as the one to the workspace was never taken away.
  await ask(ada, 'POST', `lists/${pay.id}/accesses`, { userUUID, roleId: 'readOnlyListUser' });
  await expect(row(page, 'Zoe')).toContainText('Viewer');
  await askToRemove();
  await question.getByText('Also remove from the workspace').click();
  await question.locator('.tavrin-button-danger').click();
  await expect(row(page, 'Zoe')).toHaveCount(0);
  await expect.poll(opens).toBe(false);

  await share();
  await page.goto(`/w/${(await ask(ada, 'GET', workspace)).shortId}`);
  await page.locator('tavrin-workspace-users-dialog-toggle button').first().click();
  await askToRemove();
  await expect(question).toContainText('Also remove from Pay');
  await expect(box).toBeChecked();
  await question.locator('.tavrin-button-danger').click();
  // The box was left ticked, so one answer ends the access to the workspace and the one to the
  // list.
  await expect.poll(opens).toBe(false);

  const organization = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
  await ask(ada, 'POST', `${organization}/members`, { userId: zoe.id });
  const { group } = await ask(ada, 'POST', `${organization}/groups`, { name: 'Staff' });
  await ask(ada, 'POST', `${organization}/groups/${group.id}/users`, { userId: zoe.id });
  // The group can read the workspace, and Zoe may edit it by the access after this one. Removing
  // hers leaves the weaker role.
  await ask(ada, 'POST', `${workspace}/accesses`, { groupUUID: group.uuid, roleId: 'readOnlyWorkspaceUser' });
  await ask(ada, 'POST', `${workspace}/accesses`, { userUUID, roleId: 'workspaceUser' });
  await askToRemove();
  await expect(question).toContainText('Zoe keeps the role “Viewer” through a group.');
  // What remains comes from a group, so there is no offer to end it along with her own access.
  await expect(box).toHaveCount(0);

  const salary = await makeField(ada, pay, 'Salary', 'Number');
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [salary.id] };
  // Zoe now has three accesses: this one without Salary, her own to the workspace, and the one of
  // the group.
  await ask(ada, 'POST', `lists/${pay.id}/accesses`, { userUUID, roleId: 'listUser', elementRestrictions });
  await openMembers(page, ada, pay);
  await askToRemove();
  await question.getByText('Also remove from the workspace').click();
  // This ends the first two of them. "Viewer" below then comes from the group, and "Some fields"
  // from the access that was just removed.
  await question.locator('.tavrin-button-danger').click();
  // only the group is left, and the field stays hidden
  await expect(row(page, 'Zoe')).toContainText('Viewer (Some fields)');
});
