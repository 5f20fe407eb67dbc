/** The offline store. */
import type { NewPaths } from '../../shared/records';
import type { Identifiers } from './common';
import type { HeldKind, IdentifiersOf } from './resources';

/** Describes one object store of the offline store. */
export interface StoreDescriptor {
  name: string;
  primaryKey: (keyof Identifiers)[];
  indices?: Record<string, string[]>;
}

/** Null and undefined are skipped. */
type Values = readonly (object | null | undefined)[] | Record<string, object> | null;

interface ManyValues {
  values: readonly object[];
  /** By default, the identifiers are read from the values. */
  getIdentifiers?(value: object): Identifiers;
  remove?: boolean;
}

export interface OfflineStore {
  /** Resolves with whether IndexedDB can be used. Never rejects. */
  initialLoad: Promise<boolean>;
  /** Undefined until `initialLoad` has resolved. */
  readonly isSupported: boolean | undefined;
  OBJECT_STORES: Record<string, StoreDescriptor>;
  rejectWithIndexedDBNotSupportedError(): Promise<never>;
  keyValueStore: {
    getItem<Value = unknown>(key: string): Promise<Value | null>;
    /** Null deletes the value. Resolves when the transaction is complete. */
    setItem(key: string, value: unknown): Promise<void>;
    /**
     * Replaces a value by the result of `change` in one transaction. Several SDKs share the store, and each must only replace its own
     * data. `also` changes another value in the same transaction.
     */
    modifyItem<Value = unknown, Other = unknown>(
      key: string,
      change: (value: Value | null) => unknown,
      also?: { key: string; change: (value: Other | null) => unknown },
    ): Promise<void>;
  };
  getItem<Value = unknown>(store: StoreDescriptor, identifiers: Identifiers): Promise<Value | null>;
  setItem(store: StoreDescriptor, identifiers: Identifiers, value: unknown): Promise<void>;
  setMultipleItems(params: ManyValues & { storeConfig: StoreDescriptor }): Promise<null>;
  getIndex(params: { storeConfig: StoreDescriptor; index: string[] }): Promise<IDBIndex>;
  getAll<Value = unknown>(store: StoreDescriptor): Promise<Value[]>;
  setAll(store: StoreDescriptor, values: Values): Promise<void>;
  /** `pause` is awaited between the parts of a long list. */
  getAllFor<Value = unknown>(store: StoreDescriptor, firstKey: IDBValidKey, options?: ReadOptions): Promise<Value[]>;
  /** Counts up to the limit, without reading the records. */
  countFor(store: StoreDescriptor, firstKey: IDBValidKey, limit: number): Promise<number>;
  /** Writes all values or none. */
  setAllFor(store: StoreDescriptor, firstKey: IDBValidKey, values: Values): Promise<void>;
  clear(): Promise<void>;
  close(): Promise<void>;
  terminate(): Promise<void>;
}

export interface ReadOptions {
  pause?(): Promise<unknown>;
}

/** Defines how one kind of resource is stored in the offline store. */
export interface StorageHandler<Ids = Identifiers> {
  load(identifiers: Ids, options?: ReadOptions): Promise<unknown>;
  save(identifiers: Ids, value: unknown): Promise<unknown>;
  saveMultiple?(params: ManyValues): Promise<unknown>;
  /** For entries only: stores new paths, which are applied when the entries are loaded, unless the stored entry is newer. */
  saveNewPaths?(identifiers: Ids, newPaths: NewPaths): Promise<unknown>;
}
export type StorageHandlers = { [Name in HeldKind]?: StorageHandler<IdentifiersOf<Name>> };
