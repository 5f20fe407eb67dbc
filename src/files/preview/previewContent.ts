import { groupBy, sortBy } from 'lodash-es';

const maxColumns = 200;
const maxBodyRows = 500;
/** The browser needs seconds for the layout of more. */
const maxCells = 10_000;
/** Highlighting blocks the page's thread, so longer source code is shown without it. */
const maxHighlightedLength = 300_000;

/** Returns the header and the first rows, and how much of the table that is, without the header. */
export function cutTable(table: readonly (readonly string[])[]) {
  const columns = table.reduce((most, { length }) => Math.max(most, length), 0);
  const rows = Math.max(0, table.length - 1);
  const shownColumns = Math.min(columns, maxColumns);
  const shownRows = Math.min(rows, maxBodyRows, Math.floor(maxCells / Math.max(1, shownColumns)));
  return { cells: table.slice(0, 1 + shownRows).map((row) => row.slice(0, shownColumns)), rows, shownRows, columns, shownColumns };
}

/**
 * Returns Markdown that shows the text as code. The fence is longer than any sequence of backticks in the text, so that the text
 * cannot end it.
 */
export function toCodeBlock(text: string, language: string | null) {
  let longestRun = 2;
  for (const [run] of text.matchAll(/`+/g)) longestRun = Math.max(longestRun, run.length);
  const fence = '`'.repeat(longestRun + 1);
  return `${fence}${text.length > maxHighlightedLength ? '' : (language ?? '')}\n${text}\n${fence}`;
}

export interface ArchivedFile {
  filename: string;
  content: Blob;
  mimetype: string;
  size: number;
}

/** Groups files by folder. The folders are sorted by path, starting with the root, and files keep the order of the archive. */
export function groupByFolder(blobsByPath: Readonly<Record<string, Blob>>): { dir: string; files: ArchivedFile[] }[] {
  const files = Object.entries(blobsByPath).map(([path, content]) => {
    const slash = path.lastIndexOf('/');
    return { dir: path.slice(0, Math.max(slash, 0)), filename: path.slice(slash + 1), content, mimetype: content.type, size: content.size };
  });
  const folders = Object.entries(groupBy(files, 'dir')).map(([dir, ofFolder]) => ({ dir, files: ofFolder }));
  return sortBy(folders, 'dir');
}
