import type { CsvOptions } from '../contracts';
import { parseCsv } from './parseCsv';

/** Each worker parses one file. */
addEventListener('message', async ({ data: { input, options } }: MessageEvent<{ input: Blob | string; options: CsvOptions }>) => {
  try {
    postMessage({ result: await parseCsv(input, options) });
  } catch (error) {
    postMessage({ error });
  }
});
