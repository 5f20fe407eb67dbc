import { expect, test } from 'vitest';
import { isFoundBy } from './foldText';

test('a search in names ignores case and accents', () => {
  const names = ['Möbel', 'José', 'Strauß', 'Ёлка', 'ガス', undefined];
  const find = (query: string) => names.filter((name) => isFoundBy(query, name));
  expect(['mobel', 'jose', 'STRAUSS', 'елка', 'カス'].map(find)).toEqual([['Möbel'], ['José'], ['Strauß'], ['Ёлка'], []]);
  expect(find('')).toEqual(names);
});
