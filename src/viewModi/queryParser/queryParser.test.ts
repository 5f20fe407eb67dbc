import { keyBy } from 'lodash-es';
import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import { ELEMENT_CATEGORIES } from '../../shared/records';
import { makeElement, makeEntry } from '../../shared/testing/listFixture';
import { makeLuceneFilterForElements } from '../../shared/utils/filters/luceneElementFilters';
import '../../shell/lazyLoad';
import '../luceneService';
import { parseQuery } from './parseQuery';

const entries = [
  makeEntry(1, { Textfield_searchText: 'Oat milk', Number_number: 1 }),
  makeEntry(2, { Textfield_searchText: 'Milk and eggs', Number_number: 3, Link_link: 'farm' }),
  makeEntry(3, { Textfield_searchText: 'Eggs - 12 (free-range)', Number_number: 5, Link_link: 'market hall' }),
  makeEntry(4, { Textfield_searchText: 'Bread at 12:30, https://baker.example', Link_link: 'hall' }),
  makeEntry(5, {}),
];

function find(query: ReturnType<typeof parseQuery>): string {
  const tagged = (type: 'Number' | 'Link', tag: string) => makeElement(type, { resourceTags: [{ appType: 'corvano', tag }] });
  const matches = makeLuceneFilterForElements({
    query,
    elementsByUUID: keyBy([makeElement('Textfield'), tagged('Number', 'workload'), tagged('Link', 'notes')], 'uuid'),
    elementcategoriesById: keyBy(ELEMENT_CATEGORIES, 'id'),
    appType: 'corvano',
  });
  return entries
    .filter(matches)
    .map(({ id }) => id)
    .join('');
}

test('a search text is parsed with its words, signs and brackets', () => {
  const found: Record<string, string> = {
    '': '12345',
    ' ': '12345',
    milk: '12',
    'eggs milk': '2',
    'eggs AND milk': '2',
    'eggs && milk': '2',
    '+eggs +milk': '2',
    'eggs and milk': '2',
    'oat OR bread': '14',
    'oat || bread': '14',
    'oat OR eggs milk': '12',
    '(oat OR eggs) milk': '12',
    '(bread OR eggs) milk': '2',
    'bread OR eggs milk': '24',

    'milk NOT eggs': '1',
    'milk AND NOT eggs': '1',
    'milk -eggs': '1',
    'milk !eggs': '1',
    'milk -eggs oat': '1',
    'eggs -oat -range': '2',
    'NOT milk': '345',
    '-milk': '345',
    '-milk -bread': '35',
    'NOT milk eggs': '3',
    'bread OR NOT eggs': '145',
    'NOT (milk OR bread)': '35',
    'NOT(milk)': '345',
    '-"oat milk"': '2345',
    '-notes:hall': '125',
    'eggs - 12': '3',
    'free-range': '3',
    '\\-': '3',

    '"oat milk"': '1',
    '"milk oat"': '',
    '"milk': '',
    '\\(free': '3',
    '12:30': '4',
    'https://baker.example': '4',
    'milk*': '2',
    '*milk': '1',
    '*': '12345',

    'notes:hall': '34',
    'notes:"market hall"': '3',
    'notes:(farm OR market)': '23',
    'notes:(hall -market) bread': '4',
    'workload:>=3': '23',
    'workload:3': '2',
    'workload:[1 TO 5]': '123',
    'workload:{1 TO 5}': '2',
    'workload:[1 TO 5}': '12',
    'workload:{"1" TO "5"]': '23',
    'milk workload:[2 TO 9]': '2',
  };
  const parse = (text: string) => {
    try {
      return find(parseQuery(text));
    } catch {
      return '';
    }
  };
  expect(Object.fromEntries(Object.keys(found).map((text) => [text, parse(text)]))).toEqual(found);
});

test('a text that is not a valid query is searched for literally', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const injector = testInjector({
    modules: ['kelbro.utils', 'tavrin.lazyLoad'],
    provide: { globals: { appType: 'fendra' }, TavrinErrorCodes: {} },
  });
  const { parseQueryString, getTermsForQuery, getHighlightTermsForQuery } = injector.get('TavrinLuceneService');
  const faulty = ['(milk', 'milk)', '()', '"milk', 'milk OR', 'OR milk', 'NOT', 'NOT NOT milk', '[1 TO', '[draft]', 'a\\'];
  const trees = await Promise.all(faulty.map(parseQueryString));
  expect(trees).toEqual(faulty.map((term) => ({ left: { field: '<implicit>', term } })));
  expect(warn).toHaveBeenCalledTimes(faulty.length);
  warn.mockRestore();
  expect(find(await parseQueryString('12 (free-range'))).toBe('3');

  const tree = await parseQueryString('Foo* (*bar OR foo)');
  expect([getTermsForQuery(tree), getHighlightTermsForQuery(tree)]).toEqual([
    ['Foo*', '*bar', 'foo'],
    ['foo', 'bar'],
  ]);
  expect([getTermsForQuery(null), getHighlightTermsForQuery(await parseQueryString('*'))]).toEqual([[], []]);
});
