/** Loaders: reads from the state, the store or the server. */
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

/** The results of the loaders that others build on. */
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

/** The functions of one resource kind that the page can call. Their results are copied into a message. */
export type Loader<Kind extends LoadedKind> = {
  [Name in keyof LoaderParameters | keyof SharedResults as Name extends `${Kind}.${infer Own}` ? Own : never]: (
    identifiers: IdentifiersFor<Kind>,
    ...params: ParametersOf<Name>
  ) => Name extends keyof SharedResults ? Promise<SharedResults[Name]> : unknown;
} & Record<string, (identifiers: IdentifiersFor<Kind>, params: never) => unknown>;
export type LoaderTable = { [Kind in LoadedKind]: Loader<Kind> };
/** The part of the table that one file makes. */
export type Loaders = Partial<LoaderTable>;

/** The dependencies of every loader. */
export interface LoaderTools {
  /** The whole table, for loaders that build on another one: filled when the first request comes. */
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
  /** Tells every page. */
  emitEvent(event: SdkEvent): void;
}
