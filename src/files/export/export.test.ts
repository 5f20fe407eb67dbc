import { expect, test } from 'vitest';
import type { FileRecord } from '../../shared/records';
import { getLayoutOfView } from './exportModes';
import { downloadFiles, toFolder } from './fileArchive';

const twelveFiles = Array.from({ length: 12 }, (_, index) => ({ id: index + 1 }) as FileRecord);

test('names cannot leave their folder in the archive, or replace each other', () => {
  const names = ['..', '.', '../a', 'b\\c', 'b/c', '__proto__', '...', 'plain name.txt', 'Plain Name.TXT'];
  const folder = toFolder(names.map((name) => [name, new Uint8Array()]));
  expect(Object.keys(folder)).toEqual(['__', '_', '.._a', 'b_c', '(2) b_c', '__proto__', '...', 'plain name.txt', '(2) Plain Name.TXT']);
});

test('downloadFiles: a failed file does not stop the run, and cancelling stops it after the current batch', async () => {
  const failed: number[] = [];
  let isCancelled = false;
  const bytes = await downloadFiles(twelveFiles, {
    async download({ id }) {
      if (id === 4) throw new Error('gone');
      isCancelled ||= id === 7;
      return new ArrayBuffer(1);
    },
    isCancelled: () => isCancelled,
    onFileDone: ({ id }, hasFailed) => hasFailed && failed.push(id),
  });
  expect([[...bytes.keys()], failed]).toEqual([[1, 2, 3, 5, 6, 7, 8, 9, 10], [4]]);
});

test('getLayoutOfView: a table view defines columns and order; without its sort field there is no order', () => {
  const elements = [{ id: 5, shortId: 'five' }];
  const settings = { elementOrder: ['b', 'a'], a: { isHidden: true }, b: { width: '9px' }, c: null, sortBy: 'five' };
  expect(getLayoutOfView({ settings }, elements)).toEqual({
    elementOrder: ['b', 'a'],
    hiddenElements: ['a'],
    orderBy: [{ elementId: 5, direction: 'asc' }],
  });
  expect(getLayoutOfView({ settings }, []).orderBy).toBeNull();
  expect(getLayoutOfView(null, elements)).toEqual({ elementOrder: [], hiddenElements: [], orderBy: null });
});
