import { chunk, uniqBy } from 'lodash-es';
import type { ExportedFiles, FileRecord } from '../../shared/records';
import type { ZipFolder } from '../contracts';

const batchSize = 5;

/** Turns a name into a single path segment, so that it cannot leave its folder when the archive is extracted. */
const toPathSegment = (name: string) => name.replace(/[/\\]/g, '_').replace(/^\.{0,2}$/, (dots) => '_'.repeat(dots.length || 1));

/** Adds a number to names that have become equal, so that no file replaces another. Ignores case, as Windows and macOS do. */
export function toFolder(items: readonly (readonly [name: string, content: ZipFolder[string]])[]): ZipFolder {
  const folder: ZipFolder = Object.create(null);
  const taken = new Set<string>();
  for (const [name, content] of items) {
    const segment = toPathSegment(name);
    let free = segment;
    for (let count = 2; taken.has(free.toLowerCase()); count++) free = `(${count}) ${segment}`;
    taken.add(free.toLowerCase());
    folder[free] = content;
  }
  return folder;
}

/** Lists each file once, since copied entries share their files. */
export const flattenListing = (listing: ExportedFiles) =>
  uniqBy(
    Object.values(listing).flatMap((fields) => Object.values(fields).flatMap((files) => Object.values(files))),
    'id',
  );

/** Returns the listing with the contents of the files instead of their records. Files without content are left out. */
export function fillListing(listing: ExportedFiles, bytesById: ReadonlyMap<number, Uint8Array>): ZipFolder {
  const mapFolder = <Item>(items: Record<string, Item>, fill: (item: Item) => ZipFolder[string] | undefined) =>
    toFolder(
      Object.entries(items).flatMap(([name, item]) => {
        const content = fill(item);
        return content ? [[name, content] as const] : [];
      }),
    );
  return mapFolder(listing, (fields) => mapFolder(fields, (files) => mapFolder(files, ({ id }) => bytesById.get(id))));
}

interface Run {
  download(file: FileRecord): PromiseLike<ArrayBuffer>;
  isCancelled(): boolean;
  onFileDone(file: FileRecord, hasFailed: boolean): void;
}

/** Downloads one file at a time. A failed file does not stop the run. Cancelling takes effect after the current batch. */
export async function downloadFiles(files: readonly FileRecord[], { download, isCancelled, onFileDone }: Run) {
  const bytesById = new Map<number, Uint8Array>();
  for (const batch of chunk(files, batchSize)) {
    if (isCancelled()) break;
    for (const file of batch) {
      try {
        bytesById.set(file.id, new Uint8Array(await download(file)));
        onFileDone(file, false);
      } catch (error) {
        console.warn('A file could not be downloaded for the export:', file.fileName, error);
        onFileDone(file, true);
      }
    }
  }
  return bytesById;
}
