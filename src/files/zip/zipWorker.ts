import { unzipSync, zipSync } from 'fflate';
import type { ZipFolder } from '../contracts';

export type ZipJob = { folder: ZipFolder } | { archive: Uint8Array; names: Set<string> };

addEventListener('message', ({ data: job }: MessageEvent<ZipJob>) => {
  try {
    if ('folder' in job) {
      const result = zipSync(job.folder);
      postMessage({ result }, { transfer: [result.buffer] });
    } else {
      const result = unzipSync(job.archive, { filter: ({ name }) => job.names.has(name) });
      postMessage({ result }, { transfer: [...new Set(Object.values(result).map(({ buffer }) => buffer))] });
    }
  } catch (error) {
    postMessage({ error });
  }
});
