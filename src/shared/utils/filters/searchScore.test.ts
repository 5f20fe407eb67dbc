/*
 * Checks the score of single entries: how titles rank, which letters count as equal and when other
 * fields contribute. `score` always searches for the same two words, so whole phrases and single
 * words give different numbers.
 */
import { keyBy } from 'lodash-es';
import { expect, it } from 'vitest';
import { ELEMENT_CATEGORIES } from '../../records';
import { makeElement, makeEntry } from '../../testing/listFixture';
import { getScoreForEntry, toSearchWords } from './searchScore';

const elements = [
  makeElement('Textfield'),
  makeElement('Textfield', { id: 99, uuid: 'note', isPrimary: false }),
  makeElement('Categories'),
];
const score = (displayString: string, values = {}) =>
  getScoreForEntry({
    ...toSearchWords(' Buy milk '),
    entry: { ...makeEntry(1, values), displayString },
    elements,
    elementcategoriesById: keyBy(ELEMENT_CATEGORIES, 'id'),
  });

// Title points are multiplied by 100: 50 for equality, 10 for the phrase, 1 per word. The double
// space breaks the phrase, leaving two words and 200.
it.each([
  ['BUY MILK', 5000],
  ['buy milk today', 1000],
  ['milk', 100],
  ['buy  milk', 200],
  ['eggs', 0],
])('the score of the title "%s" is %i', (title, expected) => expect(score(title)).toBe(expected));

it.each([
  ['mobel', 'Möbel', true],
  ['MÖBEL', 'Mobel', true],
  ['strauss', 'Blumen Strauß', true],
  ['ozturk', 'Öztürk', true],
  ['елка', 'Ёлка', true],
  // different letters
  ['か', 'が', false],
  ['가', '각', false],
])('"%s" finds "%s": %s', (query, displayString, isFound) => {
  const entry = { ...makeEntry(1), displayString };
  expect(getScoreForEntry({ ...toSearchWords(query), entry, elements: [], elementcategoriesById: {} }) > 0).toBe(isFound);
});

it('uses other fields only if the title does not match', () => {
  const values = {
    note_text: '<div>must buy milk</div>',
    note_searchText: 'must buy milk',
    Categories_categories_sort: [{ name: 'Milk' }],
  };
  // With no title match, the note's phrase gives 10 and the category name 1, hence 11. A matching
  // title gives 100 and the fields add nothing.
  expect([score('eggs', values), score('milk', values)]).toEqual([11, 100]);
  // the markup of a text is not searched
  expect(score('eggs', { note_text: '<milk>eggs</milk>', note_searchText: 'eggs' })).toBe(0);
});
