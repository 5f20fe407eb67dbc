import { expect, test } from 'vitest';
import { hasAllLines } from './offerLostText';

test('a message offers a text if it has all of its lines, and not just parts of them', () => {
  const message = 'Harbour\nTwo  days \nof thoughts\nRoom 15';
  for (const text of ['Harbour', 'Two days\n\nof thoughts']) expect(hasAllLines(message, text)).toBe(true);
  for (const text of ['Harb', '5', 'Harbour\nand more']) expect(hasAllLines(message, text)).toBe(false);
});
