/*
 * Runs a copy of the installer in a temporary project whose `node_modules` is a symbolic link, and
 * checks that the linked folder keeps its contents.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, it } from 'vitest';

it('does not change packages that are linked from another folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrin-install-'));
  const lent = join(folder, 'lent');
  const project = join(folder, 'project');
  mkdirSync(lent);
  mkdirSync(join(project, 'scripts'), { recursive: true });
  writeFileSync(join(lent, 'package'), '');
  // npm rejects this file, so the test fails if npm is called
  writeFileSync(join(project, 'package-lock.json'), 'changed');
  symlinkSync(lent, join(project, 'node_modules'));
  // The script takes the parent of its own folder as the root, so only a copy inside
  // `project/scripts` looks at the linked `node_modules`. The source path is relative, so the test
  // must run from the repository root.
  cpSync('scripts/install.mjs', join(project, 'scripts/install.mjs'));

  const { install } = await import(/* @vite-ignore */ pathToFileURL(join(project, 'scripts/install.mjs')).href);
  await install();
  expect(existsSync(join(lent, 'package'))).toBe(true);
  rmSync(folder, { recursive: true });
});
