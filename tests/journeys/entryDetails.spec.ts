import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { openDialogs, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeField, makeList } from '../fixtures/lists';
import { details, field, openAs, phone, titles } from '../fixtures/screens';
import { ask, signUp, type TestService } from '../fixtures/service';
import { delaySdk } from '../fixtures/slowSdk';

const resourceTags = [{ appType: 'fendra', tag: 'workspace', isOwner: true }];

/** Creates a user and a list with three entries and every type of field that can be edited. */
async function signUpWithEntries(service: TestService) {
  const user = await signUp(service);
  const send = (method: string, path: string, body?: unknown) => ask(user, method, path, body);
  const workspace = await send('POST', 'workspaces', { name: 'Museum', resourceTags });
  const list = await send('POST', `workspaces/${workspace.id}/lists`, { name: 'Exhibition', resourceTags });
  const categories: { id: number; name: string }[] = await send('GET', 'elementcategories');
  const fields: [name: string, category: string, elementData?: object][] = [
    ['Budget', 'Number'],
    ['Ready', 'Checkbox'],
    ['Due', 'Date'],
    [
      'Area',
      'Categories',
      {
        multiple: true,
        predefinedCategories: [
          { uuid: randomUUID(), name: 'Loans', colorHex: '#a86233' },
          { uuid: randomUUID(), name: 'Press', colorHex: '#3a6ea5' },
        ],
      },
    ],
    ['Notes', 'Textfield'],
  ];
  for (const [name, category, elementData] of fields) {
    const elementcategory = categories.find((candidate) => candidate.name === category)!.id;
    await send('POST', `lists/${list.id}/elements`, { uuid: randomUUID(), name, elementcategory, ...(elementData && { elementData }) });
  }
  const elements: { name: string; uuid: string; isPrimary: boolean }[] = await send('GET', `lists/${list.id}/elements`);
  const title = elements.find(({ isPrimary }) => isPrimary)!.uuid;
  const keyOf = (name: string, suffix: string) => `${elements.find((element) => element.name === name)!.uuid}_${suffix}`;
  const entries: any[] = [];
  // newest first
  for (const text of ['Write the press text', 'Order frames', 'Ask for the loan']) {
    entries.unshift(
      await send('POST', `lists/${list.id}/entries`, { uuid: randomUUID(), [`${title}_text`]: text, [`${title}_textType`]: 'plain' }),
    );
  }
  const read = (entry: any) => send('GET', `lists/${list.id}/entries/${entry.id}`);
  return { ...user, send, list, entries, title: `${title}_text`, keyOf, read };
}

const pathOf = (list: any, entry: any) => `/i/${list.shortId}/${entry.shortId}`;

test('changes in the details of an entry survive a reload, and appear immediately for another member', async ({ page, service }) => {
  const ada = await signUpWithEntries(service);
  const { list, entries, title, keyOf, read } = ada;
  const [entry] = entries;
  await openAs(page, ada, pathOf(list, entry));

  const heading = details(page).getByRole('heading');
  await expect(heading).toHaveText('Ask for the loan');
  await heading.click();
  await page.keyboard.press('End');
  await page.keyboard.type(' today');
  await page.keyboard.press('Enter');
  await expect(heading).toHaveText('Ask for the loan today');

  await field(page, 'Budget').locator('.tavrin-control').click();
  await expect(field(page, 'Budget').getByRole('textbox')).toBeFocused();
  await page.keyboard.type('1250.5');
  await page.keyboard.press('Enter');
  await expect(field(page, 'Budget')).toContainText('1,250.50');

  await field(page, 'Ready').locator('.tavrin-ui-list__row').click();
  await expect(field(page, 'Ready').getByRole('checkbox')).toBeChecked();

  // after a click on a label, both keys end the edit
  for (const [label, key] of [
    ['Press', 'Tab'],
    ['Loans', 'Enter'],
  ]) {
    await field(page, 'Area').locator('.tavrin-control').click();
    await expect(field(page, 'Area').getByRole('textbox')).toBeFocused();
    await page.keyboard.type(label[0]);
    await field(page, 'Area').getByRole('button', { name: label }).click();
    await page.keyboard.press(key);
    await expect(field(page, 'Area').locator('span.tavrin-category-item', { hasText: label })).toBeVisible();
  }

  await field(page, 'Due').locator('.tavrin-ui-list__row').click();
  const dates = topDialog(page);
  await dates.getByText('Today', { exact: true }).click();
  await dates.getByText('Done', { exact: true }).click();
  await expect(field(page, 'Due')).not.toContainText('No date');

  await details(page).getByText('Add a checklist').click();
  const newItem = details(page).getByPlaceholder('Add an item');
  await expect(newItem).toBeFocused();
  await page.setViewportSize({ width: 1440, height: 600 });
  const isCovered = () =>
    newItem.evaluate((input) => {
      const { left, top, height } = input.getBoundingClientRect();
      return document.elementFromPoint(left + 5, top + height / 2) !== input;
    });
  for (const item of ['Measure the door', 'Blankets']) {
    await page.keyboard.type(item);
    await page.keyboard.press('Enter');
    await expect(details(page).getByRole('checkbox', { name: item })).toHaveCount(1);
    await expect.poll(isCovered).toBe(false);
  }
  await page.setViewportSize({ width: 1440, height: 900 });
  // a key that is pressed after the correction must not remove the item
  await details(page).getByText('Blankets').click();
  await page.keyboard.type('!');
  await page.keyboard.press('Enter');
  const item = (text: string) => details(page).getByRole('group', { name: text, exact: true });
  await expect(item('Blankets!')).toBeFocused();
  await page.keyboard.press('Space');
  await page.keyboard.press('Shift+Tab');
  await expect(details(page).getByRole('checkbox', { name: 'Blankets!' })).toBeFocused();
  // the text can be corrected by keyboard
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect(details(page).locator('.tavrin-entry-details-checklist__item [contenteditable]')).toBeFocused();
  await page.keyboard.press('End');
  await page.keyboard.type('!');
  await page.keyboard.press('Enter');
  await expect(item('Blankets!!')).toBeFocused();
  await details(page).getByRole('checkbox', { name: 'Blankets' }).click();
  await expect(details(page)).toContainText('50 %');

  await page.reload();
  await expect(heading).toHaveText('Ask for the loan today');
  await expect(details(page)).toContainText('50 %');
  await expect(details(page).getByRole('checkbox', { name: 'Blankets' })).toBeChecked();
  await expect(field(page, 'Budget')).toContainText('1,250.50');
  await expect(field(page, 'Ready').getByRole('checkbox')).toBeChecked();
  await expect(field(page, 'Area')).toContainText('Press');
  await expect(field(page, 'Due')).not.toContainText('No date');
  expect(await read(entry)).toMatchObject({ [title]: 'Ask for the loan today', [keyOf('Budget', 'number')]: 1250.5 });
});

test('another member immediately sees that an entry was changed, archived and restored', async ({ page, service }) => {
  const ada = await signUpWithEntries(service);
  const { list, entries, send, keyOf } = ada;
  const bob = await signUp(service, 'Bob');
  const { body: me } = await bob.request('GET', '/api/v1/users/me');
  const { users } = await send('GET', `users?query=${encodeURIComponent(me.emails[0].email)}`);
  await send('POST', `lists/${list.id}/accesses`, { uuid: randomUUID(), userUUID: users[0].uuid, groupUUID: null, roleId: 'listAdmin' });
  await openAs(page, bob, pathOf(list, entries[0]));
  await expect(field(page, 'Budget')).toContainText('Budget');

  await send('PUT', `lists/${list.id}/entries/${entries[0].id}`, { [keyOf('Budget', 'number')]: 77 });
  await expect(field(page, 'Budget')).toContainText('77', { timeout: 2000 });

  await send('POST', `users/me/lists/${list.id}/entries/${entries[0].id}/activities`, { uuid: randomUUID(), message: 'Any news?' });
  await expect(details(page)).toContainText('Any news?', { timeout: 2000 });
  await details(page).getByRole('textbox', { name: 'Write a comment' }).click();
  await page.keyboard.type('They said yes');
  await page.keyboard.press('Enter');
  await expect(details(page).locator('.tavrin-activity-comment')).toHaveCount(2);

  await details(page).getByText('Add a checklist').click();
  const newItem = details(page).getByPlaceholder('Add an item');
  await newItem.fill('Call the bank');
  await details(page).getByTitle('More').click();
  await page.getByText(/^Archive/).click();
  await expect(details(page)).toContainText('In the archive');
  // nobody else has removed what Bob was typing
  await expect(page.locator('.tavrin-ui-toast')).toHaveCount(0);
  await field(page, 'Budget').locator('.tavrin-control').click();
  await expect(field(page, 'Budget').locator('input')).toHaveCount(0);
  await details(page).getByText('Restore', { exact: true }).click();
  await expect(details(page)).not.toContainText('In the archive');
  await expect(newItem).toHaveValue('Call the bank');
});

test('the first item of a new checklist can be typed at once', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Clock'] });
  await delaySdk(page, 150);
  await openAs(page, ada, list.path);
  await titles(page).first().click();
  await details(page).getByText('Add a checklist').click();
  await page.keyboard.type('Milk');
  await expect(details(page).getByPlaceholder('Add an item')).toHaveValue('Milk');
});

const budget = (page: Page) => field(page, 'Budget').locator('input');

async function typeBudget(page: Page, text: string) {
  await field(page, 'Budget').locator('.tavrin-control').click();
  await expect(budget(page)).toBeFocused();
  await budget(page).fill(text);
}

test('ticking something and closing the details save an open edit, and only Escape discards it', async ({ page, service }) => {
  const ada = await signUpWithEntries(service);
  const { list, entries, keyOf, read, send } = ada;
  const items = [{ text: 'Crate', checked: false }];
  const checklist = { uuid: randomUUID(), name: 'Steps', shouldCheckedItemsBeHidden: true, items };
  await send('PUT', `lists/${list.id}/entries/${entries[0].id}/checklists`, { checklists: [checklist] });
  await openAs(page, ada, pathOf(list, entries[0]));

  await typeBudget(page, '5');
  await page.keyboard.press('Escape');
  await expect(budget(page)).toHaveCount(0);
  await expect(field(page, 'Budget')).not.toContainText('5');
  // While the details are docked, the arrow keys belong to the page.
  await page.keyboard.press('ArrowRight');
  await expect(details(page).getByRole('heading')).toHaveText('Ask for the loan');

  const storedBudget = async () => (await read(entries[0]))[keyOf('Budget', 'number')];
  await typeBudget(page, '3');
  await field(page, 'Ready').locator('.tavrin-checkboxes').click();
  await expect.poll(storedBudget).toBe(3);
  await typeBudget(page, '4');
  // the ticked item disappears
  await details(page).getByRole('checkbox', { name: 'Crate' }).click();
  await expect.poll(storedBudget).toBe(4);

  await typeBudget(page, '7');
  await details(page).getByTitle('Close').click();
  await expect(details(page)).toHaveCount(0);
  await expect.poll(storedBudget).toBe(7);
  await expect(page).toHaveURL(new RegExp(`/c/${list.shortId}`));
});

test('ticking something while writing saves the text, moves nothing, and the user continues to write', async ({ page, service }) => {
  const ada = await signUpWithEntries(service);
  const { list, entries, keyOf, read, send } = ada;
  const items = ['Crate', 'Label'].map((text) => ({ text, checked: false }));
  const checklist = { uuid: randomUUID(), name: 'Steps', shouldCheckedItemsBeHidden: false, items };
  await send('PUT', `lists/${list.id}/entries/${entries[0].id}/checklists`, { checklists: [checklist] });
  await openAs(page, ada, pathOf(list, entries[0]));
  const item = (name: string) => details(page).getByRole('checkbox', { name });

  const notes = field(page, 'Notes');
  await notes.locator('.tavrin-control').click();
  await expect(notes.locator('[contenteditable="true"]')).toBeFocused();
  const storedNotes = async () => (await read(entries[0]))[keyOf('Notes', 'text')];
  const place = await item('Label').boundingBox();
  await page.keyboard.type('one');
  // beside the box
  await field(page, 'Ready').locator('.tavrin-control').click();
  await expect.poll(storedNotes).toContain('one');
  // undo takes back the tick, which was last
  await page.keyboard.press('Control+z');
  await expect(field(page, 'Ready').getByRole('checkbox')).not.toBeChecked();
  await expect(notes).toContainText('one');
  await field(page, 'Ready').locator('.tavrin-control').click();
  await page.keyboard.type(' two');
  await item('Crate').click();
  await page.keyboard.type(' three');
  await item('Label').click();
  await expect.poll(storedNotes).toContain('one two three');
  expect(await item('Label').boundingBox()).toEqual(place);
  await page.keyboard.type(' four');
  // writing elsewhere ends the edit
  await details(page).getByPlaceholder('Add an item').click();
  await expect(notes.locator('[contenteditable="true"]')).toHaveCount(0);

  const area = field(page, 'Area');
  await area.locator('.tavrin-control').click();
  await expect.poll(storedNotes).toContain('one two three four');
  await area.getByText('Press', { exact: true }).click();
  const placeBelowLabels = await item('Label').boundingBox();
  await item('Label').click();
  await expect.poll(async () => (await read(entries[0]))[keyOf('Area', 'categories')]).toHaveLength(1);
  expect(await item('Label').boundingBox()).toEqual(placeBelowLabels);

  const { checklists, ...values } = await read(entries[0]);
  expect(checklists[0].items.map(({ checked }: { checked: boolean }) => checked)).toEqual([true, false]);
  expect(values[keyOf('Ready', 'checked')]).toBe(true);
});

test('a double click whose first click opens the details, or closes the notes above a number, changes nothing else', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Clock'] });
  await makeField(ada, list, 'Notes', 'Textfield');
  await makeField(ada, list, 'Hours', 'Number');
  for (const name of ['Paid', 'Sent', 'Late', 'Lost', 'Sold', 'Lent', 'Done', 'Open']) await makeField(ada, list, name, 'Checkbox');
  const predefinedCategories = Array.from({ length: 40 }, (_, index) => ({
    uuid: randomUUID(),
    name: `Room ${index}`,
    colorHex: '#a86233',
  }));
  await makeField(ada, list, 'Rooms', 'Categories', { multiple: true, predefinedCategories });
  await openAs(page, ada, list.path);
  await titles(page).first().click();
  // the details have opened under the pointer
  await field(page, 'Paid').getByRole('checkbox').hover();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  const hours = field(page, 'Hours');
  await hours.click();
  await page.keyboard.type('12.5');
  await field(page, 'Notes').click();
  const notes = field(page, 'Notes').getByRole('textbox');
  await expect(notes).toBeFocused();
  await hours.hover();
  await page.mouse.down();
  await page.mouse.up();
  await expect(hours.getByRole('textbox')).toBeFocused();
  // the number has moved up, and a checkbox is under the pointer
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.keyboard.type('8');
  await expect(hours.getByRole('textbox')).toHaveValue('8');

  // the blank between the notes and the number
  await field(page, 'Notes').click();
  await expect(notes).toBeFocused();
  const { x, y } = (await hours.boundingBox())!;
  await page.mouse.move(x + 120, y - 3);
  await page.mouse.down();
  await page.mouse.up();
  await expect(notes).toBeHidden();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });

  // the labels that the first click opens are under the pointer
  await field(page, 'Notes').click();
  await expect(notes).toBeFocused();
  const rooms = field(page, 'Rooms');
  await rooms.getByText('No label').click({ position: { x: 20, y: 16 } });
  await expect(rooms.getByRole('textbox')).toBeFocused();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await hours.click();
  await expect(rooms.getByText('No label')).toBeVisible();
  await expect(details(page).getByRole('checkbox', { checked: true })).toHaveCount(0);
});

test('a double click selects a word of the title and of a checklist item, and quick clicks on the arrows open one entry after the other', async ({
  page,
  service,
}) => {
  const ada = await signUpWithEntries(service);
  const { send, list, entries, title, read } = ada;
  const checklists = [{ uuid: randomUUID(), name: 'Steps', shouldCheckedItemsBeHidden: false, items: [{ text: 'Crate', checked: false }] }];
  await send('PUT', `lists/${list.id}/entries/${entries[0].id}/checklists`, { checklists });
  await openAs(page, ada, pathOf(list, entries[0]));
  for (const text of ['Ask for the loan', 'Crate']) {
    await details(page)
      .getByText(text, { exact: true })
      .dblclick({ position: { x: 10, y: 10 } });
    await page.keyboard.type('Box');
    await page.keyboard.press('Enter');
  }
  await expect.poll(async () => (await read(entries[0])).checklists[0].items[0].text).toBe('Box');
  expect((await read(entries[0]))[title]).toBe('Box for the loan');

  await details(page).getByTitle('Next entry').click();
  await expect(details(page).getByRole('heading')).toHaveText('Order frames');
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await expect(details(page).getByRole('heading')).toHaveText('Write the press text');
});

test('a date and a person can be typed after a double click on their fields', async ({ page, service }) => {
  const ada = await signUpWithEntries(service);
  const { list, entries, keyOf, read } = ada;
  const who = await makeField(ada, list, 'Who', 'Persons', { multiple: false });
  await openAs(page, ada, pathOf(list, entries[0]));
  for (const [name, text] of [
    ['Due', '2027-12-24'],
    ['Who', 'Ada'],
  ]) {
    const box = (await field(page, name).locator('.tavrin-control').boundingBox())!;
    await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
    await expect(topDialog(page).locator('input:focus')).toHaveCount(1);
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    await page.keyboard.type(`${text}\n`, { delay: 30 });
    await expect(openDialogs(page)).toHaveCount(1);
  }
  await expect.poll(async () => (await read(entries[0]))[keyOf('Due', 'date')]).toBe('2027-12-24');
  await expect.poll(async () => (await read(entries[0]))[`${who.uuid}_persons`]).toHaveLength(1);
});

test('text typed while its editor is loading is kept', async ({ page, service }) => {
  const ada = await signUpWithEntries(service);
  const { list, entries, keyOf, read } = ada;
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route(/\/richTextEditor-[^/]*\.js$/, async (route) => {
    await released;
    await route.continue();
  });
  await openAs(page, ada, pathOf(list, entries[0]));
  await field(page, 'Notes').locator('.tavrin-control').click();
  await expect(field(page, 'Notes').locator('.tavrin-control-textfield__hint')).toBeVisible();
  await page.keyboard.type('Bring the crate');
  release();
  await expect(field(page, 'Notes').locator(':read-write:focus')).toHaveText('Bring the crate');
  await page.keyboard.press('Control+Enter');
  await expect.poll(async () => (await read(entries[0]))[keyOf('Notes', 'text')]).toBe('Bring the crate');
});

test('typing into a field that another member deletes does not press a button', async ({ page, service }) => {
  const ada = await signUpWithEntries(service);
  const { list, entries, send } = ada;
  await openAs(page, ada, pathOf(list, entries[0]));
  const elements: { id: number; name: string }[] = await send('GET', `lists/${list.id}/elements`);

  await typeBudget(page, '');
  await page.keyboard.type('5');
  await send('DELETE', `lists/${list.id}/elements/${elements.find(({ name }) => name === 'Budget')?.id}`);
  await expect(field(page, 'Budget')).toHaveCount(0);
  await expect(details(page).locator(':focus')).toHaveCount(0);
  await page.keyboard.type('7\n');
  await page.keyboard.press('Tab');
  await expect(details(page).locator(':focus')).toHaveCount(1);
});

test('undocked details handle the keys: arrows open the next entry, Escape closes the edit and then the details', async ({
  page,
  service,
}) => {
  const ada = await signUpWithEntries(service);
  const { list, entries } = ada;
  await openAs(page, ada, pathOf(list, entries[0]));
  const heading = details(page).getByRole('heading');

  await details(page).getByTitle('Undock').click();
  await expect(page.locator('.tavrin-ui-dialog-window--modal .tavrin-entry-detail-popup')).toBeVisible();
  // the details handle the keys shortly after they have opened
  await expect(async () => {
    if (page.url().includes(entries[0].shortId)) await page.keyboard.press('ArrowRight');
    expect(page.url()).toContain(entries[1].shortId);
  }).toPass();
  await expect(heading).toHaveText('Order frames');

  await typeBudget(page, '6');
  await page.keyboard.press('Escape');
  await expect(budget(page)).toHaveCount(0);
  await expect(heading).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(details(page)).toHaveCount(0);
});

test('the panel has the present title for screen readers, and a click into selected text of the title places the caret there', async ({
  page,
  service,
}) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  await openAs(page, ada, list.path);
  await page.getByText('Boiler').click();
  await expect(page.getByRole('region', { name: 'Boiler', exact: true })).toBeVisible();
  const title = details(page).getByRole('heading', { name: 'Boiler' });
  await title.click();
  await page.keyboard.press('End');
  await page.keyboard.type(' room');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('region', { name: 'Boiler room', exact: true })).toBeVisible();

  await title.selectText();
  await title.click({ position: { x: 2, y: 12 } });
  await page.keyboard.type('Old ');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('region', { name: 'Old Boiler room', exact: true })).toBeVisible();
});

test.describe('on a phone', () => {
  test.use(phone);

  test('a label that is created with the button above the keyboard is set', async ({ page, service }) => {
    const ada = await signUp(service);
    const list = await makeList(ada, { titles: ['Boiler'] });
    await makeField(ada, list, 'Area', 'Categories');
    await openAs(page, ada, list.path);
    await titles(page).tap();
    for (const [label, shown] of [
      ['Garden', ['Garden']],
      ['Cellar', ['Garden', 'Cellar']],
    ] as const) {
      await field(page, 'Area').locator('.tavrin-control').tap();
      await field(page, 'Area').locator('input').fill(label);
      await page.getByRole('button', { name: 'Create', exact: true }).tap();
      await expect(field(page, 'Area').locator('span.tavrin-category-item')).toHaveText(shown);
    }
    await page.reload();
    await expect(field(page, 'Area').locator('span.tavrin-category-item')).toHaveText(['Garden', 'Cellar']);
  });
});
