/*
 * Draws the settings of different fields with stubbed services and checks what they write to the
 * data of the element. One injector is made before the tests and shared by them. Its stubs read
 * `respond`, `stages` and `writtenFormat` at the time of the call, so a test can set an answer
 * before it triggers the request. `show` makes and draws a field, and the tests then use the scope
 * of its editor or the real inputs and buttons. Each test releases what it has drawn.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ecMap } from '../../shared/testing/ecMap';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import type { Injector } from '../../framework/injectables';
import { draw } from '../../framework/testing';
import { dateElementBusinessDataNow } from '../../shared/constants/formats';
import { categoryColors } from '../../shared/constants/lists';
import type { ElementCategoryName, ListElement } from '../../shared/records';
import '../../ui/testing/allWidgets';
import '../textfieldControlService';
import { controlInjector, makeField } from '../testing/controlKit';

const lists = [
  { id: 1, uuid: 'list-1', name: 'Own' },
  { id: 2, uuid: 'list-2', name: 'Other' },
];
let injector: Injector;
/**
 * Stands for the answer in the confirmation dialog: resolving accepts, rejecting declines.
 */
let respond: () => Promise<unknown> = async () => true;
let stages: unknown = null;
let writtenFormat: object = {};

beforeAll(async () => {
  // The settings have to be imported before their module is loaded into the injector below.
  await import('virtual:tavrin:folder:/src/controls/elementSettings');
  injector = controlInjector({
    TavrinStore: { getEcMap: () => ecMap },
    WorkspacesAndListsLiveCache: { allLists$: ObservableValue(lists) },
    SharedAppLogic: { getEntryInterpolateParamsForList: () => ({}) },
    TavrinConfirmService: { confirm: () => respond() },
    TavrinAddonService: {},
    TavrinRest: { get: async () => writtenFormat },
    TavrinUiColorSelectDialog: () => ({}),
    appConfig: { get: () => false },
    tavrinLazyLoad: {},
    EventKeyCodes: { Enter: 13, ESC: 27 },
    ShortcutService: { isGlobalSearch: () => false },
  });
  (injector as any).loadNewModules(['tavrin.controls.settings']);
  // Replaces the method on the service instance that the injector shares. The arrow function reads
  // `stages` anew at each call, so a later assignment takes effect.
  injector.get('utils').getTaskData = () => stages as any;
});

/** Shows the settings of a field. */
function show(name: ElementCategoryName, values: Partial<ListElement> = {}, more: object = {}, modus = '') {
  const element = makeField(name, values);
  const page = draw(
    injector,
    `<div><tavrin-ui-list><tavrin-element-settings element="element$" list="list" elements="elements" needs-migration="needsMigration$"
      migration-parameters="migrationParameters" modus="${modus}"></tavrin-element-settings></tavrin-ui-list></div>`,
    { element$: ObservableValue(element), list: lists[0], elements: [element], needsMigration$: ObservableValue(false), ...more },
  );
  // The specific editor is the first child of the drawn element, and its isolate scope holds the
  // methods and values that the tests use.
  const editor = page.element.find('tavrin-element-settings').children().first().isolateScope() as any;
  return { ...page, element, editor };
}

test('a text field without a type contains plain text', () => {
  const { editor, element, release } = show('Textfield', { businessData: {} });
  expect(editor.selected.textTypeOption$.getValue().type).toBe('plain');
  editor.selectTextTypeOption(editor.textTypeOptions[2]);
  expect(element.businessData.textType).toBe('markdown');
  release();
});

test('converted dates do not default to today, and have a setting for the format of their texts', async () => {
  // The test keeps a reference to this object, because the editor changes it in place instead of
  // passing on a new one.
  const migrationParameters = {};
  writtenFormat = { dateFormat: 'month', timeFormat: 'HH:mm' };
  const { editor, element, release } = show(
    'Date',
    { businessData: { date: dateElementBusinessDataNow } },
    { needsMigration$: ObservableValue(true), migrationParameters },
  );
  // These values are there right after drawing. The answer of the stubbed request arrives later
  // and replaces them, hence the wait below.
  expect(migrationParameters).toEqual({ dateFormat: 'day', timeFormat: 'no_time' });
  await vi.waitFor(() => expect(migrationParameters).toEqual(writtenFormat));
  editor.migrationControl.setDateFormat({ name: 'year' });
  // An unknown format must be ignored, so "year" from the call before remains, as does the time
  // format from the response.
  editor.migrationControl.setDateFormat({ name: 'unknown' });
  expect(migrationParameters).toEqual({ dateFormat: 'year', timeFormat: 'HH:mm' });
  // Two toggles lead back to the initial state. Null at the end therefore shows that the default
  // was off at first, although the field was made with the value for now: had it been on, the
  // second toggle would have switched it on again.
  const { toggleDefaultsToNow } = editor.defaultDateHandler;
  toggleDefaultsToNow();
  toggleDefaultsToNow();
  expect(element.businessData.date).toBeNull();
  release();
});

test('the currency is kept while the number format is currency', () => {
  const { editor, element, release } = show('Number', { elementData: {} });
  const format = (name: string) => editor.numberFormats.find((candidate: any) => candidate.name === name);
  // Without a stored format, the decimal one is selected.
  expect(editor.selectedFormat$.getValue().name).toBe('decimal');
  editor.setFormat(format('currency'));
  expect(element.elementData).toMatchObject({ format: { name: 'currency' }, currencyFormat: { symbol: '€' } });
  // The translation key serves the display and must not end up in the stored format.
  expect(element.elementData.format).not.toHaveProperty('translateId');
  editor.setFormat(format('integer'));
  expect(element.elementData.currencyFormat).toBeNull();
  release();
});

test('references default to the same list; a referenced list that the user cannot access is kept', () => {
  const own = show('References', { elementData: {} });
  expect(own.element.elementData.childListUUID).toBe('list-1');
  own.editor.selectChildList(lists[1]);
  expect(own.element.elementData.childListUUID).toBe('list-2');
  own.release();
  // This uuid is not among `lists`, so drawing the settings must not replace it by the default
  // "list-1".
  const hidden = show('References', { elementData: { childListUUID: 'secret' as never } });
  expect(hidden.element.elementData.childListUUID).toBe('secret');
  hidden.release();
});

test('the mirror field of a tree can only be added while the tree is created', () => {
  const [made, existing] = [show('Subentries', {}, {}, 'add'), show('Subentries')];
  // Both editors get the same call. Only the one drawn with the modus "add" may change its
  // element, the other leaves `hasMirror` undefined.
  for (const { editor } of [made, existing]) editor.toggleHasMirror();
  expect([made, existing].map(({ element }) => element.elementData.hasMirror)).toEqual([true, undefined]);
  made.release();
  existing.release();
});

test('categories can be typed, pasted, renamed and removed; stored ones are kept for the entries that use them', async () => {
  const stored = { id: 1, uuid: 'stored', name: 'Stored', colorHex: 'red', deprecated_at: null } as never;
  const { element, digest, release } = show('Categories', { elementData: { predefinedCategories: [stored] } });
  const root = document.querySelector('tavrin-categories-editor') as HTMLElement;
  const input = root.querySelector('.tavrin-element-settings-add-category-input') as HTMLInputElement;
  // Removed categories appear in parentheses, so that one comparison covers names, order and
  // removal.
  const names = () => element.elementData.predefinedCategories!.map(({ name, deprecated_at }) => (deprecated_at ? `(${name})` : name));

  await userEvent.click(input);
  await userEvent.keyboard('New{Enter}');
  digest();
  expect([names(), input.value]).toEqual([['Stored', 'New'], '']);
  // One stored category precedes the new one, which therefore takes the second colour.
  expect(element.elementData.predefinedCategories![1].colorHex).toBe(categoryColors[1].colorHex);

  const paste = async (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    // An event made by a script inserts no text by itself, so a single pasted line leaves both the
    // input and the list as they were.
    input.dispatchEvent(event);
    await vi.waitFor(() => expect(event.defaultPrevented).toBe(text.includes('\n')));
    digest();
  };
  await paste('one line');
  await paste('a\r\n\r\nb');
  await vi.waitFor(() => expect(names()).toEqual(['Stored', 'New', 'a', 'b']));
  // From here on the dialog is declined, and the pasted lines have to land in the input instead of
  // the list.
  respond = () => Promise.reject(new Error('no'));
  await paste('c\nd');
  await vi.waitFor(() => expect(input.value).toBe('c d'));

  const removeButtons = () =>
    [...root.querySelectorAll<HTMLButtonElement>('.tavrin-category-settings-row button[title]')].filter(({ title }) =>
      title.includes('REMOVE'),
    );
  // The second button belongs to "New", which has no `id` and disappears. "Stored" has one and is
  // only marked. Going from the back keeps the index of the first button valid.
  removeButtons()[1].click();
  removeButtons()[0].click();
  digest();
  expect(names()).toEqual(['(Stored)', 'a', 'b']);
  // The marked category has no row any more, which leaves the buttons of "a" and "b".
  expect(removeButtons()).toHaveLength(2);
  release();
});

test('the default category for new entries is updated when it is renamed, and reset when it is removed', () => {
  const predefinedCategories = ['Old', 'Other'].map((name, id) => ({ id, uuid: name, name, deprecated_at: null })) as never[];
  const { editor, element, release } = show('Categories', { elementData: { predefinedCategories }, businessData: {} });
  const [old, other] = predefinedCategories as any[];
  editor.storeCategories([old, { ...other, deprecated_at: 'now' }]);
  // No default has been chosen yet, so removing another category must not write empty values for
  // new entries.
  expect(element.businessData).toEqual({});

  editor.defaultCategoryHandler.select(old);
  editor.storeCategories([{ ...old, name: 'New' }, other]);
  expect(element.businessData).toMatchObject({ categories: ['Old'], categories_sort: [{ name: 'New' }] });
  // Removing the default has to clear both values in the data as well as the observable.
  editor.storeCategories([{ ...old, deprecated_at: 'now' }, other]);
  expect([element.businessData, editor.defaultCategoryHandler.selectedCategory$.getValue()]).toEqual([
    { categories: [], categories_sort: [] },
    null,
  ]);
  release();
});

test('the stages of tasks cannot be removed', () => {
  const predefinedCategories = ['todo', 'done', 'free'].map((uuid, id) => ({ id, uuid, name: uuid })) as never[];
  // Has to be set before drawing, because the editor asks for the task data once at its start. The
  // uuid of the list element must match that of the drawn field, or no stage would be recognised.
  stages = { listElement: { uuid: 'field-categories' }, todo: { uuid: 'todo' }, done: { uuid: 'done' } };
  const { editor, release } = show('Categories', { elementData: { predefinedCategories } });
  expect(predefinedCategories.map((category) => editor.canCategoryBeDeleted(category))).toEqual([false, false, true]);
  expect(editor.getResourceData({ category: { uuid: 'done' } }).displayString).toContain('DONE');
  // Tests share this variable, so it is reset for those that may follow.
  stages = null;
  release();
});
