import { expect, test } from 'vitest';
import { findMeant } from './findMeant';

test('findMeant prefers whole names to beginnings, and takes nothing if several are meant', () => {
  const cases: [names: string[], text: string, taken: string | undefined, isNew?: boolean][] = [
    [['Press', 'Art Press'], 'Pre', 'Press'],
    [['Press', 'Pre'], ' pre ', 'Pre'],
    [['Press', 'Premium'], 'Pre', undefined],
    [['Schön', 'Schon'], 'schon', 'Schon'],
    [['IT', 'It'], 'It', 'It'],
    [['IT', 'It'], 'it', undefined],
    [['Möbel', 'Lampen'], 'mobel', 'Möbel'],
    [['Anna Maier', 'Ben (Halle)'], 'mai', 'Anna Maier'],
    [['Anna Maier', 'Ben Maier'], 'Maier', undefined],
    [['Lotto AG'], 'Otto', undefined, true],
    [[], 'Zeta', undefined, true],
  ];
  for (const [names, text, taken, isNew = false] of cases) {
    expect([text, findMeant(names, text, String)]).toEqual([text, { taken, isNew }]);
  }
});
