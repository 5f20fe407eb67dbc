import { randomUUID } from 'node:crypto';
import { listViewModi } from '../../src/shared/constants/views';
import { openDialogs, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeList, makeView, shareList } from '../fixtures/lists';
import { goOffline, startNetwork } from '../fixtures/network';
import { addLine, details, lostText, lostTexts, openAs, phone, titles, typeEntries } from '../fixtures/screens';
import { ask, disturb, signUp } from '../fixtures/service';

test('a value and a file added offline are saved once, although all tabs were closed and a response was lost', {
  tag: '@offline',
}, async ({ context, page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  const [papers] = await ask(ada, 'POST', `lists/${list.id}/elements`, [{ uuid: randomUUID(), name: 'Papers', elementcategory: 15 }]);
  const [{ uuid }] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 10 });
  const readEntry = () => ask(ada, 'GET', `lists/${list.id}/entries/${uuid}`);

  const network = await startNetwork(service.url);
  await page.goto(network.url);
  await page.evaluate(async (token) => {
    await navigator.serviceWorker.ready;
    const injector = (window as any).angular.element(document.documentElement).injector();
    await injector.get('AuthenticationService').loginWithToken(token);
  }, ada.token);
  await page.goto(network.url + list.path);
  await expect(page.locator('tavrin-list-filter-toggle')).toContainText('1 entry');

  network.cut();
  const identifiers = { listId: list.id, uuid };
  const fileUuid = randomUUID();
  await page.evaluate(
    async ([identifiers, titleKey]) => {
      const store = (window as any).angular.element(document.documentElement).injector().get('TavrinStore');
      await store.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [titleKey]: 'Boiler, third floor' } });
    },
    [identifiers, list.titleKey] as const,
  );
  // the queue may also contain which view was opened
  const seen = () =>
    page.evaluate((entry) => {
      const store = (window as any).angular.element(document.documentElement).injector().get('TavrinStore');
      const changes = store.getQueue().filter(({ identifiers }: any) => identifiers.uuid === entry);
      return [store.getConnection().onLine, ...changes.map(({ error }: any) => error?.code ?? null)];
    }, uuid);
  await expect.poll(seen).toEqual([false, null]);
  await page.evaluate(
    async ([identifiers, elementUUID, uuid]) => {
      const store = (window as any).angular.element(document.documentElement).injector().get('TavrinStore');
      const file = new File(['Serviced in May'], 'report.txt', { type: 'text/plain' });
      const upload = { action: 'UPLOAD_FILE_FOR_LIST_ENTRY', identifiers, payload: { uuid, file, elementUUID } };
      await store.dispatch(upload, { waitForServerResponse: false, priority: -1 });
    },
    [identifiers, papers.uuid, fileUuid] as const,
  );
  // The file cannot be shown offline, so the page has tried to load it and is waiting for the connection.
  await expect.poll(seen).toEqual([false, null, 'S6']);
  await page.close();
  expect(await readEntry()).toMatchObject({ [list.titleKey]: 'Boiler', [`${papers.uuid}_files`]: [] });

  // the server stores the file, but the client does not receive the response
  const upload = `POST /api/v1/lists/${list.id}/elements/${papers.uuid}/entries/${uuid}/files`;
  await disturb(service, [{ request: upload, kind: 'cut', times: 1 }]);
  const later = await context.newPage();
  await later.goto(network.url);
  network.mend();
  await expect.poll(async () => (await readEntry())[`${papers.uuid}_files`], { timeout: 40_000 }).toHaveLength(1);
  const isAllSent = () =>
    later.evaluate(() => (window as any).angular?.element(document.documentElement).injector()?.get('TavrinStore').isQueueEmpty());
  await expect.poll(isAllSent, { timeout: 40_000 }).toBe(true);
  const saved = await readEntry();
  expect(saved).toMatchObject({ [list.titleKey]: 'Boiler, third floor' });
  expect(saved[`${papers.uuid}_filesData`]).toMatchObject([{ uuid: fileUuid, fileName: 'report.txt' }]);
  network.close();
});

test('new names of a view and a filter can be copied if a colleague has deleted both meanwhile', { tag: '@offline' }, async ({
  page,
  service,
}) => {
  const [ada, ben] = [await signUp(service), await signUp(service, 'Ben')];
  const list = await makeList(ada, { titles: ['Apple'] });
  await shareList(ada, list, ben);
  const filter = await ask(ada, 'POST', `users/me/lists/${list.id}/filters`, {
    ...{ name: 'Fruits', isPublic: true },
    filterTree: { AND: { TERMS: [] } },
  });
  const path = await makeView(ada, list, listViewModi.LIST, 'Harvest', { filterId: filter.id });
  const network = await startNetwork(service.url);
  await openAs(page, ada, network.url + path);
  const toggle = page.locator('tavrin-list-filter-toggle').getByRole('button').first();
  await toggle.click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await expect(topDialog(page).getByRole('textbox', { name: 'Name' })).toHaveValue('Fruits');
  // the connection is lost while the dialog waits for the response
  await disturb(service, [{ request: `PUT /api/v1/lists/${list.id}/filters`, kind: 'late', delay: 60_000 }]);
  await topDialog(page).getByRole('textbox', { name: 'Name' }).fill('Apples and pears');
  await page.keyboard.press('Escape');
  await expect.poll(async () => (await ask(ada, 'GET', `lists/${list.id}/filters/${filter.id}`)).name).toBe('Apples and pears');
  await goOffline(page, network);
  await disturb(service, []);
  await page.getByRole('button', { name: 'Edit', exact: true }).waitFor();
  await page.keyboard.press('Escape');
  await expect(openDialogs(page)).toHaveCount(0);
  await page.getByTitle('View options').click();
  await topDialog(page).getByRole('textbox').fill('Harvest in autumn');
  await page.keyboard.press('Enter');
  await expect(openDialogs(page)).toHaveCount(0);

  await ask(ben, 'DELETE', `lists/${list.id}/views/${path.split('=')[1]}`);
  await ask(ben, 'DELETE', `lists/${list.id}/filters/${filter.id}`);
  network.mend();
  for (const name of ['Harvest in autumn', 'Apples and pears']) await expect(lostText(page, name)).toHaveCount(1, { timeout: 40_000 });
  await expect(lostTexts(page).getByRole('button', { name: 'Copy' })).toHaveCount(2);
  await expect(page.getByText('Apple', { exact: true })).toBeVisible();
  network.close();
});

test('archiving all entries leaves those that a colleague adds during the question, or before the request is sent', {
  tag: '@offline',
}, async ({ page, service }) => {
  const [ada, ben] = [await signUp(service), await signUp(service, 'Ben')];
  const list = await makeList(ada, { titles: ['Apple', 'Pear'] });
  await shareList(ada, list, ben);
  const network = await startNetwork(service.url);
  await openAs(page, ada, network.url + list.path);
  await expect(titles(page)).toHaveText(['Apple', 'Pear']);
  const archive = page.getByRole('alertdialog').getByRole('button', { name: 'Archive' });
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.press('Delete');
  await archive.waitFor();
  await makeEntry(ben, list, 'Plum');
  await expect(titles(page)).toHaveText(['Apple', 'Pear', 'Plum']);
  await archive.click();
  await expect(titles(page)).toHaveText(['Plum']);

  await goOffline(page, network);
  await addLine(page).click();
  await typeEntries(page, ['Quince']);
  await page.keyboard.press('Escape');
  await expect(titles(page)).toHaveCount(2);
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.press('Delete');
  await archive.click();
  await expect(titles(page)).toHaveCount(0);
  await makeEntry(ben, list, 'Cherry');
  network.mend();
  await expect(titles(page)).toHaveText(['Cherry'], { timeout: 40_000 });
  const stored = async () =>
    (await ask(ben, 'POST', `lists/${list.id}/entries/filter`, { filter: null })).map((entry: any) => entry.displayString);
  await expect.poll(stored).toEqual(['Cherry']);
  network.close();
});

test('changes made offline wait while the organization refuses the IP address', { tag: '@offline' }, async ({ page, service }) => {
  const [ada, ben] = [await signUp(service), await signUp(service, 'Ben')];
  const list = await makeList(ada, { titles: ['Apple'] });
  await shareList(ada, list, ben);
  const network = await startNetwork(service.url);
  await openAs(page, ben, network.url + list.path);
  await titles(page).click();
  await goOffline(page, network);
  await details(page).getByRole('heading').click();
  await page.keyboard.type(' pie');
  await page.keyboard.press('Enter');
  await expect(titles(page)).toHaveText('Apple pie');

  const { organizationId } = await ask(ada, 'GET', `workspaces/${list.workspaceId}`);
  await ask(ada, 'PUT', `organizations/${organizationId}/settings`, { ipAddressRestrictions: [{ addresses: ['127.0.0.1'] }] });
  network.moveTo('127.0.0.2');
  network.mend();
  const toasts = page.locator('.tavrin-ui-toasts-container');
  await expect(toasts).toContainText(
    'The organization cannot be used from your IP address. Changes that are not saved yet wait on this device',
  );
  await expect(page.getByText('Your organization cannot be used from your current IP address')).toBeVisible();
  await expect(toasts.getByRole('button')).toHaveCount(1);
  network.cut();
  network.moveTo('127.0.0.1');
  network.mend();
  await page.getByRole('link', { name: 'Errands' }).click();
  await expect(titles(page)).toHaveText('Apple pie');
  const saved = async () => (await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 10 }))[0][list.titleKey];
  await expect.poll(saved).toBe('Apple pie');
  network.close();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('a comment that waits for the connection is marked, and the home screen lists it', { tag: '@offline' }, async ({
    page,
    service,
  }) => {
    const ada = await signUp(service);
    const list = await makeList(ada, { titles: ['Boiler'] });
    const network = await startNetwork(service.url);
    await page.clock.install();
    await openAs(page, ada, network.url + list.path);
    await page.getByText('Boiler').tap();
    await page.getByRole('textbox', { name: 'Write a comment' }).tap();
    await goOffline(page, network);
    await page.keyboard.type('Serviced in May');
    await page.getByRole('button', { name: 'Send' }).tap();
    const mark = page.locator('.tavrin-activity-comment', { hasText: 'Serviced in May' }).getByTitle('Not yet on the server');
    await expect(mark).toBeVisible();

    await topDialog(page).getByRole('button', { name: 'Close' }).tap();
    await page.getByRole('button', { name: 'Home' }).tap();
    await page.clock.fastForward('00:31');
    await page.getByTitle('Changes not on the server yet').tap();
    await expect(topDialog(page)).toContainText('Comment');
    network.mend();
    await expect(topDialog(page)).not.toContainText('Comment', { timeout: 40_000 });
    network.close();
  });
});
