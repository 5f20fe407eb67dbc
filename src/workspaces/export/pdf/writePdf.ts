import { jsPDF } from 'jspdf';
import { autoTable, type Cell } from 'jspdf-autotable';
import { partition, sumBy } from 'lodash-es';
import { breakLines, drawLine, makeFontTest } from './drawnText';

export interface PdfColumn {
  header: string;
  dataKey: string;
  /** In millimetres. */
  width: number;
  /** Whether further pages with other columns of the same rows repeat this one, so that the reader knows what they belong to. */
  repeats?: boolean;
}

type PdfRow = Record<string, string | number>;

/** In millimetres. */
const margin = 14;
/** The characters that about fit onto a page in a narrow column. */
const pageOfText = 1500;

/**
 * Returns the columns of each table: those that repeat, and as many others as fit onto a page. A column with texts of several pages follows in
 * a table of its own, so that it can be wide.
 */
function groupColumns(columns: readonly PdfColumn[], rows: readonly PdfRow[], pageWidth: number): PdfColumn[][] {
  const [repeated, others] = partition(columns, ({ repeats }) => repeats);
  const [long, short] = partition(others, ({ dataKey }) => rows.some((row) => String(row[dataKey] ?? '').length > pageOfText));
  const room = Math.floor(pageWidth - 2 * margin - sumBy(repeated, 'width'));
  const groups: PdfColumn[][] = [];
  for (const column of short) {
    const group = groups.at(-1);
    if (group && sumBy([...group, column], 'width') <= room) group.push(column);
    else groups.push([column]);
  }
  for (const column of long) groups.push([{ ...column, width: Math.max(column.width, room) }]);
  return groups.length > 0 ? groups.map((group) => [...repeated, ...group]) : [repeated];
}

/**
 * Columns that do not fit are continued in further tables below each other. Each has its own row heights, because a long text would leave
 * empty pages in the others.
 */
export function writePdf(columns: PdfColumn[], rows: PdfRow[], fontInBase64: string | null): Blob {
  const pdf = new jsPDF({ orientation: 'landscape' });
  if (fontInBase64) {
    pdf.addFileToVFS('Roboto.ttf', fontInBase64);
    pdf.addFont('Roboto.ttf', 'Roboto', 'normal');
    pdf.setFont('Roboto');
  }
  const needsFontOfDevice = makeFontTest({ hasOurFont: fontInBase64 !== null });
  const { scaleFactor } = pdf.internal;
  const styleOf = ({ section, styles }: Cell) => ({
    size: styles.fontSize,
    isBold: section === 'head',
    color: section === 'head' ? '#fff' : '#505050',
  });

  for (const [index, group] of groupColumns(columns, rows, pdf.internal.pageSize.getWidth()).entries()) {
    if (index > 0) pdf.addPage();
    let lines: string[] = [];
    autoTable(pdf, {
      didParseCell({ cell, column }) {
        if (!cell.text.some(needsFontOfDevice)) return;
        const maxWidth = (group.find(({ dataKey }) => dataKey === column.dataKey)?.width ?? 0) - cell.padding('horizontal');
        cell.text = cell.text.flatMap((line) =>
          needsFontOfDevice(line)
            ? breakLines(line, maxWidth * scaleFactor, styleOf(cell))
            : pdf.splitTextToSize(line, maxWidth, { fontSize: cell.styles.fontSize }),
        );
        cell.styles.overflow = 'visible';
      },
      // the browser draws what the font lacks, after the background of the cell
      willDrawCell({ cell }) {
        lines = cell.text;
        cell.text = lines.map((line) => (needsFontOfDevice(line) ? '' : line));
      },
      didDrawCell({ cell }) {
        const { fontSize } = cell.styles;
        const lineHeight = fontSize * pdf.getLineHeightFactor();
        for (const [position, line] of lines.entries()) {
          if (!needsFontOfDevice(line)) continue;
          const { image, width, height, baseline } = drawLine(line, styleOf(cell));
          // the table writes its first line 0.85 font sizes below the top
          const [left, top] = [cell.x + cell.padding('left'), position * lineHeight + 0.85 * fontSize - baseline];
          const y = cell.y + cell.padding('top') + top / scaleFactor;
          pdf.addImage(image, 'PNG', left, y, width / scaleFactor, height / scaleFactor, undefined, 'FAST');
        }
        // the header is drawn on each page
        cell.text = lines;
      },
      columns: group.map(({ header, dataKey }) => ({ header, dataKey })),
      body: rows,
      margin,
      startY: margin,
      tableWidth: 'wrap',
      // only rows that are longer than a page are split
      rowPageBreak: 'avoid',
      columnStyles: Object.fromEntries(group.map(({ dataKey, width }) => [dataKey, { cellWidth: width }])),
      styles: fontInBase64 ? { font: 'Roboto', fontStyle: 'normal' } : {},
    });
  }
  return pdf.output('blob');
}
