/*
 * Sends a small queue through the conversion for the store and back, with `structuredClone` in
 * place of the store. One action holds a file deep in its payload, one consists of a file, and one
 * has none.
 */
import { expect, it } from 'vitest';
import type { ActionObject } from '../../types';
import { makeStoredFiles } from './storedFiles';

type Queued = ActionObject & { payload: any };

it('restores files with their content and names if the store cannot keep file objects', async () => {
  const file = new File(['leaf'], 'fern.txt', { type: 'text/plain', lastModified: 5 });
  const queue = [
    { action: 'CREATE_LIST_COMMENT', payload: { text: 'See', files: [{ file }, { id: 1 }] } },
    { action: 'UPLOAD_PROFILE_IMAGE', payload: file },
    { action: 'UPDATE_LIST', payload: { name: 'Plants' } },
  ] as unknown as Queued[];
  // The second argument forces the conversion, which otherwise depends on the user agent.
  const files = makeStoredFiles({ isMobileApp: false }, true);

  const written = (await files.beforeWrite(queue)) as Queued[];
  expect(written[0].payload.files[0].file).toEqual({
    arrayBuffer: await file.arrayBuffer(),
    fileValues: { name: 'fern.txt', size: 4, type: 'text/plain', lastModified: 5 },
    _SafariIndexedDbFileFix: true,
  });
  // The queue in memory has to keep its real file. The conversion may only affect the written
  // copy.
  expect(queue[0].payload.files[0].file).toBe(file);

  const read = files.afterRead(structuredClone(written)) as Queued[];
  expect(read[2]).toEqual(queue[2]);
  for (const back of [read[0].payload.files[0].file, read[1].payload]) {
    expect([back instanceof File, back.name, back.type, back.lastModified, await back.text()]).toEqual([
      true,
      'fern.txt',
      'text/plain',
      5,
      'leaf',
    ]);
  }
});
