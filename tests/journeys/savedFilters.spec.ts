import type { Page } from '@playwright/test';
import { listViewModi } from '../../src/shared/constants/views';
import type { TavrinStore } from '../../src/shell/contracts';
import { openDialogs, row, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList, makeView, shareList } from '../fixtures/lists';
import { openAs, phone, titles } from '../fixtures/screens';
import { ask, disturb, meet, signUp, type TestUser } from '../fixtures/service';

const { CALENDAR, GANTT, HIERARCHY, KANBAN, LIST, MINDMAP_V2, TABLE, WIKI } = listViewModi;

test.use({ viewport: { width: 1600, height: 900 } });

/** Creates a list with the fields that the views need, and a saved filter for titles that contain "apple". */
async function makeFruits(ada: TestUser) {
  const list = await makeList(ada, { name: 'Fruits' });
  const label = await makeField(ada, list, 'Kind', 'Categories', { predefinedCategories: [{ name: 'Fresh' }] });
  const tree = await makeField(ada, list, 'Parts', 'Subentries');
  const date = await makeField(ada, list, 'When', 'Date');
  await makeField(ada, list, 'After', 'Dependencies');
  await makeField(ada, list, 'Notes', 'Textfield');
  const elements: { id: number; uuid: string; isPrimary: boolean; elementData: any }[] = await ask(ada, 'GET', `lists/${list.id}/elements`);
  const options = elements.find(({ uuid }) => uuid === label.uuid)?.elementData.predefinedCategories;
  const filter = await ask(ada, 'POST', `users/me/lists/${list.id}/filters`, {
    name: 'Apples',
    isPublic: true,
    filterTree: { AND: { TERMS: [{ elementId: elements.find(({ isPrimary }) => isPrimary)?.id, modus: 'contains', text: 'apple' }] } },
  });
  const values = {
    [`${tree.uuid}_connected`]: true,
    [`${date.uuid}_date`]: new Date().toLocaleDateString('sv'),
    [`${label.uuid}_categories`]: [options[0].id],
  };
  return {
    list,
    settings: { filterId: filter.id, start: date.shortId, groupByElementShortId: label.shortId },
    add: (title: string) => makeEntry(ada, list, title, values),
    rename: ({ uuid }: { uuid: string }, title: string) => ask(ada, 'PUT', `lists/${list.id}/entries/${uuid}`, { [list.titleKey]: title }),
  };
}

test('opening the details of a saved filter changes nothing, and a selected one follows its changes', async ({ page, service }) => {
  const ada = await signUp(service);
  const { list, settings, add } = await makeFruits(ada);
  for (const title of ['Green apple', 'Pear']) await add(title);
  const price = await makeField(ada, list, 'Price', 'Number');
  const path = `lists/${list.id}/filters/${settings.filterId}`;
  const read = () => ask(ada, 'GET', path);
  const { filterTree } = await read();
  const [term] = filterTree.AND.TERMS;
  const hidden = { elementId: price.id, modus: null, negated: true, numberFrom: 100 };
  await ask(ada, 'PUT', path, { filterTree: { AND: { TERMS: [hidden, term] } } });
  const grace = await signUp(service, 'Grace');
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [price.id] };
  const access = { uuid: crypto.randomUUID(), userUUID: await meet(ada, grace), roleId: 'listUser', elementRestrictions };
  await ask(ada, 'POST', `lists/${list.id}/accesses`, access);
  await openAs(page, grace, await makeView(ada, list, LIST, 'Apples', settings));
  await expectMatches(page, ['Green apple'], ['Pear']);

  await page.locator('tavrin-list-filter-toggle').getByRole('button').first().click();
  const edit = page.getByRole('button', { name: 'Edit', exact: true });
  await edit.click();
  await expect(topDialog(page).getByText('Title').first()).toBeVisible();
  await ask(ada, 'PUT', path, { filterTree: { AND: { TERMS: [hidden, { ...term, text: 'pear' }] } } });
  await expectMatches(page, ['Pear'], ['Green apple']);
  await page.keyboard.press('Escape');
  await expect(edit).toBeVisible();
  await expectMatches(page, ['Pear'], ['Green apple']);
  expect((await read()).filterTree.AND.TERMS).toEqual([hidden, { ...term, text: 'pear' }]);

  await edit.click();
  await expect(topDialog(page).getByText('Title').first()).toBeVisible();
  await ask(ada, 'DELETE', path);
  await expectMatches(page, ['Pear', 'Green apple'], []);
  await page.keyboard.press('Escape');
  await expect(openDialogs(page)).toHaveCount(0);
  await expectMatches(page, ['Pear', 'Green apple'], []);
});

test('two users who edit the conditions of one saved filter keep those of both', async ({ page, browser, service }) => {
  const ada = await signUp(service);
  const { list, settings, add } = await makeFruits(ada);
  for (const title of ['Green apple', 'Pear', 'Plum']) await add(title);
  const [price, weight] = [await makeField(ada, list, 'Price', 'Number'), await makeField(ada, list, 'Weight', 'Number')];
  const path = `lists/${list.id}/filters/${settings.filterId}`;
  const { filterTree } = await ask(ada, 'GET', path);
  const number = { modus: 'equals', negated: false, numberFrom: 1, numberTo: null };
  const terms = [filterTree.AND.TERMS[0], { ...number, elementId: price.id }, { ...number, elementId: weight.id }];
  await ask(ada, 'PUT', path, { filterTree: { OR: { TERMS: terms } } });
  const grace = await signUp(service, 'Grace');
  await shareList(ada, list, grace);
  const other = await browser.newPage({ viewport: { width: 1600, height: 900 } });
  const url = await makeView(ada, list, LIST, 'Apples', settings);
  await openAs(page, ada, url);
  await openAs(other, grace, service.url + url);

  const input = (user: Page, name: string) => topDialog(user).locator('.tavrin-filter-term', { hasText: name }).getByRole('textbox');
  for (const user of [page, other]) {
    await user.locator('tavrin-list-filter-toggle').getByRole('button').first().click();
    await user.getByRole('button', { name: 'Edit', exact: true }).click();
    await expect(input(user, 'Price')).toHaveValue('1');
  }
  // an open dialog follows the stored filter until its user edits something
  await ask(ada, 'PUT', path, { filterTree: { OR: { TERMS: [{ ...terms[0], text: 'pear' }, ...terms.slice(1)] } } });
  for (const user of [page, other]) {
    await expect(input(user, 'Title')).toHaveValue('pear');
    await expectMatches(user, ['Pear'], ['Green apple']);
  }

  await input(page, 'Price').fill('5');
  await input(other, 'Weight').fill('7');
  for (const user of [page, other]) {
    await user.keyboard.press('Escape');
    await expect(user.getByRole('button', { name: 'Edit', exact: true })).toBeVisible();
  }
  const read = async () => (await ask(ada, 'GET', path)).filterTree.OR.TERMS.map((term: any) => term.text ?? term.numberFrom);
  await expect.poll(read).toEqual(['pear', '5', '7']);
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await expect(input(page, 'Weight')).toHaveValue('7');
});

/** Tree views dim entries that do not match, and other views hide them. */
test('a link to a view shows its filter although the copy on the device is older, or says why there is none', async ({ page, service }) => {
  const [ada, grace] = [await signUp(service), await signUp(service, 'Grace')];
  const { list, settings, add } = await makeFruits(ada);
  await shareList(ada, list, grace);
  for (const title of ['Green apple', 'Pear']) await add(title);
  await openAs(page, grace, list.path);
  await expectMatches(page, ['Green apple', 'Pear'], []);
  const isAvailableOffline = async (listId: number) =>
    (window as unknown as { tavrin: TavrinStore }).tavrin.isListAvailableOffline({ listId });
  await expect.poll(() => page.evaluate(isAvailableOffline, list.id)).toBe(true);
  await page.goto('about:blank');

  const { filterTree } = await ask(ada, 'GET', `lists/${list.id}/filters/${settings.filterId}`);
  // the copy does not get the filters that are saved from now on
  await disturb(service, [{ request: `GET /api/v1/users/me/lists/${list.id}/filters`, kind: 'refuse' }]);
  const makeFiltered = async (name: string, isPublic: boolean) => {
    const { id: filterId } = await ask(ada, 'POST', `users/me/lists/${list.id}/filters`, { name, isPublic, filterTree });
    return { filterId, url: await makeView(ada, list, LIST, name, { filterId }) };
  };
  const [shared, own, deleted] = [
    await makeFiltered('Shared', true),
    await makeFiltered('Own', false),
    await makeFiltered('Deleted', true),
  ];
  await ask(ada, 'DELETE', `lists/${list.id}/filters/${deleted.filterId}`);
  await page.goto(shared.url);
  await expectMatches(page, ['Green apple'], ['Pear']);
  for (const [{ url }, reason] of [
    [own, 'The filter of this view is not shared with you.'],
    [deleted, 'The filter of this view was deleted.'],
  ] as const) {
    await page.goto(url);
    await expect(page.locator('.tavrin-ui-toasts-container')).toContainText(reason);
    await expectMatches(page, ['Green apple', 'Pear'], []);
  }
});

async function expectMatches(page: Page, shown: string[], hidden: string[]) {
  const find = (title: string) =>
    page.getByRole('main').getByText(title, { exact: true }).and(page.locator(':not([class*="does-not-match-filter"] *)'));
  for (const title of shown) await expect(find(title).first(), title).toBeVisible();
  for (const title of hidden) await expect(find(title), title).toHaveCount(0);
}

for (const [name, type] of Object.entries({ LIST, TABLE, KANBAN, CALENDAR, HIERARCHY, MINDMAP_V2, GANTT, WIKI })) {
  test(`${name} opens with a saved filter and shows the changes of other users`, async ({ page, browser, service }) => {
    const ada = await signUp(service);
    const { list, settings, add, rename } = await makeFruits(ada);
    const green = await add('Green apple');
    const pear = await add('Pear');
    const path = await makeView(ada, list, type, 'Apples', settings);
    const grace = await signUp(service, 'Grace');
    await shareList(ada, list, grace);
    await openAs(page, grace, path);
    await expectMatches(page, ['Green apple'], ['Pear']);

    await add('Red apple');
    await add('Plum');
    await expectMatches(page, ['Green apple', 'Red apple'], ['Pear', 'Plum']);
    await rename(pear, 'Pear and apple');
    await rename(green, 'Green tomato');
    await expectMatches(page, ['Red apple', 'Pear and apple'], ['Green tomato', 'Plum']);

    // visitors receive no push messages
    await ask(ada, 'PUT', `lists/${list.id}/publish`, {});
    const visitor = await browser.newPage({ viewport: { width: 1600, height: 900 } });
    await visitor.goto(service.url + path);
    await expectMatches(visitor, ['Red apple', 'Pear and apple'], ['Green tomato', 'Plum']);
  });
}

test('whoever lets a shared view open with a filter is told that this is for everyone, and readers set it for themselves', async ({
  page,
  browser,
  service,
}) => {
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const list = await makeList(ada, { titles: ['One', 'Two', 'Three'] });
  await ask(ada, 'POST', `lists/${list.id}/accesses`, { userUUID: await meet(ada, ben), roleId: 'readOnlyListUser' });
  const reader = await (await browser.newContext({ ...phone, baseURL: service.url, colorScheme: 'dark' })).newPage();
  const cases = [
    [reader, ben, 'T', ''],
    [page, ada, 'Th', 'For everyone in the list'],
  ] as const;
  for (const [screen, user, text, explanation] of cases) {
    await openAs(screen, user, list.path);
    await expect(titles(screen)).toHaveText(['One', 'Two', 'Three']);
    await screen.locator('tavrin-list-filter-toggle').getByRole('button').first().click();
    await topDialog(screen).getByRole('textbox').fill(text);
    await expect(row(screen, 'with this filter')).toHaveText(`Open “List” with this filter${explanation}`);
    await row(screen, 'with this filter').click();
    await expect(row(screen, 'without a filter')).toHaveText(`Open “List” without a filter${explanation}`);
  }
  await reader.context().close();
});
