import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, lstatSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const mark = join(root, 'node_modules/.tavrin-installed');
const lock = join(root, '.cache/installing');
const ABANDONED = 10 * 60_000;

const wanted = () =>
  createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
/** Returns whether the packages are linked from another folder. Installing would delete them for everybody who uses that folder. */
const isBorrowed = () => lstatSync(join(root, 'node_modules'), { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
const isInstalled = () => isBorrowed() || (existsSync(mark) && readFileSync(mark, 'utf8') === wanted());

/** Returns whether this process may install, because another one may already be doing so. */
function takeLock() {
  try {
    mkdirSync(join(root, '.cache'), { recursive: true });
    mkdirSync(lock);
    return true;
  } catch {
    const isAbandoned = existsSync(lock) && Date.now() - statSync(lock).mtimeMs > ABANDONED;
    if (isAbandoned) rmSync(lock, { recursive: true, force: true });
    return false;
  }
}

/** Installs the packages unless they match the lock file. Only uses modules of Node itself. */
export async function install() {
  while (!isInstalled()) {
    if (!takeLock()) {
      await wait(300);
      continue;
    }
    try {
      console.error('Installing packages …');
      const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
      const options = ['ci', '--prefer-offline', '--no-audit', '--no-fund', '--loglevel=error'];
      // write npm's output to stderr, because the first line of stdout must be the URL
      const { status } = spawnSync(npm, options, { cwd: root, stdio: ['ignore', 2, 2], shell: process.platform === 'win32' });
      if (status !== 0) throw new Error('The packages could not be installed; npm says why above.');
      writeFileSync(mark, wanted());
    } finally {
      rmSync(lock, { recursive: true, force: true });
    }
  }
}
