import { expect, test } from 'vitest';
import { isFoundBy } from './foldText';

test('a search in names ignores case and accents', () => {
  const names = ['Möbel', 'José', 'Strauß', 'Ёлка', 'ガス', 'Yılmaz', 'Łukasik', 'Kjær', 'O’Brien', undefined];
  const find = (query: string) => names.filter((name) => isFoundBy(query, name));
  expect(['mobel', 'jose', 'STRAUSS', 'елка', 'カス'].map(find)).toEqual([['Möbel'], ['José'], ['Strauß'], ['Ёлка'], []]);
  expect(['yilmaz', 'lukasik', 'KJAER', "o'brien"].map(find)).toEqual([['Yılmaz'], ['Łukasik'], ['Kjær'], ['O’Brien']]);
  expect(find('')).toEqual(names);
});
