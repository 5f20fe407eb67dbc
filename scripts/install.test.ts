import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, it } from 'vitest';

it('leaves packages alone that another folder lends', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrin-install-'));
  const lent = join(folder, 'lent');
  const project = join(folder, 'project');
  mkdirSync(lent);
  mkdirSync(join(project, 'scripts'), { recursive: true });
  writeFileSync(join(lent, 'package'), '');
  // npm would refuse this file: the test fails when it is asked at all
  writeFileSync(join(project, 'package-lock.json'), 'changed');
  symlinkSync(lent, join(project, 'node_modules'));
  cpSync('scripts/install.mjs', join(project, 'scripts/install.mjs'));

  const { install } = await import(/* @vite-ignore */ pathToFileURL(join(project, 'scripts/install.mjs')).href);
  await install();
  expect(existsSync(join(lent, 'package'))).toBe(true);
  rmSync(folder, { recursive: true });
});
