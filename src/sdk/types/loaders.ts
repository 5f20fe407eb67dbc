/** Loaders read data from the state, the store or the server. */
import type { Access, ListElement, ListEntry, User, View } from '../../shared/records';
import type { LoaderParameters } from '../contracts/loaderParameters';
import type { AbortRequestService, ConnectionChecker, TavrinFetch, UrlUtils } from './connection';
import type { SdkEvent } from './events';
import type { InMemoryDb } from './inMemoryDb';
import type { BuildConstants } from './messages';
import type { OptimisticState } from './optimisticState';
import type { HeldKind, IdentifiersOf } from './resources';
import type { ResourceHandlers } from './state';
import type { OfflineStore } from './store';
import type { Synchronization } from './synchronization';

/** The results of loaders that are used by other loaders. */
interface SharedResults {
  'ACCESSES_PER_LIST.load': Access[];
  'ACCESSES_PER_WORKSPACE.load': Access[];
  'LIST_ELEMENTS.load': ListElement[];
  'LIST_ENTRY.load': ListEntry;
  'USERS.loadSuggestionsForAssignmentsView': User[];
  'VIEWS.load': View[];
  'WORKSPACE_VIEWS.load': View[];
}

type LoadedKind = HeldKind | 'GLOBAL_ENTRIES' | 'GLOBAL_FILES' | 'WORKSPACES';
type IdentifiersFor<Kind extends LoadedKind> = Kind extends HeldKind ? IdentifiersOf<Kind> : unknown;
type ParametersOf<Name> = Name extends keyof LoaderParameters
  ? object extends LoaderParameters[Name]
    ? [params?: LoaderParameters[Name]]
    : [params: LoaderParameters[Name]]
  : [];

/** The functions that the page can call for one kind of resource. Their results are cloned into a message. */
export type Loader<Kind extends LoadedKind> = {
  [Name in keyof LoaderParameters | keyof SharedResults as Name extends `${Kind}.${infer Own}` ? Own : never]: (
    identifiers: IdentifiersFor<Kind>,
    ...params: ParametersOf<Name>
  ) => Name extends keyof SharedResults ? Promise<SharedResults[Name]> : unknown;
} & Record<string, (identifiers: IdentifiersFor<Kind>, params: never) => unknown>;
export type LoaderTable = { [Kind in LoadedKind]: Loader<Kind> };
/** The loaders that are defined in one file. */
export type Loaders = Partial<LoaderTable>;

/** The dependencies of every loader. */
export interface LoaderTools {
  /** All loaders, for those that call another one. The object is filled with the first request. */
  loaders: LoaderTable;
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
  /** Sends the event to every page. */
  emitEvent(event: SdkEvent): void;
}
