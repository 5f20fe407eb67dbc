import type { Page } from '@playwright/test';
import { expectAccessible } from '../fixtures/accessibility';
import { row, topDialog } from '../fixtures/dialogs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList } from '../fixtures/lists';
import { details, openAs } from '../fixtures/screens';
import { ask, signUp } from '../fixtures/service';

const header = (page: Page, name: string) => details(page).locator(`.tavrin-ui-list__section__header[title="${name}"]`);
const valueOf = (page: Page, name: string) => header(page, name).locator('..');
const dialog = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name });

async function startNewField(page: Page, type: string, name: string) {
  await details(page).getByText('Add a field').click();
  const creation = dialog(page, 'New field');
  await creation.getByText('Short or long text').click();
  await dialog(page, 'Type').getByText(type, { exact: true }).click();
  await creation.getByLabel('Name', { exact: true }).fill(name);
  return creation;
}

test('writes a formula with suggestions, creates an aggregation, and shows the values of both', async ({ page, service }) => {
  const ada = await signUp(service);
  const [list, parts] = [await makeList(ada), await makeList(ada, { name: 'Parts' })];
  const weight = await makeField(ada, parts, 'Weight', 'Number');
  const { uuid: childListUUID } = await ask(ada, 'GET', `lists/${parts.id}`);
  const madeOf = await makeField(ada, list, 'Made of', 'References', { childListUUID, multiple: true });
  const price = await makeField(ada, list, 'Net price', 'Number');
  const references = [];
  for (const kilos of [3, 4]) references.push((await makeEntry(ada, parts, 'Board', { [`${weight.uuid}_number`]: kilos })).uuid);
  const shelf = await makeEntry(ada, list, 'Shelf', { [`${price.uuid}_number`]: 50, [`${madeOf.uuid}_references`]: references });
  await openAs(page, ada, `/i/${list.shortId}/${shelf.shortId}`);

  const creation = await startNewField(page, 'Formula', 'Gross');
  const formula = page.getByRole('combobox', { name: 'Formula' });
  await formula.fill('Nothing * 2');
  await creation.getByRole('button', { name: 'Create' }).click();
  await expect(creation.getByRole('alert')).toContainText('Nothing');
  await formula.fill('');
  await expect(page.getByRole('option').first()).toHaveText('Net price');
  await expectAccessible(page);
  await formula.pressSequentially('Net pr');
  await page.keyboard.press('Enter');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Tab');
  await page.keyboard.type('2 + su');
  for (const suggestion of ['sum()', 'Made of', 'Weight']) await page.getByRole('option', { name: suggestion }).click();
  await expect(formula).toHaveValue('{Net price} * 2 + sum({Made of:Weight})');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('option')).toHaveCount(0);
  await creation.getByRole('button', { name: 'Create' }).click();
  await expect(valueOf(page, 'Gross')).toContainText('107');

  await startNewField(page, 'Aggregation', 'Mean weight');
  await creation.getByRole('button', { name: 'Calculate' }).click();
  await dialog(page, 'Calculate').getByText('Average').click();
  await expectAccessible(page);
  await creation.getByRole('button', { name: 'Create' }).click();
  await expect(valueOf(page, 'Mean weight')).toContainText('3.5');

  // The editor shows the current field names. Closing it without other changes must not ask.
  await ask(ada, 'PUT', `lists/${list.id}/elements/${price.id}`, { name: 'Cost' });
  await expect(header(page, 'Cost')).toBeVisible();
  await header(page, 'Gross').click();
  await expect(formula).toHaveValue('Cost * 2 + sum({Made of:Weight})');
  await expect(async () => {
    await page.mouse.click(150, 700);
    await expect(page.locator('.tavrin-ui-dialog-window--modal')).toHaveCount(0, { timeout: 1000 });
  }).toPass();
  await header(page, 'Gross').click();
  await formula.fill('Gross + 1');
  await dialog(page, 'Gross').getByRole('button', { name: 'Save' }).click();
  await expect(dialog(page, 'Gross').getByRole('alert')).toBeVisible();
  await formula.fill('Cost / 2');
  await dialog(page, 'Gross').getByRole('button', { name: 'Save' }).click();
  await expect(valueOf(page, 'Gross')).toContainText('25');
});

test('renames, duplicates, converts and archives a field in its details, and makes it the title', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const size = await makeField(ada, list, 'Size', 'Textfield');
  const entry = await makeEntry(ada, list, 'Shelf', { [`${size.uuid}_text`]: '12' });
  await openAs(page, ada, `/i/${list.shortId}/${entry.shortId}`);

  await header(page, 'Size').click();
  const name = dialog(page, 'Size').getByLabel('Name', { exact: true });
  await name.fill(' ');
  await name.press('Enter');
  await expect(dialog(page, 'Size')).toContainText('The field needs a name.');
  await name.fill('Width');
  await expectAccessible(page);
  const save = page.getByRole('alertdialog').getByRole('button', { name: 'Save' });
  // a dialog ignores clicks beside it for half a second after it has opened
  await expect(async () => {
    await page.mouse.click(150, 700);
    await expect(save).toBeVisible({ timeout: 300 });
  }).toPass();
  await save.click();

  await header(page, 'Width').click();
  await page.getByRole('button', { name: 'Duplicate' }).click();
  const copy = dialog(page, 'Duplicate Width');
  await copy.getByRole('textbox').fill('Depth');
  await copy.getByText('Copy the values').click();
  await expectAccessible(page);
  await copy.getByRole('button', { name: 'Duplicate' }).click();
  await expect(valueOf(page, 'Depth')).toContainText('12');

  await page.getByRole('button', { name: 'Convert to another type' }).click();
  const conversion = dialog(page, /^Convert/);
  await conversion.getByRole('textbox').first().fill('Centimetres');
  await conversion.getByRole('button', { name: 'Convert', exact: true }).click();
  await expect(page.locator('.tavrin-ui-dialog-window--modal')).toHaveCount(0);
  await expect(valueOf(page, 'Centimetres')).toContainText('12.00');

  await header(page, 'Centimetres').click();
  await expect(page.getByRole('button', { name: 'Make it the title' })).toBeDisabled();
  await page.getByRole('button', { name: 'Archive field' }).click();
  await topDialog(page).locator('.tavrin-button-danger').click();
  await expect(header(page, 'Centimetres')).toHaveCount(0);
  await expect(page.locator('.tavrin-ui-dialog-window--modal')).toHaveCount(0);

  await header(page, 'Depth').click();
  await page.getByRole('button', { name: 'Make it the title' }).click();
  await expect(page.locator('tavrin-list-view .tavrin-badge-heading')).toHaveText('12');
});

test('saving the dialog of a field keeps what a colleague has changed since it was opened', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const predefinedCategories = ['Red', 'Blue', 'Green'].map((name) => ({ uuid: crypto.randomUUID(), name }));
  const colour = await makeField(ada, list, 'Colour', 'Categories', { predefinedCategories });
  const entry = await makeEntry(ada, list, 'Boat');
  await openAs(page, ada, `/i/${list.shortId}/${entry.shortId}`);
  await header(page, 'Colour').click();
  await dialog(page, 'Colour').getByRole('textbox', { name: 'Name of the label' }).first().fill('Crimson');
  // without pressing Enter
  await dialog(page, 'Colour').getByPlaceholder('Add a label').fill('Yellow');

  const path = `lists/${list.id}/elements`;
  const read = async () => (await ask(ada, 'GET', path)).find(({ id }: { id: number }) => id === colour.id);
  const { elementData } = await read();
  const [red, blue, green] = elementData.predefinedCategories;
  const changed = [red, { ...blue, name: 'Navy' }, { ...green, deprecated_at: new Date().toISOString() }];
  const byColleague = { name: 'Paint', description: 'Above the water', elementData: { ...elementData, predefinedCategories: changed } };
  await ask(ada, 'PUT', `${path}/${colour.id}`, byColleague);
  await expect(header(page, 'Paint')).toHaveCount(1);
  await dialog(page, 'Colour').getByRole('button', { name: 'Save' }).click();
  await expect.poll(async () => (await read()).elementData.predefinedCategories[0].name).toBe('Crimson');
  expect(await read()).toMatchObject({
    name: 'Paint',
    description: 'Above the water',
    elementData: {
      predefinedCategories: [
        { name: 'Crimson' },
        { name: 'Navy' },
        { name: 'Green', deprecated_at: expect.any(String) },
        { name: 'Yellow' },
      ],
    },
  });
});

test('groups the board by a field with labels', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada);
  const stage = await makeField(ada, list, 'Stage', 'Categories');
  const entry = await makeEntry(ada, list, 'Shelf');
  await openAs(page, ada, `/i/${list.shortId}/${entry.shortId}`);
  await header(page, 'Stage').click();
  await page.getByRole('button', { name: 'Group the board' }).click();
  await expect(page).toHaveURL(/\/c\/.*v=/);
  await expect
    .poll(() => ask(ada, 'GET', `users/me/lists/${list.id}/views`))
    .toContainEqual(expect.objectContaining({ settings: expect.objectContaining({ sortByX: stage.shortId }) }));
});

test('Escape asks before it discards new labels of a field, and Escape on the question returns to them', async ({ page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  const stage = await makeField(ada, list, 'Stage', 'Categories');
  await openAs(page, ada, list.path);
  await page.getByRole('button', { name: 'List settings' }).click();
  await row(page, 'Fields').click();
  await row(page, 'Stage').click();
  const labels = topDialog(page).getByRole('textbox', { name: 'Name of the label' });
  for (const label of ['Ordered', 'Shipped']) {
    await topDialog(page).getByRole('textbox', { name: 'Add a label' }).fill(label);
    await page.keyboard.press('Enter');
  }
  const question = page.getByRole('alertdialog', { name: 'Save your changes?' });
  for (const leave of [() => page.keyboard.press('Escape'), () => question.getByRole('button', { name: 'Save' }).click()]) {
    // a dialog ignores the key for a moment after a question has closed
    await expect(async () => {
      await page.keyboard.press('Escape');
      await expect(question).toBeVisible({ timeout: 2000 });
    }).toPass();
    await leave();
    await expect(question).toHaveCount(0);
  }
  await expect(labels).toHaveCount(0);
  const readField = async () => (await ask(ada, 'GET', `lists/${list.id}/elements`)).find(({ uuid }: typeof stage) => uuid === stage.uuid);
  expect((await readField()).elementData.predefinedCategories.map(({ name }: { name: string }) => name)).toEqual(['Ordered', 'Shipped']);
});
