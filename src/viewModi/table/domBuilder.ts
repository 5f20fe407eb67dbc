import { drawElement, drawIcon } from '../../binding/utils/drawElement';
import { jQuery } from '../../framework/jquery';
import type { ListElement, ListEntry } from '../../shared/records';
import type { CellContext, CellEditor } from './cells/tableCell';
import { TableCell } from './cells/tableCell';
import type { HeaderCells } from './headerCells';
import { getColumnClass, getIndexOf, LEFT_COLUMN_WIDTHS, LEFT_COLUMNS, TOP_ROWS } from './layout';
import { type SelectionMarks, toSelectionKey } from './selectionMarks';

interface Needs {
  container: HTMLElement;
  cellContext: CellContext;
  headerCells: HeaderCells;
  marks: SelectionMarks;
  getEditor(element: ListElement): CellEditor;
  getColumns(): readonly ListElement[];
  getGridRowCount(): number;
  getGridColumnCount(): number;
  /** Returns undefined if the entry is not loaded. This starts to load it, and `refresh` is called afterwards. */
  getEntry(dataRowIndex: number): ListEntry | undefined;
  mayReadComments(): boolean;
  texts: { openEntry: string; addEntry: string };
}

/**
 * Draws the rows and cells that the grid requests. Each grid row has two elements: one in the sticky columns, and one in the
 * scrolling part. Drawing never waits for a response: `refresh` later updates the rendered rows with the loaded entries.
 */
export function makeDomBuilder(needs: Needs) {
  const { container, cellContext, headerCells, marks, getColumns, getEntry, texts } = needs;
  /** The editors, keyed by their grid cells. */
  const controls = new Map<Element, TableCell>();

  const isAddEntryRow = (rowIndex: number) => rowIndex === needs.getGridRowCount() - 1;

  function setAttribute(node: Element, name: string, value: string | undefined) {
    if (value === undefined) node.removeAttribute(name);
    else if (node.getAttribute(name) !== value) node.setAttribute(name, value);
  }

  function release(node: Element) {
    controls.get(node)?.destroy();
    controls.delete(node);
  }

  function fillRow(node: Element, rowIndex: number, entry: ListEntry | undefined) {
    setAttribute(node, 'aria-rowindex', String(rowIndex + 1));
    setAttribute(node, 'list-entry-uuid', entry?.uuid);
    marks.markRow(node, entry?.uuid);
  }

  function fillOpenEntryCell(node: Element, entry: ListEntry | undefined) {
    const comments = entry && needs.mayReadComments() ? entry.comment_count || 0 : 0;
    const state = entry ? String(comments) : undefined;
    if ((node.getAttribute('data-comments') ?? undefined) === state) return;
    setAttribute(node, 'data-comments', state);
    node.replaceChildren();
    if (entry)
      node.append(Object.assign(drawElement('a', 'tavrin-collection-details', drawIcon('tvi tvi-enlarge')), { title: texts.openEntry }));
    if (comments > 0) {
      node.append(drawElement('span', 'tavrin-collection-listentry-comment-count', drawIcon('tvi tvi-comments'), String(comments)));
    }
  }

  function fillFieldCell(node: Element, element: ListElement, entry: ListEntry | undefined) {
    const control = controls.get(node);
    if (entry && control?.listEntry.uuid === entry.uuid && control.element.elementcategory === element.elementcategory) {
      control.take(entry, element);
    } else if (entry) {
      release(node);
      const editor = needs.getEditor(element);
      const created = new TableCell(cellContext, editor, element, entry, control?.editor === editor ? control : undefined);
      controls.set(node, created);
      if (!control) node.classList.remove('tavrin-collection-cell-placeholder');
      setAttribute(node, 'list-element-uuid', element.uuid);
      node.setAttribute('selection-key', toSelectionKey(entry.uuid, element.uuid));
      if (node.firstChild !== created.root) node.replaceChildren(created.root);
    } else if (control || !node.classList.contains('tavrin-collection-cell-placeholder')) {
      release(node);
      node.classList.add('tavrin-collection-cell-placeholder');
      node.removeAttribute('selection-key');
      node.replaceChildren();
    }
    marks.markCell(node, entry?.uuid, element.uuid);
  }

  function fillCell(node: Element, rowIndex: number, columnIndex: number, entry: ListEntry | undefined) {
    const element = getColumns()[columnIndex - LEFT_COLUMNS];
    setAttribute(node, 'aria-colindex', String(columnIndex + 1));
    if (element) fillFieldCell(node, element, entry);
    else if (columnIndex === 1) fillOpenEntryCell(node, entry);
    else if (columnIndex === 0 && node.textContent !== String(rowIndex)) {
      node.replaceChildren(drawElement('span', 'select-listentry-index', String(rowIndex)));
    }
  }

  function fillCells(row: Element, cells: Iterable<Element>, rowIndex: number, entry: ListEntry | undefined) {
    fillRow(row, rowIndex, entry);
    for (const cell of cells) if (cell.role === 'gridcell') fillCell(cell, rowIndex, getIndexOf(cell), entry);
  }

  function getCellClasses(columnIndex: number) {
    const element = getColumns()[columnIndex - LEFT_COLUMNS];
    const last = columnIndex === needs.getGridColumnCount() - 1 ? ' tavrin-collection-last-cell' : '';
    if (element) return `${getColumnClass(element)}${last}`;
    return (
      ['tavrin-collection-select-field', 'tavrin-collection-edit-button-field'][columnIndex] ??
      `tavrin-table-view__add-element-column${last}`
    );
  }

  /** Calls `visit` for the rendered parts of all data rows. */
  function forEachDataRow(visit: (row: Element, rowIndex: number, cells: HTMLCollection) => void) {
    for (const row of container.querySelectorAll('.tavrin-collection-row-container--data')) {
      visit(row, getIndexOf(row), row.children[0].children);
    }
  }

  return {
    renderRow({ rowIndex }: { rowIndex: number }) {
      const kind = rowIndex < TOP_ROWS ? 'header' : isAddEntryRow(rowIndex) ? 'add-entry' : 'data';
      const innerClass = { header: 'tavrin-collection-header', 'add-entry': 'tavrin-collection-row--add-entry', data: '' }[kind];
      const cells = drawElement('div', `tavrin-collection-row ${innerClass}`);
      const row = drawElement('div', `tavrin-collection-row-container tavrin-collection-row-container--${kind}`, cells);
      row.role = 'row';
      // If the entry details are open, they follow the cursor to another row.
      row.setAttribute('keep-entry-details-open-on-click', '');
      if (kind === 'data') fillRow(row, rowIndex, getEntry(rowIndex - TOP_ROWS));
      return jQuery(row);
    },

    renderColumn({ rowIndex, columnIndex }: { rowIndex: number; columnIndex: number }) {
      if (rowIndex < TOP_ROWS) return headerCells.get(columnIndex);
      const node = drawElement('div', `tavrin-collection-cell ${getCellClasses(columnIndex)}`);
      node.role = 'gridcell';
      if (columnIndex < LEFT_COLUMNS) node.style.width = `${LEFT_COLUMN_WIDTHS[columnIndex]}px`;
      if (!isAddEntryRow(rowIndex)) fillCell(node, rowIndex, columnIndex, getEntry(rowIndex - TOP_ROWS));
      else if (columnIndex === 1) node.append(drawIcon('tvi tvi-add'));
      // The style sheet shows the text in the first column, whichever that is.
      else node.dataset.text = texts.addEntry;
      return jQuery(node);
    },

    refillRow({ row: [node], rowIndex }: { row: JQLite; rowIndex: number }) {
      if (rowIndex < TOP_ROWS || isAddEntryRow(rowIndex) || !node.classList.contains('tavrin-collection-row-container--data')) return false;
      const cells = [...node.children[0].children];
      // End an open edit with its row, and don't move the focus to another entry.
      if (node.contains(document.activeElement) || cells.some((cell) => controls.get(cell)?.isEdit)) return false;
      node.classList.remove('tavrin-collection-row-container-hovered');
      fillCells(node, cells, rowIndex, getEntry(rowIndex - TOP_ROWS));
      return true;
    },

    onBeforeRowRemoved({ row, rowIndex }: { row: JQLite; rowIndex: number }) {
      for (const node of [...row[0].querySelectorAll('.tavrin-collection-cell')]) {
        // Keep header cells: the menu of a column stays open while its filter rebuilds the table.
        if (rowIndex < TOP_ROWS) node.remove();
        else release(node);
      }
    },

    onBeforeColumnRemoved({ column, rowIndex }: { column: JQLite; rowIndex: number }) {
      if (rowIndex < TOP_ROWS) column[0].remove();
      else release(column[0]);
    },

    /** Updates cells that have changed. Fast, because it only compares the others. */
    refresh() {
      forEachDataRow((row, rowIndex, cells) => {
        fillCells(row, cells, rowIndex, getEntry(rowIndex - TOP_ROWS));
      });
    },

    /** Redraws cells that depend on more than their entry and field, for example on the time of day, reminders or permissions. */
    redraw(isAffected: (element: ListElement) => boolean = () => true) {
      for (const control of controls.values()) if (isAffected(control.element)) control.compileControl();
    },

    /** Drops the unsaved changes of these entries, and returns the texts that the user has typed. */
    dropChangesOf(entries: readonly ListEntry[]): string[] {
      const uuids = new Set(entries.map(({ uuid }) => uuid));
      return [...controls.values()].flatMap((control) => {
        if (!uuids.has(control.listEntry.uuid)) return [];
        const text = control.getTyped();
        control.endInput();
        return text || [];
      });
    },

    getScopeAt({ rowIndex, columnIndex }: { rowIndex: number; columnIndex: number }) {
      const row = `.tavrin-table-view-canvas > [virtual-scroller-index="${rowIndex + TOP_ROWS}"]`;
      const node = container.querySelector(`${row} [virtual-scroller-index="${columnIndex + LEFT_COLUMNS}"]`);
      return node ? controls.get(node) : undefined;
    },

    getScopeOf(target: Element) {
      const node = target.closest('.tavrin-collection-cell');
      return node ? controls.get(node) : undefined;
    },
  };
}
