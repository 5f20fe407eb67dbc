import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures/journey';
import { addField, addLine, createList, details, field, pasteLines, titles, typeEntries } from '../fixtures/screens';

async function signUpByMail(page: Page) {
  const address = `mara.${Date.now()}@example.org`;
  await page.goto('/');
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
  await page.screenshot({ path: '/work/notes/shots/j1-e.png' });
  await page.reload();
  await isAllThere();
});
