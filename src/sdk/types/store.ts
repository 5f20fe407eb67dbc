/** The offline store. */
import type { NewPaths } from '../../shared/records';
import type { Identifiers } from './common';

/** Describes one object store of the offline store. */
export interface StoreDescriptor {
  name: string;
  primaryKey: string[];
  indices?: Record<string, string[]>;
}

export interface OfflineStore {
  /** Whether the browser's indexed store can be used; never rejects. */
  initialLoad: Promise<boolean>;
  /** Undefined until that is known. */
  readonly isSupported: boolean | undefined;
  OBJECT_STORES: Record<string, StoreDescriptor>;
  rejectWithIndexedDBNotSupportedError(): Promise<never>;
  keyValueStore: {
    getItem(key: string): Promise<any>;
    /** Null deletes. Settles with the transaction. */
    setItem(key: string, value: any): Promise<void>;
    /**
     * Reads a value and writes what `change` makes of it, in one transaction: several SDKs share the store, and each
     * replaces only what is its own. `also` changes another value in the same transaction.
     */
    modifyItem(key: string, change: (value: any) => any, also?: { key: string; change: (value: any) => any }): Promise<void>;
  };
  getItem(store: StoreDescriptor, identifiers: Identifiers): Promise<any>;
  setItem(store: StoreDescriptor, identifiers: Identifiers, value: any): Promise<void>;
  setMultipleItems(params: {
    storeConfig: StoreDescriptor;
    values: any[];
    getIdentifiers?: (value: any) => Identifiers;
    remove?: boolean;
  }): Promise<null>;
  getIndex(params: { storeConfig: StoreDescriptor; index: string[] }): Promise<IDBIndex>;
  getAll(store: StoreDescriptor): Promise<any[]>;
  setAll(store: StoreDescriptor, values: any[] | Record<string, any> | null): Promise<void>;
  /** `pause` is waited for between the parts of a long list. */
  getAllFor(store: StoreDescriptor, firstKey: any, options?: ReadOptions): Promise<any[]>;
  /** Without reading the records, and no further than the limit. */
  countFor(store: StoreDescriptor, firstKey: IDBValidKey, limit: number): Promise<number>;
  /** All or nothing. */
  setAllFor(store: StoreDescriptor, firstKey: any, values: any[] | Record<string, any> | null): Promise<void>;
  clear(): Promise<void>;
  close(): Promise<void>;
  terminate(): Promise<void>;
}

export interface ReadOptions {
  pause?(): Promise<unknown>;
}

/** How one kind of resource is read from and written to the offline store. */
export interface StorageHandler {
  load(identifiers: Identifiers, options?: ReadOptions): Promise<any>;
  save(identifiers: Identifiers, value: any): Promise<unknown>;
  saveMultiple?(params: { values: any[]; getIdentifiers?: (value: any) => Identifiers; remove?: boolean }): Promise<unknown>;
  /** For entries only: stores new paths, which are applied when the entries are loaded, unless the stored entry is newer. */
  saveNewPaths?(identifiers: Identifiers, newPaths: NewPaths): Promise<unknown>;
}
export type StorageHandlers = Record<string, StorageHandler | undefined>;
