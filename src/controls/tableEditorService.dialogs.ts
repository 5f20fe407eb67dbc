import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { splitCellsForMarkdownRow } from '../shared/utils/markdownRows';
import type { TableEditorValue } from '../ui/contracts';
import type { TavrinTableEditorService } from './contracts';

const separators: Record<string, string> = { center: ':---:', left: ':---', right: '---:' };

function readAlignment(separator: string): string | null {
  if (separator.startsWith(':')) return separator.endsWith(':') ? 'center' : 'left';
  return separator.endsWith(':') ? 'right' : null;
}

// Each row must be on a single line, and a pipe would end its cell.
const encodeCell = (cell: string | null | undefined) => (cell ?? '').replace(/\r\n|[\r\n]/g, '<br>').replaceAll('|', '&#124;');
const decodeCell = (cell: string) => cell.replaceAll('<br>', '\n').replaceAll('&#124;', '|');

const convertMarkdownTableToArray: TavrinTableEditorService['convertMarkdownTableToArray'] = ({ markdownTable }) =>
  markdownTable.split('\n').map((line) => splitCellsForMarkdownRow(line));

const convertArrayToMarkdownTable: TavrinTableEditorService['convertArrayToMarkdownTable'] = ({ array }) =>
  array.map((row) => `| ${row.map(encodeCell).join(' | ')} |`).join('\n');

/** Markdown tables always need a header. An empty one stands for none. */
export function readTable(markdownTable: string): TableEditorValue {
  const [header, separatorRow = [], ...body] = convertMarkdownTableToArray({ markdownTable: markdownTable.trim() });
  const headerRow = header.some(Boolean);
  const rows = (headerRow ? [header, ...body] : body).map((row) => row.map(decodeCell));
  return { headerRow, rows, columnAlignments: separatorRow.map(readAlignment) };
}

export function writeTable({ headerRow, rows, columnAlignments }: TableEditorValue): string {
  const [header, ...body] = headerRow ? rows : [rows[0].map(() => ''), ...rows];
  const separatorRow = header.map((_, column) => separators[columnAlignments[column] ?? ''] ?? '---');
  return convertArrayToMarkdownTable({ array: [header, separatorRow, ...body] });
}

/** Edits a Markdown table in a grid instead of in its source. */
lazyModule('tavrin.dialogs').factory(
  'TavrinTableEditorService',
  inject(
    ['tavrinLazyLoad'],
    ({ makeDialog }): TavrinTableEditorService => ({
      convertMarkdownTableToArray,
      convertArrayToMarkdownTable,
      modifyMarkdownTable: ({ markdownTable, initialCell, onChange, onOpen }) =>
        makeDialog(
          'tavrin.dialogs.tableEditor',
          'TavrinUiTableEditorDialog',
        )({
          ...readTable(markdownTable),
          initialCell,
          onChange: onChange && ((value) => onChange(writeTable(value))),
          onOpen: onOpen && ((show) => onOpen((changed) => show(readTable(changed)))),
        })
          .then((dialog) => dialog.open())
          .then(writeTable),
    }),
  ),
);
