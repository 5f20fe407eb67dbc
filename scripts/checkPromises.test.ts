/*
 * Runs the promise check three times on one small project: from scratch, unchanged, and after an
 * edit. This covers both what counts as handled and the reuse of the copy and the report between
 * runs.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findPromiseFaults } from './checkPromises.mjs';

const code = `import type { View } from './view';
export async function change(view: View, $timeout: (call: () => void) => PromiseLike<void>) {
  view.save();
  if (view.isOpen) view.save()?.then(() => {});
  view.save()?.then(() => {}, () => {});
  $timeout(() => { view.save(); });
  void view.save();
  await view.save();
  view.close();
  view.go('list');
}
`;

test('finds promises that nobody handles, also after a change', async () => {
  const root = mkdtempSync(join(tmpdir(), 'tavrin-promises-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  mkdirSync(join(root, 'src'));
  const compilerOptions = { strict: true, noEmit: true, incremental: true, target: 'es2023', module: 'esnext', types: [] };
  writeFileSync(join(root, 'tsconfig.json'), JSON.stringify({ compilerOptions: { ...compilerOptions, moduleResolution: 'bundler' } }));
  writeFileSync(
    join(root, 'src/view.ts'),
    `export interface View { isOpen: boolean; close(): boolean; save(): PromiseLike<void> | undefined; go(name: string): PromiseLike<void> & { transition: object } }`,
  );
  // The check compares modification times to find changed files, so each version gets its own
  // time, in seconds.
  const write = (text: string, time: number) => {
    writeFileSync(join(root, 'src/change.ts'), text);
    utimesSync(join(root, 'src/change.ts'), time, time);
  };
  write(code, 1000);
  const unhandled = (line: number) => expect.stringMatching(`^src/change.ts:${line}: nobody handles this promise`);
  expect(await findPromiseFaults(root)).toEqual([unhandled(3), unhandled(4), unhandled(6)]);
  // Nothing has changed, so this result comes from the stored report.
  expect(await findPromiseFaults(root)).toHaveLength(3);
  write(code.replace('  view.save();', '  await view.save();'), 2000);
  expect(await findPromiseFaults(root)).toEqual([unhandled(4), unhandled(6)]);
});
