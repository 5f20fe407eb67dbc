/*
 * Runs the field picker in the real app in a browser, with a list that has one date field and one
 * number field. It follows one picker through a cancelled and a completed creation, then opens a
 * second one to choose an existing field.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { startApp } from '../../../tests/fixtures/app';
import { makeField, makeList } from '../../../tests/fixtures/lists';

const app = await startApp();

test('the field picker lists the allowed fields, stays open after a cancelled creation, and resolves to a created field', async () => {
  const made = await makeList(app.user);
  await makeField(app.user, made, 'Deadline', 'Date');
  await makeField(app.user, made, 'Budget', 'Number');
  await app.open(made.path);
  const store = app.get('TavrinStore');
  const [list, elements] = [await store.list({ id: made.id }).load(), await store.elements({ listId: made.id }).load()];
  // Loading the records does not show the list yet; this waits until the app has it as its current
  // list.
  await expect.poll(() => app.get('CollectionService').getList()?.id).toBe(made.id);
  // Only the date type is allowed, which is why "Budget" must be absent from the picker below.
  const validElementcategories = Object.values(store.getEcMap()).filter(({ name }) => name === 'Date');
  const { SelectOrCreateElementDialog } = await app.get('tavrinLazyLoad').load('tavrin.dialogs', ['SelectOrCreateElementDialog']);
  const open = () => SelectOrCreateElementDialog({ list, elements, validElementcategories, nullable: true, dialogTitle: 'Dates' }).open();
  // These locators search the page at each use, so they can be set up before the dialogs exist and
  // serve for both pickers.
  const [picker, creation] = ['Dates', 'New field'].map((name) => page.getByRole('dialog', { name }));

  // Not awaited here: the promise stays pending until a field is picked or created.
  const created = open();
  await picker.getByRole('button', { name: 'Add a field' }).click();
  await creation.getByRole('button', { name: 'Cancel' }).click();
  // The creation dialog has to be gone before the picker is checked and used again.
  await expect.element(creation).not.toBeInTheDocument();
  await expect.element(picker).toHaveTextContent('Deadline');
  await expect.element(picker).not.toHaveTextContent('Budget');
  await picker.getByRole('button', { name: 'Add a field' }).click();
  await creation.getByLabelText('Name', { exact: true }).fill('Start');
  await creation.getByRole('button', { name: 'Create' }).click();
  // The same promise as before the cancelled attempt now resolves, which shows that cancelling did
  // not settle it.
  expect(await created).toMatchObject({ name: 'Start', elementcategory: validElementcategories[0].id });

  await expect.element(picker).not.toBeInTheDocument();
  const chosen = open();
  await picker.getByRole('button', { name: 'Deadline' }).click();
  expect(await chosen).toMatchObject({ name: 'Deadline' });
});
