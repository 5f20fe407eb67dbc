import type { Locator, Page } from '@playwright/test';
import { expect, test } from '../fixtures/journey';
import {
  addField,
  addLine,
  confirmOnPage,
  createList,
  details,
  field,
  pasteLines,
  phone,
  press,
  signUpOnPage,
  titles,
  typeEntries,
} from '../fixtures/screens';
import { logIn, skipFirstRun, type TestService } from '../fixtures/service';

async function signUpByMail(page: Page, service: TestService, options?: { isOnPhone: boolean }) {
  const address = await signUpOnPage(page, options);
  // the onboarding has a journey of its own
  await skipFirstRun(await logIn(service, address));
  await confirmOnPage(page, address);
  await expect(page.locator('body')).toHaveClass(/tavrin-is-on-homescreen/);
}

const all = ['Anchor', 'Fog bell', 'Compass', 'Sail', 'Oar', 'Sextant', 'Brass lamp', 'Logbook', 'Tide clock', 'Harbour model'];

async function addTenEntries(page: Page) {
  await expect(addLine(page)).toBeFocused();
  await typeEntries(page, ['Harbour model', 'Tide clock', 'Logbook', 'Brass lamp', 'Sextant']);
  await pasteLines(page, all.slice(0, 5).join('\n'));
  await press(page.getByRole('button', { name: 'Create 5' }));
  await expect(titles(page)).toHaveText(all);
}

/** Adds common types of field to the list and fills them in for the last entry. Returns the texts to expect after a reload. */
async function describeLastEntry(page: Page) {
  await press(titles(page).last());
  await addField(page, 'Number', 'Insurance');
  await addField(page, 'Labels', 'Area', ['Loans', 'Press']);
  await addField(page, 'Text', 'Notes');
  await addField(page, 'Date', 'Due');
  await addField(page, 'Checkbox', 'Insured');

  const heading = details(page).getByRole('heading');
  const edit = async (value: Locator, place = value) => {
    await press(value);
    await expect(place.locator('[contenteditable]:focus, input:focus')).toBeVisible();
  };
  await edit(heading, details(page).locator('.tavrin-entry-details__title'));
  await page.keyboard.press('End');
  await page.keyboard.type(' of 1911');
  await page.keyboard.press('Enter');
  await edit(field(page, 'Insurance').locator('.tavrin-control'));
  await page.keyboard.type('1240');
  await page.keyboard.press('Enter');
  await press(field(page, 'Area').locator('.tavrin-control'));
  await press(page.getByText('Loans', { exact: true }).last());
  // the first click outside only closes the editor
  await press(heading, { position: { x: 2, y: 2 } });
  await expect(field(page, 'Area').locator('[contenteditable], input')).toHaveCount(0);
  await edit(field(page, 'Notes').locator('.tavrin-control'));
  await page.keyboard.type('Travels upright. Two people, no lift.');
  await press(field(page, 'Insured').locator('.tavrin-ui-list__row'));
  await press(field(page, 'Due').locator('.tavrin-ui-list__row'));
  const dates = page.getByRole('dialog', { name: 'Due' });
  await press(dates.getByText('Today', { exact: true }));
  await press(dates.getByText('Done', { exact: true }));

  return async () => {
    await expect(heading).toHaveText('Harbour model of 1911');
    await expect(field(page, 'Insurance')).toContainText('1,240');
    await expect(field(page, 'Area')).toContainText('Loans');
    await expect(field(page, 'Notes')).toContainText('Travels upright. Two people, no lift.');
    await expect(field(page, 'Insured').getByRole('checkbox')).toBeChecked();
    await expect(field(page, 'Due')).not.toContainText('No date');
    await expect(titles(page)).toHaveText([...all.slice(0, -1), 'Harbour model of 1911']);
  };
}

test('a new user creates a list, adds entries and fields, and finds everything after a reload', async ({ page, service }) => {
  test.slow();
  await signUpByMail(page, service);
  await createList(page, 'Object loans');
  await addTenEntries(page);
  const isAllThere = await describeLastEntry(page);
  await isAllThere();
  await page.reload();
  await isAllThere();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('a new user does the same by touch', async ({ page, service }) => {
    test.slow();
    await signUpByMail(page, service, { isOnPhone: true });
    await createList(page, 'Object loans');
    await page.locator('.tavrin-floating-plus-button').tap();
    await addTenEntries(page);
    const isAllThere = await describeLastEntry(page);
    await isAllThere();
    await page.reload();
    await isAllThere();
    await details(page).getByTitle('Close').tap();
    await expect(details(page)).toHaveCount(0);
    await titles(page).first().tap();
    await expect(details(page).getByRole('heading')).toHaveText('Anchor');

    await details(page).getByTitle('Close').tap();
    await page.locator('.tavrin-floating-plus-button').tap();
    await addLine(page).pressSequentially('Buoy');
    const bar = page.locator('.tavrin-mobile-accessory-bar');
    const [screen, { y: top }] = [(await page.getByRole('main').boundingBox())!, (await bar.boundingBox())!];
    expect(screen.y + screen.height, 'the bar above the keyboard covers nothing').toBeLessThanOrEqual(top);
    await bar.getByRole('button', { name: 'Create' }).tap();
    await expect(titles(page).first()).toHaveText('Buoy');
    await expect(addLine(page), 'the line stays open for the next entry').toBeFocused();
  });
});
