/*
 * Drives the add-on dialogs of a list and of the profile in the browser, and checks the outcome
 * both on the page and in what the service returns. Each test signs up its own user and prepares
 * lists, fields and settings by direct requests where it can, so that the clicks are left for the
 * add-ons themselves. The helpers at the top look for buttons in the front dialog or in the add-on
 * menu, so a step only works while the dialog it expects is open. Stored values are polled,
 * because a click returns before the page has saved.
 */
import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { password } from '../fixtures/api';
import { front } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, shareList } from '../fixtures/lists';
import { lostTexts, openAs, signIn, titles } from '../fixtures/screens';
import { ask, disturb, signUp } from '../fixtures/service';

/**
 * Searches only the front dialog, leaves out hidden matches and takes the last one that remains. A
 * plain string matches any part of the name and ignores case, so calls pass an anchored pattern
 * such as /^Open$/ where a longer name could match too.
 */
const button = (page: Page, name: string | RegExp) => front(page).getByRole('button', { name }).filter({ visible: true }).last();
/**
 * Limits the search to the row with this text, since other rows of the menu can have an Add button
 * as well.
 */
const add = (page: Page, name: string) =>
  page.locator('.tavrin-addons .tavrin-ui-list__row', { hasText: name }).getByRole('button', { name: 'Add' }).click();
/**
 * The text may be any part of the card, so the entries of a test need titles that do not contain
 * each other.
 */
const card = (page: Page, title: string) => page.locator('.tavrin-badge', { hasText: title });

/**
 * Relies on the profile being the last button of the main navigation. A button placed after it
 * would be clicked instead.
 */
const openProfile = (page: Page) => page.getByRole('navigation', { name: 'Main navigation' }).getByRole('button').last().click();

async function openListAddons(page: Page) {
  await button(page, 'List settings').click();
  await page
    .locator('.tavrin-hub')
    .getByRole('button', { name: /^Add-ons/ })
    .click();
}

/**
 * Expects the add-on menu to be open, and goes through the settings of the add-on and the question
 * that follows. The last line waits until the menu is marked as current again, so that the next
 * add or remove does not start while the settings are still closing. It also fails if more than
 * one row has that class.
 */
async function remove(page: Page, name: string) {
  await page.locator('.tavrin-addons').getByRole('button', { name }).click();
  await button(page, 'Switch off').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
  await expect(page.locator('.tavrin-addons-menu-row')).toHaveAttribute('aria-current', 'true');
}

test('enables tasks and colours, shows them on the cards, and disables them', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara);
  const stage = await makeField(mara, list, 'Stage', 'Categories');
  const predefinedCategories = ['Open', 'Doing', 'Closed'].map((name) => ({ uuid: crypto.randomUUID(), name, colorHex: '#3366aa' }));
  await ask(mara, 'PUT', `lists/${list.id}/elements/${stage.id}`, { elementData: { predefinedCategories } });
  // An entry refers to a category by its id, but the objects sent above only have a uuid. The
  // field is therefore read back to get the ids that the service has given.
  const { elementData } = (await ask(mara, 'GET', `lists/${list.id}/elements`)).find(({ id }: { id: number }) => id === stage.id);
  await makeEntry(mara, list, 'Milk', { [`${stage.uuid}_categories`]: [elementData.predefinedCategories[0].id] });
  await openAs(page, mara, list.path);
  await openListAddons(page);
  await expect(page.getByText('Tick off entries')).toBeVisible();
  await expectAccessible(page);

  // Kept as a locator because the same text is looked up twice: it has to be there before Tasks is
  // enabled and gone afterwards.
  const hint = page.getByText('Turn this list into a task list');
  await expect(hint).toBeVisible();
  await add(page, 'Tasks');
  await button(page, /^Label for "done"/).click();
  await button(page, /^Open$/).click();
  // With Open as the label for "done" the add-on cannot be enabled. Changing the label to Doing
  // below lifts this.
  await expect(button(page, 'Enable')).toBeDisabled();
  await expectAccessible(page);
  await button(page, /^Label for "done"/).click();
  await button(page, /^Doing$/).click();
  await button(page, 'Enable').click();
  await expect(card(page, 'Milk').locator('.tavrin-badge-checkbox')).toHaveCount(1);
  await expect(hint).toHaveCount(0);

  await add(page, 'Colourful entries');
  await expect(button(page, 'Labels Stage')).toBeVisible();
  await button(page, 'Enable').click();
  // The category has #3366aa, which is rgb(51, 102, 170). The card shows each channel 19 lower, so
  // this checks the darker shade that the page derives and not the stored colour.
  await expect(card(page, 'Milk')).toHaveCSS('background-color', 'rgb(32, 83, 151)');
  await expectAccessible(page);

  await remove(page, 'Colourful entries');
  await expect(card(page, 'Milk')).not.toHaveClass(/colorful/);
  // Switching off also has to take away the style element that the add-on put into the page, not
  // just the class on the card.
  await expect(page.locator('style[created-by="TavrinColorfulEntries"]')).toHaveCount(0);
  await remove(page, 'Tasks');
  await expect(card(page, 'Milk').locator('.tavrin-badge-checkbox')).toHaveCount(0);

  await add(page, 'Background');
  await page.locator('.tavrin-background-tile').first().click();
  // Any number will do, as the test does not care which background the first tile stands for.
  await expect.poll(() => ask(mara, 'GET', `lists/${list.id}`)).toMatchObject({ backgroundId: expect.any(Number) });
  // The helper for removing does not fit here: it waits for a question, and the background is
  // switched off without one.
  await button(page, 'Switch off').click();
  // The second property also proves that the earlier removal of the colours has reached the
  // service.
  await expect.poll(() => ask(mara, 'GET', `lists/${list.id}`)).toMatchObject({ backgroundId: null, settings: { colorfulEntries: null } });
});

test('creates entries from e-mails, and serves a calendar link until it is reset', async ({ page, context, service }) => {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara, { titles: ['Milk'] });
  await makeField(mara, list, 'Due', 'Date');
  // Sends a new request on every call, which lets expect.poll repeat it until the page has saved.
  const stored = () => ask(mara, 'GET', `lists/${list.id}`);
  await openAs(page, mara, list.path);
  await openListAddons(page);

  await add(page, 'Email to list');
  // The address is shown before the add-on is enabled. It is kept to find it in the mail, to write
  // to it, and to notice later that it has been replaced.
  const address = await page.getByRole('textbox', { name: 'Address' }).inputValue();
  await expectAccessible(page);
  await button(page, /^Fields Check/).click();
  await button(page, 'Date Unassigned').click();
  await button(page, /^Due$/).click();
  await expectAccessible(page);
  await button(page, 'Back').click();
  await button(page, 'Assign entries by e-mail').click();
  await expectAccessible(page);
  await button(page, 'Send me these addresses').click();
  await expect(page.getByText('The e-mail is on its way')).toBeVisible();
  await button(page, 'Enable').click();
  // New entries go to the top by default, which is why the entry from the mail is expected on the
  // first card further down.
  await expect.poll(stored).toMatchObject({ settings: { emails: { position: 'top' } } });

  // A second tab of the same context shows the mails that were sent and can send one to a list,
  // while the list stays open in the first tab and has to update by itself.
  const mails = await context.newPage();
  await mails.goto('/mails');
  await expect(mails.getByText(address)).toBeVisible();
  await mails.getByText('Send a mail to a list').click();
  await mails.getByLabel('To', { exact: true }).fill(address);
  // The markup must stay plain text all the way. If it were rendered, the card would only have the
  // text Bread, and the checks of the card and of the calendar would fail.
  await mails.getByLabel('Subject').fill('<i>Bread</i>');
  await mails.getByRole('button', { name: 'Send' }).click();
  await expect(mails.getByText('The mail has become an entry.')).toBeVisible();
  await mails.close();
  await expect(page.locator('.tavrin-badge').first()).toContainText('<i>Bread</i>');

  await add(page, 'Calendar link');
  await expect(button(page, 'Date Due')).toBeVisible();
  await button(page, /^Description No field/).click();
  // The title cannot be chosen as the description. Escape then leaves the choice without a change.
  await expect(button(page, /^Title$/)).toBeDisabled();
  await page.keyboard.press('Escape');
  const link = await page.getByRole('textbox', { name: 'Address' }).inputValue();
  await expectAccessible(page);
  await button(page, 'Enable').click();
  // The function runs in the browser, where variables of the test do not exist, so the link is
  // passed as an argument. It stays the first link even after the reset, which is what the later
  // check needs.
  const feed = () => page.evaluate(async (url) => (await fetch(url)).text(), link);
  await expect.poll(feed).toContain('SUMMARY:<i>Bread</i>');
  await page.locator('.tavrin-addons').getByRole('button', { name: 'Calendar link' }).click();
  await button(page, 'Reset the link').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Reset' }).click();
  await expect(page.getByRole('textbox', { name: 'Address' })).not.toHaveValue(link);
  // The old link may still answer, but no longer with any entry.
  await expect.poll(feed).not.toContain('SUMMARY');
  // The settings of the calendar link are already open, so the steps are written out here. The
  // helper would begin with a click in the menu.
  await button(page, 'Switch off').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();

  await page.locator('.tavrin-addons').getByRole('button', { name: 'Email to list' }).click();
  await button(page, 'Make a new address').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  // This has to come before the address is read again, as the field could otherwise still have the
  // old value.
  await expect(page.getByRole('textbox', { name: 'Address' })).not.toHaveValue(address);
  const renewed = await page.getByRole('textbox', { name: 'Address' }).inputValue();
  await page.keyboard.press('Escape');
  // The stored settings have only a hash and not the whole address, so the test looks for the hash
  // within the address shown.
  await expect.poll(async () => renewed.includes((await stored()).settings.emails.hash)).toBe(true);
  await remove(page, 'Email to list');
  await expect.poll(stored).toMatchObject({ settings: { emails: null, iCalLink: null } });
});

test('creates and sorts tags, and adds them to an entry', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  const list = await makeList(mara, { titles: ['Milk'] });
  const settings = async () => (await ask(mara, 'GET', 'auth/currentuser')).settings;
  const tagNames = async () => (await ask(mara, 'GET', 'users/me/tags-and-assignments')).tags.map(({ name }: { name: string }) => name);
  await signIn(page, mara);
  await openProfile(page);
  await button(page, 'Add-ons').click();
  await page.locator('.tavrin-addons').getByRole('button', { name: 'Recent lists' }).click();
  await page.getByRole('switch', { name: 'Show on the home screen' }).click();
  await expectAccessible(page);
  await button(page, 'Done').click();
  await remove(page, 'My files');
  // Switching off stores null. That differs from a missing setting, since an add-on that is on by
  // default has no entry in the stored settings.
  await expect.poll(settings).toMatchObject({ userFilesSettings: null, recentListsSettings: { homeScreen: true } });

  await add(page, 'Favourites');
  await page.getByRole('switch', { name: 'Use several tags' }).click();
  // A tag exists already, so these three make four. The Delete button that is clicked next is the
  // last one and belongs to Dropped, which leaves three handles.
  for (const name of ['Home', '<b>Work</b>', 'Dropped']) {
    await page.getByPlaceholder('New tag').fill(name);
    await page.keyboard.press('Enter');
  }
  await button(page, 'Delete').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  const handles = page.locator('[tavrin-user-tags-dnd-item-handle]');
  await expect(handles).toHaveCount(3);
  await expectAccessible(page);
  await handles.last().hover();
  // Measured before the mouse goes down, because rows can move during the drag. The result is null
  // for an element that is not visible, hence the exclamation mark.
  const top = (await handles.first().boundingBox())!;
  await page.mouse.down();
  // The target lies 4 pixels above the first handle, so the tag lands before the first row. The
  // steps give the drag several mouse moves to follow instead of a single jump.
  await page.mouse.move(top.x, top.y - 4, { steps: 10 });
  await page.mouse.up();
  await button(page, 'Enable').click();
  // Before the drag the order was the existing tag, Home, Work. Moving the last one to the top
  // gives Work, the existing tag, Home. The name of the existing tag does not matter here.
  await expect.poll(tagNames).toEqual(['<b>Work</b>', expect.any(String), 'Home']);

  // a change from another browser keeps the name that is being typed
  await page.locator('.tavrin-addons').getByRole('button', { name: 'Favourites' }).click();
  const names = page.getByRole('textbox', { name: 'Name', exact: true });
  await names.last().fill('Hom');
  const tags: { name: string }[] = (await ask(mara, 'GET', 'users/me/tags-and-assignments')).tags;
  // The request replaces the whole list of tags, so the others are sent along unchanged. Only the
  // first one gets a new name.
  await ask(mara, 'PUT', 'users/me/tags', { tags: tags.map((tag, index) => (index === 0 ? { ...tag, name: 'Job' } : tag)) });
  await expect(names.first()).toHaveValue('Job');
  // The first name shows that the change has arrived, so only now does it mean something that the
  // unfinished name is still there.
  await expect(names.last()).toHaveValue('Hom');
  await names.last().press('End');
  await page.keyboard.type('e');
  await button(page, 'Done').click();
  // Both changes have to survive the saving: Job from the request and Home from the field.
  await expect.poll(tagNames).toEqual(['Job', expect.any(String), 'Home']);

  await page.goto(list.path);
  const openTags = async () => {
    await card(page, 'Milk').hover();
    await card(page, 'Milk').getByRole('button', { name: 'Favourites' }).click();
  };
  await openTags();
  await button(page, /^Home$/).click();
  const newTag = page.getByPlaceholder('New tag');
  await newTag.fill('Soon');
  // Soon has been typed but not added yet. It has to be in the field again after the reload, and
  // Enter then adds it and empties the field.
  await page.reload();
  await openTags();
  await expect(newTag).toHaveValue('Soon');
  await newTag.press('Enter');
  await expect(newTag).toHaveValue('');
  await expect(card(page, 'Milk').getByTitle('Home, Soon')).toHaveCount(1);
  await expectAccessible(page);
  await page.keyboard.press('Escape');

  // With a single tag, the star button first removes all tags, then sets the primary one.
  await ask(mara, 'PUT', 'users/me/settings', { userTagsSettings: {} });
  // The page has to start anew with these settings. The entry still has its tags, so the star is
  // pressed at first.
  await page.reload();
  await card(page, 'Milk').hover();
  const star = card(page, 'Milk').getByRole('button', { name: 'Favourites' });
  await expect(star).toHaveAttribute('aria-pressed', 'true');
  await star.click();
  await expect(star).toHaveAttribute('aria-pressed', 'false');
  await star.click();
  await expect(star).toHaveAttribute('aria-pressed', 'true');
  // The star lies inside the card, so this makes sure that the clicks on it did not also lead to
  // an address with /i/.
  await expect(page).not.toHaveURL(/\/i\//);
});

test('the new name of a tag stays in the settings if it cannot be saved', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  await ask(mara, 'PUT', 'users/me/settings', { userTagsSettings: { multiple: true } });
  await signIn(page, mara);
  await openProfile(page);
  await button(page, 'Add-ons').click();
  await page.locator('.tavrin-addons').getByRole('button', { name: 'Favourites' }).click();
  const name = page.getByRole('textbox', { name: 'Name', exact: true });
  await name.fill('Office');
  // From here on the service refuses to save tags, until the empty list further down ends this.
  // Only this one request is affected, so the rest of the page goes on working.
  await disturb(service, [{ request: 'PUT /api/v1/users/me/tags', kind: 'refuse', error: 'MISSING_PERMISSIONS' }]);
  await button(page, 'Done').click();
  await expect(lostTexts(page)).toContainText('Office');
  await expect(name).toHaveValue('Office');
  await disturb(service, []);
  // The name is not typed again. The same text has to be saved from the field that was kept, and
  // the field may disappear only after that.
  await button(page, 'Done').click();
  await expect.poll(async () => (await ask(mara, 'GET', 'users/me/tags-and-assignments')).tags).toMatchObject([{ name: 'Office' }]);
  await expect(name).toHaveCount(0);
});

test('filters the views of the add-ons by tag and by person, and renames a tag there', async ({ page, service }) => {
  // The two sign-ups run one after the other, as each await finishes before the next element is
  // evaluated.
  const [mara, jon] = [await signUp(service, 'Mara'), await signUp(service, 'Jon')];
  const list = await makeList(mara);
  const who = await makeField(mara, list, 'Who', 'Persons');
  await shareList(mara, list, jon);
  await makeEntry(mara, list, 'Milk', { [`${who.uuid}_persons`]: [mara.id] });
  await makeEntry(mara, list, 'Bread', { [`${who.uuid}_persons`]: [jon.id] });
  // An empty object counts as switched on, in contrast to the null of an add-on that is off.
  await ask(mara, 'PUT', 'users/me/settings', { userTagsSettings: { multiple: true }, assignmentsViewSettings: {} });
  await openAs(page, mara, list.path);
  // Leaves the dialog open, and waits until the card has the tag. The first caller closes the
  // dialog to reach the other card; the second goes on with the row of a tag inside it.
  async function tag(title: string, name: string) {
    await card(page, title).hover();
    await card(page, title).getByRole('button', { name: 'Favourites' }).click();
    await page.getByPlaceholder('New tag').fill(name);
    await page.keyboard.press('Enter');
    await expect(card(page, title).getByTitle(name)).toHaveCount(1);
  }
  // Waits until the dialog is gone, as it could still cover the card that is used next.
  async function closeDialog() {
    await page.keyboard.press('Escape');
    await expect(page.locator('.tavrin-ui-dialog-window')).toHaveCount(0);
  }
  await tag('Milk', 'Home');
  await closeDialog();
  await tag('Bread', '<b>Work</b>');
  await page.locator('.tavrin-user-tag-row', { hasText: 'Home' }).getByTitle('Show all entries with this tag').click();
  await expect(titles(page)).toHaveText(['Milk']);

  const filter = page.locator('tavrin-user-tags-view-filter button');
  await filter.click();
  await button(page, 'All tags').click();
  // Both entries have a tag, so both return. Without this step in between, the next filter would
  // not be shown to work from the full list.
  await expect(titles(page)).toHaveCount(2);
  await button(page, /^<b>Work/).click();
  await expect(titles(page)).toHaveText(['Bread']);
  await expectAccessible(page);
  await expect(page).toHaveURL(/filterByTagId=\d/);
  await closeDialog();

  await page.locator('tavrin-user-tags-view-header button').click();
  await page.getByRole('textbox', { name: 'Name' }).last().fill('Office');
  await button(page, 'Done').click();
  // The filter has to take over the new name without a reload.
  await expect(filter).toHaveText('Office');

  const navigation = page.getByRole('navigation', { name: 'Main navigation' });
  // This add-on is on by default, so it is missing in the stored settings.
  await expect(navigation.getByRole('link', { name: 'My files' })).toBeVisible();
  await navigation.getByRole('link', { name: 'My entries' }).click();
  // Milk is assigned to Mara and Bread to Jon, so the view starts with the entries of the user who
  // is signed in and then follows the person chosen.
  await expect(titles(page)).toHaveText(['Milk']);
  await page.getByTitle('Choose a person').click();
  await button(page, /Jon/).click();
  await expect(titles(page)).toHaveText(['Bread']);
  await expectAccessible(page);
});

test('opens another edition from the switcher', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  for (const appType of ['fendra', 'pemmo']) await ask(mara, 'POST', 'users/me/app-instances', { appType });
  await signIn(page, mara);
  await button(page, /^Apps$/).click();
  await expect(page.getByRole('link', { name: /^Corvano/ })).toHaveAttribute('target', '_blank');
  await expect(page.getByRole('link', { name: /^Selvaro/ })).toHaveCount(0);
  await expectAccessible(page);
  await page.getByRole('link', { name: 'Pemmo' }).click();
  // The two slashes tie the name to the start of the host, so a path with the same word would not
  // pass.
  await expect(page).toHaveURL(/\/\/pemmo\./);
});

test('uninstalls an edition only with the right password', async ({ page, service }) => {
  const mara = await signUp(service, 'Mara');
  // Two editions are installed, so the count that is compared below starts at 2.
  for (const appType of ['fendra', 'pemmo']) await ask(mara, 'POST', 'users/me/app-instances', { appType });
  const installed = async () => (await ask(mara, 'GET', 'auth/currentuser')).appInstances.length;
  await signIn(page, mara);
  await openProfile(page);
  await button(page, /^General/).click();
  await button(page, 'Remove this app').click();
  await page.getByPlaceholder('Password').fill('wrong');
  await expectAccessible(page);
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alert')).toContainText('Wrong password');
  // No polling is needed, because the message about the password shows that the request has been
  // answered.
  expect(await installed()).toBe(2);
  await page.getByPlaceholder('Password').fill(password);
  // The wait starts together with the click. Begun afterwards, it could miss the load that the
  // removal causes.
  await Promise.all([page.waitForEvent('load'), button(page, 'Remove this app').click()]);
});
