import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import type { DatabaseSyncInstance, StatementSyncInstance } from '@photostructure/sqlite';
import { v4 as createUuid } from 'uuid';
import type { AllId, ServerPause, Stamp } from '../../src/shared/records';
import { failure } from '../http/errors';
import { databaseFile, engine, readKey, StartError } from './dataFolder';

/**
 * Records are stored whole, as JSON. The columns by which a table is searched are generated from it, so naming a new column is enough
 * to add it. Handlers are synchronous, so one transaction runs at a time and the database need not be passed around.
 */

/** Properties that the database sets, so they can be omitted when a record is created. */
type Given = 'uuid' | 'shortId' | 'created_at' | 'updated_at' | 'deprecated_at';
export type New<Row> = Omit<Row, Given | 'id'> & Partial<Pick<Row, Given & keyof Row>>;
type Value = string | number | boolean | null | undefined;

export interface Table<Row> {
  readonly name: string;
  get(id: number | null | undefined): Row | undefined;
  /** Finds a record by id, uuid or short id, as they appear in URLs. */
  find(allId: AllId): Row | undefined;
  /** Returns the records with these values in indexed columns, by id. An array matches any of its values. */
  where(conditions: { [Column in keyof Row]?: Row[Column] | readonly Row[Column][] }): Row[];
  first(conditions: { [Column in keyof Row]?: Row[Column] | readonly Row[Column][] }): Row | undefined;
  /** The records of a condition in SQL over searched columns, `"listId" = ? ORDER BY "updated_at" LIMIT ?`. Values are bound, never written into it. */
  select(condition: string, ...values: Value[]): Row[];
  /** One value over such a condition: `value('count(*)', '"listId" = ?', listId)`. */
  value<Result>(expression: string, condition: string, ...values: Value[]): Result;
  /** Throws if the uuid is taken. */
  insert(record: New<Row>): Row;
  /** Changes the given keys. The record gets this transaction's timestamp. */
  update(id: number, changes: Partial<Row>): Row;
  /**
   * `update` for a few values of many records, in tables with `textsBy`, without reading and writing whole records. The caller passes the
   * current records.
   */
  updateValues(changes: ReadonlyMap<Row, object>): Row[];
  /** In tables with `textsBy`: returns the records of that parent that changed after the watermark, oldest change first. */
  changedAfter(parent: number, mark: { id: number; updated_at: Stamp }, limit: number): Row[];
  /** In tables with `textsBy`: returns the timestamp of the newest record of that parent. */
  newestStamp(parent: number): Stamp | null;
  remove(id: number): void;
  /** Removes the records of a condition without reading them, in tables that are not `dated`. */
  removeAll(condition: string, ...values: Value[]): void;
  /** Returns the records that this transaction has created or changed so far, in their current state. */
  touched(): Row[];
  /** Returns when a record of this parent was last created, changed or removed. Works for columns named in `dated`. */
  changedAt(column: keyof Row & string, value: number): Stamp | null;
  /** Grows with every change. Compare it to find out whether results computed from the table are outdated. */
  version(): number;
  /** Called with each created or changed record, and with the former one, inside the transaction. */
  onWrite(listener: (record: Row, before?: Row) => void): void;
  /** Called after a rollback of the changes with versions after `before`, up to `last`. The version has grown once more by then. */
  onRollback(listener: RollbackListener): void;
}
type RollbackListener = (before: number, last: number) => void;

interface Options<Row> {
  /** Columns by which records are searched. If `uuid` and `shortId` are among them, every new record gets both. */
  columns: readonly (keyof Row & string)[];
  /** Columns that are searched or sorted together. */
  indexes?: readonly (readonly (keyof Row & string)[])[];
  /** Ids of parents for which the time of the newest change is stored, removals included. */
  dated?: readonly (keyof Row & string)[];
  /**
   * The id of a parent of which many records get a few new values at once. Such values lie beside their records until these are written
   * whole, which takes ten times as long. The timestamp of a record lies there as well: conditions in SQL do not know it.
   */
  textsBy?: keyof Row & string;
}

/** Of a table whose records are not known here. */
type AnyOptions = Options<Record<string, unknown>>;
const tables = new Map<string, AnyOptions>();
const rollbackListeners = new Map<string, RollbackListener[]>();

export interface Database {
  /** Runs `work` in a transaction: if it throws, everything is rolled back. */
  transaction<Result>(work: () => Result): Result;
  close(): void;
}

interface Open extends Database {
  statement(sql: string): StatementSyncInstance;
  versions: Map<string, number>;
  stamp: Stamp;
  startedAt: Stamp;
  key: Buffer;
  touched: Map<string, Set<number>>;
  /** Whether SQLite has rolled the transaction back by itself, as it does if the disk is full. */
  hasEnded(): boolean;
}

let current: Open | null = null;
let opened = 0;
const open = () => {
  if (!current) throw new Error('Records are read and changed within a transaction.');
  return current;
};

/** Stores the bytes of files, apart from the records that describe them. */
export const contents = {
  store: (bytes: Uint8Array) => Number(open().statement('INSERT INTO contents (bytes) VALUES (?)').run(bytes).lastInsertRowid),
  read: (id: number): Uint8Array | undefined => open().statement('SELECT bytes FROM contents WHERE id = ?').get(id)?.bytes,
  remove: (id: number) => void open().statement('DELETE FROM contents WHERE id = ?').run(id),
};

/** The server's own key. It is stored beside the database, not in it, so that a copy of the database reveals no secrets. */
export const serviceKey = () => open().key;

/** The timestamp of this transaction and of all its changes. It is always later than the previous one, even if the clock goes back. */
export const now = (): Stamp => open().stamp;

/** Returns when this server was started. */
export const startedAt = (): Stamp => open().startedAt;

/**
 * Returns the times when no server was running, beginning with the one that ended at `started`. No change has a timestamp from these
 * times, except for those that were made after a backup and are missing since it was restored.
 */
export const pausesSince = (started: Stamp): ServerPause[] =>
  open().statement('SELECT stopped, started FROM pauses WHERE started >= ? ORDER BY started').all(started);

/** Whether this transaction has made, changed or removed any record so far. */
export const hasWritten = (): boolean => open().touched.size > 0;

/** Whether an error, such as a full disk, has already rolled back this whole transaction. */
export const hasTransactionEnded = (): boolean => open().hasEnded();

/** Invalidates everything computed from the changes since `before`, which are rolled back. */
function forgetChanges({ touched, versions }: Open, before: ReadonlyMap<string, number>): void {
  for (const name of touched.keys()) {
    const last = versions.get(name)!;
    versions.set(name, last + 1);
    for (const listener of rollbackListeners.get(name) ?? []) listener(before.get(name)!, last);
  }
}

/** Runs `work` inside the current transaction. If it throws, only its own changes are rolled back. */
export function withSavepoint<Result>(work: () => Result): Result {
  const { statement, versions, hasEnded } = open();
  const before = new Map(versions);
  statement('SAVEPOINT work').run();
  try {
    return work();
  } catch (error) {
    forgetChanges(open(), before);
    if (!hasEnded()) statement('ROLLBACK TO work').run();
    throw error;
  } finally {
    if (!hasEnded()) statement('RELEASE work').run();
  }
}

const letters = 'abcdefghijkmnpqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ';
const characters = `${letters}23456789`;
/** Ten letters and digits. The first is a letter, so that a short id is never mistaken for an id. */
export const makeShortId = () =>
  [...randomBytes(10)].map((byte, index) => (index ? characters[byte % characters.length] : letters[byte % letters.length])).join('');

const bound = (value: Value) => (typeof value === 'boolean' ? Number(value) : (value ?? null));

interface StoredRow {
  id: number;
  data: string;
  /** Values that are newer than those in the record. */
  texts?: string | null;
}
const selectionOf = (name: string, { textsBy }: AnyOptions) =>
  textsBy ? `SELECT id, data, texts FROM "${name}" LEFT JOIN "${name}_texts" ON record = id` : `SELECT id, data FROM "${name}"`;

function readRow({ id, data, texts }: StoredRow): { id: number } {
  // Insert the id into the text. Adding it to the parsed record would copy the record, which takes as long as parsing it.
  const record = JSON.parse(`{"id":${id},${data.slice(1)}`);
  return texts ? Object.assign(record, JSON.parse(texts)) : record;
}

/** Declares a table. It is created when a database is opened. */
export function table<Row extends { id: number }>(name: string, options: Options<Row>): Table<Row> {
  tables.set(name, options as AnyOptions);
  const columns = options.columns as readonly string[];
  const { textsBy } = options;
  const selection = selectionOf(name, options as AnyOptions);
  const read = (row: StoredRow | undefined) => row && (readRow(row) as Row);
  const writeListeners: ((record: Row, before?: Row) => void)[] = [];
  const written = (record: Row, before?: Row): Row => {
    for (const listener of writeListeners) listener(record, before);
    return record;
  };
  const changed = (id: number, ...records: (Record<string, unknown> | undefined)[]) => {
    const { versions, touched, statement } = open();
    versions.set(name, versions.get(name)! + 1);
    touched.set(name, (touched.get(name) ?? new Set()).add(id));
    for (const column of options.dated ?? []) {
      for (const value of new Set(records.map((record) => record?.[column]))) {
        if (value != null) statement('REPLACE INTO changes VALUES (?, ?, ?, ?)').run(name, column, value, now());
      }
    }
  };

  const self: Table<Row> = {
    name,
    get: (id) => (id == null ? undefined : read(open().statement(`${selection} WHERE id = ?`).get(id))),
    find(allId) {
      const text = String(allId);
      if (/^\d{1,15}$/.test(text)) return self.get(Number(text));
      for (const column of ['shortId', 'uuid']) {
        const found = columns.includes(column) && self.select(`"${column}" = ?`, text)[0];
        if (found) return found;
      }
      return undefined;
    },
    where(conditions) {
      const entries = Object.entries(conditions) as [string, Value | readonly Value[]][];
      const unknown = entries.find(([column]) => column !== 'id' && !columns.includes(column));
      if (unknown) throw new Error(`The table "${name}" is not searched by "${unknown[0]}": add it to its columns.`);
      const terms = entries.map(
        ([column, value]) => `"${column}" ${Array.isArray(value) ? 'IN (SELECT value FROM json_each(?))' : 'IS ?'}`,
      );
      const values = entries.map(([, value]) => (Array.isArray(value) ? JSON.stringify(value) : (value as Value)));
      return self.select(`${terms.join(' AND ') || 'true'} ORDER BY id`, ...values);
    },
    first: (conditions) => self.where(conditions)[0],
    select: (condition, ...values) =>
      open()
        .statement(`${selection} WHERE ${condition}`)
        .all(...values.map(bound))
        .map((row) => read(row)!),
    value: (expression, condition, ...values) =>
      open()
        .statement(`SELECT ${expression} AS value FROM "${name}" WHERE ${condition}`)
        .get(...values.map(bound)).value,
    insert(record) {
      const data: Record<string, unknown> = { created_at: now(), updated_at: now(), deprecated_at: null, ...record };
      if (columns.includes('uuid')) {
        if (data.uuid && self.value<number>('count(*)', '"uuid" = ?', data.uuid as string)) throw failure('RESOURCE_ALREADY_EXISTS');
        data.uuid ??= createUuid();
      }
      if (columns.includes('shortId')) data.shortId ??= makeShortId();
      const { lastInsertRowid } = open().statement(`INSERT INTO "${name}" (data) VALUES (?)`).run(JSON.stringify(data));
      const id = Number(lastInsertRowid);
      changed(id, data);
      return written({ id, ...data } as Row);
    },
    update(id, changes) {
      const record = self.get(id);
      if (!record) throw failure('NOT_FOUND');
      const { id: _, ...data } = { ...record, updated_at: now(), ...changes };
      open().statement(`UPDATE "${name}" SET data = ? WHERE id = ?`).run(JSON.stringify(data), id);
      changed(id, record, data);
      return written({ id, ...data } as Row, record);
    },
    updateValues(changes) {
      const { statement } = open();
      const ids = JSON.stringify([...changes.keys()].map(({ id }) => id));
      const stored: { record: number; texts: string }[] = statement(
        `SELECT record, texts FROM "${name}_texts" WHERE record IN (SELECT value FROM json_each(?))`,
      ).all(ids);
      const beside = new Map(stored.map(({ record, texts }) => [record, JSON.parse(texts)]));
      return [...changes].map(([held, given]) => {
        const values = { ...given, updated_at: now() };
        // with hundreds of values, spreading them into a new object takes twenty times as long as `assign`
        const texts = JSON.stringify(Object.assign(beside.get(held.id) ?? {}, values));
        statement(`REPLACE INTO "${name}_texts" VALUES (?, ?, ?, ?)`).run(held.id, held[textsBy!] as number, now(), texts);
        changed(held.id, held);
        return Object.assign({ ...held }, values);
      });
    },
    changedAfter(parent, { id, updated_at }, limit) {
      const changes = `SELECT id, "updated_at" AS at FROM "${name}"
          WHERE "${textsBy}" = ? AND ("updated_at", id) > (?, ?) AND id NOT IN (SELECT record FROM "${name}_texts")
        UNION ALL SELECT record, stamp FROM "${name}_texts" WHERE parent = ? AND (stamp, record) > (?, ?)
        ORDER BY at, id LIMIT ?`;
      return self.select(
        `id IN (SELECT id FROM (${changes})) ORDER BY coalesce(stamp, "updated_at"), id`,
        ...[parent, updated_at, id, parent, updated_at, id, limit],
      );
    },
    newestStamp(parent) {
      const newest = `SELECT max("updated_at") AS at FROM "${name}" WHERE "${textsBy}" = ?
        UNION ALL SELECT max(stamp) FROM "${name}_texts" WHERE parent = ?`;
      return open().statement(`SELECT max(at) AS stamp FROM (${newest})`).get(parent, parent).stamp;
    },
    remove(id) {
      const record = options.dated && self.get(id);
      open().statement(`DELETE FROM "${name}" WHERE id = ?`).run(id);
      changed(id, record);
    },
    removeAll(condition, ...values) {
      const { versions, touched, statement } = open();
      statement(`DELETE FROM "${name}" WHERE ${condition}`).run(...values.map(bound));
      versions.set(name, versions.get(name)! + 1);
      touched.set(name, touched.get(name) ?? new Set());
    },
    touched: () => [...(open().touched.get(name) ?? [])].flatMap((id) => self.get(id) ?? []),
    changedAt: (column, value) =>
      open().statement('SELECT stamp FROM changes WHERE source = ? AND parent = ? AND id = ?').get(name, column, value)?.stamp ?? null,
    version: () => open().versions.get(name)!,
    onWrite: (listener) => void writeListeners.push(listener),
    onRollback: (listener) => void rollbackListeners.set(name, [...(rollbackListeners.get(name) ?? []), listener]),
  };
  return self;
}

/** Returns all records that have this value in a column, by table. */
export function recordsWith(column: string, value: Value) {
  const found: Record<string, Record<string, unknown>[]> = {};
  for (const [name, options] of tables) {
    if (!options.columns.includes(column)) continue;
    found[name] = open()
      .statement(`${selectionOf(name, options)} WHERE "${column}" = ?`)
      .all(value)
      .map((row) => ({ ...readRow(row) }));
  }
  return found;
}

/** Deletes all records that have this value in a column, in all tables, such as everything that belongs to a deleted list. */
export function removeWith(column: string, value: Value) {
  const { versions, touched, statement } = open();
  for (const [name, { columns }] of tables) {
    if (!columns.includes(column)) continue;
    statement(`DELETE FROM "${name}" WHERE "${column}" = ?`).run(bound(value));
    versions.set(name, versions.get(name)! + 1);
    touched.set(name, touched.get(name) ?? new Set());
  }
}

function prepare(database: DatabaseSyncInstance) {
  database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; CREATE TABLE IF NOT EXISTS clock (stamp TEXT NOT NULL)');
  database.exec('CREATE TABLE IF NOT EXISTS pauses (started TEXT PRIMARY KEY, stopped TEXT NOT NULL) WITHOUT ROWID');
  database.exec('CREATE TABLE IF NOT EXISTS contents (id INTEGER PRIMARY KEY AUTOINCREMENT, bytes BLOB NOT NULL)');
  database.exec(
    'CREATE TABLE IF NOT EXISTS changes (source TEXT, parent TEXT, id INTEGER, stamp TEXT, PRIMARY KEY (source, parent, id)) WITHOUT ROWID',
  );
  for (const [name, { columns, indexes = [], textsBy }] of tables) {
    database.exec(`CREATE TABLE IF NOT EXISTS "${name}" (id INTEGER PRIMARY KEY AUTOINCREMENT, data TEXT NOT NULL)`);
    const present = new Set(
      database
        .prepare(`PRAGMA table_xinfo("${name}")`)
        .all()
        .map((column) => column.name),
    );
    for (const column of columns) {
      if (!present.has(column))
        database.exec(`ALTER TABLE "${name}" ADD COLUMN "${column}" GENERATED ALWAYS AS (data ->> '${column}') VIRTUAL`);
    }
    for (const index of [...columns.map((column) => [column]), ...indexes]) {
      const list = index.map((column) => `"${String(column)}"`).join(', ');
      database.exec(`CREATE INDEX IF NOT EXISTS "${name}_${index.join('_')}" ON "${name}" (${list})`);
    }
    if (!textsBy) continue;
    database.exec(`CREATE TABLE IF NOT EXISTS "${name}_texts" (record INTEGER PRIMARY KEY, parent INTEGER, stamp TEXT, texts TEXT);
      CREATE INDEX IF NOT EXISTS "${name}_texts_parent" ON "${name}_texts" (parent, stamp)`);
    // drop the separate texts when a record is written or removed: the record then contains them, or they are not needed
    for (const write of ['UPDATE', 'DELETE'])
      database.exec(`CREATE TRIGGER IF NOT EXISTS "${name}_texts_${write}" AFTER ${write} ON "${name}"
        BEGIN DELETE FROM "${name}_texts" WHERE record = old.id; END`);
  }
}

/** Converts stored data to the form that the rest of the code expects. */
export type Step = (database: DatabaseSyncInstance) => void;

export const wrongKey = () =>
  new StartError('The file "key" belongs to another database. Copy it from the backup or folder that the database comes from.');

export const hashKey = (key: Buffer) => createHash('sha256').update(key).digest('hex');

/** Sets up a new database, and refuses one that this server cannot use. Returns the version of its data, which is the number of steps taken. */
function begin(database: DatabaseSyncInstance, key: Buffer, newest: number): number {
  const hasTable = (name: string) => database.prepare('SELECT count(*) AS count FROM sqlite_master WHERE name LIKE ?').get(name).count > 0;
  const hash = hashKey(key);
  if (!hasTable('%')) {
    database.exec(
      `BEGIN; CREATE TABLE keys (hash TEXT NOT NULL); INSERT INTO keys VALUES ('${hash}'); PRAGMA user_version = ${newest}; COMMIT`,
    );
  }
  // a database that was copied into the folder of another one needs the key of its own folder
  if (hasTable('keys') && (database.prepare('SELECT hash FROM keys').get()?.hash ?? hash) !== hash) throw wrongKey();
  const version: number = database.prepare('PRAGMA user_version').get().user_version;
  if (newest && version > newest) {
    throw new StartError(
      `It needs a newer server, which knows version ${version} of the data. This one knows version ${newest}. Start the newer server again, or restore a backup from before the update.`,
    );
  }
  return version;
}

/**
 * Opens the database of that folder with all declared tables, and runs the steps that it has not taken yet. Without steps, its data is left as
 * it is, for tests that look into it.
 */
export function openDatabase(folder: string, steps: readonly Step[] = []): Database {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const key = readKey(folder);
  const database = new (engine().DatabaseSync)(databaseFile(folder));
  // wait for other programs that lock the database for a moment, such as tools for backups
  database.exec('PRAGMA busy_timeout = 1000');
  const version = begin(database, key, steps.length);
  prepare(database);

  const statements = new Map<string, StatementSyncInstance>();
  const statement = (sql: string) => {
    // What follows would be stored at once and could not be rolled back.
    if (current === self && self.hasEnded()) throw new Error('The database has ended the transaction after an error.');
    if (!statements.has(sql)) statements.set(sql, database.prepare(sql));
    return statements.get(sql)!;
  };
  let last = Date.parse(database.prepare('SELECT max(stamp) AS stamp FROM clock').get().stamp ?? 0);
  const stopped = new Date(last).toISOString();
  last = Math.max(Date.now(), last + 1);
  const startedAt = new Date(last).toISOString();
  database.prepare('REPLACE INTO pauses (stopped, started) VALUES (?, ?)').run(stopped, startedAt);

  const self: Open = {
    statement,
    startedAt,
    // two databases never show the same version
    versions: new Map([...tables.keys()].map((name) => [name, ++opened * 1e9])),
    stamp: startedAt,
    key,
    touched: new Map(),
    // older versions of Node do not tell
    hasEnded: () => database.isTransaction === false,
    transaction(work) {
      if (current === self) return work();
      const outer = current;
      const before = new Map(self.versions);
      last = Math.max(Date.now(), last + 1);
      self.stamp = new Date(last).toISOString();
      self.touched.clear();
      statement('BEGIN IMMEDIATE').run();
      // not before: if this fails, later calls would run without a transaction
      current = self;
      try {
        const result = work();
        if ([...self.versions].some(([name, version]) => version !== before.get(name))) {
          statement('DELETE FROM clock').run();
          statement('INSERT INTO clock VALUES (?)').run(self.stamp);
        }
        statement('COMMIT').run();
        return result;
      } catch (error) {
        forgetChanges(self, before);
        if (!self.hasEnded()) statement('ROLLBACK').run();
        throw error;
      } finally {
        current = outer;
      }
    },
    close() {
      try {
        // closing alone leaves the latest changes in a second file, which a backup of `tavrin.db` would lack
        database.exec('PRAGMA wal_checkpoint(TRUNCATE)');
      } catch (error) {
        console.error(`The latest changes are still in ${databaseFile(folder)}-wal. Keep this file with the database.`, error);
      }
      database.close();
    },
  };
  for (const [index, step] of steps.entries()) {
    if (index < version) continue;
    self.transaction(() => {
      step(database);
      database.exec(`PRAGMA user_version = ${index + 1}`);
      // steps write with SQL, so nothing else tells that computed values are outdated, and that the timestamp is taken
      for (const [name, before] of self.versions) self.versions.set(name, before + 1);
    });
  }
  return self;
}
