import { existsSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Note } from './exports';

const here = dirname(fileURLToPath(import.meta.url));
/** The folder in the built client, or in the source tree. */
const fontFolder = ['../client/fonts', '../../public/fonts'].map((folder) => join(here, folder)).find(existsSync);
const fonts = { normal: 'Roboto-Regular.ttf', bold: 'Roboto-Bold.ttf' };

// millimetres on a sheet of A4
const margin = 18;
const width = 210 - 2 * margin;
const bottom = 297 - margin;

/** Creates a printable page: a checkbox before each task, and the other values of an entry below its title. */
export function drawNotes(heading: string, notes: readonly Note[]): Uint8Array {
  // loaded on first use, since many servers never print
  const { jsPDF } = createRequire(import.meta.url)('jspdf') as typeof import('jspdf');
  const sheet = new jsPDF({ format: 'a4', unit: 'mm', compress: true });
  for (const [style, file] of Object.entries(fonts)) {
    if (!fontFolder) break;
    sheet.addFileToVFS(file, readFileSync(join(fontFolder, file), 'base64'));
    sheet.addFont(file, 'Roboto', style);
  }
  const family = fontFolder ? 'Roboto' : 'helvetica';
  let y = margin;

  function write(
    text: string,
    { style = 'normal', size, indent = 0, grey = 0 }: { style?: string; size: number; indent?: number; grey?: number },
  ) {
    const height = size * 0.48;
    sheet.setFont(family, style).setFontSize(size).setTextColor(grey);
    const lines: string[] = sheet.splitTextToSize(text.replace(/[\u0000-\u0009\u000b-\u001f]/g, ' '), width - indent);
    for (const line of lines) {
      if (y + height > bottom) {
        sheet.addPage();
        y = margin;
      }
      y += height;
      sheet.text(line, margin + indent, y - height * 0.25);
    }
  }

  write(heading, { style: 'bold', size: 18 });
  y += 4;
  for (const { title, isDone, lines } of notes) {
    const indent = isDone === null ? 0 : 6;
    // keep a title on the same page as its first lines
    if (y + (lines.length ? 11 : 6) > bottom) {
      sheet.addPage();
      y = margin;
    }
    if (isDone !== null) {
      sheet
        .setDrawColor(90)
        .setLineWidth(0.3)
        .rect(margin, y + 0.9, 3.4, 3.4);
      if (isDone)
        sheet.lines(
          [
            [0.9, 1],
            [1.5, -2],
          ],
          margin + 0.5,
          y + 2.6,
        );
    }
    write(title, { size: 11, indent });
    for (const line of lines) write(line, { size: 9, indent: indent + 1, grey: 90 });
    y += 2;
  }
  return new Uint8Array(sheet.output('arraybuffer'));
}
