import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';

// escape pipes and line breaks, which would start new cells and rows, and text that looks like a tag
const textOf = (cell: Element) =>
  (cell.textContent ?? '')
    .replaceAll('\t', '')
    .trim()
    .replace(/\s+/g, (blanks) => (blanks.includes('\n') ? ' ' : blanks))
    .replace(/<(?=[a-z/!?])/gi, '&lt;')
    .replaceAll('|', '&#124;');

const toLine = (texts: readonly string[]) => `|${texts.map((text) => `${text}|`).join('')}`;

/** Reads the cells of a table. Throws if Markdown cannot represent the table. */
function readTable(html: string): { header: string[]; rows: string[][] } {
  let header: string[] | undefined;
  const rows: string[][] = [];
  for (const row of new DOMParser().parseFromString(html, 'text/html').querySelectorAll('tr')) {
    const textsOf = (tag: string) => [...row.children].filter(({ localName }) => localName === tag).map(textOf);
    const titles = textsOf('th');
    if (!header && titles.length) {
      header = titles;
      continue;
    }
    const cells = textsOf('td');
    if (rows.length && cells.length !== rows[0].length) {
      throw new Error('All rows must have the same number of cells. Colspan is not supported.');
    }
    if (cells.length) rows.push(cells);
  }
  const columns = rows[0]?.length ?? 0;
  if (header && header.length !== columns) throw new Error('The header must contain the same number of cells as the other rows.');
  return { header: header ?? Array(columns).fill(''), rows };
}

lazyModule('tavrin.dialogs').factory(
  'convertHtmlTableToMarkdown',
  inject(['$sanitize'], ($sanitize) => (html: string) => {
    try {
      const { header, rows } = readTable($sanitize(html));
      return [header, header.map(() => '--- '), ...rows].map((texts) => `${toLine(texts)}\n`).join('');
    } catch (error) {
      return `Table could not be parsed. Error: ${(error as Error).message}`;
    }
  }),
);
