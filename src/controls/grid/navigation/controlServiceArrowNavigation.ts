import { once } from 'lodash-es';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ControlServiceArrowNavigation } from '../../contracts';
import { type CellCursor, makeCellCursor } from './cellCursor';
import { followKeyboard } from './keyboard';
import { followPointer } from './pointer';

/** Adds the navigation of a spreadsheet to the grid of the table view. */
lazyModule('tavrin.controls.grid').factory(
  'ControlServiceArrowNavigation',
  inject(['$injector', '$q'], ($injector, $q): ControlServiceArrowNavigation => {
    let cursor: CellCursor | undefined;
    let stop = () => {};
    let pauses = 0;

    return {
      start(table) {
        stop();
        const started = makeCellCursor($injector, table);
        const ends = [followKeyboard($injector, table, started), followPointer($injector, table, started, () => pauses > 0), started.stop];
        cursor = started;
        stop = once(() => {
          for (const end of ends) end();
          cursor = undefined;
        });
        return stop;
      },
      setPauseOutsideClickHandler(isPaused) {
        pauses += isPaused ? 1 : -1;
      },
      getSelected: () => cursor?.getSelected(),
      selectCellAt: async (cell) => cursor?.selectCellAt(cell),
      setToRead: (scope) => cursor?.leaveEditOf(scope),
      goOn: async (by) => cursor?.move(by),
      startEdit: (scope) => cursor?.startEdit(scope),
      onRowsRemoved: (indices) => cursor?.onRowsRemoved(indices),
      isEditing: () => Boolean(cursor?.getFocused()?.isEdit),
      getCurrentFakeListEntry: () => cursor?.getFakeListEntry(),
      hidesEntries: () => cursor?.hidesEntries() ?? false,
      findNewEntry: (uuid) => cursor?.findNewEntry(uuid),
      startEntry: (listEntry) => cursor?.startEntry(listEntry),
      createConfirmedEntry: (listEntry) => cursor?.createConfirmedEntry(listEntry) ?? $q.reject(new Error('No table is open.')),
    };
  }),
);
