/*
 * Runs the list view in a real browser page inside the started app. Each test makes its own list,
 * opens a path and then changes data through the server, the store or the page itself. Changes
 * arrive asynchronously, so the expectations poll until the page has caught up. The app and its
 * server are shared by the tests, so a disturbance or a mock has to be removed before the next one
 * starts.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { ask, disturb } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeEntry, makeField, makeList, makeView } from '../../../tests/fixtures/lists';
import { CODES } from '../../shared/records';

const app = await startApp();

/**
 * The headings are read in document order, so comparing the array checks the order of the rows
 * too.
 */
const titles = () => [...document.querySelectorAll('.tavrin-badge-heading')].map((title) => title.textContent?.trim());

test('the list view shows an entry that is added by another client', async () => {
  const list = await makeList(app.user, { titles: ['Milk'] });
  await app.open(list.path);
  await expect.poll(titles).toEqual(['Milk']);

  await makeEntry(app.user, list, 'Bread');
  await expect.poll(titles).toEqual(['Milk', 'Bread']);

  // the row fades in once, and not again when the rows are sorted
  const row = page.getByRole('row').filter({ hasText: 'Bread' }).element() as HTMLElement;
  // A fade that is still running would be reported by getAnimations below and look like a second
  // one.
  await Promise.all(row.getAnimations().map(({ finished }) => finished));
  // the promise resolves shortly before the event
  await new Promise(requestAnimationFrame);
  // Putting a node into the document again restarts the CSS animations that its styles still ask
  // for. An empty list therefore shows that the row has given up its fade.
  row.parentElement!.prepend(row);
  expect(row.getAnimations()).toEqual([]);
});

test('a click on a card opens the details of its entry', async () => {
  const list = await makeList(app.user, { name: 'Garden', titles: ['Roses'] });
  await app.open(list.path);
  await page.getByText('Roses').click();
  await expect.element(page.getByText('Add a field')).toBeVisible();

  // The address carries the short id of the entry, which is read from the server here.
  const [entry] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  expect(app.get('$state').params.entryAllId).toBe(entry.shortId);

  // a text that is saved there after a colleague has archived the entry is in sight, so no message is needed
  const isInSight = (uuid: string) => app.get('$rootScope').$emit('tavrin-text-saved-in-archive', uuid).defaultPrevented;
  // A listener answers by preventing the default of the event. The id of the list belongs to no
  // open entry, so nobody claims it and the second result is false.
  expect([isInSight(entry.uuid), isInSight(list.shortId)]).toEqual([true, false]);
});

test('the details of a new entry close if it could not be saved and is discarded', async () => {
  const list = await makeList(app.user, { titles: ['Roses'] });
  await app.open(list.path);
  await expect.poll(titles).toEqual(['Roses']);
  const store = app.get('TavrinStore');
  // its download would be refused as well
  await expect.poll(() => store.isListAvailableOffline({ listId: list.id }), { timeout: 10_000 }).toBe(true);
  await disturb(app.server, [{ request: `POST /api/v1/lists/${list.id}/entries`, kind: 'refuse' }]);

  // The uuid is chosen here, so that the details can be opened by it although the server has not
  // accepted the entry.
  const uuid = crypto.randomUUID();
  // The call is not awaited, because it stays open or fails while the server refuses. The empty
  // catch keeps that from ending the run as an unhandled rejection.
  store.dispatch(store.entries({ listId: list.id }).create([{ uuid, [list.titleKey]: 'Tulips' }])).catch(() => {});
  await expect.poll(titles).toContain('Tulips');
  app.get('TavrinUrlService').goToEntryState({ entryAllId: uuid, entryName: 'Tulips' });
  await expect.element(page.getByText('Add a field')).toBeVisible();
  await page.getByRole('button', { name: 'Discard' }).click();
  await expect.element(page.getByText('Add a field')).not.toBeInTheDocument();
  await disturb(app.server, []);
});

test('a field that is added while the code of a view is loading is shown', async () => {
  const list = await makeList(app.user, { titles: ['Milk'] });
  const path = await makeView(app.user, list, CODES.viewTypes.TABLE, 'Shelf');
  const store = app.get('TavrinStore');
  await expect.poll(() => store.isListAvailableOffline({ listId: list.id }), { timeout: 10_000 }).toBe(true);

  const elements = store.elements({ listId: list.id });
  // The real function is taken before the spy replaces it, so the mock can still call it.
  const { load } = app.get('tavrinLazyLoad');
  const loading = vi.spyOn(app.get('tavrinLazyLoad'), 'load').mockImplementationOnce(async (names) => {
    // The subscription starts before the field is made, so its publication cannot be missed. Only
    // then does the real loading begin, which puts the change exactly into the time when the code
    // of the view is not there yet.
    const wasPublished = new Promise<void>((resolve) => {
      const end = elements.subscribe(() => {
        end();
        resolve();
      });
    });
    await makeField(app.user, list, 'Price', 'Number');
    await wasPublished;
    return load(names);
  });
  await app.open(path);
  const names = () =>
    app
      .get('CollectionService')
      .getElements()
      .map(({ name }) => name);
  await expect.poll(names, { timeout: 10_000 }).toContain('Price');
  // Without this check the test would also pass if the delayed loading had not taken place.
  expect(loading).toHaveBeenCalled();
  loading.mockRestore();
});

test('a title that is being edited keeps its place when another user adds a row above', async () => {
  const list = await makeList(app.user, { titles: ['Soil', 'Seeds', 'Water'] });
  await app.open(list.path);
  await page.getByText('Seeds').click({ button: 'right' });
  const input = page.getByRole('textbox').filter({ hasText: 'Seeds' });
  const middle = (element: Element) => {
    const { top, bottom } = element.getBoundingClientRect();
    return (top + bottom) / 2;
  };
  await makeEntry(app.user, list, 'Tools', { sortOrder: 'lowest' });
  await expect.element(page.getByText('Tools')).toBeVisible();
  // The new row pushes "Soil" down to about where "Seeds" was. An input that stayed at its old
  // position would be level with "Soil" and miss the margin of 20 pixels.
  await expect.poll(() => middle(input.element()) > middle(page.getByText('Soil').element()) + 20).toBe(true);
});

test('the words of the page follow when somebody turns the list into a task list', async () => {
  const list = await makeList(app.user, { titles: ['Sweep'] });
  await app.open(list.path);
  await expect.element(page.getByText('1 entry')).toBeVisible();
  await expect.element(page.getByRole('textbox', { name: 'Add an entry…' })).toBeVisible();

  const resourceTags = [{ appType: 'fendra', tag: 'tasks', resourceType: CODES.resourceTypes.LIST, listId: list.id }];
  // The tag is set on the server while the page stays open, so the new words below must come from
  // following the list and not from a reload.
  await ask(app.user, 'POST', 'users/me/resource-tags', { resourceTags });
  await expect.element(page.getByText('1 task')).toBeVisible();
  await expect.element(page.getByRole('textbox', { name: 'Add a task…' })).toBeVisible();
});

test('a list without labels becomes a task list by one click', async () => {
  const list = await makeList(app.user, { titles: ['Sweep'] });
  await app.open(list.path);
  await page.getByText('Turn this list into a task list').click();
  await expect.element(page.getByText('Add a label field')).toBeVisible();
  await page.getByRole('button', { name: 'Enable' }).click();
  await expect.element(page.getByText('1 task')).toBeVisible();
});
