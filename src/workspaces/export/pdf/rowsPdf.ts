import { jsPDF } from 'jspdf';
import type { PdfRow } from '../../contracts';
import { breakLines, drawLine, makeFontTest } from './drawnText';

// all lengths are in points
const [left, wrapWidth, firstLine, lastLine, boxIndent] = [60, 475, 90, 752, 15];

/** Font files in Base64. Null if a file could not be loaded. */
type PdfFonts = Record<'normal' | 'bold', string | null>;

/** Font sizes of the title, of entries and of their fields. */
const sizes = { normal: [24, 14, 14], compact: [18, 11, 9] } as const;

/** Writes a title, followed by group titles and entries below each other. */
export function writeRowsPdf(title: string, rows: readonly PdfRow[], fonts: PdfFonts, layout: keyof typeof sizes = 'normal'): Blob {
  const [titleSize, entrySize, fieldSize] = sizes[layout];
  const pdf = new jsPDF({ unit: 'pt', format: 'a4' });
  pdf.setProperties({ title });
  // if only one of the fonts was loaded, use it for both
  const anyCut = fonts.normal ?? fonts.bold;
  if (anyCut) {
    for (const [style, fileName] of [
      ['normal', 'RobotoRegular.ttf'],
      ['bold', 'RobotoBold.ttf'],
    ] as const) {
      pdf.addFileToVFS(fileName, fonts[style] ?? anyCut);
      pdf.addFont(fileName, 'Roboto', style);
    }
  }
  const needsFontOfDevice = makeFontTest({ hasOurFont: anyCut !== null });
  const setFont = (style: keyof PdfFonts, size: number) => pdf.setFont(anyCut ? 'Roboto' : 'Helvetica', style).setFontSize(size);

  let y = firstLine;
  /** Called right before a line is written, so that there is no empty page at the end. */
  function breakPageIfDue() {
    if (y < lastLine) return;
    pdf.addPage();
    y = firstLine;
  }

  function write(text: string, style: keyof PdfFonts, size: number, x = left) {
    if (needsFontOfDevice(text)) {
      const look = { size, isBold: style === 'bold' };
      for (const line of breakLines(text, wrapWidth, look)) {
        const { image, width, height, baseline } = drawLine(line, look);
        breakPageIfDue();
        pdf.addImage(image, 'PNG', x, y - baseline, width, height, undefined, 'FAST');
        y += size + 5;
      }
      return;
    }
    setFont(style, size);
    for (const line of pdf.splitTextToSize(text, wrapWidth) as string[]) {
      breakPageIfDue();
      pdf.text(line, x, y);
      y += size + 5;
    }
  }

  function drawTaskBox(isDone: boolean) {
    breakPageIfDue();
    pdf
      .setDrawColor(0)
      .setFillColor(255, 255, 255)
      .roundedRect(left, y - 10, 10, 10, 3, 3, 'FD');
    if (isDone) setFont('bold', 11).text('x', left + 2, y - 2);
  }

  write(title, 'bold', titleSize);
  for (const row of rows) {
    if ('groupTitle' in row) {
      y += 20;
      write(row.groupTitle, 'bold', 18);
      continue;
    }
    if (row.isDone !== undefined) drawTaskBox(row.isDone);
    const x = row.isDone === undefined ? left : left + boxIndent;
    write(row.title, 'bold', entrySize, x);
    for (const line of row.fieldLines) write(line, 'normal', fieldSize, x);
    y += 5;
  }
  return pdf.output('blob');
}
