/*
 * Checks the limits of `cutTable`, and with hand-answered downloads that `followFileContent` drops
 * late responses and asks again before loading a large file.
 */
import { expect, test } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import type { FileRecord } from '../../shared/records';
import { canBePreviewed, getPreviewModeOfType } from '../fileKinds';
import { followFileContent } from './fileContent';
import { cutTable } from './previewContent';

// The first line is the header, so 1001 lines have 1000 rows. With 3 columns the limit of 500 rows
// applies; 300 columns are cut to 200, and 10,000 cells / 200 leave 50 rows.
test.each([
  ['many rows', 1001, 3, { rows: 1000, shownRows: 500, columns: 3, shownColumns: 3 }],
  ['many columns too', 1001, 300, { rows: 1000, shownRows: 50, columns: 300, shownColumns: 200 }],
  ['a header only', 1, 2, { rows: 0, shownRows: 0, columns: 2, shownColumns: 2 }],
  ['nothing', 0, 0, { rows: 0, shownRows: 0, columns: 0, shownColumns: 0 }],
])('of a table with %s, only as much is shown as the browser can draw at once', (_, lines, columns, size) => {
  const { cells, ...shown } = cutTable(Array(lines).fill(Array(columns).fill('')));
  expect(shown).toEqual(size);
  // An empty table has no header either, hence 0 cells instead of 1.
  expect([cells.length, cells.at(-1)?.length ?? 0]).toEqual([lines && 1 + size.shownRows, size.shownColumns]);
});

test('the content belongs to the current file, and the user has to confirm loading a large file every time', async () => {
  const requests: { format?: string; respond(blob: Blob): void }[] = [];
  const song = { mimetype: 'audio/wav', size: 1 } as FileRecord;
  const large = { mimetype: 'application/x-pdf', size: 12 * 1024 * 1024 } as FileRecord;
  const file$ = ObservableValue(song);
  const { content$, load } = followFileContent(testInjector({ modules: [] }).get('$rootScope'), file$, {
    canBePreviewed,
    getPreviewMode: getPreviewModeOfType,
    // Each download stays open until the test calls `respond`, which lets an answer arrive after
    // the file has changed.
    downloadFileAsBlob: (_file, options) => new Promise((respond) => requests.push({ ...options, respond })) as never,
  });

  file$.setValue(large);
  requests[0].respond(new Blob(['late']));
  // Lets `load` continue after its `await`, so that a wrongly accepted answer would show up.
  await Promise.resolve();
  expect([content$.getValue().state, requests.map(({ format }) => format)]).toEqual(['large', ['mp3']]);

  const loading = load();
  // The blob's type must come from the preview mode, not from the response.
  requests[1].respond(new Blob(['pdf'], { type: 'text/html' }));
  await loading;
  expect(content$.getValue().blob?.type).toBe('application/pdf');

  file$.setValue({ ...song, provider: 'link' });
  expect(content$.getValue().state).toBe('unavailable');
  // The earlier confirmation is not remembered: no third request is made.
  file$.setValue(large);
  expect([content$.getValue().state, requests.length]).toEqual(['large', 2]);
});
