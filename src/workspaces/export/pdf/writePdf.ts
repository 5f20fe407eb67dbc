import { jsPDF } from 'jspdf';
import { autoTable } from 'jspdf-autotable';
import { partition } from 'lodash-es';
import { type DrawnLine, drawLines, needsFontOfDevice } from './drawnText';

export interface PdfColumn {
  header: string;
  dataKey: string;
  /** In millimetres. */
  width: number;
  /** Whether further pages with other columns of the same rows repeat this one, so that the reader knows what they belong to. */
  repeats?: boolean;
}

/** Columns that do not fit are continued on further pages. The built-in font only has Latin letters. */
export function writePdf(given: PdfColumn[], rows: Record<string, string | number>[], fontInBase64: string | null): Blob {
  const [repeated, others] = partition(given, ({ repeats }) => repeats);
  // repeated columns come first on each page, and after the others they would start a page of their own
  const columns = [...repeated, ...others];
  const pdf = new jsPDF({ orientation: 'landscape' });
  if (fontInBase64) {
    pdf.addFileToVFS('Roboto.ttf', fontInBase64);
    pdf.addFont('Roboto.ttf', 'Roboto', 'normal');
    pdf.setFont('Roboto');
  }
  const { scaleFactor } = pdf.internal;
  const drawn = new Map<unknown, DrawnLine[]>();
  autoTable(pdf, {
    didParseCell({ cell, column }) {
      const text = cell.text.join('\n');
      if (!needsFontOfDevice(text)) return;
      const width = columns.find(({ dataKey }) => dataKey === column.dataKey)?.width ?? 40;
      const maxWidth = (width - cell.padding('horizontal')) * scaleFactor;
      const color = cell.section === 'head' ? '#fff' : '#505050';
      const lines = drawLines(text, { size: cell.styles.fontSize, isBold: cell.section === 'head', color, maxWidth });
      drawn.set(cell, lines);
      // the row needs the height of all lines
      cell.text = lines.map(() => ' ');
    },
    didDrawCell({ cell }) {
      const lineHeight = (cell.styles.fontSize * pdf.getLineHeightFactor()) / scaleFactor;
      for (const [index, { image, width, height }] of (drawn.get(cell) ?? []).entries()) {
        const [x, y] = [cell.x + cell.padding('left'), cell.y + cell.padding('top') + index * lineHeight];
        pdf.addImage(image, 'PNG', x, y, width / scaleFactor, height / scaleFactor, undefined, 'FAST');
      }
    },
    columns: columns.map(({ header, dataKey }) => ({ header, dataKey })),
    body: rows,
    horizontalPageBreak: true,
    horizontalPageBreakRepeat: repeated.map(({ dataKey }) => dataKey),
    columnStyles: Object.fromEntries(columns.map(({ dataKey, width }) => [dataKey, { cellWidth: width }])),
    styles: fontInBase64 ? { font: 'Roboto', fontStyle: 'normal' } : {},
  });
  return pdf.output('blob');
}
