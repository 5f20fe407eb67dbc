import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

test('text has enough contrast on every surface of every theme', () => {
  const run = spawnSync(process.execPath, [fileURLToPath(new URL('./contrast.mjs', import.meta.url))], { encoding: 'utf8' });
  expect(run.stdout.split('\n').filter((line) => line.includes('TOO LOW'))).toEqual([]);
  expect(run.status, run.stderr).toBe(0);
});
