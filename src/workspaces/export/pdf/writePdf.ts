import { jsPDF } from 'jspdf';
import { autoTable } from 'jspdf-autotable';

export interface PdfColumn {
  header: string;
  dataKey: string;
  /** Millimetres. */
  width: number;
}

/** Columns that do not fit continue on further pages, each with the "id" column. The built-in font knows Latin letters only. */
export function writePdf(columns: PdfColumn[], rows: Record<string, string | number>[], fontInBase64: string | null): Blob {
  const pdf = new jsPDF({ orientation: 'landscape' });
  if (fontInBase64) {
    pdf.addFileToVFS('Roboto.ttf', fontInBase64);
    pdf.addFont('Roboto.ttf', 'Roboto', 'normal');
    pdf.setFont('Roboto');
  }
  autoTable(pdf, {
    columns: columns.map(({ header, dataKey }) => ({ header, dataKey })),
    body: rows,
    horizontalPageBreak: true,
    horizontalPageBreakRepeat: 'id',
    columnStyles: Object.fromEntries(columns.map(({ dataKey, width }) => [dataKey, { cellWidth: width }])),
    styles: fontInBase64 ? { font: 'Roboto', fontStyle: 'normal' } : {},
  });
  return pdf.output('blob');
}
