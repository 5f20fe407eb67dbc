import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openDatabase, table, withSavepoint } from './database';
import { engine } from './dataFolder';

interface Note {
  id: number;
  text: string;
}
const notes = table<Note>('notesOfDatabaseTest', { columns: ['text'] });
interface Result {
  id: number;
  listId: number;
  total: number | null;
  error: string | null;
}
const results = table<Result>('resultsOfDatabaseTest', { columns: ['listId'], textsBy: 'listId' });
const add = (text: string) => notes.insert({ text });

function makeFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'tavrin-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

function open(folder = makeFolder()) {
  const database = openDatabase(folder);
  const texts = () => database.transaction(() => notes.where({}).map(({ text }) => text));
  return { ...database, folder, texts };
}

/** Another program that uses the same database. */
function connect(folder: string) {
  const connection = new (engine().DatabaseSync)(join(folder, 'tavrin.db'));
  onTestFinished(() => connection.close());
  return connection;
}

test('stores changes in transactions again after another program has locked the database', () => {
  const { folder, transaction, texts, close } = open();
  onTestFinished(close);
  const other = connect(folder);
  other.exec('BEGIN IMMEDIATE');
  expect(() => transaction(() => add('locked'))).toThrow('locked');
  other.exec('ROLLBACK');

  const refuse = () => {
    add('refused');
    throw new Error('refused');
  };
  expect(() => transaction(refuse)).toThrow('refused');
  expect(texts()).toEqual([]);
});

test('stores nothing of a transaction that SQLite has ended, as it does when the disk is full', () => {
  const { folder, transaction, texts, close } = open();
  onTestFinished(close);
  const trigger = `CREATE TRIGGER full BEFORE INSERT ON "${notes.name}" WHEN new.data LIKE '%large%' BEGIN SELECT RAISE(ROLLBACK, 'disk is full'); END`;
  connect(folder).exec(trigger);
  const version = () => transaction(notes.version);
  const before = version();

  const addAll = () => ['small', 'large'].map(add);
  expect(() => transaction(addAll)).toThrow('disk is full');
  // caches that were computed from the lost changes are outdated
  expect(version()).toBeGreaterThan(before + 1);

  const goOn = () => {
    add('first');
    expect(() => withSavepoint(addAll)).toThrow('disk is full');
    add('last');
  };
  expect(() => transaction(goOn)).toThrow('ended the transaction');
  expect(texts()).toEqual([]);
});

test('leaves everything in one file when it is closed, which opens only with its own key', () => {
  const { folder, transaction, close } = open();
  transaction(() => add('kept'));
  close();
  const copy = makeFolder();
  cpSync(join(folder, 'tavrin.db'), join(copy, 'tavrin.db'));
  expect(() => open(copy)).toThrow('"key" is missing');

  const other = open();
  other.close();
  cpSync(join(other.folder, 'key'), join(copy, 'key'));
  expect(() => open(copy)).toThrow('another database');

  cpSync(join(folder, 'key'), join(copy, 'key'));
  const restored = open(copy);
  expect(restored.texts()).toEqual(['kept']);
  restored.close();
});

test('returns values that are stored beside a record, also when they are empty again, and stores them with the next change', () => {
  const { transaction, close } = open();
  onTestFinished(close);
  const { id } = transaction(() => results.insert({ listId: 1, total: 1, error: 'No price' }));
  const update = (values: object) => transaction(() => results.updateValues(new Map([[results.get(id)!, values]])));
  update({ total: 2, error: 'No amount' });
  const [returned] = update({ error: null });
  const read = () => transaction(() => results.get(id));
  expect(read()).toEqual(returned);
  expect(read()).toMatchObject({ total: 2, error: null });
  transaction(() => results.update(id, { total: 0.1 + 0.2 }));
  expect(read()).toMatchObject({ total: 0.1 + 0.2, error: null });
});
