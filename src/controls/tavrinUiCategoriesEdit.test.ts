import { beforeEach, expect, test, vi } from 'vitest';
import '../binding/testing/all';
import { ObservableValue } from '../binding/observableValue';
import { draw } from '../framework/testing';
import { categoryColors } from '../shared/constants/lists';
import type { PredefinedCategory } from '../shared/records';
import '../ui/testing/allWidgets';
import './tavrinUiCategoriesEdit.dialogs';
import { controlInjector, makeField } from './testing/controlKit';

const predefinedCategories = ['Red', 'Green', 'Gone'].map((name, index) => ({
  id: index + 1,
  uuid: name,
  name,
  colorHex: name,
  deprecated_at: name === 'Gone' ? 'then' : null,
})) as PredefinedCategory[];

let mayChangeField: boolean;
let dispatch: (action: any) => Promise<unknown>;
beforeEach(() => {
  mayChangeField = true;
  dispatch = async ({ elementData }) => ({
    elementData: { predefinedCategories: elementData.predefinedCategories.map((category: any) => ({ id: 9, ...category })) },
  });
});

function show(selected: PredefinedCategory[] = [], elementData: object = {}, attributes = '') {
  const injector = controlInjector({
    TavrinStore: {
      currentUser: () => ({
        setupObservablePermissions: () => (may$: any) => ObservableValue(mayChangeField).stream((may) => may$.setValue(may)),
      }),
      element: () => ({ update: (payload: object) => payload }),
      dispatch: (action: object) => dispatch(action),
    },
    tavrinLazyLoad: {},
    ShortcutService: { isGlobalSearch: () => false },
    globals: {},
  });
  const selected$ = ObservableValue(selected);
  const page = draw(
    injector,
    `<div><tavrin-ui-list><tavrin-ui-list-section><tavrin-ui-categories-edit list="list$" list-element="element$" selected-categories="selected$" ${attributes}>
    </tavrin-ui-categories-edit></tavrin-ui-list-section></tavrin-ui-list></div>`,
    {
      selected$,
      list$: ObservableValue({ id: 1, workspaceId: 1 }),
      element$: ObservableValue(makeField('Categories', { elementData: { predefinedCategories, ...elementData } })),
    },
  );
  const editor = page.element.find('.tavrin-categories-edit__options').scope() as any;
  return {
    ...page,
    editor,
    names: () => selected$.getValue().map(({ name }) => name),
    offered: () =>
      page.element
        .find('.tavrin-category-item')
        .toArray()
        .map(({ textContent }) => textContent!.trim()),
    choose(name: string) {
      page.element.find(`.tavrin-category-item:contains(${name})`)[0].click();
      page.digest();
    },
    async enter(text: string) {
      editor.query$.setValue(text);
      await editor.createOrSelectCategory();
      page.digest();
    },
  };
}

test('several categories can be selected, or a single one that replaces the previous one; removed ones are shown only while they are selected', () => {
  const several = show([predefinedCategories[2]]);
  expect(several.offered()).toEqual(['Red', 'Green', 'Gone']);
  for (const name of ['Green', 'Red', 'Gone']) several.choose(name);
  expect([several.names(), several.offered()]).toEqual([
    ['Green', 'Red'],
    ['Red', 'Green'],
  ]);
  several.release();

  const one = show([], { multiple: false });
  one.choose('Green');
  one.choose('Red');
  expect(one.names()).toEqual(['Red']);
  one.choose('Red');
  expect(one.names()).toEqual([]);
  one.release();
});

test('an existing name selects its category, ignoring case; a new one is created with the next colour', async () => {
  const { names, enter, editor, element, release } = show();
  await enter('  gREEN ');
  expect([names(), editor.query$.getValue()]).toEqual([['Green'], '']);
  await enter('   ');
  const originalDispatch = dispatch;
  const update = vi.fn(async (action) => {
    // while the request is pending, the input is disabled and loses the focus
    await vi.waitFor(() => expect(document.activeElement).toBe(document.body));
    return originalDispatch(action);
  });
  dispatch = update;
  const input = element.find('input')[0] as HTMLInputElement;
  await vi.waitFor(() => expect(document.activeElement).toBe(input));
  await enter(' Blue ');
  // ready for the next name
  await vi.waitFor(() => expect([document.activeElement, input.disabled]).toEqual([input, false]));
  expect(names()).toEqual(['Green', 'Blue']);
  expect(update.mock.calls[0][0].elementData.predefinedCategories.at(-1)).toMatchObject({
    name: 'Blue',
    colorHex: categoryColors[3].colorHex,
  });

  dispatch = () => Promise.reject(new Error('offline'));
  await enter('Pink');
  expect([names(), editor.query$.getValue(), editor.creatingCategory$.getValue()]).toEqual([['Green', 'Blue'], 'Pink', false]);
  release();
});

test('Enter selects the category whose name begins with the text, and creates one only if there is none', async () => {
  const { names, editor, element, release } = show([], { predefinedCategories: [...predefinedCategories, { name: 'Grey', uuid: 'Grey' }] });
  const input = element.find('input').trigger('focus');
  for (const text of ['re', 'gr', 'Re', 'Een', 'gr']) {
    input
      .val(text)
      .trigger('input')[0]
      .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
    await vi.waitFor(() => expect(editor.query$.getValue()).toBe(text === 'gr' ? 'gr' : ''));
  }
  expect(names()).toEqual(['Red', 'Een']);
  release();
});

test('after a click, the same search can be typed again', async () => {
  const { names, choose, element, release } = show();
  const input = element.find('input').val('r').trigger('input');
  window.dispatchEvent(new PointerEvent('pointerdown'));
  for (const selected of [['Red'], []]) {
    choose('Red');
    expect(names()).toEqual(selected);
  }
  input
    .val('r')
    .trigger('input')[0]
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  await vi.waitFor(() => expect(names()).toEqual(['Red']));
  release();
});

test('a tap on a category keeps the on-screen keyboard closed until the search line is tapped', () => {
  const { choose, element, release } = show();
  const [input] = element.find('input') as JQuery<HTMLInputElement>;
  const tap = (target: EventTarget) => target.dispatchEvent(new PointerEvent('pointerdown', { pointerType: 'touch', bubbles: true }));
  tap(element.find('.tavrin-category-item')[0]);
  choose('Red');
  expect([document.activeElement, input.inputMode]).toEqual([input, 'none']);
  tap(input);
  expect(input.inputMode).toBe('');
  release();
});

test.each([
  [
    'without permission',
    () => {
      mayChangeField = false;
    },
    {},
    '',
  ],
  ['if the field does not allow it', () => {}, { allowInlineCreation: false }, ''],
  ['if the host does not offer it', () => {}, {}, 'offer-creation="false"'],
])('no category is created %s', async (_, prepare, elementData, attributes) => {
  prepare();
  const { names, enter, release } = show([], elementData, attributes);
  await enter('Blue');
  expect(names()).toEqual([]);
  release();
});
