import { unparse } from 'papaparse';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { CsvOptions, CsvParseResult, CsvParser } from '../contracts';
import CsvWorker from './csvWorker?worker';
import { parseCsv } from './parseCsv';

declare module '../../framework/injectables' {
  interface Injectables {
    /** In the lazy module "tavrin.csv". */
    csvParser: CsvParser;
  }
}

async function parseInWorker(input: Blob | string, options: CsvOptions): Promise<CsvParseResult> {
  const worker = new CsvWorker();
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data: { result, error } }) => (result ? resolve(result) : reject(error));
      worker.onerror = ({ message }) => reject(new Error(message || 'The worker failed to load.'));
      worker.postMessage({ input, options });
    });
  } finally {
    worker.terminate();
  }
}

lazyModule('tavrin.csv').factory(
  'csvParser',
  inject(
    [],
    (): CsvParser => ({
      parse: (input, options = {}) => (options.worker ? parseInWorker : parseCsv)(input, options),
      unparse,
    }),
  ),
);
