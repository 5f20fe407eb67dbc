import { afterEach, expect, test } from 'vitest';
import { lazyDialogKit } from '../testing/lazyDialogs';
import { getTypedWords, matchesInOrder } from './findShortcuts';
import './shortcutsDialog.dialogs';

afterEach(() => document.body.replaceChildren());

test.each([
  ['sel all', 'Select all items', true],
  ['all sel', 'Select all items', false],
  ['shift up', 'Ctrl Shift UpArrow', true],
  ['f2', 'F2', true],
  ['pageup', 'PageUp', true],
  // no two words at the same place
  ['a a', 'Add', false],
  [' . ', 'Add an entry.', false],
])('the query "%s" and the text "%s": %s', (query, text, matches) => expect(matchesInOrder(query, text)).toBe(matches));

test('words are marked as they were typed', () => expect(getTypedWords('PageUp f2')).toEqual(['Page', 'Up', 'f', '2']));

test('shortcuts are found by their screen, their description and their keys; Escape first clears the query', async () => {
  const variant = (keyCode: number, more = {}) => ({ keyCode, ...more });
  const scope = (title: string, shortcuts: [string, object][]) => ({
    descriptionTranslationId: title,
    shortcuts: shortcuts.map(([id, keys]) => ({ descriptionTranslationId: id, action: id, variants: [keys] })),
  });
  const kit = lazyDialogKit({
    $sanitize: (html: string) => html,
    ShortcutService: {
      isGlobalShortcut: () => false,
      isGlobalSearch: () => false,
      getReadableKeysFromVariant: ({ shift, keyCode }: any) => [...(shift ? ['Shift'] : []), String.fromCharCode(keyCode)],
      shortcutsByView: {
        board: scope('Board', [
          ['Next card', variant(78)],
          ['Last column', variant(76, { shift: true })],
        ]),
        table: scope('Table', [['Next row', variant(82)]]),
      },
    },
  });
  const outcome = kit.follow(kit.get('ShortcutsDialog')().open());
  const headers = () => kit.texts('.tavrin-ui-list__section__header');
  await kit.until(() => expect(headers()).toEqual(['Board', 'Table']));
  await kit.settle();

  const found = async (query: string, rows: string[]) => {
    kit.type(query);
    await kit.until(() => expect(kit.rows()).toEqual(rows));
  };
  await found('next', ['Next card N', 'Next row R']);
  expect(kit.texts('.tavrin-highlight-match')).toEqual(['Next', 'Next']);
  await found('boa', ['Next card N', 'Last column ShiftL']);
  await found('shift l', ['Last column ShiftL']);

  // what the user has closed stays closed
  kit.type('');
  kit.click('.tavrin-ui-list__section__header');
  await found('e', ['Next row R']);
  expect(headers()).toEqual(['Board', 'Table']);
  await found('?', ['SHORTCUTS.NO_SHORTCUTS_FOUND']);

  const field = kit.box().find('input')[0] as HTMLInputElement;
  field.focus();
  const escape = async () => {
    kit.press('Escape', 27, field);
    field.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape', bubbles: true }));
    await kit.settle();
  };
  await escape();
  expect([field.value, outcome]).toEqual(['', {}]);
  await escape();
  await kit.until(() => expect(outcome).toEqual({ reason: 'escape key pressed' }));
});
