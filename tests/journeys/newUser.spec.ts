import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures/journey';
import { addField, addLine, createList, details, field, pasteLines, phone, titles, typeEntries } from '../fixtures/screens';

async function signUpByMail(page: Page, { isOnPhone = false } = {}) {
  const address = `mara.${Date.now()}@example.org`;
  await page.goto('/');
  if (isOnPhone) await page.getByText('Sign up', { exact: true }).tap();
  await page.getByLabel('Full name').fill('Mara Lind');
  await page.getByLabel('E-mail', { exact: true }).fill(address);
  await page.getByLabel('Password', { exact: true }).fill('Harbour-2026x');
  await page.getByLabel('I accept the terms').press(' ');
  await page.getByRole('button', { name: 'Sign up' }).click();
  await page.getByRole('dialog', { name: 'Check your mail' }).waitFor();
  await page.goto('/mails');
  await expect(page.getByText(address).first()).toBeVisible();
  await page
    .getByRole('link', { name: /email|verify/i })
    .first()
    .click();
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
}

test('a new user makes a list, fills it, gives it fields and finds everything again', async ({ page }) => {
  test.slow();
  await signUpByMail(page);
  await createList(page, 'Object loans');

  await addLine(page).click();
  await typeEntries(page, ['Harbour model', 'Tide clock', 'Logbook', 'Brass lamp', 'Sextant']);
  await pasteLines(page, 'Anchor\nFog bell\nCompass\nSail\nOar');
  await page.getByRole('button', { name: 'Create 5' }).click();
  const all = ['Anchor', 'Fog bell', 'Compass', 'Sail', 'Oar', 'Sextant', 'Brass lamp', 'Logbook', 'Tide clock', 'Harbour model'];
  await expect(titles(page)).toHaveText(all);

  await titles(page).last().click();
  await addField(page, 'Number', 'Insurance');
  await addField(page, 'Labels', 'Area', ['Loans', 'Press']);
  await addField(page, 'Text', 'Notes');
  await addField(page, 'Date', 'Due');
  await addField(page, 'Checkbox', 'Insured');

  const heading = details(page).getByRole('heading');
  await heading.click();
  await page.keyboard.press('End');
  await page.keyboard.type(' of 1911');
  await page.keyboard.press('Enter');
  await field(page, 'Insurance').locator('.tavrin-control').click();
  await page.keyboard.type('1240');
  await page.keyboard.press('Enter');
  await field(page, 'Area').locator('.tavrin-control').click();
  await page.getByText('Loans', { exact: true }).last().click();
  // the first click elsewhere only ends the edit
  await heading.click({ position: { x: 2, y: 2 } });
  await expect(field(page, 'Area').locator('[contenteditable], input')).toHaveCount(0);
  await field(page, 'Notes').locator('.tavrin-control').click();
  await page.keyboard.type('Travels upright. Two people, no lift.');
  await field(page, 'Insured').locator('.tavrin-ui-list__row').click();
  await field(page, 'Due').locator('.tavrin-ui-list__row').click();
  const dates = page.locator('.tavrin-ui-dialog-window--dropdown');
  await dates.getByText('Today', { exact: true }).click();
  await dates.getByText('Done', { exact: true }).click();

  const isAllThere = async () => {
    await expect(heading).toHaveText('Harbour model of 1911');
    await expect(field(page, 'Insurance')).toContainText('1,240');
    await expect(field(page, 'Area')).toContainText('Loans');
    await expect(field(page, 'Notes')).toContainText('Travels upright. Two people, no lift.');
    await expect(field(page, 'Insured').getByRole('checkbox')).toBeChecked();
    await expect(field(page, 'Due')).not.toContainText('No date');
    await expect(titles(page)).toHaveText([...all.slice(0, -1), 'Harbour model of 1911']);
  };
  await isAllThere();
  await page.reload();
  await isAllThere();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('a new user makes a list, opens an entry with one tap and changes it', async ({ page }) => {
    test.slow();
    await signUpByMail(page, { isOnPhone: true });
    await createList(page, 'Object loans');
    await page.locator('.tavrin-floating-plus-button').tap();
    await expect(addLine(page)).toBeFocused();
    await typeEntries(page, ['Harbour model', 'Tide clock', 'Logbook']);
    await expect(titles(page)).toHaveText(['Logbook', 'Tide clock', 'Harbour model']);

    await titles(page).nth(1).tap();
    await addField(page, 'Number', 'Insurance');
    await field(page, 'Insurance').locator('.tavrin-control').tap();
    await page.keyboard.type('85');
    await page.keyboard.press('Enter');
    await addField(page, 'Labels', 'Area', ['Loans', 'Press']);
    // two taps at one place within a moment would be a double tap
    await addField(page, 'Checkbox', 'Insured');
    await field(page, 'Insured').locator('.tavrin-ui-list__row').tap();
    const isAllThere = async () => {
      await expect(details(page).getByRole('heading')).toHaveText('Tide clock');
      await expect(field(page, 'Insurance')).toContainText('85.00');
      await expect(field(page, 'Insured').getByRole('checkbox')).toBeChecked();
    };
    await isAllThere();
    await page.reload();
    await isAllThere();
    await details(page).getByTitle('Close').tap();
    await expect(titles(page)).toHaveText(['Logbook', 'Tide clock', 'Harbour model']);
  });
});
