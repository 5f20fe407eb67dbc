import { unzipSync, zipSync } from 'fflate';
import { lazyModule } from '../../framework/modules';
import type { ZipEntry, ZipFolder } from '../contracts';
import type { ZipJob } from './zipWorker';
import ZipWorker from './zipWorker?worker';

type Bytes = Uint8Array<ArrayBuffer>;

interface ZipLibrary {
  zipSync(folder: ZipFolder): Bytes;
  zip(folder: ZipFolder): Promise<Bytes>;
  unzip(archive: Bytes, filter: (entry: ZipEntry) => boolean): Promise<Record<string, Bytes>>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** In the lazy module "tavrin.zip". */
    zipLibrary: ZipLibrary;
  }
}

const buffersOf = (folder: ZipFolder): ArrayBufferLike[] =>
  Object.values(folder).flatMap((item) => (item instanceof Uint8Array ? [item.buffer] : buffersOf(item)));

/** The library's own asynchronous functions start workers from blobs, which the content security policy blocks. */
async function runInWorker<Result>(job: ZipJob, buffers: ArrayBufferLike[]): Promise<Result> {
  const worker = new ZipWorker();
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data: { result, error } }) => (result ? resolve(result) : reject(error));
      worker.onerror = ({ message }) => reject(new Error(message || 'The worker failed to load.'));
      worker.postMessage(job, [...new Set(buffers)]);
    });
  } finally {
    worker.terminate();
  }
}

lazyModule('tavrin.zip').constant('zipLibrary', {
  zipSync: (folder) => zipSync(folder) as Bytes,
  zip: (folder) => runInWorker({ folder }, buffersOf(folder)),
  async unzip(archive, filter) {
    // Functions cannot be sent to the worker, so the filter runs here, on the archive's directory. Nothing is decompressed for
    // that.
    const names = new Set<string>();
    unzipSync(archive, {
      filter(entry) {
        if (filter(entry)) names.add(entry.name);
        return false;
      },
    });
    return runInWorker({ archive, names }, [archive.buffer]);
  },
});
