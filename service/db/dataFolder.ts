import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join, resolve } from 'node:path';
import type { DatabaseSyncInstance } from '@photostructure/sqlite';

/** Newer versions of Node include SQLite. For older ones, a package offers the same API. */
export function engine(): typeof import('@photostructure/sqlite') {
  const builtIn = (process as { getBuiltinModule?: (name: string) => unknown }).getBuiltinModule?.('node:sqlite');
  return (builtIn as ReturnType<typeof engine> | undefined) ?? createRequire(import.meta.url)('@photostructure/sqlite');
}

export const databaseFile = (folder: string) => join(folder, 'tavrin.db');

/** A reason why the server cannot start, in words for the person who starts it. */
export class StartError extends Error {}

const KEY_LENGTH = 32;

/** Returns the server's key. A new one is only created for a new database, because an existing one contains data that needs the old key. */
export function readKey(folder: string): Buffer {
  const file = join(folder, 'key');
  const key = existsSync(file) ? readFileSync(file) : null;
  if (key?.length === KEY_LENGTH) return key;
  if (existsSync(databaseFile(folder))) {
    throw new StartError(
      `The file "key" is ${key ? 'damaged' : 'missing'}. Copy it from the backup or folder that the database comes from.`,
    );
  }
  writeFileSync(file, randomBytes(KEY_LENGTH), { mode: 0o600 });
  return readFileSync(file);
}

const codeOf = (error: unknown) => {
  const { code, errcode } = error as { code?: string; errcode?: number };
  // the lowest byte of SQLite's codes is the kind of error
  return errcode === undefined ? code : errcode & 0xff;
};
const BUSY = 5;

/** Locks that this process holds. A lock would end if its object were garbage collected. */
const locks: DatabaseSyncInstance[] = [];

/**
 * Keeps other servers out of the folder until this process ends, however it ends. The lock is on a file of its own, so that backup tools
 * can read the database.
 */
export function lockFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const lock = new (engine().DatabaseSync)(join(folder, 'lock'));
  try {
    // without the change, a file that cannot be written would be locked for reading only
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE; PRAGMA user_version = 1');
  } catch (error) {
    if (codeOf(error) !== BUSY) throw error;
    throw new StartError('Another server is already using it. Stop that one first, or choose another folder with TAVRIN_DATA.');
  }
  locks.push(lock);
}

const notWritable = 'It cannot be written. Give this user the right to write there, or choose another folder with TAVRIN_DATA.';
const full = 'The disk is full. Free some space and start again.';
const damaged = 'The database is damaged. Restore a backup of the folder, or choose another folder with TAVRIN_DATA.';
const reasons: Record<string | number, string> = {
  EACCES: notWritable,
  EPERM: notWritable,
  EROFS: notWritable,
  ENOENT: notWritable,
  EEXIST: 'It is a file. Choose a folder with TAVRIN_DATA.',
  ENOTDIR: 'It is inside a file. Choose a folder with TAVRIN_DATA.',
  ENOSPC: full,
  [BUSY]: 'Another program is changing the database. Wait until it is done, and start again.',
  8: notWritable,
  10: 'The disk is full, or cannot be read. Free some space and start again.',
  11: damaged,
  13: full,
  14: notWritable,
  26: damaged,
};

/** Returns what to tell the person who starts the server, or undefined for errors that are not about the folder. */
export function explainStartError(error: unknown, folder: string): string | undefined {
  const reason = error instanceof StartError ? error.message : reasons[codeOf(error) ?? ''];
  return reason && `The server cannot use the data folder ${resolve(folder)}. ${reason}`;
}
