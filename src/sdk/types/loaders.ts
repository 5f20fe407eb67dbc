/** Loaders: reads from the state, the store or the server. */
import type { AbortRequestService, ConnectionChecker, TavrinFetch, UrlUtils } from './connection';
import type { SdkEvent } from './events';
import type { InMemoryDb } from './inMemoryDb';
import type { BuildConstants } from './messages';
import type { OptimisticState } from './optimisticState';
import type { ResourceHandlers } from './state';
import type { OfflineStore } from './store';
import type { Synchronization } from './synchronization';

/** The functions of one resource kind that the page can call. Their results are copied into a message. */
export type Loader = Record<string, (identifiers: any, params?: any) => any>;
/** By resource kind. */
export type Loaders = Record<string, Loader>;

/** The dependencies of every loader. */
export interface LoaderTools {
  /** The whole table, for loaders that build on another one: filled when the first request comes. */
  loaders: Loaders;
  globals: BuildConstants;
  tavrinFetch: TavrinFetch;
  inMemoryDb: InMemoryDb;
  optimisticState: OptimisticState;
  resourceHandlers: ResourceHandlers;
  tavrinIndexedDB: OfflineStore;
  connectionChecker: ConnectionChecker;
  AbortRequestService: AbortRequestService;
  synchronization: Synchronization;
  urlUtils: UrlUtils;
  getAccessToken(): Promise<string | null>;
  /** Tells every page. */
  emitEvent(event: SdkEvent): void;
}
