/*
 * Runs the references control and its selection dialog in a real browser, against an app that is
 * started once and shared by the tests. Each test creates its own lists and entries through the
 * API, opens a page, and then polls the DOM or the server, since rendering and saving both finish
 * later than the action that caused them. The dialog test replaces two store methods to control
 * the order in which data arrives.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { ask } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeEntry, makeField, makeList } from '../../../tests/fixtures/lists';
import type { ListElement, ListEntry } from '../../shared/records';

const app = await startApp();
// The app outlives each test, so the spies on its store must be removed before the next one uses
// it.
afterEach(() => vi.restoreAllMocks());

const count = (selector: string) => document.querySelectorAll(selector).length;

/** Opens an entry with this number of references to a second list. */
async function openEntryWithReferences(total: number, settings: object) {
  const titles = Array.from({ length: total }, (_, index) => `Room ${index}`);
  const [list, rooms] = [await makeList(app.user), await makeList(app.user, { name: 'Rooms', titles })];
  // The field refers to its list by uuid, which is read from the server by the list's id.
  const { uuid: childListUUID } = await ask(app.user, 'GET', `lists/${rooms.id}`);
  const field = await makeField(app.user, list, 'Where', 'References', { childListUUID, ...settings });
  const referenced: ListEntry[] = await ask(app.user, 'POST', `lists/${rooms.id}/entries/filter`, { filter: null });
  const key = `${field.uuid}_references`;
  const entry = await makeEntry(app.user, list, 'Paint', { [key]: referenced.map(({ uuid }) => uuid) });
  await app.open(`/i/${list.shortId}/${entry.shortId}`);
  // Reads from the server rather than the store, so a changed result proves that the reference was
  // saved.
  return { list, entry, readReferences: async () => (await ask(app.user, 'GET', `lists/${list.id}/entries/${entry.id}`))[key] };
}

test('a large number of references is shown in steps, and an archived entry has no controls to change them', async () => {
  const { list, entry } = await openEntryWithReferences(20, { multiple: true, allowSearch: true });
  // Of the 20 references, 15 are shown at first. The button reveals the other five.
  await expect.poll(() => count('.tavrin-linked-entry')).toBe(15);
  await page.getByRole('button', { name: 'Show more' }).click();
  await expect.poll(() => count('.tavrin-linked-entry > button')).toBe(20);

  const store = app.get('TavrinStore');
  await store.dispatch(store.entry({ listId: list.id, uuid: entry.uuid }).deprecate());
  await expect.poll(() => count('.tavrin-control-references :is([role="button"], .tavrin-linked-entry > button)')).toBe(0);
  // The rows are still there, so the zero above means that their buttons are gone, not the
  // entries.
  expect(count('.tavrin-linked-entry')).toBe(20);
});

test('a field without search creates the entry immediately, and a field for a single entry replaces its reference', async () => {
  const { readReferences } = await openEntryWithReferences(1, { multiple: false, allowSearch: false, allowCreation: true });
  const before = await readReferences();
  await page.getByRole('button', { name: 'Add an entry' }).click();
  await expect.poll(() => count('.tavrin-ui-dialog-window--modal .tavrin-entry-detail-popup')).toBe(1);
  // The dialog may appear before the new reference is saved, hence the polling.
  await expect.poll(readReferences).not.toEqual(before);
  // One reference that differs from the earlier one means it was replaced. Adding would have given
  // two.
  expect(await readReferences()).toHaveLength(1);
});

test.each([
  ['load after the entries', true, /^Kitchen\s*Floor: 2\.00$/],
  ['do not load', false, /^Kitchen$/],
])('the selection dialog shows its rows only once they are complete, when the fields %s', async (_how, isLoaded, text) => {
  const list = await makeList(app.user, { name: 'Rooms' });
  const floor = await makeField(app.user, list, 'Floor', 'Number');
  await makeEntry(app.user, list, 'Kitchen', { [`${floor.uuid}_number`]: 2 });
  // opened without a list page behind the dialog, which would load the fields as well
  await app.open('/');
  await expect.poll(() => app.get('$state').current.name).toBe('index');
  await app.get('tavrinLazyLoad').load('tavrin.dialogs');

  // from the server, since the store may not have the fields of the new list yet
  const childList = await ask(app.user, 'GET', `lists/${list.id}`);
  const fields: ListElement[] = await ask(app.user, 'GET', `lists/${list.id}/elements`);
  const entries: ListEntry[] = await ask(app.user, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  const store = app.get('TavrinStore');
  // Leaves the fields pending until the test settles them, after it has looked at the dialog
  // without them.
  const response = app.get('$q').defer<ListElement[]>();
  // A fresh spy still calls the real method, so the spread copies the real members before the
  // mocked result takes effect. Only `load` is replaced.
  vi.spyOn(store, 'elements').mockReturnValue({ ...store.elements({ listId: list.id }), load: () => response.promise });
  const load = vi.fn(() => app.get('$q').resolve(entries));
  // The entries are available at once, which leaves the fields as the only thing the rows can be
  // waiting for.
  vi.spyOn(store, 'entries').mockReturnValue({ ...store.entries({ listId: list.id }), load });

  const chosen = app.get('SelectReferenceDialog')({ childList }).open();
  const row = page.getByRole('dialog').getByRole('button', { name: 'Kitchen' });
  await expect.poll(() => load.mock.calls.length).toBe(1);
  // Absence cannot be polled for, so this gives rows that appear too early time to render before
  // the check.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(row.elements()).toEqual([]);
  if (isLoaded) response.resolve(fields);
  else response.reject(new Error('Offline'));
  // With the fields, the number 2 is shown as 2.00 in the summary. After the failure the row has
  // just its title, and can still be clicked.
  await expect.element(row).toHaveTextContent(text);
  await row.click();
  expect(await chosen).toMatchObject({ displayString: 'Kitchen' });
});
