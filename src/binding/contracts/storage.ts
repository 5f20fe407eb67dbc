/** Browser storage that can be missing: then every read finds nothing and every write is dropped. */
export interface KeyValueStorage {
  getItem(key: string): string | null;
  setItem(key: string, value: unknown): void;
  removeItem(key: string): void;
  getKeys(): string[];
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Kept across visits, shared by the tabs. */
    LocalStorageService: KeyValueStorage;
    /** Kept for one tab. */
    SessionStorageService: KeyValueStorage;
  }
}
