import { expect, test, vi } from 'vitest';
import { lazyDialogKit } from '../testing/lazyDialogs';
import * as changes from './tableChanges';
import './tavrinUiTableEditorDialog';

const start = {
  rows: [
    ['a', 'b'],
    ['c', 'd'],
  ],
  columnAlignments: ['left', 'right'],
};

test.each<[string, (table: changes.Table) => changes.Table, string[], (string | null)[]]>([
  [
    'insert right',
    (table) => changes.insertColumn(table, { columnIndex: 0, position: 'right' }),
    ['a||b', 'c||d'],
    ['left', '---', 'right'],
  ],
  ['insert left', (table) => changes.insertColumn(table, { columnIndex: 0, position: 'left' }), ['|a|b', '|c|d'], ['---', 'left', 'right']],
  ['insert below', (table) => changes.insertRow(table, { rowIndex: 0, position: 'below' }), ['a|b', '|', 'c|d'], ['left', 'right']],
  ['duplicate column', (table) => changes.duplicateColumn(table, { columnIndex: 1 }), ['a|b|b', 'c|d|d'], ['left', 'right', 'right']],
  ['duplicate row', (table) => changes.duplicateRow(table, { rowIndex: 0 }), ['a|b', 'a|b', 'c|d'], ['left', 'right']],
  ['clear row', (table) => changes.clearRow(table, { rowIndex: 1 }), ['a|b', '|'], ['left', 'right']],
  ['delete column', (table) => changes.deleteColumn(table, { columnIndex: 0 }), ['b', 'd'], ['right']],
])('%s', (_name, change, rows, alignments) => {
  const { rows: cells, columnAlignments } = changes.toValue(change(changes.readTable(start)), false);
  expect(cells.map((row) => row.join('|'))).toEqual(rows);
  expect(columnAlignments).toEqual(alignments);
});

test('every column has an alignment, also without rows', () => {
  expect(changes.readTable({ rows: [['a', 'b', 'c']], columnAlignments: [null] }).alignments).toEqual([null, '---', '---']);
  const one = changes.readTable({ rows: [['a']], columnAlignments: ['left', 'left'] });
  expect(one.alignments).toEqual(['left']);
  const none = changes.deleteRow(one, { rowIndex: 0 });
  const again = changes.insertRow(changes.insertColumn(none, { position: 'last' }), { position: 'last' });
  expect(changes.toValue(again, false)).toEqual({ rows: [[]], headerRow: false, columnAlignments: [] });
  expect(changes.toValue(changes.insertColumnAndRow(changes.readTable(), {}), true)).toEqual({
    rows: [[''], ['']],
    headerRow: true,
    columnAlignments: ['---'],
  });
});

async function open(params = {}) {
  const askToSave = vi.fn(async () => 'save' as const);
  const kit = lazyDialogKit({ TavrinConfirmService: { askToSave } }, ['tavrin.dialogs.tableEditor']);
  const dialog = kit.get('TavrinUiTableEditorDialog')({ ...start, ...params });
  const outcome = kit.follow(dialog.open());
  const cells = () => [...kit.box().find('tbody input')] as HTMLInputElement[];
  await kit.until(() => expect(cells()).toHaveLength(4));
  const leave = () => dialog.cancel(kit.get('TavrinControlsShared').reasonsToCloseDialog.clickOutside);
  return { ...kit, dialog, outcome, cells, leave, askToSave };
}

test('cells and menus change the table; a click outside asks before discarding changes', async () => {
  const { cells, until, press, click, clickRow, outcome, boxes, leave, askToSave, closed } = await open({
    initialCell: { rowIndex: 1, columnIndex: 0 },
  });
  await until(() => expect(document.activeElement).toBe(cells()[2]));
  cells()[2].value = 'changed';
  cells()[1].focus();
  press('Tab', 9, cells()[1]);
  expect(document.activeElement).toBe(cells()[2]);
  cells()[3].focus();

  click('thead button:last');
  await until(() => expect(boxes()).toHaveLength(2));
  expect(boxes().first().find('.tavrin-ui-table-editor_column-selected')).toHaveLength(2);
  clickRow('TABLE_EDITOR.ALIGN_CENTER');
  await until(() => expect(boxes()).toHaveLength(1));
  await until(() => expect(cells()[1].style.textAlign).toBe('center'));

  leave();
  await until(() =>
    expect(outcome).toEqual({
      result: {
        rows: [
          ['a', 'b'],
          ['changed', 'd'],
        ],
        headerRow: false,
        columnAlignments: ['left', 'center'],
      },
    }),
  );
  expect(askToSave).toHaveBeenCalledTimes(1);
  expect(start.rows[1][0]).toBe('c');
  await closed();
});

test('changing only the header checkbox counts as a change; without changes, a click outside closes immediately', async () => {
  const { click, leave, until, outcome, askToSave, closed } = await open();
  click('.tavrin-ui-table-editor__header-box input');
  leave();
  await until(() => expect(outcome).toMatchObject({ result: { headerRow: true } }));
  expect(askToSave).toHaveBeenCalledTimes(1);
  await closed();

  const unchanged = await open();
  unchanged.leave();
  await unchanged.until(() => expect(unchanged.outcome).toHaveProperty('reason'));
  expect(unchanged.askToSave).not.toHaveBeenCalled();
  await unchanged.closed();
});
