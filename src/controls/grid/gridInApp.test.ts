/*
 * Tests the cells of a grid in a browser, against one app that is started once and shared by the
 * tests. All tests but one get their data from `setUp`, which creates a list with one entry
 * through the API, opens its page and returns the records. What the page shows is checked in the
 * document or in its services, while `stored` asks the API until a saved value has arrived there.
 * Each test creates a list of its own, so the values of one do not get into another.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ask } from '../../../tests/fixtures/api';
import { startApp } from '../../../tests/fixtures/app';
import { makeEntry, makeField, makeList, makeView } from '../../../tests/fixtures/lists';
import { ObservableValue } from '../../binding/observableValue';
import { viewTypes } from '../../shared/constants/views';
import type { ListElement } from '../../shared/records';

const app = await startApp();

/** Opens a list page with one entry, and a field of each of these types. */
async function setUp(values: Record<string, Record<string, unknown>>) {
  const made = await makeList(app.user);
  const keys: Record<string, unknown> = {};
  // Each field is named after its category, so `fieldOf('Number')` finds it later. Its values are
  // stored under the uuid of the field and the name of the part: `Number: { number: 5 }` becomes
  // the key `uuid_number` with the value 5. The fields must exist before the entry, because their
  // uuids are part of its keys.
  for (const [category, parts] of Object.entries(values)) {
    const { uuid } = await makeField(app.user, made, category, category);
    for (const [part, value] of Object.entries(parts)) keys[`${uuid}_${part}`] = value;
  }
  const listEntry = await makeEntry(app.user, made, '', keys);
  await app.open(made.path);
  const CollectionService = app.get('CollectionService');
  // The lookup of fields below reads from the same service, so the page must have arrived at the
  // new list first. The uuid proves that it is this entry and not one of a list opened by an
  // earlier test.
  await vi.waitFor(() => expect(CollectionService.getVisibleEntries()[0]?.uuid).toBe(listEntry.uuid));
  await app.get('tavrinLazyLoad').load('tavrin.controls.grid');
  // Looks the field up anew at each call. The cast hides that the result is undefined as long as
  // the field has not arrived, which is why the next step waits for all of them.
  const fieldOf = (name: string) => CollectionService.getElements().find((element) => element.name === name) as ListElement;
  // the client may have loaded the list while it was being created, and then receives the last fields a little later
  await vi.waitFor(() => expect(Object.keys(values).map(fieldOf)).not.toContain(undefined), { timeout: 10_000 });
  // The returned assertion must be awaited. It repeats the request until the value matches, since
  // a save from the page reaches the API some time later.
  const stored = (name: string, part: string) =>
    expect.poll(async () => (await ask(app.user, 'GET', `lists/${made.id}/entries/${listEntry.id}`))[`${fieldOf(name).uuid}_${part}`]);
  return { list: await app.get('TavrinStore').list({ id: made.id }).load(), listEntry, fieldOf, stored };
}

test('tavrinEntryCellContent shows values as text, follows its entry and toggles a checkbox', async () => {
  const { list, listEntry, fieldOf, stored } = await setUp({
    Textfield: { text: '<p>R&amp;D <img src=x>&lt;b&gt;</p>', textType: 'html' },
    Number: { number: 1200 },
    Checkbox: { checked: false },
  });
  const listEntry$ = ObservableValue(listEntry);
  const { element } = await app.draw(
    '<tavrin-entry-cell-content ng-repeat="field in fields" list="list" list-entry="listEntry$" list-element="field"></tavrin-entry-cell-content>',
    { list, listEntry$, fields: ['Title', 'Textfield', 'Number', 'Checkbox'].map(fieldOf) },
  );
  const texts = () => [...document.querySelectorAll('tavrin-entry-cell-content')].map(({ textContent }) => textContent.trim());
  // The title was created empty, yet the cell shows a word and the id of the entry. In the
  // formatted text, real tags disappear, while escaped brackets come out as plain characters. A
  // checkbox has no text.
  await expect.poll(texts).toEqual([expect.stringMatching(new RegExp(`^\\w+ ${listEntry.id}$`)), 'R&D <b>', '1,200.00', '']);
  // The text must not turn into elements, neither from the image in the value nor from the escaped
  // brackets.
  expect(element.find('img, b')).toHaveLength(0);

  // The whole entry is replaced, so the other values are copied along. The text is read without
  // polling: the cell has to follow at once, and null has to give an empty cell, not a zero.
  listEntry$.setValue({ ...listEntry, [`${fieldOf('Number').uuid}_number`]: null });
  expect(texts()[2]).toBe('');
  document.querySelector<HTMLElement>('.tavrin-cell-checkbox')?.click();
  await stored('Checkbox', 'checked').toBe(true);
});

test('the editor of a text starts with a change that the row has not received yet', async () => {
  const { list, listEntry, fieldOf } = await setUp({ Textfield: { text: 'Note' } });
  const { element } = await app.draw('<div><div style="width: 200px; height: 32px"></div></div>');
  const goOn = vi.fn(async () => {});
  const dialog = page.getByRole('dialog');
  const TavrinStore = app.get('TavrinStore');
  const change = TavrinStore.entry({ listId: list.id, uuid: listEntry.uuid }).update({
    [`${fieldOf('Textfield').uuid}_text`]: 'New\nlines',
  });
  // The change is deliberately not awaited, and `listEntry` still holds 'Note'. The dialog can
  // show the new lines only if it takes them from the changes in the store.
  void TavrinStore.dispatch(change);
  await app.get('enterControlEditMode')({ list, listEntry, listElement: fieldOf('Textfield'), domElement: element.children(), goOn });
  await expect.element(dialog.getByRole('textbox')).toHaveTextContent(/New\s*lines/);
  await userEvent.keyboard('{Escape}');
});

test('Enter closes a reference at once if its list is archived, because there is no search to wait for', async () => {
  const archived = await makeList(app.user, { name: 'Archived' });
  const { uuid: childListUUID } = await ask(app.user, 'GET', `lists/${archived.id}`);
  const made = await makeList(app.user, { titles: ['Entry'] });
  await makeField(app.user, made, 'Customer', 'References', { childListUUID, allowSearch: true });
  // The order matters: the field is created while its list still exists, and the page is opened
  // only after the list has been archived.
  await ask(app.user, 'DELETE', `lists/${archived.id}`);
  await app.open(made.path);
  await app.get('tavrinLazyLoad').load('tavrin.controls.grid');
  const { element } = await app.draw('<div><div style="width: 200px; height: 32px"></div></div>');
  const CollectionService = app.get('CollectionService');
  // the fields and the entry may arrive one after the other
  const target = await vi.waitFor(() => {
    const listElement = CollectionService.getElements().find(({ name }) => name === 'Customer');
    const found = { list: CollectionService.getList(), listEntry: CollectionService.getVisibleEntries()[0], listElement };
    // Throws as long as one of the three is undefined, so that `waitFor` tries again. The cast
    // below relies on this check.
    expect(Object.values(found)).not.toContain(undefined);
    return found as { [Key in keyof typeof found]: NonNullable<(typeof found)[Key]> };
  }, 10_000);
  await app.get('enterControlEditMode')({ ...target, domElement: element.children(), goOn: vi.fn() });
  await expect.element(page.getByRole('dialog')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('the input of a cell replaces the value, adds a line to a formatted text, and does not cut decimals', async () => {
  const { list, listEntry, fieldOf, stored } = await setUp({
    Number: { number: 8.9 },
    Link: { link: 'a.example' },
    Textfield: { text: '<div>One</div><ul><li>Two <b>R&amp;D</b><br></li></ul>', textType: 'html' },
  });
  const { element } = await app.draw('<div style="position: relative; width: 200px; height: 32px"></div>');
  // The spy still calls the real method. It only records whether an input saves something.
  const dispatch = vi.spyOn(app.get('TavrinStore'), 'dispatch');
  const openDialog = vi.fn();
  const make = (listElement: ListElement) =>
    app.get('CellInputs').make({
      node: element[0],
      getTarget: () => ({ list, listEntry, listElement }),
      onStart() {},
      onEnd() {},
      goOn() {},
      openDialog,
    });
  // The format asks for an integer although the value is 8.9. The input has to show 8.9, because a
  // rounded 9 could be saved when the user merely leaves the cell.
  const integer = make({ ...fieldOf('Number'), elementData: { format: { name: 'integer' } } } as ListElement);
  integer.edit();
  expect(integer.element.value).toBe('8.9');
  integer.leave();
  const link = make(fieldOf('Link'));
  // Types at the current selection, so it relies on `make` having put the focus into the new
  // input. A single space is no new link, and leaving must not save it.
  document.execCommand('insertText', false, ' ');
  link.leave();
  expect(dispatch).not.toHaveBeenCalled();
  dispatch.mockRestore();

  for (const [name, text] of [
    ['Link', 'b.example'],
    ['Textfield', ' a < b'],
  ]) {
    const input = make(fieldOf(name));
    document.execCommand('insertText', false, text);
    await input.leave();
  }
  // No new input is made here: the typing goes on in the one for the text, which was left just
  // before.
  document.execCommand('insertText', false, '!');
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  // Shift and Enter hand the text over to the dialog with an empty line after the list. It
  // contains the exclamation mark but not ` a < b`, because `getTarget` still returns the entry as
  // it was at the start.
  expect(openDialog.mock.calls).toMatchObject([[{ text: '<div>One</div><ul><li>Two <b>R&amp;D</b>!</li></ul><div><br></div>' }]]);
  await stored('Link', 'link').toBe('b.example');
  // The typed text joins the last item of the list, where it takes the place of the line break.
  // Its leading space is kept and its bracket is escaped.
  await stored('Textfield', 'text').toBe('<div>One</div><ul><li>Two <b>R&amp;D</b> a &lt; b</li></ul>');
});

test('undo brings back a refused text that was removed, but not over the value that a colleague has saved since', async () => {
  const { list, listEntry, fieldOf, stored } = await setUp({ Link: { link: 'old.example' }, Number: { number: 5 } });
  const cell = { list, listEntry, listElement: fieldOf('Number') };
  const [CellTexts, TavrinStore] = [app.get('CellTexts'), app.get('TavrinStore')];
  await CellTexts.write({ ...cell, listElement: fieldOf('Link') }, 'new.example');
  // This text is no valid number, so it is kept as unsaved text of the cell instead of a value.
  // Removing it is a step that undo can take back.
  void CellTexts.write(cell, '1:30');
  CellTexts.forgetUnsaved(cell);
  await TavrinStore.undo();
  expect(CellTexts.getUnsaved(cell)).toBe('1:30');
  await TavrinStore.redo();
  expect(CellTexts.getUnsaved(cell)).toBeUndefined();

  // Plays the colleague: the value changes through the API, not through the history of this page.
  await ask(app.user, 'PUT', `lists/${list.id}/entries/${listEntry.id}`, { [`${cell.listElement.uuid}_number`]: 7 });
  const getPresent = () => ({ ...cell, listEntry: app.get('CollectionService').getVisibleEntries()[0] });
  // `cell` still holds the entry with 5, so the present one is read each time. Undo may only run
  // once the 7 has arrived, or there would be no newer value to protect.
  await expect.poll(() => CellTexts.getText(getPresent())).toBe('7');
  await TavrinStore.undo();
  expect(CellTexts.getUnsaved(getPresent())).toBeUndefined();
  await stored('Number', 'number').toBe(7);
  // The undo must not skip the step of the number and take back the link instead, which was
  // written before it.
  await stored('Link', 'link').toBe('new.example');
});

test('tavrinValuesCopyAndPaste copies the value of the selected cell, and pastes values that are valid for its field', async () => {
  const { list, listEntry, fieldOf, stored } = await setUp({ Number: { number: 5 }, Date: { date: '2031-03-04', hasTime: false } });
  const onCharacter = vi.fn();
  await app.draw(
    `<div tavrin-shortcuts get-shortcut-scope="'tableViewShortcutScope'" tavrin-values-copy-and-paste tavrin-on-printable-character="onCharacter(character)"></div>`,
    { list, onCharacter },
  );
  const selection = app.get('CollectionServiceSelectedEntries');
  function send(type: 'copy' | 'paste', name: string, pasted: string | DataTransfer = '') {
    // The events are sent to the body and name no cell. The selected entry and field tell which
    // one is meant, so both are set before each event.
    selection.replaceSelection({ listId: list.id, selectedUuids: [listEntry.uuid] });
    selection.replaceElementSelection({ listId: list.id, listElementUuids: [fieldOf(name).uuid] });
    const clipboardData = pasted instanceof DataTransfer ? pasted : new DataTransfer();
    if (typeof pasted === 'string') clipboardData.setData('text/plain', pasted);
    document.body.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData;
  }
  (document.activeElement as HTMLElement).blur();
  // Each attempt sends a new copy event, until the directive answers with the value.
  await expect.poll(() => send('copy', 'Number').getData('text/plain')).toBe('5');

  const copiedDate = send('copy', 'Date');
  // Only the first of these three texts is a number. The others must be refused as a whole, not
  // read as 15 or 7. They follow the 12, so one that was accepted by mistake would replace it.
  send('paste', 'Number', '12');
  send('paste', 'Number', '15abc');
  send('paste', 'Number', '{"number":7}');
  send('paste', 'Date', '2032-01-02');
  await stored('Date', 'date').toBe('2032-01-02');
  await stored('Number', 'number').toBe(12);
  // The date has been 2032-01-02 in between, so the former one can only come from the copied
  // clipboard data.
  send('paste', 'Date', copiedDate);
  await stored('Date', 'date').toBe('2031-03-04');

  // Enter also sends a keypress, but its `key` is a name and not a character, so the callback must
  // not receive it.
  for (const key of ['Enter', 'a']) document.body.dispatchEvent(new KeyboardEvent('keypress', { key, bubbles: true }));
  expect(onCharacter.mock.calls).toEqual([['a']]);
});

test('the menu of a column shows the views that use its field, even right after one was added', async () => {
  const { list, fieldOf } = await setUp({ Date: { date: '2031-03-04', hasTime: false } });
  const model = app.get('TavrinStore').listViews({ listId: list.id });
  const view = new (app.get('ViewModel'))((await model.load())[0]);
  // Subscribes before the view is created, so that its arrival cannot be missed.
  const isNotified = new Promise<void>((resolve) => {
    model.subscribe(({ added, changed }) => [added, changed].flat().some((view) => view?.name === 'By day') && resolve());
  });
  await makeView(app.user, { ...list, path: '' }, viewTypes.CALENDAR, 'By day', { start: fieldOf('Date').shortId });
  await isNotified;

  const parameters = { list, view, listElement: fieldOf('Date'), listElements: [fieldOf('Date')] };
  const dialog = await app.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'ListElementHeaderDialog')(parameters);
  // Keeps the text of the menu from the first moment at which the row 'Archive field' is there.
  // Polling could see a later state and would not notice that the row of the view was added
  // afterwards. The observer must therefore run before the menu opens.
  const first = new Promise<string>((resolve) => {
    const observer = new MutationObserver(() => {
      const text = document.querySelector('.tavrin-list-element-header-dialog')?.textContent ?? '';
      if (!text.includes('Archive field')) return;
      observer.disconnect();
      resolve(text);
    });
    observer.observe(document.body, { subtree: true, childList: true, characterData: true });
  });
  void dialog.open({ mode: 'modal' });
  expect(await first).toContain('By day');
  dialog.cancel();
});
