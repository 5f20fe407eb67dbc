import { expect, test } from 'vitest';
import { shareNodePositions } from './shareNodePositions';

test('the copy of a view takes over equal places, and keeps those that differ', () => {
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
