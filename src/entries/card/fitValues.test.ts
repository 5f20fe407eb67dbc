import { expect, test } from 'vitest';
import { chooseFitting } from './fitValues';

// category, date, person, note, second category
const values = [
  { width: 50, importance: 5 },
  { width: 60, importance: 7 },
  { width: 20, importance: 8 },
  { width: 10, importance: 0 },
  { width: 50, importance: 5 },
];

test.each([
  [206, [0, 1, 2, 3, 4]],
  [205, [0, 1, 2, 4]],
  [160, [0, 1, 2]],
  [84, [1, 2]],
  [55, [2]],
  [5, []],
])('chooseFitting keeps whole values by importance in %i px', (room, kept) => {
  expect(chooseFitting(values, room).flatMap((stays, index) => (stays ? index : []))).toEqual(kept);
});
