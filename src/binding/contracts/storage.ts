/** Browser storage that may be unavailable. In this case, reads return nothing and writes are ignored. */
export interface KeyValueStorage {
  getItem(key: string): string | null;
  setItem(key: string, value: unknown): void;
  removeItem(key: string): void;
  getKeys(): string[];
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Persistent, and shared by all tabs. */
    LocalStorageService: KeyValueStorage;
    /** Only for the current tab. */
    SessionStorageService: KeyValueStorage;
  }
}
