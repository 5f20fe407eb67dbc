import { expect, test } from 'vitest';
import { findRenderedRows } from './rows';

const range = ([first, last]: number[]) => ({ first, last });

test.each([
  ['the first rows', [0, 20], undefined, false, [0, 38]],
  ['a small move changes nothing', [10, 30], [0, 38], false, [0, 38]],
  ['downwards a batch comes, and rows above go', [11, 31], [0, 38], false, [3, 49]],
  ['upwards the batch comes above', [100, 120], [93, 140], false, [82, 128]],
  ['a jump keeps nothing', [980, 999], [0, 38], false, [972, 999]],
  ['during a drag no row goes', [100, 120], [0, 110], true, [0, 138]],
])('findRenderedRows: %s', (_name, visible, rendered, keepsRendered, expected) => {
  expect(findRenderedRows(range(visible), rendered && range(rendered), 1000, { keepsRendered })).toEqual(range(expected));
});
