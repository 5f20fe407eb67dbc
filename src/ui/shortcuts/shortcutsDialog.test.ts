/*
 * Checks the search of the shortcuts dialog, first its matching functions alone and then the
 * rendered dialog with a small table of its own. The dialog test is one long sequence: each step
 * starts from the query and the collapsed sections that the previous one left.
 */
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
  // each word must match at a different position
  ['a a', 'Add', false],
  [' . ', 'Add an entry.', false],
])('the query "%s" and the text "%s": %s', (query, text, matches) => expect(matchesInOrder(query, text)).toBe(matches));

// A capital letter and a digit each start a new part, so "PageUp" also highlights "Page" and "Up"
// separately.
test('splits a query into the parts that are highlighted', () => expect(getTypedWords('PageUp f2')).toEqual(['Page', 'Up', 'f', '2']));

test('finds shortcuts by screen, description and keys; Escape first clears the query', async () => {
  const scope = (title: string, shortcuts: [string, object][]) => ({
    descriptionTranslationId: title,
    shortcuts: shortcuts.map(([id, variant]) => ({ descriptionTranslationId: id, action: id, variants: [variant] })),
  });
  const board = scope('Board', [
    ['Next card', { key: 'n' }],
    ['Last column', { key: 'l', shift: true }],
  ]);
  const table = scope('Table', [['Next row', { key: 'r' }]]);
  const kit = lazyDialogKit({
    $sanitize: (html: string) => html,
    appConfig: {
      // Swaps the screens for two invented ones but keeps the real modal scope, hence the
      // untranslated third header below.
      get: (name: string) =>
        name.includes('Scopes') ? ({ modalScope }: any) => ({ board, table, modalScope }) : (value: unknown) => value,
    },
  });
  const outcome = kit.follow(kit.get('ShortcutsDialog')().open());
  const headers = () => kit.texts('.tavrin-ui-list__section__header');
  await kit.until(() => expect(headers()).toEqual(['Board', 'Table', 'SHORTCUTS.SCOPES.MODALS']));
  await kit.settle();

  const found = async (query: string, rows: string[]) => {
    kit.type(query);
    await kit.until(() => expect(kit.rows()).toEqual(rows));
  };
  await found('next', ['Next card n', 'Next row r']);
  expect(kit.texts('.tavrin-highlight-match')).toEqual(['Next', 'Next']);
  // The query matches the title of the screen, so all of its rows remain.
  await found('boa', ['Next card n', 'Last column Shift l']);
  await found('shift l', ['Last column Shift l']);

  // sections that the user has collapsed stay collapsed
  kit.type('');
  kit.click('.tavrin-ui-list__section__header');
  await found('next', ['Next row r']);
  // "Board" still has a match and keeps its header, though its row is hidden.
  expect(headers()).toEqual(['Board', 'Table']);
  await found('?', ['SHORTCUTS.NO_SHORTCUTS_FOUND']);

  const field = kit.box().find('input')[0] as HTMLInputElement;
  field.focus();
  await kit.settle();
  kit.press('Escape', 27, field);
  await kit.settle();
  // An empty outcome means that the dialog is still open.
  expect([field.value, outcome]).toEqual(['', {}]);
  kit.press('Escape', 27, field);
  await kit.until(() => expect(outcome).toEqual({ reason: 'escape key pressed' }));
});
