import { isEqual } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ModelDrop, TableEditorValue } from '../contracts';
import * as changes from './tableChanges';

const selectedRow = 'tavrin-ui-table-editor_row-selected';
const rowsDragName = 'tavrin-table-editor-rows-dnd';
const cellSelector = '.tavrin-ui-table-editor__table td[data-column]';

type Cell = { rowIndex: number; columnIndex: number };
type Toggle = { isOpen: boolean };

/** Edits a table within a text as a grid of cells. */
lazyModule('tavrin.dialogs.tableEditor').factory(
  'TavrinUiTableEditorDialog',
  inject(
    ['$translate', 'TavrinConfirmService', 'TavrinUiDialogService'],
    ($translate, TavrinConfirmService, TavrinUiDialogService) =>
      ({ initialCell, headerRow = false, onChange, onOpen, ...given } = {}) =>
        TavrinUiDialogService.createDialog<TableEditorValue>({
          title: $translate.instant('TABLE_EDITOR'),
          windowClassNames: ['tavrin-ui-dialog-window--full-screen'],
          templateUrl: '/lazy-modules/tavrin.dialogs.tableEditor/tavrin-ui-table-editor-dialog',
          controller: inject(['$dialog', '$element', '$scope'], ($dialog, $element, $scope) => {
            const table$ = ObservableValue(changes.readTable(given));
            const headerRow$ = ObservableValue(headerRow);
            const tableElement$ = ObservableValue<JQLite | null>(null);
            const hoveredCell$ = ObservableValue<Cell | null>(null);
            const openColumn$ = ObservableValue<number | null>(null);
            const openRow$ = ObservableValue<number | null>(null);

            const operation =
              <Parameters>(change: (table: changes.Table, parameters: Parameters) => changes.Table) =>
              (parameters: Parameters) =>
                table$.setValue(change(table$.getValue(), parameters));

            expose($scope, {
              tableElement$,
              hoveredCell$,
              openColumn$,
              openRow$,
              headerRow$,
              lines$: computed($scope, [table$], ({ lines }) => [...lines]),
              alignments$: computed($scope, [table$], ({ alignments }) => alignments),
              alignmentOptions: [
                { id: 'left', title: 'TABLE_EDITOR.ALIGN_LEFT', icon: 'tvi tvi-alignment-left' },
                { id: 'center', title: 'TABLE_EDITOR.ALIGN_CENTER', icon: 'fa fa-align-center' },
                { id: 'right', title: 'TABLE_EDITOR.ALIGN_RIGHT', icon: 'fa fa-align-right' },
              ],

              onCellEdited(edit: Cell & { newValue: string }) {
                const cells = table$.getValue().lines[edit.rowIndex]?.cells;
                if (cells && cells[edit.columnIndex] !== edit.newValue) table$.setValue(changes.editCell(table$.getValue(), edit));
              },
              changeAlignment: operation(changes.changeAlignment),
              insertColumn: operation(changes.insertColumn),
              insertRow: operation(changes.insertRow),
              insertColumnAndRow: operation(changes.insertColumnAndRow),
              duplicateRow: operation(changes.duplicateRow),
              duplicateColumn: operation(changes.duplicateColumn),
              clearRow: operation(changes.clearRow),
              clearColumn: operation(changes.clearColumn),
              deleteRow: operation(changes.deleteRow),
              deleteColumn: operation(changes.deleteColumn),
              onSelectColumnToggle: ({ isOpen, columnIndex }: Toggle & { columnIndex: number }) =>
                openColumn$.setValue(isOpen ? columnIndex : null),
              onSelectRowToggle: ({ isOpen, rowIndex }: Toggle & { rowIndex: number }) => openRow$.setValue(isOpen ? rowIndex : null),

              dragConfiguration: {
                name: rowsDragName,
                options: { direction: 'vertical', axis: 'y', mirrorContainer: document.body },
                on: {
                  drag: (_event: unknown, row: JQLite) => void row.addClass(selectedRow),
                  dragend: (_event: unknown, row: JQLite) => void row.removeClass(selectedRow),
                  'drop-model': (_event: unknown, _row: unknown, _target: unknown, _source: unknown, { target }: ModelDrop<changes.Line>) =>
                    table$.setValue({ ...table$.getValue(), lines: [...target] }),
                },
              },
            });

            $element.on('mouseenter', cellSelector, ({ currentTarget }) => {
              const { row, column } = (currentTarget as HTMLElement).dataset;
              $scope.$applyAsync(() => hoveredCell$.setValue({ rowIndex: Number(row), columnIndex: Number(column) }));
            });
            $element.on('mouseleave', cellSelector, () => $scope.$applyAsync(() => hoveredCell$.setValue(null)));
            // Tab goes on in the next row instead of its menu, which Shift+Tab reaches
            $element.on('keydown', `${cellSelector}:last-child`, (event) => {
              const next = event.currentTarget.parentElement?.nextElementSibling?.querySelector('input');
              if (event.key !== 'Tab' || event.shiftKey || !next) return;
              event.preventDefault();
              next.focus();
              next.select();
            });

            if (initialCell) {
              ObservableValue.when(tableElement$, (table) => {
                const { rowIndex, columnIndex } = initialCell;
                setTimeout(() => table?.find(`td[data-row="${rowIndex}"][data-column="${columnIndex}"] input`).trigger('focus'));
              });
            }

            const readValue = () => changes.toValue(table$.getValue(), headerRow$.getValue());
            let initial = readValue();
            const isChanged = () => !isEqual(readValue(), initial);
            onOpen?.((value) => {
              const wasChanged = isChanged();
              table$.setValue(changes.followTable(table$.getValue(), value));
              headerRow$.setValue(value.headerRow);
              if (!wasChanged) initial = readValue();
            });
            if (onChange) for (const changed$ of [table$, headerRow$]) changed$.onChange(() => onChange(readValue()));

            $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) => {
              const result = readValue();
              const { clickOutside, escKeyPress } = $dialog.reasonsToClose;
              const isLeft = reasonToClose === clickOutside || reasonToClose === escKeyPress;
              if (isLeft && isChanged()) {
                return TavrinConfirmService.askToSave().then((answer) => {
                  if (answer === 'save') resolve(result);
                  if (answer === 'discard') reject(reasonToClose);
                });
              }
              return isCancel ? reject(reasonToClose) : resolve(result);
            });
          }),
        }),
  ),
);
