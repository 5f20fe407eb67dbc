import { groupBy, sortBy } from 'lodash-es';

const maxColumns = 200;
const maxBodyRows = 500;
/** Highlighting blocks the page's thread, so longer source code is shown without it. */
const maxHighlightedLength = 300_000;

export const cutTable = (rows: readonly (readonly string[])[]) => rows.slice(0, 1 + maxBodyRows).map((row) => row.slice(0, maxColumns));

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
