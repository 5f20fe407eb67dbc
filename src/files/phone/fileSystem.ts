import { getPhoneShell, type PhoneFileEntry } from '../../shell/contracts/phoneShell';

export function getFileSystem() {
  const { files } = getPhoneShell();
  if (!files) throw new Error("Can't resolve file system uri");
  return files;
}

/** Turns an untrusted name into a single path segment, so that it cannot leave its folder. */
const toSegment = (name: string) => encodeURIComponent(name.replace(/^\/+/, '').replace(/[/\\]|^\.{0,2}$/g, '_'));

export const joinUri = (directory: string, names: readonly string[]) => [directory.replace(/\/$/, ''), ...names.map(toSegment)].join('/');

export const getCacheDirectory = () => getFileSystem().externalCacheDirectory || getFileSystem().cacheDirectory;

export async function getFileEntry(uri: string): Promise<PhoneFileEntry> {
  const entry = await getFileSystem().stat(uri);
  if (!entry?.isFile) throw new DOMException('File Error', 'NotFoundError');
  return entry;
}

/** Writes a file. `names` contains the folders below the directory and the file name. An existing file is replaced. */
export async function writeFile(directory: string, names: readonly string[], content: Blob) {
  const files = getFileSystem();
  for (let depth = 1; depth < names.length; depth++) await files.makeFolder(joinUri(directory, names.slice(0, depth)));
  return files.write(joinUri(directory, names), content);
}

/** A plugin may have replaced the page's `File`, but a new frame still has the browser's own. */
export function getNativeFileType(): typeof File {
  const frame = Object.assign(document.createElement('iframe'), { hidden: true });
  document.documentElement.append(frame);
  const { File } = frame.contentWindow as Window & typeof globalThis;
  frame.remove();
  return File;
}
