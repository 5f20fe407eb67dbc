/*
 * Checks that records keep few values of their own after `inheritCommonValues`, while reading a
 * key by name gives the same as in the plain records.
 */
import { expect, test } from 'vitest';
import { inheritCommonValues } from './commonValues';

test('records hold only what they do not have in common, and read as before', () => {
  const common = { listId: 5, author: 'Ada', files: [] as string[], due: null as string | null };
  const records: Partial<typeof common & { id: number; offline: boolean }>[] = [
    { id: 1, ...common, files: ['plan.pdf'] },
    { id: 2, ...common, files: [] },
    { id: 3, ...common, files: [] },
    { id: 4, author: 'Eve', due: '2026-12-27', offline: true },
  ];
  const inheriting = inheritCommonValues(records);
  // Records 3 and 2 in the middle supply the common values. The fourth lacks `listId` and `files`,
  // so it gets both as its own with undefined, which hides the inherited ones.
  expect(inheriting.map((record) => Object.keys(record))).toEqual([
    ['id', 'files'],
    ['id'],
    ['id'],
    ['id', 'author', 'due', 'offline', 'listId', 'files'],
  ]);
  // also once more
  inheriting.push(...inheritCommonValues(inheriting).slice(1));
  records.push(...records.slice(1));
  const keys = ['id', 'listId', 'author', 'files', 'due', 'offline'] as const;
  expect(inheriting.map((record) => keys.map((key) => record[key]))).toEqual(records.map((record) => keys.map((key) => record[key])));
  for (const few of [[], [{ id: 1 }]]) expect(inheritCommonValues(few)).toEqual(few);
});
