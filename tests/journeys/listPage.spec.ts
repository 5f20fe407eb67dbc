import { expect, test } from '../fixtures/journey';
import { signIn } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

test('a list opens by its address, is filtered, and is seen through a second view', async ({ page, service }) => {
  const ada = await signUp(service);
  const workspace = await ask(ada, 'POST', 'workspaces', { name: 'Museum' });
  const list = await ask(ada, 'POST', `workspaces/${workspace.id}/lists`, { name: 'Autumn exhibition', defaultViewModus: 5 });
  const title = (await ask(ada, 'GET', `lists/${list.id}/elements`)).find(({ isPrimary }: { isPrimary: boolean }) => isPrimary);
  for (const text of ['Write the wall texts', 'Paint the walls', 'Find a piano']) {
    await ask(ada, 'POST', `lists/${list.id}/entries`, { [`${title.uuid}_text`]: text });
  }

  await signIn(page, ada);
  await page.goto(`/c/${list.shortId}`);
  await expect(page).toHaveURL(/\/c\/\w+\/autumn-exhibition\?v=\w+$/);
  const filter = page.locator('tavrin-list-filter-toggle');
  await expect(filter).toContainText('3 entries');

  await filter.getByRole('button').click();
  await page.locator('tavrin-filter-terms input').first().fill('wall');
  await expect(filter).toContainText('2 of 3 entries');
  await expect(page.locator('.tavrin-badge')).toHaveCount(2);
  await page.keyboard.press('Escape');

  // what the user has filtered himself goes with him
  await page.locator('.tavrin-ui-tab[tab-key=add]').click();
  await page.locator('.tavrin-create-view-grid .tavrin-ui-list__row').first().click();
  await page.getByRole('button', { name: 'Create', exact: true }).click();
  const tabs = page.locator('tavrin-list-view-tabs .tavrin-ui-tab:not([tab-key=add])');
  await expect(tabs).toHaveCount(2);
  await expect(tabs.nth(1)).toHaveClass(/selected/);
  await expect(filter).toContainText('2 of 3 entries');
  const second = page.url();

  await tabs.first().click();
  await expect(page).not.toHaveURL(second);
  await page.goBack();
  await expect(page).toHaveURL(second);
  await expect(tabs.nth(1)).toHaveClass(/selected/);
  await page.reload();
  await expect(page).toHaveURL(second);
  await expect(filter).toContainText('3 entries');
});
