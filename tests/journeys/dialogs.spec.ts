/*
 * Walks through dialogs for invitations, fields, filters, imports and publishing, and runs the
 * accessibility check on many of them while they are open. The tests create accounts and lists
 * through the service's API, operate the page, and read the outcome from the page or from the API.
 * `button` searches the topmost dialog, so the order of the clicks decides which dialog a name
 * refers to. whileChangesFail and discardFailure work together for failed writes: one fakes the
 * server's error while a step runs, the other checks and dismisses the message, and the action is
 * then repeated against the real service.
 */
import type { Page } from '@playwright/test';
import { strToU8, zipSync } from 'fflate';
import { buildMatchedEntryTrigger } from '../../src/shared/automations/steps';
import { TavrinErrorCodes } from '../../src/shared/errorCodes';
import { expectAccessible } from '../fixtures/accessibility';
import { clickAndWait, openDialogs, topDialog } from '../fixtures/dialogs';
import { openEdition, urlOf } from '../fixtures/editions';
import { makeFilledList } from '../fixtures/filledList';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { withoutSharedWorker } from '../fixtures/network';
import { makeNotebook } from '../fixtures/notebook';
import { clientRuns, details, field, openAs, phone, signIn } from '../fixtures/screens';
import { ask, mailedLink, makeOperator, signUp } from '../fixtures/service';

/** Finds dialogs by name, in journeys through dialogs that no other journey opens. */
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true });
/**
 * The locator is resolved when it is used, so it follows whichever dialog is on top at that
 * moment. `exact` keeps "Change" from matching "Change a field"; for a regular expression it has
 * no effect.
 */
const button = (page: Page, name: string | RegExp) => topDialog(page).getByRole('button', { name, exact: true });

// Triples the timeout of each test in the file, since the journeys pass through many dialogs.
test.beforeEach(() => test.slow());

test('an invited user chooses a password and signs in with it', async ({ page, service }) => {
  const ada = await signUp(service);
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  const path = `organizations/${organizationId}`;
  // The order matters: Ada becomes an operator before she sends the admin request, and the
  // permission for manual provisioning is set before Bob is added.
  await makeOperator(ada);
  await ada.request('PUT', `/api/internal/admin/${path}`, { showAsOrganization: true });
  await ask(ada, 'PUT', `${path}/permissions`, { allowManualProvisioning: true });
  // Ada's id makes the address differ between runs, so mailedLink looks for the mail of this
  // invitation.
  const email = `bob.${ada.id}@example.com`;
  await ask(ada, 'POST', `${path}/users`, { name: 'Bob <b>Bold</b>', email });

  await page.goto('/register');
  await page.getByRole('button', { name: 'What makes a good password' }).click();
  await expect(dialog(page, 'Password')).toContainText('8 characters');
  await expectAccessible(page);

  const link = String(await mailedLink(service, email, '/organization-invite'));
  await page.goto(link);
  const invitation = dialog(page, 'Accept the invitation');
  const [password, repetition] = ['Choose your password', 'Repeat the password'].map((name) => invitation.getByRole('textbox', { name }));
  // Both values break the length rule and also differ from each other. The difference is reported
  // first; once both are "short", with 5 characters, the rule of 8 characters shows up.
  await password.fill('short');
  await repetition.fill('other');
  await page.keyboard.press('Enter');
  await expect(invitation.getByRole('alert')).toHaveText('The two passwords differ');
  await repetition.fill('short');
  await page.keyboard.press('Enter');
  await expect(invitation.getByRole('alert')).toContainText('8 characters');
  await expectAccessible(page);
  await password.fill('engine1843');
  await repetition.fill('engine1843');
  await button(page, 'Continue').click();
  await expect(page.getByLabel('E-mail or user name')).toHaveValue(email);
  // the link works once, and then leads to the sign-in
  await page.goto(link);
  await page.getByLabel('E-mail or user name').fill(email);
  await dialog(page, 'Sign in').getByRole('textbox', { name: 'Password' }).fill('engine1843');
  await page.keyboard.press('Enter');
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
});

test('edits a text field as Markdown and as formatted text', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 1);
  const [entry] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { limit: 1 });
  const outline = await makeView(ada, list, 18, 'Outline');
  await signIn(page, ada);

  await test.step('a view whose fields are missing still opens a linked entry', async () => {
    // Replaces the path up to the question mark and keeps the query: /c/abc?x=1 would become
    // /i/abc/def?x=1, which opens the entry def in the outline view.
    await page.goto(outline.replace(/^\/c\/[^?]+/, `/i/${list.shortId}/${entry.shortId}`));
    await expect(page.getByRole('button', { name: 'Add to the list' })).toBeVisible();
  });
  await field(page, 'Notes').getByRole('button', { name: 'Edit in a large window' }).click();
  await button(page, 'Plain text').click();
  await button(page, 'Markdown').click();
  await button(page, 'How markdown is written').click();
  // The search has to narrow the help: "head" keeps Heading 1 and hides Struck out.
  await dialog(page, 'How markdown is written').getByRole('textbox').fill('head');
  await expect(page.getByText('Heading 1')).toBeVisible();
  await expect(page.getByText('Struck out')).toBeHidden();
  await expectAccessible(page);
  await button(page, 'Close').click();

  const text = dialog(page, 'Notes').getByRole('textbox');
  await text.click();
  await page.keyboard.press('Control+a');
  // Mixes bold Markdown with an HTML tag. The checks after the change to formatted text expect a
  // single bold element that holds just the word Fragile.
  await page.keyboard.type('**Fragile** <img src=x onerror=alert(1)> ');
  await button(page, 'Embed a page').click();
  await expectAccessible(page);
  // An address that would run a script has to be refused. The dialog stays open with its alert, so
  // Escape is needed to leave it.
  await dialog(page, 'Embed a page').getByRole('textbox').fill('javascript:alert(1)');
  await page.keyboard.press('Enter');
  await expect(dialog(page, 'Embed a page').getByRole('alert')).toBeVisible();
  await page.keyboard.press('Escape');
  await button(page, 'Add a picture').click();
  await expect(dialog(page, 'Add a picture').getByRole('textbox').first()).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  await button(page, 'Markdown').click();
  await button(page, 'Formatted text').click();
  // The change from Markdown to formatted text asks for a confirmation. It has the role
  // alertdialog, so it is looked up by that role.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).click();
  await expect(text.locator('strong, b')).toHaveText('Fragile');
  await button(page, 'Done').click();
  await expect(field(page, 'Notes').locator('strong, b')).toHaveText('Fragile');

  await details(page).getByRole('tab', { name: 'Changes' }).click();
  // Formatted text is stored with tags, and the list of changes must not show them to the reader.
  await expect(details(page).locator('.tavrin-system-activity', { hasText: 'changed Notes' })).not.toContainText('<p>');
});

test('restores a deleted field, and searches for a list icon', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 1);
  const elements: { id: number; name: string }[] = await ask(ada, 'GET', `lists/${list.id}/elements`);
  // Two fields are removed because the dialog is used both ways: Hours is restored and Budget is
  // deleted for good. That leaves no removed field, which the text checked below confirms.
  for (const name of ['Hours', 'Budget']) {
    await ask(ada, 'DELETE', `lists/${list.id}/elements/${elements.find((element) => element.name === name)!.id}`);
  }
  await openAs(page, ada, `/c/${list.shortId}`);
  await page.getByRole('button', { name: 'List settings' }).click();
  await button(page, 'Fields').click();
  await button(page, 'Removed fields').click();
  const removed = dialog(page, 'Removed fields');
  await expectAccessible(page);
  const row = (name: string) => removed.locator('.tavrin-ui-list__row', { hasText: name });
  await row('Hours').getByRole('button', { name: 'Restore' }).click();
  await row('Budget').getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(removed).toContainText('No field has been removed.');
  await page.keyboard.press('Escape');
  await expect(topDialog(page).getByRole('group', { name: 'Hours' })).toBeVisible();

  await button(page, 'Settings').click();
  await button(page, 'More').click();
  await page.getByRole('searchbox', { name: 'Find an icon' }).fill('tickets');
  // Once the anchor is gone the search has taken effect, so the accessibility check sees the
  // narrowed choice.
  await expect(button(page, 'anchor')).toBeHidden();
  await expectAccessible(page);
  await button(page, 'tickets plane').click();
  // The click doesn't wait for the service, so the saved icon is polled. The button is named with
  // a space, the class with a hyphen.
  await expect.poll(async () => (await ask(ada, 'GET', `lists/${list.id}`)).iconClassNames).toContain('tickets-plane');
});

test('opens the settings of every type of field', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 1);
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${list.id}`);
  // The field refers to the list's own uuid, so no second list is needed for a field of type
  // References.
  await makeField(ada, list, 'Lent with', 'References', { childListUUID, multiple: true });
  await openAs(page, ada, `/c/${list.shortId}`);
  await page.getByRole('button', { name: 'List settings' }).click();
  await button(page, 'Fields').click();
  await button(page, 'Add a field').click();
  const creation = dialog(page, 'New field');
  // The first row of the creation dialog shows the current type and opens the choice of types.
  // Each round replaces the type of the same unsaved field, so its settings can be checked without
  // creating seven fields.
  for (const type of ['Date', 'Labels', 'People', 'References', 'Formula', 'Subentries', 'Aggregation']) {
    await creation.locator('.tavrin-ui-list__row--selectable').first().click();
    // the list of the previous iteration may still be closing
    await topDialog(page).getByText(type, { exact: true }).click();
    await expect(creation.locator('.tavrin-ui-list__row--selectable').first()).toContainText(type);
    await expectAccessible(page);
  }
  // The loop ends with Aggregation, so this is the type of the field that is created.
  await button(page, 'Create').click();
  await expect(topDialog(page).getByText('Formula', { exact: true })).toBeVisible();
});

test('filters entries by every type of field, then sets each field in all of them', async ({ page, service }) => {
  const ada = await signUp(service);
  // The second argument makes two entries, which the name of the "2 tasks" button and the sum at
  // the end depend on.
  const list = await makeFilledList(ada, 2);
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${list.id}`);
  await makeField(ada, list, 'Lent with', 'References', { childListUUID, multiple: true });
  await makeField(ada, list, 'Parts', 'Subentries');
  await makeField(ada, list, 'Tree', 'Hierarchy');
  await openAs(page, ada, `/c/${list.shortId}`);

  await page.getByRole('button', { name: '2 tasks' }).click();
  // The conditions are added without values. What counts here is that a group with the field's
  // name appears for each type, and that the dialog stays accessible with all of them open.
  for (const name of ['Due', 'Owner', 'Budget', 'Ready', 'Website', 'Lent with', 'Parts', 'Tree']) {
    await button(page, 'Add a condition').click();
    await button(page, name).click();
    await expect(dialog(page, 'Filter').getByRole('group').filter({ hasText: name }).first()).toBeVisible();
  }
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  await expect(dialog(page, 'Filter')).toBeHidden();

  await page.getByRole('button', { name: 'List settings' }).click();
  await button(page, 'Set a value in all shown tasks').click();
  const change = dialog(page, 'Change a field');
  // Switches the field inside one dialog without applying anything. Budget comes last, because the
  // value that is filled in after the loop is meant for it.
  for (const name of ['Stage', 'Due', 'Owner', 'Ready', 'Website', 'Lent with', 'Parts', 'Budget']) {
    await change.getByRole('button', { name: /^Field/ }).click();
    await button(page, name).click();
    await expect(change.getByRole('button', { name: /^Field/ })).toContainText(name);
    await expectAccessible(page);
  }
  // Budget takes numbers, so "a lot" has to keep the change from being applied.
  await change.getByRole('textbox', { name: 'Value' }).fill('a lot');
  await expect(button(page, 'Change')).toBeDisabled();
  await change.getByRole('textbox', { name: 'Value' }).fill('7.5');
  await button(page, 'Change').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).click();
  await expect(dialog(page, 'Change a field')).toBeHidden();
  await page.keyboard.press('Escape');
  // Two entries with 7.5 each add up to 15.00, which shows that the change reached both of them.
  await expect(page.getByRole('button', { name: /^Budget: 15.00/ })).toBeVisible();
});

test('a guest switches to the other organization, links a file to an entry and turns its checklist into entries', async ({
  page,
  service,
}) => {
  const [ada, bob] = [await signUp(service), await signUp(service, 'Bob')];
  // Bob owns the list and shares it with Ada below, which makes her a guest in his organization.
  const list = await makeList(bob);
  await makeField(bob, list, 'Papers', 'Files');
  // The checklist item Crate ends up in this field when it is turned into an entry.
  await makeField(bob, list, 'Parts', 'Subentries');
  const entry = await makeEntry(bob, list, 'Ship');
  await ask(bob, 'PUT', `lists/${list.id}/entries/${entry.id}/checklists`, {
    checklists: [{ uuid: crypto.randomUUID(), name: 'Load', items: [{ uuid: crypto.randomUUID(), text: 'Crate', checked: false }] }],
  });
  await shareList(bob, list, ada);
  await signIn(page, ada);
  await page.getByRole('button', { name: 'Lists and views' }).click();
  // All workspaces are shown until she chooses an organization, and the settings ask for one that she manages.
  const errands = page.getByRole('main').getByText('Errands');
  await expect(errands).toBeVisible();
  await button(page, /^All organizations/).click();
  await expectAccessible(page);
  await button(page, 'Organization settings').click();
  // Ada doesn't manage Bob's organization, so it must not be offered here.
  await expect(topDialog(page)).not.toContainText('Bob');
  await button(page, 'Ada').click();
  await expect(topDialog(page)).toContainText('Sign-in and security');
  await page.keyboard.press('Escape');

  // The button's name joins the organization and its number of members, hence the pattern. This
  // click chooses Ada's own organization, which hides Bob's list; the next click on the same name
  // opens the choice again for the way back.
  await button(page, /^Ada\s+1 member/).click();
  await expect(page.getByText('You have no workspace yet').first()).toBeVisible();
  await button(page, /^Ada\s+1 member/).click();
  await button(page, /^All organizations/).click();
  await expect(errands).toBeVisible();

  await page.goto(`/i/${list.shortId}/${entry.shortId}`);
  await field(page, 'Papers').getByRole('button', { name: 'Add files' }).click();
  await button(page, 'Link to a file').click();
  const link = dialog(page, 'Link to a file');
  await link.getByRole('textbox').fill('javascript:alert(1)');
  await page.keyboard.press('Enter');
  await expect(link.getByRole('alert')).toBeVisible();
  await expectAccessible(page);
  // The refused address leaves the dialog open, and fill replaces the old text, so the same box
  // takes the second address.
  await link.getByRole('textbox').fill('https://example.com/plan.pdf');
  await page.keyboard.press('Enter');
  await expect(field(page, 'Papers')).toContainText('plan.pdf');

  await details(page).getByRole('button', { name: 'Change the checklist' }).click();
  await expectAccessible(page);
  await button(page, 'Turn into entries').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(field(page, 'Parts')).toContainText('Crate');
});

/**
 * A Word file is a zip archive of XML parts. This one has just the main part with a single
 * paragraph, which is enough for the import to find the text "Dear guests".
 */
const wordDocument = zipSync({
  'word/document.xml': strToU8(
    '<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>Dear guests</w:t></w:r></w:p></w:body></w:document>',
  ),
});

test('imports a Word document into a block, edits it in a window, opens it in the side panel and moves it to another page', async ({
  page,
  service,
}) => {
  const mara = await signUp(service, 'Mara');
  const notebook = await makeNotebook(mara);
  const path = await notebook.addPage('Harbour', ['first', 'second']);
  await notebook.addPage('Archive');
  await openEdition(page, service, mara, 'quillory', path);
  // Finds a row by part of its text and searches anew at each use. After an edit, a block can
  // therefore be found by its new text.
  const block = (text: string) => page.getByRole('article').locator('.tavrin-outline-view__row', { hasText: text });
  const choose = async (text: string, action: string) => {
    await block(text).getByRole('button', { name: 'Block actions' }).click({ button: 'right' });
    await button(page, action).click();
  };

  await block('first').click();
  await page.keyboard.press('End');
  // The command must not remain in the block: the imported text takes its place, and "first
  // /import" ends up as "first Dear guests". Enter is pressed after the suggestion is visible,
  // since before that it would be an ordinary key in the block.
  await page.keyboard.type(' /import');
  await expect(page.locator('.tavrin-ui-autocomplete')).toContainText('Import a Word document');
  await page.keyboard.press('Enter');
  const file = dialog(page, 'Import a Word document').locator('input[type=file]').first();
  const mimeType = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
  // Three files go through the same input. The first is refused for its format, the second has the
  // right name but content that isn't a Word document, and the third is imported.
  await file.setInputFiles({ name: 'letter.pdf', mimeType: 'application/pdf', buffer: Buffer.from('no document') });
  await expect(page.locator('.tavrin-ui-toast')).toContainText('formats: .docx');
  await file.setInputFiles({ name: 'letter.docx', mimeType, buffer: Buffer.from('no document') });
  await expect(topDialog(page).getByRole('alert')).toContainText('could not be read');
  await expectAccessible(page);
  await file.setInputFiles({ name: 'letter.docx', mimeType, buffer: Buffer.from(wordDocument) });
  await expect.poll(notebook.read).toContain('  first Dear guests');
  await page.keyboard.press('Escape');

  await choose('second', 'Markdown editor');
  await dialog(page, 'Markdown editor').getByRole('textbox').click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' and **more**');
  await expectAccessible(page);
  await button(page, 'Done').click();
  // The row shows the formatted text, so the block is now looked up without the asterisks that
  // were typed.
  await choose('second and more', 'Open in the side panel');
  const panel = page.getByRole('region', { name: 'Side panel' });
  await expect(panel.getByText('second and more')).toBeVisible();
  await expectAccessible(page);
  await panel.getByRole('button', { name: 'Remove' }).click();
  await expect(panel).toBeHidden();
  await choose('second and more', 'Move block');
  await expectAccessible(page);
  await button(page, 'Archive').click();
  // Pages stand at the start of a line and their blocks are indented by two spaces. The moved
  // block is now below Archive, and its Markdown source still has the asterisks.
  await expect.poll(notebook.read).toEqual(['Harbour', '  first Dear guests', 'Archive', '  second and **more**']);
});

/** Lets all requests that write to the path fail during the step. */
async function whileChangesFail(page: Page, path: RegExp, step: () => Promise<void>) {
  // The status is needed twice, as the status of the response and inside its body, so it is split
  // off here and added to the body again.
  const { statusCode: status, ...error } = TavrinErrorCodes.UNKNOWN_ERROR;
  // GET requests go on to the service, so that dialogs can still load their data. Other methods
  // are answered here and don't reach the service, which means that a failed write leaves nothing
  // behind.
  await page.route(path, (route) =>
    route.request().method() === 'GET' ? route.continue() : route.fulfill({ status, json: { error: { statusCode: status, ...error } } }),
  );
  // The step has to wait until the failure is visible. The route is removed as soon as the step
  // returns, and a later request would succeed.
  await step();
  await page.unroute(path);
}

/**
 * Waits until the message is gone, so that it can't cover the dialog below when the next click
 * comes. Discard dismisses the message, and what was typed in the form stays.
 */
async function discardFailure(page: Page, text: string) {
  await expect(page.getByRole('alertdialog')).toContainText(text);
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click();
  await expect(page.getByRole('alertdialog')).toBeHidden();
}

test('saves, renames and deletes a filter, and retries after errors of the server', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Milk', 'Oat milk', 'Bread'] });
  const stored = async () => (await ask(ada, 'GET', `users/me/lists/${list.id}/filters`)).map(({ name }: { name: string }) => name);
  // whileChangesFail intercepts requests of the page, and those of a shared worker would bypass
  // it. The call comes before the page is opened.
  await withoutSharedWorker(page);
  await openAs(page, ada, list.path);

  await page.getByRole('button', { name: '3 entries' }).click();
  await dialog(page, 'Filter').getByRole('textbox').first().fill('milk');
  await clickAndWait(topDialog(page).getByRole('button', { name: 'Save as…' }), 1);
  const name = topDialog(page).getByRole('textbox', { name: 'Name' });
  await name.fill('Dairy <b>');
  await expectAccessible(page);
  await whileChangesFail(page, /filters/, async () => {
    await button(page, 'Save').click();
    await discardFailure(page, 'The filter “Dairy <b>” could not be saved.');
  });
  // The typed name survives the failure, so saving again needs no new input.
  await expect(name).toHaveValue('Dairy <b>');
  await clickAndWait(button(page, 'Save'), -1);
  // A single name shows that the failed attempt didn't store a filter as well.
  await expect.poll(stored).toEqual(['Dairy <b>']);

  const edit = topDialog(page).getByRole('button', { name: 'Edit' });
  await edit.click();
  await name.fill('Drinks');
  await expectAccessible(page);
  await whileChangesFail(page, /filters/, async () => {
    // Escape leaves the form and tries to save the new name, so the failure appears without a
    // click on a button.
    await page.keyboard.press('Escape');
    await discardFailure(page, 'The filter could not be changed.');
  });
  await expect(name).toHaveValue('Drinks');
  // After the failed change, Back asks what to do with the unsaved name, and Discard returns to
  // the stored "Dairy <b>". Further down, with no failure before it, the same button saves
  // "Drinks" without a question.
  const back = topDialog(page).getByRole('button', { name: 'Back' });
  await clickAndWait(back, 1);
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click();
  await expect(edit).toBeVisible();
  await expect(dialog(page, 'Filter')).toContainText('Dairy <b>');

  await edit.click();
  await name.fill('Drinks');
  await back.click();
  await expect.poll(stored).toEqual(['Drinks']);
  await topDialog(page).getByRole('button', { name: 'Edit' }).click();
  // use the keyboard, because the dialog is still growing and moves the button
  await button(page, 'Delete').press('Enter');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect.poll(stored).toEqual([]);
  // Deleting the filter also stops it from narrowing the list, so all three entries are counted
  // again.
  await expect(page.getByRole('button', { name: '3 entries' })).toBeVisible();
});

test('unfollows a list, removes its offline copy, and publishes one more view', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Milk'] });
  await makeView(ada, list, 0, 'Prices <b>');
  // The view's uuid is needed to make it private, so the view is looked up by its name. Being
  // private, it is later listed under "Only for you".
  const views: { uuid: string; name: string }[] = await ask(ada, 'GET', `users/me/lists/${list.id}/views`);
  const prices = views.find((view) => view.name === 'Prices <b>');
  await ask(ada, 'PUT', `lists/${list.id}/views/${prices?.uuid}`, { isPublic: false });
  // Ada has to follow the list first, or there would be nothing to stop in the dialog below.
  await ask(ada, 'POST', `users/me/subscriptions/lists/${list.id}`, {});
  await withoutSharedWorker(page);
  await openAs(page, ada, list.path);

  const following = page.getByRole('button', { name: 'You follow this list' });
  await clickAndWait(following, 1);
  await expectAccessible(page);
  await whileChangesFail(page, /subscriptions/, async () => {
    await button(page, 'Stop following').click();
    // This failure is reported in a toast, not in an alertdialog, so discardFailure doesn't apply.
    // The dialog stays open and the same button can be pressed again.
    await expect(page.locator('.tavrin-ui-toast')).toContainText('Please try again.');
  });
  await button(page, 'Stop following').click();
  await expect(following).toBeHidden();
  await expect(openDialogs(page)).toHaveCount(0);

  const offline = page.getByRole('button', { name: 'Offline' });
  await clickAndWait(offline, 1);
  await expect(topDialog(page)).toContainText('This list works without a connection');
  await expectAccessible(page);
  await button(page, 'Synchronize now').click();
  await button(page, 'Switch off').click();
  // The button stands for the offline copy, so it has to disappear along with it.
  await expect(offline).toBeHidden();
  await expect(openDialogs(page)).toHaveCount(0);

  await page.getByRole('button', { name: 'List settings' }).click();
  await button(page, /^Members/).click();
  await button(page, 'Publish the list').click();
  // The switch alone doesn't publish the list; the change has to be confirmed in an alertdialog
  // first.
  await topDialog(page).getByRole('switch', { name: 'Published' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Publish' }).click();
  await button(page, /^Only for you/).click();
  await expectAccessible(page);
  await whileChangesFail(page, /views/, async () => {
    await button(page, 'Make public').click();
    // Unpublishing the last view also unpublishes the list.
    await discardFailure(page, 'could not be');
  });
  // The choice has to be opened anew for the second attempt, because it doesn't stay open after
  // the failure.
  await button(page, /^Only for you/).click();
  await button(page, 'Make public').click();
  // Both views are named as published, and the tag in the new one's name appears as plain text.
  await expect(topDialog(page)).toContainText('List, Prices <b>');
});

test('opens an installed edition from the settings, and creates an automation from a suggestion', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  // Gives Ada an installed edition, so that the dialog has one to open.
  await ask(ada, 'POST', 'users/me/app-instances', { appType: 'pemmo' });
  await signIn(page, ada);
  await page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button').last().click();
  await button(page, 'Installed editions').click();
  await expectAccessible(page);
  // Waiting for the popup starts before the click, because the window could otherwise open before
  // anyone listens for it.
  const [opened] = await Promise.all([page.waitForEvent('popup'), topDialog(page).getByRole('button', { name: 'Open' }).click()]);
  await expect(opened).toHaveURL(`${urlOf(service, 'pemmo')}/`);
  await opened.close();

  // no edition suggests automations, so add a suggestion to the configuration
  await page.goto(list.path);
  const automation = { name: 'Tidy up <b>', trigger: buildMatchedEntryTrigger({ listId: list.id }), actions: [] };
  // The injector exists once AngularJS has started, so the client must be running before its
  // configuration is changed.
  await clientRuns(page);
  // The suggestion is built in the test and passed in as plain data, because the function runs in
  // the browser and can't see the test's variables. The change lasts until the page is loaded
  // again, so the test goes on without navigating.
  await page.evaluate((suggested) => {
    const appConfig = (window as any).angular.element(document.documentElement).injector().get('appConfig');
    // Keeps the original function, which still answers the other keys. It is called on its own,
    // not as a method of appConfig.
    const { getInContext } = appConfig;
    appConfig.getInContext = (key: string, context: unknown) =>
      key === 'getAutomationSuggestionsForList' ? () => [{ automation: suggested }] : getInContext(key, context);
  }, automation);
  await page.getByRole('button', { name: 'Automations' }).click();
  await button(page, 'New automation').click();
  await expect(topDialog(page)).toContainText('Suggestions');
  await expectAccessible(page);
  await button(page, /^Tidy up <b>/).click();
  await expect(topDialog(page).getByRole('textbox', { name: 'Name' })).toHaveValue('Tidy up <b>');
});

test.describe('on a phone', () => {
  // The tests in this group use tap, which Playwright allows only in a context with touch support.
  test.use(phone);

  test('switches to another view by name', async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeList(ada, { titles: ['Milk'] });
    await makeView(ada, list, 0, 'Prices <b>');
    await openAs(page, ada, list.path);
    const toggle = page.locator('.tavrin-list-view-selection-toggle');
    await toggle.tap();
    await expectAccessible(page);
    await topDialog(page).getByText('Prices <b>').tap();
    // The exact text shows that the view was switched and that the tag in its name isn't treated
    // as markup.
    await expect(toggle).toHaveText('Prices <b>');
  });

  test("the browser's Back button closes dialogs, the entry, the selection and the list one by one", async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeList(ada, { titles: ['Milk'] });
    // Starting at the home screen puts it below the list in the browser's history, so the last
    // step back can arrive there.
    await openAs(page, ada, '/');
    await page.getByText('Ada', { exact: true }).first().tap();
    await expect(openDialogs(page)).toHaveCount(1);
    await page.goBack();
    await expect(openDialogs(page)).toHaveCount(0);

    await page.getByText('Errands').first().tap();
    // the bar of the home screen is still closing
    await page.getByRole('button', { name: 'Filter' }).first().tap();
    await topDialog(page).getByText('Add a condition').tap();
    await topDialog(page).getByText('Any field').tap();
    await expect(topDialog(page), 'one tap chooses the field').toContainText('All apply');
    // The choice of a field has already closed itself, so one step back is enough to leave no
    // dialog open.
    await page.goBack();
    await expect(openDialogs(page)).toHaveCount(0);
    await page.locator('.tavrin-list-view-selection-toggle').tap();
    await topDialog(page).getByText('New view').tap();
    // The new view's dialog lies on top of the choice of views. Each step back takes away one of
    // them: 2, then 1, then 0.
    await expect(openDialogs(page)).toHaveCount(2);
    await page.goBack();
    await expect(openDialogs(page)).toHaveCount(1);
    await page.goBack();
    await expect(openDialogs(page)).toHaveCount(0);
    // On a phone the entry opens as a dialog too, so the reminder is the second one, and going
    // back closes the reminder before the entry.
    await page.locator('.tavrin-badge').tap();
    await topDialog(page).getByText('Add a reminder').tap();
    await expect(openDialogs(page)).toHaveCount(2);
    await page.goBack();
    await expect(openDialogs(page)).toHaveCount(1);
    await page.goBack();
    await expect(openDialogs(page)).toHaveCount(0);
    // None of the steps back so far may have left the list, however many dialogs they closed.
    await expect(page).toHaveURL(new RegExp(`/c/${list.shortId}`));

    // an entry that was closed does not come back
    await page.locator('.tavrin-badge').tap();
    // Closes the entry with its own button instead of a step back. The next goBack must therefore
    // end the selection and not bring the entry up again.
    await topDialog(page).getByRole('button', { name: 'Close' }).tap();
    await expect(openDialogs(page)).toHaveCount(0);

    await page.getByRole('button', { name: 'Select entries' }).tap();
    await page.locator('.tavrin-badge').tap();
    await expect(page.getByText('1 selected')).toBeVisible();
    // In selection mode the tap marked the entry instead of opening it. Going back gives up the
    // selection and stays on the list.
    await page.goBack();
    await expect(page.getByText('1 selected')).toBeHidden();
    await expect(page).toHaveURL(new RegExp(`/c/${list.shortId}`));
    // Nothing is left to close on the list, so this step finally leads to the home screen.
    await page.goBack();
    await expect(page).toHaveURL(`${service.url}/`);
  });
});
