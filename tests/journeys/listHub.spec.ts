/*
 * Tests the settings hub of a list, together with the list menu and the list picker. Most tests
 * create lists through the service, open the hub on one of them, and check the result on the page,
 * on the server or both. Some make changes through the service while the hub is open, to see that
 * it follows them without losing what the user is doing. Buttons in the hub are found by name
 * through one shared helper, and questions that need a confirmation are answered through another.
 */
import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { makeForm, primaryField, readEntries } from '../fixtures/forms';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeList } from '../fixtures/lists';
import { openAs, phone, signIn } from '../fixtures/screens';
import { ask, disturb, meet, signUp, type TestUser } from '../fixtures/service';

const hub = (page: Page) => page.locator('.tavrin-hub');
/**
 * A string matches any part of the name and ignores case. Where one name is contained in another,
 * as 'Archive' is in 'Archive this list', callers pass a regular expression with anchors.
 */
const row = (page: Page, name: string | RegExp) => hub(page).getByRole('button', { name });
/**
 * Looks only inside the alert dialog, because the button that opened it often has the same name.
 */
const confirm = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click();

async function openHub(page: Page, user: TestUser, path: string) {
  await openAs(page, user, path);
  await page.getByRole('button', { name: 'List settings' }).click();
}

test('renames, describes, follows, moves and archives a list', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara, { titles: ['Milk'] });
  const other = await ask(mara, 'POST', 'workspaces', { name: 'Garden' });
  // A function and not a value, so that expect.poll can request the list again until the change
  // has arrived.
  const stored = () => ask(mara, 'GET', `lists/${list.id}`);
  await openHub(page, mara, list.path);
  await expect(row(page, 'Members 1 member')).toBeVisible();
  await expect(row(page, 'Export as CSV')).toBeVisible();
  await expectAccessible(page);

  const name = hub(page).getByLabel('Name', { exact: true });
  // An empty name is refused with a message. Afterwards Escape drops the typed text and returns to
  // the stored name, and undo brings the dropped text back.
  await name.fill('');
  await name.press('Enter');
  await expect(page.getByText('A list needs a name.')).toBeVisible();
  await name.fill('Dropped');
  await name.press('Escape');
  await expect(name).toHaveValue('Errands');
  await page.keyboard.press('Control+z');
  await expect(name).toHaveValue('Dropped');
  // The markup must be stored and returned as the literal name.
  await name.fill('<b>Shopping</b>');
  await name.press('Enter');

  // a change made elsewhere does not replace the unsaved description
  await hub(page).getByLabel('Description').fill('For Saturday');
  await expect.poll(stored).toMatchObject({ name: '<b>Shopping</b>' });
  // Sent only after the server has the previous name. Otherwise the save from the page could
  // arrive later and overwrite this one.
  await ask(mara, 'PUT', `lists/${list.id}`, { name: 'Groceries' });
  await expect(name).toHaveValue('Groceries');
  await hub(page).getByLabel('Singular').fill('item');
  await hub(page).getByLabel('Plural').fill('items');
  await row(page, 'Travel').click();
  await row(page, /^First view/).click();
  await page.getByRole('dialog', { name: 'First view' }).getByRole('button', { name: 'Table' }).click();
  // The picked icon, the first view and the three texts are checked together, and other properties
  // of the list are ignored.
  await expect.poll(stored).toMatchObject({
    description: 'For Saturday',
    itemName: 'item',
    itemNamePlural: 'items',
    iconClassNames: expect.stringContaining('plane'),
    defaultViewModus: 0,
  });

  for (const label of ['Follow', 'Available offline']) {
    const toggle = hub(page).getByRole('switch', { name: label });
    // The starting state is read and not assumed, so the loop works for a switch that is on by
    // default as well as for one that is off.
    const wasOn = await toggle.isChecked();
    await toggle.click();
    await expect(toggle).toBeChecked({ checked: !wasOn });
  }

  await row(page, 'Move to another workspace').click();
  await page.getByRole('dialog', { name: 'Move to another workspace' }).getByRole('button', { name: 'Garden' }).click();
  await confirm(page, 'Move');
  await expect.poll(stored).toMatchObject({ workspaceId: other.id });
  await expect(row(page, 'Garden')).toBeVisible();
  await expectAccessible(page);

  await row(page, 'Apps').click();
  await expect(hub(page).getByText('Owns the list')).toBeVisible();
  await expectAccessible(page);

  await row(page, 'Settings').click();
  await row(page, 'Archive this list').click();
  await confirm(page, 'Archive');
  // The page is left only after the server has archived the list. Loading its address earlier
  // could still show it as a normal list.
  await expect.poll(() => ask(mara, 'GET', 'users/me/deprecated-lists')).toHaveLength(1);
  await expect(hub(page)).toHaveCount(0);
  await page.goto(list.path);
  await expect(page.getByRole('alertdialog', { name: '“Groceries” is archived' })).toBeVisible();
});

test('sends entries by e-mail, prints and moves all of them, and chooses the form for new ones', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara, { titles: ['Milk', 'R&D <b>plan</b>'] });
  const target = await makeList(mara, { name: 'Shopping' });
  // The control is tied to the primary field, so what is typed into the form becomes the title of
  // the new entry.
  const control = { key: 'what', type: 'textInput', title: 'What', elementId: (await primaryField(mara, list)).id };
  await makeForm(mara, list, { pages: [{ key: 'page', controls: [control] }] });
  // This has to be installed before the page loads, since the script runs ahead of the page's own
  // code. It records the address in window.opened and returns null, so no mail program or new
  // window opens.
  await page.addInitScript(() => {
    window.open = (url) => Object.assign(window, { opened: url }) && null;
  });
  await openHub(page, mara, list.path);
  await row(page, 'Add entries with a form').click();
  await topDialog(page).getByRole('button', { name: 'Form', exact: true }).click();
  await expect(row(page, 'Add entries with a form')).toContainText('Form');

  await row(page, 'Send by e-mail').click();
  // Until the button has taken effect this yields the text 'undefined', which does not match, so
  // the poll goes on.
  const opened = () => page.evaluate(() => decodeURIComponent(String(Reflect.get(window, 'opened'))));
  await expect.poll(opened).toMatch(/^mailto:\?subject=.*Errands&body=Errands\s+Milk\s+R&D <b>plan<\/b>/);
  await row(page, 'Print').click();
  await expect(page.locator('iframe[src^="blob:"]')).toHaveCount(1);

  await row(page, 'Move entries to another list').click();
  // No target is picked here. Both entries arrive in Shopping, the other list that the test
  // created.
  await page.getByRole('button', { name: 'Move', exact: true }).click();
  await expect.poll(async () => (await readEntries(mara, target)).length).toBe(2);
  await row(page, 'Close').click();
  await expect(page.getByText('No entries')).toBeVisible();
  // The form chosen at the start now opens in place of the usual way to add an entry, which the
  // textbox 'What' shows.
  await page.getByRole('button', { name: 'Add an entry' }).click();
  await page.getByRole('textbox', { name: 'What' }).fill('Bread');
  await page.getByRole('button', { name: 'Submit' }).click();
  await expect(page.locator('.tavrin-badge-heading')).toHaveText(['Bread']);
});

test('filters, selects, restores and deletes archived entries', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara, { titles: ['Kept'] });
  // Deleting an entry through this request puts it in the archive, from where it can be restored
  // or deleted for good.
  async function archive(title: string) {
    const { uuid } = await makeEntry(mara, list, title);
    await ask(mara, 'DELETE', `lists/${list.id}/entries/${uuid}`, {});
  }
  for (const title of ['Milk', 'Oat milk', 'Bread', 'Salt']) await archive(title);
  await openHub(page, mara, list.path);
  await row(page, /^Archive$/).click();
  const cards = hub(page).locator('.tavrin-badge-heading');
  // The entry archived last comes first, so the order is the reverse of the loop above.
  await expect(cards).toHaveText(['Salt', 'Bread', 'Oat milk', 'Milk']);

  await row(page, 'Select all').click();
  // A click with Alt takes one entry out of the selection. Of the four selected entries only Milk
  // is left, so the buttons below speak of a single entry.
  for (const title of ['Salt', 'Bread', 'Oat milk']) await cards.getByText(title).click({ modifiers: ['Alt'] });
  await expect(hub(page).getByText('1 selected')).toBeVisible();
  await expectAccessible(page);
  await row(page, 'Restore this entry').click();
  await confirm(page, 'Restore');
  await expect(cards).toHaveText(['Salt', 'Bread', 'Oat milk']);
  // An entry archived while the hub is open appears at the top without a reload.
  await archive('Tea');
  await expect(cards).toHaveText(['Tea', 'Salt', 'Bread', 'Oat milk']);

  // The count opens the filter. With 'milk' it changes to 1 of 4, and deleting then affects only
  // Oat milk, not the three hidden entries.
  await row(page, '4 entries').first().click();
  await page.getByRole('dialog', { name: 'Filter' }).getByRole('textbox').first().fill('milk');
  await expect(cards).toHaveText(['Oat milk']);
  await row(page, '1 of 4 entries').click();
  await row(page, 'Delete this entry').click();
  await confirm(page, 'Delete');
  await expect(hub(page).getByText('No archived entries match the filter')).toBeVisible();
  await expectAccessible(page);
  await row(page, 'Clear the filter').click();
  await expect(cards).toHaveText(['Tea', 'Salt', 'Bread']);
  // The confirmation is already open when Rice is archived. Deleting must remove the three entries
  // that were announced and leave Rice alone.
  await row(page, 'Delete 3 entries').click();
  // what others archive meanwhile was not counted
  await archive('Rice');
  await expect(cards).toHaveText(['Rice', 'Tea', 'Salt', 'Bread']);
  await confirm(page, 'Delete');
  await expect(cards).toHaveText(['Rice']);
  await row(page, 'Close').click();
  // Milk is back in the list because it was restored, next to Kept, which was never archived.
  await expect(page.locator('.tavrin-badge-heading')).toHaveText(['Kept', 'Milk']);
});

test('groups webhooks by service, and shows a webhook again if its deletion fails', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara);
  const create = (provider: string, triggerType: number) =>
    ask(mara, 'POST', 'webhooks', { provider, triggerType, listId: list.id, url: `https://example.com/${provider}/${triggerType}` });
  await create('homegrown', 1);
  await create('zapier', 1);
  await create('zapier', 4);
  await openHub(page, mara, list.path);
  // The first answer is held back for two seconds, so the spinner can be observed. This must be
  // set up before the page asks for the webhooks. During the delay the message for an empty list
  // must not appear.
  await disturb(service, [{ request: `GET /api/v1/webhooks/list/${list.id}`, kind: 'late', delay: 2000, times: 1 }]);
  await row(page, 'Webhooks').click();
  await expect(hub(page).locator('.tavrin-ui-content-placeholder .tvi-spinner')).toBeVisible();
  await expect(hub(page).getByText('No service has a webhook')).toHaveCount(0);
  // The two webhooks of the known service are counted together, and the provider without a name of
  // its own falls under 'Other services'.
  await expect(row(page, /Zapier|Other services/)).toHaveText([/Zapier\s*2/, /Other services\s*1/]);
  await expectAccessible(page);

  await row(page, 'Zapier').click();
  await expect(hub(page).getByText('Created by Mara')).toHaveCount(2);
  await expectAccessible(page);
  // Replaces the store's method for one call. The replacement puts the original back before it
  // rejects, so the first deletion fails and the next one reaches the server.
  await page.evaluate(() => {
    const store = (window as any).angular.element(document.documentElement).injector().get('TavrinStore');
    const { deleteThirdPartyWebhook } = store;
    store.deleteThirdPartyWebhook = () => {
      Object.assign(store, { deleteThirdPartyWebhook });
      return Promise.reject(new Error('The server is busy.'));
    };
  });
  await row(page, 'Delete').first().click();
  await confirm(page, 'Delete');
  await expect(page.locator('.tavrin-ui-toast')).toBeVisible();
  // A second delete button exists only if the failed webhook has returned to the page. Removing
  // that second one leaves the address ending in 1, and the earlier error message has to
  // disappear.
  await row(page, 'Delete').nth(1).click();
  await confirm(page, 'Delete');
  await expect(hub(page).getByText(/^https:/)).toHaveText(['https://example.com/zapier/1']);
  await expect(page.locator('.tavrin-ui-toast')).toHaveCount(0);
  await row(page, 'Back').click();
  await expect(row(page, 'Zapier')).toHaveText(/Zapier\s*1/);
});

test('converts a list of another edition, or disconnects it', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const { workspaceId } = await makeList(mara);
  // The list is created under one app type and tagged for another, so the user sees it here
  // although this edition does not own it.
  async function makeConnectedList(name: string) {
    const list = await ask(mara, 'POST', `workspaces/${workspaceId}/lists`, { name }, { 'tavrin-app-type': 'pemmo' });
    await ask(mara, 'POST', 'users/me/resource-tags', {
      resourceTags: [{ resourceType: 'LIST', listId: list.id, appType: 'fendra', tag: 'collection' }],
    });
    return `/c/${list.shortId}`;
  }
  const [taken, dropped] = [await makeConnectedList('Taken'), await makeConnectedList('Dropped')];
  await openHub(page, mara, taken);
  // Archiving is not available while another edition owns the list.
  await expect(row(page, 'Archive this list')).toBeDisabled();
  await row(page, 'Apps').click();
  await row(page, 'Hand over').click();
  await confirm(page, 'Hand over');
  await expect(hub(page).locator('.tavrin-list-apps')).toContainText(/Fendra\s*Owns the list/);

  await page.goto(dropped);
  await page.getByRole('button', { name: 'List settings' }).click();
  await row(page, 'Apps').click();
  await row(page, 'Disconnect').click();
  await confirm(page, 'Disconnect');
  // The disconnected list is gone from the overview, while the one handed over stays beside the
  // ordinary list.
  await expect(page.locator('a .tavrin-list-badge__name')).toHaveText(['Errands', 'Taken']);
});

test('a read-only member sees no controls that change the list', async ({ page, service }) => {
  const [mara, jon] = await Promise.all([signUp(service, 'Mara'), signUp(service, 'Jon')]);
  const list = await makeList(mara);
  // The description is set so that the member has a text to read. It must appear as plain text,
  // since no textbox may exist in the hub.
  await ask(mara, 'PUT', `lists/${list.id}`, { description: 'For Saturday' });
  const access = { uuid: crypto.randomUUID(), userUUID: await meet(mara, jon), roleId: 'readOnlyListUser' };
  await ask(mara, 'POST', `lists/${list.id}/accesses`, access);
  await openHub(page, jon, list.path);
  await expect(hub(page).getByText('For Saturday')).toBeVisible();
  await expect(row(page, 'Export as CSV')).toBeVisible();
  await expect(hub(page).getByRole('textbox')).toHaveCount(0);
  // Checks for absent controls come after the visible ones, because they would also pass on a hub
  // that has not loaded.
  await expect(row(page, /Move|this list|Import|Webhooks/)).toHaveCount(0);
  await expectAccessible(page);
});

test('the menu of a list shows its statistics, copies it and deletes it', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  await makeList(mara, { titles: ['Milk', 'Bread'] });
  await signIn(page, mara);
  const names = page.locator('a .tavrin-list-badge__name');
  // Both uses take the first list on the page. The second time there are two, the original and its
  // copy, and deleting one must leave the other.
  const openMenu = async () => {
    await names.first().hover();
    await page.getByRole('button', { name: 'List menu' }).first().click();
  };
  await openMenu();
  await expect(page.getByRole('dialog', { name: 'Errands' })).toContainText(/Entries\s*2\s*Members\s*1 member/);
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Copy this list' }).click();
  await page.getByRole('dialog', { name: 'Copy list' }).getByRole('button', { name: 'Copy', exact: true }).click();
  await expect(names).toHaveCount(2);
  await expect(page.getByRole('dialog')).toHaveCount(0);

  await openMenu();
  await page.getByRole('button', { name: 'Delete' }).click();
  await confirm(page, 'Delete');
  await expect(names).toHaveCount(1);
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

test('the list picker searches the lists of all workspaces', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara);
  await makeList(mara, { name: 'Reports' });
  await openHub(page, mara, list.path);
  await row(page, 'Fields').click();
  await row(page, 'Add a field').click();
  await page.getByText('Short or long text').click();
  await page
    .getByText(/^References?$/)
    .last()
    .click();
  // The new field initially points to the list it belongs to, so the button carries that name
  // until another list is picked.
  await page.getByRole('button', { name: 'List Errands' }).click();
  const picker = page.getByRole('dialog', { name: /Choose a list/i });
  await expect(picker.getByRole('button', { name: /Errands|Reports/ })).toHaveCount(2);
  await expectAccessible(page);
  // The search ignores case and finds text inside a word: 'PORT' matches Reports but not Errands.
  await picker.getByRole('textbox').fill('PORT');
  await expect(picker.getByRole('button', { name: /Errands|Reports/ })).toHaveCount(1);
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'List Reports' })).toBeVisible();
});

test.describe('on a phone', () => {
  // These settings apply to the whole group. They have to provide a touch screen, because tap
  // fails without one.
  test.use(phone);

  test('the hub opens without a menu beside it, and each page replaces the previous one', async ({ page, service }) => {
    const mara = await signUp(service, 'Mara');
    const list = await makeList(mara, { name: 'A list with a name that is much too long for the header of a phone' });
    await openHub(page, mara, list.path);
    await expect(row(page, 'Members 1 member')).toBeVisible();
    await expectAccessible(page);
    // On a small screen the menu comes first and the settings are a page of their own. The other
    // tests can fill in the name as soon as the hub is open.
    await row(page, 'Settings').tap();
    await expect(page.getByLabel('Description')).toBeVisible();
    await expectAccessible(page);
    // Going back must show the menu again, which the Apps button proves.
    await topDialog(page).getByRole('button', { name: 'Back', exact: true }).tap();
    await expect(row(page, 'Apps')).toBeVisible();
  });
});
