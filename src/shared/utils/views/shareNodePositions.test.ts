import { expect, test } from 'vitest';
import { shareNodePositions } from './shareNodePositions';

test('two copies of a view share equal positions, and keep different ones', () => {
  const makeView = (x: number) => ({ settings: { nodePositions: { a: { x, y: 2 } }, zoomFactor: 1 } });
  const [holder, same, other] = [makeView(1), makeView(1), makeView(5)];
  shareNodePositions(same, holder);
  expect(same.settings.nodePositions).toBe(holder.settings.nodePositions);
  shareNodePositions(other, holder);
  expect(other).toEqual(makeView(5));
  const table = { settings: {} };
  shareNodePositions(table, { settings: {} });
  expect(table).toStrictEqual({ settings: {} });
});
