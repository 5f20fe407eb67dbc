import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { ask } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeEntry, makeList } from '../../../tests/fixtures/lists';

const app = await startApp();

const titles = () => [...document.querySelectorAll('.tavrin-badge-heading')].map((title) => title.textContent?.trim());

test('the list view shows an entry that is added elsewhere', async () => {
  const list = await makeList(app.user, { titles: ['Milk'] });
  await app.open(list.path);
  await expect.poll(titles).toEqual(['Milk']);

  await makeEntry(app.user, list, 'Bread');
  await expect.poll(titles).toEqual(['Milk', 'Bread']);
});

test('a click on a card opens the details of its entry', async () => {
  const list = await makeList(app.user, { name: 'Garden', titles: ['Roses'] });
  await app.open(list.path);
  await page.getByText('Roses').click();
  await expect.element(page.getByText('Add a field')).toBeVisible();

  const [entry] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  expect(app.get('$state').params.entryAllId).toBe(entry.shortId);
});
