/*
 * Signs in to the demo account of a built service and checks that its exhibition project has the
 * expected content in a table of views, and that two other editions show it too. The extended
 * `test` replaces baseURL with the address of a service started for the test, so relative paths
 * such as /login lead there. One test signs in through the form, the other through logIn and
 * openEdition.
 */
import { expectAccessible } from '../fixtures/accessibility';
import { topDialog } from '../fixtures/dialogs';
import { openEdition } from '../fixtures/editions';
import { test as base, expect } from '../fixtures/journey';
import { addLine, field, titles, typeEntries } from '../fixtures/screens';
import { logIn, password, startBuiltService } from '../fixtures/service';

const test = base.extend({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the names of required fixtures from here
  baseURL: async ({}, use) => {
    // The seed password comes from the fixtures, so the tests know how to sign in as `user`. The
    // code after `use` runs when the test has ended; as the fixture belongs to a single test,
    // entries added in one test don't show up in the other.
    const service = await startBuiltService({ env: { TAVRIN_SEED_PASSWORD: password } });
    await use(service.url);
    await service.close();
  },
});

test.use({ viewport: { width: 1600, height: 900 } });

/** The name of each view, and a text that it contains. */
const views = [
  ['Board', 'Insure the ship models'],
  ['Table', 'Design the poster'],
  ['Calendar', 'Sign the loan agreements'],
  ['Timeline', 'Publicity'],
  ['Hierarchy', 'Publicity'],
  ['Wiki', 'Objects and loans'],
  ['Files', 'Floor plan.svg'],
  ['List', 'Draw the floor plan'],
];

test('the demo account has a project with every view', async ({ page }) => {
  await page.goto('/login');
  await page.getByLabel('E-mail or user name').fill('user');
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  await page.getByRole('main').getByText('Winter exhibition').last().click();

  for (const [name, text] of views) {
    await page.locator('.tavrin-list-view-tabs').getByTitle(name, { exact: true }).click();
    // The view's name is passed as the message, so that a failure tells which round of the loop it
    // comes from.
    await expect(page.getByRole('main').getByText(text).first(), name).toBeVisible();
    await expectAccessible(page);
  }

  // The loop ends with List, so the new line is added in that view.
  await addLine(page).click();
  await typeEntries(page, ['Count the visitors']);
  await titles(page).getByText('Count the visitors').click();
  await field(page, 'Notes').getByRole('button', { name: 'Edit in a large window' }).click();
  await expect(topDialog(page).getByRole('button', { name: 'Markdown', exact: true }), 'like the notes of other entries').toBeVisible();

  await page.goto('/');
  await page.getByRole('main').getByText('Opening night').last().click();
  await page.locator('.tavrin-list-view-tabs').getByTitle('Old mind map').click();
  await expect(page.locator('#tavrin-mindmap-view').getByText('Shanty choir')).toBeVisible();
});

test('the project of the demo account is connected to the editions for tasks and for projects', async ({ page, baseURL }) => {
  // The service object stays inside the baseURL fixture, so the helpers get an object that holds
  // just its url.
  const server = { url: baseURL! };
  const user = await logIn(server, 'user');
  for (const edition of ['pemmo', 'corvano'] as const) {
    await openEdition(page, server, user, edition);
    await expect(page.getByRole('main').getByText('Winter exhibition').last(), edition).toBeVisible();
  }
});
