/*
 * Converts the files in queued actions to plain records before the queue is stored, and back to
 * files after it was read. Both directions skip actions whose type is not listed as possibly
 * holding files, and the marker `_SafariIndexedDbFileFix` tells the way back which values to
 * replace. Where no conversion is needed, both functions return the queue as it is.
 */
import { pick } from 'lodash-es';
import { tavrinSDKConstants } from '../../../shared/sdkConstants';
import { asyncReplaceValuesThatMatchRecursively, replaceValuesThatMatchRecursively } from '../../../shared/utils/replaceValues';
import type { ActionObject, BuildConstants } from '../../types';

const fileKeys = ['name', 'size', 'type', 'lastModified', 'lastModifiedDate', 'webkitRelativePath'];

interface FileRecord {
  arrayBuffer: ArrayBuffer;
  fileValues: Partial<File>;
  _SafariIndexedDbFileFix: boolean;
}

/**
 * A plain blob does not match, because its constructor is named `Blob`.
 */
const isFile = (value: unknown): boolean => value instanceof Blob && value.constructor.name === 'File';
const isFileRecord = (value: unknown): boolean => (value as Partial<FileRecord> | null | undefined)?._SafariIndexedDbFileFix === true;
const mayHoldFiles = ({ action }: ActionObject) => Boolean(tavrinSDKConstants.actionPayloadMayContainFiles[action]);

/**
 * The properties of a file are inherited getters, which a spread would miss. `pick` reads them by
 * name and leaves out those that the browser does not have.
 */
async function toRecord(file: File) {
  return { arrayBuffer: await file.arrayBuffer(), fileValues: pick(file, fileKeys), _SafariIndexedDbFileFix: true };
}

/** The phone shell replaces the page's `File` constructor. A new frame still has the browser's own one. */
function findFileMaker(isMobileApp: boolean): typeof File {
  if (!isMobileApp || typeof document === 'undefined') return globalThis.File;
  const frame = document.createElement('iframe');
  frame.hidden = true;
  document.documentElement.append(frame);
  // Has to be read before the frame is removed, as a detached frame has no `contentWindow`.
  const maker = (frame.contentWindow as (Window & { File: typeof File }) | null)?.File;
  frame.remove();
  return maker ?? globalThis.File;
}

const isIos = () => /iPhone|iPad|iPod/.test(globalThis.navigator?.userAgent ?? '');

/** On iOS, stored files cannot be read again later. So their bytes are stored, and converted back to a file. */
export function makeStoredFiles({ isMobileApp }: Pick<BuildConstants, 'isMobileApp'>, isNeeded = isIos()) {
  if (!isNeeded) return { beforeWrite: async (queue: ActionObject[]) => queue, afterRead: (queue: ActionObject[]) => queue };
  const FileMaker = findFileMaker(isMobileApp);

  return {
    // `Promise.all` keeps the order of the queue, whichever file is read first.
    beforeWrite: (queue: ActionObject[]): Promise<ActionObject[]> =>
      Promise.all(
        queue.map(async (action) => {
          if (!mayHoldFiles(action)) return action;
          const payload = await asyncReplaceValuesThatMatchRecursively({ input: action.payload, condition: isFile, replace: toRecord });
          return payload === action.payload ? action : { ...action, payload };
        }),
      ),

    afterRead: (queue: ActionObject[]): ActionObject[] =>
      queue.map((action) => {
        if (!mayHoldFiles(action)) return action;
        const payload = replaceValuesThatMatchRecursively({
          input: action.payload,
          condition: isFileRecord,
          // Of the remaining values, the constructor uses `type` and `lastModified`. The size
          // follows from the bytes.
          replace: ({ arrayBuffer, fileValues: { name = '', ...options } }: FileRecord) => new FileMaker([arrayBuffer], name, options),
        });
        return { ...action, payload };
      }),
  };
}
