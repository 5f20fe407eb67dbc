import type { Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import { expectAccessible } from '../fixtures/accessibility';
import { clickAndWait, openDialogs, topDialog } from '../fixtures/dialogs';
import { urlOf } from '../fixtures/editions';
import { makeFilledList } from '../fixtures/filledList';
import { expect, test } from '../fixtures/journey';
import { makeField, makeView } from '../fixtures/lists';
import { openAs, signIn } from '../fixtures/screens';
import { signUp } from '../fixtures/service';

/** URL paths of screens that no other journey opens, each with a text that it contains. */
const signedOut = {
  '/passwordreset': 'E-mail',
  '/login/sso': 'E-mail',
  '/browser-not-supported': 'This browser cannot show Tavrin',
  '/mobile-app-landing-page': 'Everything in one place',
  '/msteams/unsupported': 'This app does not support Microsoft Teams!',
};
const signedIn = {
  '/add-item': 'Title',
  '/templates': 'Categories',
  // the first category and the first chapter open in place of missing ones
  '/templates/99999': 'Who does what by when',
  '/docs/api/none/none': 'All paths begin with',
  '/msteams/authenticated': 'You can close this tab',
  '/documentation': 'Workspaces and lists',
  '/debug/connection': 'Send request',
  '/debug/icons': 'Tavrin Icons',
  '/debug/tavrin-ui-dialog': 'Modal (Master Details)',
};

async function walk(page: Page, screens: Record<string, string>) {
  for (const [path, text] of Object.entries(screens)) {
    await test.step(path, async () => {
      await page.goto(path);
      await expect(page.getByText(text).first()).toBeVisible();
      await expectAccessible(page);
    });
  }
}

test('the screens for people without an account open by their URLs', ({ page, service }) =>
  walk(page, { ...signedOut, [`${urlOf(service, 'public')}/login`]: 'Login Not Supported' }));

test('the screens that no link leads to open by their URLs', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeFilledList(ada, 1);
  await makeField(ada, list, 'Parts', 'Subentries');
  const outline = await makeView(ada, list, listViewModi.OUTLINE, 'Outline');
  await signIn(page, ada);
  await walk(page, { ...signedIn, [`/graph/${list.shortId}`]: 'All pages', [outline]: 'only supported in Quillory' });
});

test('every dialog of the gallery opens, and closes with Escape', async ({ page, service }) => {
  test.slow();
  await openAs(page, await signUp(service), '/debug/tavrin-ui-dialog');
  const main = page.getByRole('main');
  await expect(main.getByRole('button', { name: 'Drawing', exact: true })).toBeVisible();
  const openers = await main.getByRole('button').all();
  for (const opener of openers) {
    await test.step(`${await opener.textContent()}`, async () => {
      await clickAndWait(opener, 1);
      await expectAccessible(page);
      await page.keyboard.press('Escape');
      await expect(openDialogs(page)).toHaveCount(0);
    });
  }
  await clickAndWait(main.getByRole('button', { name: 'Edit', exact: true }), 1);
  await topDialog(page).getByRole('button', { name: /Edit$/ }).click();
  await expect(topDialog(page).getByRole('textbox', { name: 'Last Name' })).toBeVisible();
  await expectAccessible(page);
});
