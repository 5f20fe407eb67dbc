import { expect, test } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import type { FileRecord } from '../../shared/records';
import { canBePreviewed, getPreviewModeOfType } from '../fileKinds';
import { followFileContent } from './fileContent';
import { cutTable } from './previewContent';

test('tables are limited to a header, 500 rows and 200 columns', () => {
  const table = cutTable(Array(1000).fill(Array(300).fill('')));
  expect([table.length, table[500].length]).toEqual([501, 200]);
});

test('the content belongs to the current file, and the user has to confirm loading a large file every time', async () => {
  const requests: { format?: string; respond(blob: Blob): void }[] = [];
  const song = { mimetype: 'audio/wav', size: 1 } as FileRecord;
  const large = { mimetype: 'application/x-pdf', size: 12 * 1024 * 1024 } as FileRecord;
  const file$ = ObservableValue(song);
  const { content$, load } = followFileContent(testInjector({ modules: [] }).get('$rootScope'), file$, {
    canBePreviewed,
    getPreviewMode: getPreviewModeOfType,
    downloadFileAsBlob: (_file, options) => new Promise((respond) => requests.push({ ...options, respond })) as never,
  });

  file$.setValue(large);
  requests[0].respond(new Blob(['late']));
  await Promise.resolve();
  expect([content$.getValue().state, requests.map(({ format }) => format)]).toEqual(['large', ['mp3']]);

  const loading = load();
  requests[1].respond(new Blob(['pdf'], { type: 'text/html' }));
  await loading;
  expect(content$.getValue().blob?.type).toBe('application/pdf');

  file$.setValue({ ...song, provider: 'link' });
  expect(content$.getValue().state).toBe('unavailable');
  file$.setValue(large);
  expect([content$.getValue().state, requests.length]).toEqual(['large', 2]);
});
