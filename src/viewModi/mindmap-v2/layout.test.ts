import { expect, test } from 'vitest';
import type { SaveOptions, ViewModel } from '../../workspaces/contracts';
import { followLayout } from './layout';

test('undo of a move keeps the place of a node that a colleague has just added', () => {
  let settings: { nodePositions?: object } = { nodePositions: { own: { x: 400, y: 100 } } };
  const saves: [placed: string[], isUndoable: boolean][] = [];
  const view = {
    getSettings: () => settings,
    extendSettings(changes: object) {
      settings = { ...settings, ...changes };
    },
    async save({ addToUndoStack = true }: SaveOptions = {}) {
      saves.push([Object.entries(settings.nodePositions ?? {}).map(([uuid, { x }]) => `${uuid} ${x}`), addToUndoStack]);
    },
    onChange: () => () => {},
  };
  const layout = followLayout({ $on: () => {} } as never, view as unknown as ViewModel, () => true);
  layout.propose({ nodePositions: { added: { x: -400, y: 100 } } });
  layout.change({ nodePositions: { own: { x: 500, y: 100 } } }, 'now');
  expect(saves).toEqual([
    [['added -400', 'own 400'], false],
    [['added -400', 'own 500'], true],
  ]);
});
