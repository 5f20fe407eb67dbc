/*
 * Covers adding entries through the global dialog, its keyboard shortcut and the lines inside a
 * list and its details. The tests prepare users, lists and settings through the service, act in
 * the browser, and then compare the screen or the stored entry. They also cover a refused request,
 * code that arrives late, and which list the dialog preselects.
 */
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { inEdition, openEdition } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, shareList } from '../fixtures/lists';
import { addLine, details, openAs, signIn, titles } from '../fixtures/screens';
import { ask, disturb, signUp } from '../fixtures/service';

// Auckland is ahead of UTC, so a day that was stored as a UTC timestamp would be one day early.
test.use({ timezoneId: 'Pacific/Auckland' });

test('adds an entry from the search, and creates the missing date field in its list', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  await signIn(page, ada);
  await page
    .getByTitle(/^Search/)
    .first()
    .click();
  // The ampersand and the tags must come through as plain text in the search, the dialog and
  // finally the list.
  await topDialog(page).locator('input').fill('R&D <b>review</b>');
  await page.getByRole('button', { name: /R&D/ }).click();

  const dialog = page.locator('.tavrin-global-add-entry-dialog');
  await expect(dialog.getByLabel('Title')).toHaveValue('R&D <b>review</b>');
  await expect(dialog.getByRole('button', { name: 'List' })).toContainText('Errands');
  await dialog.getByRole('button', { name: 'Date' }).click();
  const dates = topDialog(page);
  await dates.getByText('Today', { exact: true }).click();
  await dates.getByText('Done', { exact: true }).click();
  await expect(dialog.getByRole('button', { name: 'Date' })).not.toContainText('None');
  await expectAccessible(page);

  // The first attempt to create the entry is refused. After Discard the dialog must still be
  // usable, without a toast left over, so that the second attempt can start from it.
  await disturb(service, [{ request: `POST /api/v1/lists/${list.id}/elements`, kind: 'refuse' }]);
  await dialog.getByLabel('Title').press('Enter');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click();
  await expect(dialog.getByRole('button', { name: 'Create' })).toBeEnabled();
  await expect(page.locator('.tavrin-ui-toast')).toHaveCount(0);
  await disturb(service, []);
  await dialog.getByRole('button', { name: 'Date' }).click();
  await expect(dates.locator('input').first()).toBeFocused();
  // Differs from the day chosen before, so the final check can tell that this later input was
  // saved.
  await page.keyboard.type('2037-12-24');
  // the date is still open
  await dialog.getByRole('button', { name: 'Create' }).click();
  await expect(dialog).toHaveCount(0);

  // Polls because the entry may reach the server after the dialog has closed. The quote right
  // after the day rules out a time part: midnight of 24 December in Auckland is 11:00 UTC on the
  // 23rd, so a timestamp would not match.
  await expect
    .poll(async () => JSON.stringify(await ask(ada, 'POST', `lists/${list.id}/entries/filter`, {})))
    .toContain(`_date":"2037-12-24"`);
  await page.goto(list.path);
  await expect(titles(page)).toHaveText(['R&D <b>review</b>']);
});

test('the shortcut adds an entry from the home screen before the rest of the app has loaded', async ({ page, service }) => {
  const ada = await signUp(service);
  await makeList(ada);
  let release = () => {};
  // The executor runs at once, so release already is the real resolve function when the route is
  // set up.
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Holds back each matching script until release() is called, which happens only after the
  // shortcut has been pressed.
  await page.route(/secondPart-.*\.js$/, (route) => released.then(() => route.continue()));
  await signIn(page, ada);
  await page.keyboard.press('Control+Shift+Space');
  release();
  await page.getByLabel('Title').fill('Buy nails');
  await page.keyboard.press('Enter');
  await expect(details(page).getByRole('heading')).toHaveText('Buy nails');
});

test('preselects the list that was opened last in the current edition', async ({ page, service }) => {
  const ada = await signUp(service);
  const pemmo = inEdition(ada, 'pemmo');
  await makeList(pemmo, { name: 'Errands' });
  const recent = await makeList(pemmo, { name: 'Groceries' });
  // Made outside the edition but put first among the recent lists below. The dialog has to skip it
  // and take Groceries, the second, rather than Errands, which is not in the settings at all.
  const foreign = await makeList(ada, { name: 'Winter exhibition' });
  await ask(ada, 'PUT', 'users/me/settings', { recentListShortIds: [foreign.shortId, recent.shortId] });
  await openEdition(page, service, ada, 'pemmo');
  // The shortcut is pressed only after the lists are on the screen, because the preselection
  // depends on them.
  await page.getByText('Groceries').waitFor();
  await page.keyboard.press('Control+Shift+Space');
  await expect(topDialog(page).getByRole('button', { name: 'List' })).toContainText('Groceries');
});

test('does not preselect a list of an organization that is hidden', async ({ page, service }) => {
  const [ada, grace] = [await signUp(service), await signUp(service, 'Grace')];
  await makeList(ada, { name: 'Diary' });
  const shared = await makeList(grace, { name: 'Winter exhibition' });
  await shareList(grace, shared, ada);
  await ask(ada, 'PUT', 'users/me/settings', { recentListShortIds: [shared.shortId] });
  await signIn(page, ada);
  // A locator is evaluated anew at each use, so this one also serves for the dialog that is opened
  // later.
  const list = topDialog(page).getByRole('button', { name: 'List' });
  await page.getByText('Winter exhibition').waitFor();
  await page.keyboard.press('Control+Shift+Space');
  // Shows that the shared list is preselected while it is visible. Without this step, Diary at the
  // end would not prove that hiding the organization made the difference.
  await expect(list).toContainText('Winter exhibition');

  await topDialog(page).getByText('Cancel').click();
  await page.getByRole('button', { name: 'Lists and views' }).click();
  await topDialog(page)
    .getByRole('button', { name: /^All organizations/ })
    .click();
  await topDialog(page).getByRole('button', { name: /^Ada/ }).click();
  await expect(page.getByText('Winter exhibition')).toHaveCount(0);
  await page.keyboard.press('Control+Shift+Space');
  await expect(list).toContainText('Diary');
});

test('Escape empties the lines for entries, subtasks and checklist items, and Ctrl+Z takes back what was added last', async ({
  page,
  service,
}) => {
  const ada = await signUp(service, 'Ada');
  const list = await makeList(ada);
  await makeField(ada, list, 'Steps', 'Subentries');
  await makeEntry(ada, list, 'Move', {
    checklists: [{ uuid: crypto.randomUUID(), name: 'Load', items: [{ uuid: crypto.randomUUID(), text: 'Crate', checked: false }] }],
  });
  await openAs(page, ada, list.path);
  await titles(page).click();
  const lineInDetails = details(page).locator('.tavrin-add-item-control [role="textbox"]');
  // Every round takes back its own Lunch, so the next one starts with none on the page and can use
  // the same text.
  for (const line of [lineInDetails, details(page).getByPlaceholder('Add an item'), addLine(page).first()]) {
    await line.click();
    await page.keyboard.type('Dentist');
    await page.keyboard.press('Escape');
    // Typed without another click, so this also requires that Escape keeps the focus in the line.
    // If Escape did not empty it, the added text would contain Dentist, which the last check
    // excludes.
    await page.keyboard.type('Lunch');
    await page.keyboard.press('Enter');
    await expect(page.getByText('Lunch').first()).toBeVisible();
    await page.keyboard.press('Control+z');
    await expect(page.getByText('Lunch')).toHaveCount(0);
    await expect(line).toBeFocused();
  }
  await expect(page.getByText('Dentist')).toHaveCount(0);
});
