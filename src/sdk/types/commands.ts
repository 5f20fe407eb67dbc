/** Commands are calls to the SDK that neither load nor change a resource. */
import type { CommandName } from '../../shared/sdkConstants';
import type { CommandParameters } from '../contracts/commandParameters';
import type { AbortRequestService, ConnectionChecker, LanguageService, SocketService, TavrinFetch } from './connection';
import type { SdkEvent } from './events';
import type { InMemoryDb } from './inMemoryDb';
import type { BuildConstants, SdkPort } from './messages';
import type { OptimisticState } from './optimisticState';
import type { ResourceHandlers } from './state';
import type { OfflineStore } from './store';
import type { Synchronization } from './synchronization';

/** The commands that the page can call by name. */
export type Commands = {
  [Name in CommandName]?: (parameter: ParameterOf<Name>, port?: SdkPort) => Name extends `sync${string}` ? Promise<unknown> : unknown;
};
type ParameterOf<Name extends CommandName> = Name extends keyof CommandParameters ? CommandParameters[Name] : void;

/** The dependencies of every command. */
export interface CommandTools {
  /** All commands, for those that call another one. The object is filled with the first request. */
  commands: Required<Commands>;
  globals: BuildConstants;
  tavrinFetch: TavrinFetch;
  tavrinIndexedDB: OfflineStore;
  inMemoryDb: InMemoryDb;
  optimisticState: OptimisticState;
  resourceHandlers: ResourceHandlers;
  connectionChecker: ConnectionChecker;
  SocketService: SocketService;
  synchronization: Synchronization;
  AbortRequestService: AbortRequestService;
  languageService: LanguageService;
  openedLinks: { open(shortId: string): Promise<null> };
  /** Sends the event to every page. */
  emitEvent(event: SdkEvent): void;
  /** Called if the page at the port has loaded all entries of a tree in this list, until it sends `isOver`. */
  followTree: FollowList;
  /** Called if the page at the port shows the list, or entries of all lists if none is named. */
  showList: FollowList;
}

export type FollowList = (port: SdkPort, follower: { listId?: number; isOver?: boolean }) => void;
