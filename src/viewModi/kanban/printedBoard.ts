/*
 * Puts a plain copy of the loaded cards behind the board when the browser is about to print, and
 * removes it afterwards. The copy has its own child scope, so clearing it does not affect the
 * board. Drawing has to finish within the event, because the browser takes the page as it is once
 * the handlers return.
 */
import { inDigest } from '../../binding/digest';
import { expose, onScopeEnd } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import { type BoardContext, classes } from './boardContext';
import type { Cell } from './cellData';
import type { BuiltCell } from './cellElement';

/** Replaces the board on paper, because the board itself only draws the cards that are in view. `getSections` builds all cells. */
export function printLoadedCards(context: BoardContext, getSections: () => { cell: Cell; column: BuiltCell['column'] }[][]) {
  const { scope, scrollContainer, headerObjectsHandler, link } = context;
  const { badgeConfig$ } = context.viewSettingsHandler;
  let paper: { scope: angular.IScope; board: HTMLElement } | undefined;

  // Does nothing if there is no copy, so it can be called before drawing, after printing and at
  // the end of the scope.
  function clear() {
    paper?.scope.$destroy();
    paper?.board.remove();
    paper = undefined;
  }

  function drawColumn({ entries, filteredTotal }: Cell, paperScope: angular.IScope) {
    const column = drawElement('div', classes.column);
    // Stops at the first entry that is not loaded, so the paper never hides a gap between two
    // cards. If entries 0 to 49 and 80 to 99 are loaded, 50 cards are printed, followed by the
    // ellipsis.
    const firstGap = entries.findIndex((entry) => !entry);
    const loaded = firstGap === -1 ? entries : entries.slice(0, firstGap);
    for (const listEntry of loaded) {
      const card = column.appendChild(drawElement('div', 'tavrin-kanban-view__printed-card'));
      const cardScope = paperScope.$new();
      expose(cardScope, { listEntry, badgeConfig$, headerObjectsHandler });
      link.card(cardScope, (clone) => clone?.appendTo(card));
    }
    if (loaded.length < filteredTotal) column.append('…');
    return column;
  }

  function draw() {
    clear();
    const board = drawElement('div', 'tavrin-kanban-view__printed');
    const paperScope = scope.$new();
    // Remembered before it is filled, so that clear can remove it even if drawing fails halfway.
    paper = { scope: paperScope, board };
    const columns: [HTMLElement, BuiltCell['column']][] = [];
    inDigest(scope, () => {
      for (const section of getSections()) {
        const row = board.appendChild(drawElement('div', classes.row));
        for (const { cell, column } of section) columns.push([row.appendChild(drawColumn(cell, paperScope)), column]);
      }
      scrollContainer.after(board);
    });
    // The headers of new cells have their texts after the digest.
    for (const [printed, column] of columns) {
      const header = column[0].querySelector(`.${classes.header}`);
      // A clone is enough, since the header on paper needs neither handlers nor bindings.
      if (header) printed.prepend(header.cloneNode(true));
    }
  }

  addEventListener('beforeprint', draw);
  addEventListener('afterprint', clear);
  onScopeEnd(scope, () => {
    removeEventListener('beforeprint', draw);
    removeEventListener('afterprint', clear);
    clear();
  });
}
