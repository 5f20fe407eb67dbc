import { throttle } from 'lodash-es';
import { mayReach } from '../../shared/urls';
import { getOwnTimezone } from '../../shared/utils/dates/timezones';
import { makeActionHandlers } from '../actions/makeActionHandlers';
import { makeOptimisticState } from '../actions/optimisticState/makeOptimisticState';
import { makeSynchronization } from '../loaders/synchronization/makeSynchronization';
import type { ActionObject, BuildConstants, LanguageService, OptimisticState, SdkPort } from '../types';
import { makeAbortRequestService } from './abortRequests';
import { makeCommands } from './commands';
import { makeConnectionChecker } from './connectionChecker';
import { makeWatchConnection } from './deadConnections';
import { makeLoaders } from './loaders';
import { makeOpenedLinks } from './openedLinks';
import { makePorts } from './ports';
import { initSocketHandlers } from './socketHandlers';
import { makeSocketService } from './socketService';
import { makeInMemoryDb } from './state/inMemoryDb';
import { makeResources } from './state/resourceHandlers';
import { makeIndexedDB } from './store/indexedDb';
import { makeStorageHandlers } from './store/storageHandlers';
import { makeTavrinFetch } from './tavrinFetch';
import { makeUrlUtils } from './urlUtils';
import { makeUserActivity } from './userActivity';

/** The environment of the SDK: the global scope of a worker, the page's window, or an object in a test. */
export interface SdkScope extends SdkPort {
  globals?: Partial<BuildConstants>;
  location: { search: string };
  navigator?: { onLine?: boolean; locks?: LockManager };
  fetch: typeof globalThis.fetch;
  WebSocket: typeof globalThis.WebSocket;
  indexedDB?: IDBFactory;
  onconnect?: ((event: MessageEvent) => void) | null;
}

/**
 * Returns the build constants, completed by those that the page has added to the URL of the worker. The URL of the server is never
 * taken from there, because anybody can create a link with such parameters.
 */
function readConstants(scope: SdkScope, isInPage: boolean): BuildConstants {
  const [, text] = /[?&]globals=([^&]*)/i.exec(scope.location.search) ?? [];
  const given: Record<string, unknown> = { ...scope.globals };
  for (const [name, value] of Object.entries(text ? JSON.parse(decodeURIComponent(text)) : {})) {
    if (!(isInPage && name === 'serverUrl')) given[name] ??= value;
  }
  const globals = given as Partial<BuildConstants> as BuildConstants;
  scope.globals = globals;
  if (!globals.environment) throw new Error('Worker Error: Environment not set.');
  return globals;
}

/** Creates all components of the data SDK, connects them, and accepts requests of the pages. */
export function bootstrapSdk(scope: SdkScope) {
  // these names exist in workers only
  const isSharedWorker = 'SharedWorkerGlobalScope' in scope;
  const isInPage = !('WorkerGlobalScope' in scope);
  const globals = readConstants(scope, isInPage);
  const { appType, pretendToBeOffline } = globals;
  const fetch: typeof globalThis.fetch = (...request) => scope.fetch(...request);

  let language: string | null = null;
  const languageService: LanguageService = {
    get: () => language,
    set(value) {
      language = value;
      return value;
    },
  };

  const { onUserActivity, isUserActive } = makeUserActivity();
  const { sendEvent, emitEvent, followTree, showList, isListShown, serve } = makePorts({ isInPage, onUserActivity });
  const AbortRequestService = makeAbortRequestService();
  const urlUtils = makeUrlUtils(globals.serverUrl);

  const tavrinIndexedDB = makeIndexedDB({ factory: scope.indexedDB });
  const storageHandlers = makeStorageHandlers({ tavrinIndexedDB });
  const resourceHandlers = makeResources({ emitResourceChanged: (change) => emitEvent({ ...change, name: 'resourceChanged' }) });

  let optimisticState: OptimisticState | undefined;
  const getAccessToken = async (): Promise<string | null> => {
    if (!optimisticState) return null;
    await optimisticState.initialLoad;
    return resourceHandlers.ACCESS_TOKEN.get(optimisticState.getData(), {}) ?? null;
  };
  const getBearerToken = async () => {
    const token = await getAccessToken();
    return token ? `Bearer ${token}` : '';
  };

  const connectionChecker = makeConnectionChecker({
    fetch,
    globals,
    isBrowserOnline: mayReach(globals.serverUrl, scope.navigator),
    urlUtils,
    emitEvent,
  });
  const openedLinks = makeOpenedLinks(tavrinIndexedDB);
  const SocketService = makeSocketService({
    ...{ WebSocket: scope.WebSocket, getAccessToken, getLinks: openedLinks.get, urlUtils, connectionChecker, globals },
  });

  const watchConnection = makeWatchConnection(connectionChecker);
  const restOptions = {
    fetch,
    watchConnection,
    urlUtils,
    apiPrefix: 'api/v1',
    clientVersion: globals.version,
    appType,
    pretendToBeOffline,
    onTokenRefused: () => emitEvent({ name: 'legacyEvent', args: ['tavrin-access-token-refused'] }),
  };
  const getHeaders = async () => {
    const [authorization, links] = await Promise.all([getBearerToken(), openedLinks.get()]);
    return { authorization, 'accept-language': language, 'tavrin-links': links.join() || null, 'tavrin-timezone': getOwnTimezone() };
  };
  const tavrinFetch = makeTavrinFetch({ ...restOptions, getDynamicDefaultHeaders: getHeaders });
  // Browsers limit the number of connections, so background downloads get a lower priority.
  const fetchInBackground = makeTavrinFetch({
    ...restOptions,
    fetch: (url, request) => fetch(url, { ...request, priority: 'low' }),
    getDynamicDefaultHeaders: getHeaders,
  });
  // the initial load waits for these responses, and the token is only available afterwards
  const fetchWithoutToken = makeTavrinFetch({
    ...restOptions,
    getDynamicDefaultHeaders: () => ({ authorization: '', 'accept-language': language }),
  });
  const tavrinFetchPreventSockets = makeTavrinFetch({
    ...restOptions,
    async getDynamicDefaultHeaders() {
      const [headers, sparkId] = await Promise.all([getHeaders(), SocketService.getSparkId()]);
      return { ...headers, 'tavrin-spark-id': sparkId };
    },
  });

  const actionHandlers = makeActionHandlers({ globals, resourceHandlers, tavrinFetch, tavrinFetchPreventSockets, connectionChecker });
  const inMemoryDb = makeInMemoryDb({
    tavrinFetch: fetchWithoutToken,
    resourceHandlers,
    storageHandlers,
    tavrinIndexedDB,
    emitEvent,
    isUserActive,
  });
  const state = makeOptimisticState({
    globals,
    actionHandlers,
    inMemoryDb,
    resourceHandlers,
    storageHandlers,
    tavrinIndexedDB,
    connectionChecker,
    tavrinFetch,
    locks: scope.navigator?.locks,
    emitEvent,
  });
  optimisticState = state;
  let queue: ActionObject[] = [];
  const publishQueue = () => emitEvent({ name: 'queueChanged', queue });
  // the whole queue is sent each time, so changes of a long one are throttled
  const publishLongQueue = throttle(publishQueue, 50);
  state.onQueueChange((changed) => {
    queue = changed;
    if (queue.length > 20) publishLongQueue();
    else {
      publishLongQueue.cancel();
      publishQueue();
    }
  });

  const common = { globals, tavrinFetch, inMemoryDb, optimisticState: state, resourceHandlers, connectionChecker };
  /**
   * The push about a lost access can be missed, and there is none if an organization refuses the IP address. The timestamps are loaded
   * too: with those from before the loss, it would go unnoticed if the user gets the lists back. They do not tell about a list that was
   * shared and lost since they were loaded, so the accesses are loaded in any case. The next reconnect repeats a failed load.
   */
  const onListsGone = () => void Promise.all([commands.syncAccesses(), commands.syncAllUserResources()]).catch(() => {});
  const synchronization = makeSynchronization({ ...common, tavrinFetch: fetchInBackground, isListShown, onListsGone });
  synchronization.onSyncStatusChanged(() => emitEvent({ name: 'syncStatusChanged', syncStatus: synchronization.getSyncStatus() }));
  synchronization.onListSynchronizationChanged((change) => emitEvent({ ...change, name: 'listSynchronizationChanged' }));
  synchronization.onWorkspaceSynchronizationChanged((change) => emitEvent({ ...change, name: 'workspaceSynchronizationChanged' }));

  const tools = { ...common, tavrinIndexedDB, AbortRequestService, synchronization, emitEvent };
  const loaders = makeLoaders({ ...tools, urlUtils, getAccessToken });
  const commands = makeCommands({ ...tools, SocketService, openedLinks, languageService, followTree, showList });
  initSocketHandlers({ ...common, SocketService, synchronization, commands, emitEvent });
  SocketService.startup();
  let tokenOfRooms = inMemoryDb.getData().accessToken;
  inMemoryDb.onChange(() => {
    const { accessToken } = inMemoryDb.getData();
    if (accessToken === tokenOfRooms) return;
    tokenOfRooms = accessToken;
    if (accessToken) SocketService.rejoinRooms();
  });

  const serveFrom = (port: SdkPort) => serve(port, { optimisticState: state, loaders, commands, tavrinFetch, AbortRequestService });
  if (isSharedWorker) {
    scope.onconnect = ({ ports: [port] }) => {
      serveFrom(port);
      port.start();
      // a new tab must know the unsent changes, because signing out would lose them
      if (queue.length) sendEvent(port, { name: 'queueChanged', queue });
    };
  } else {
    serveFrom(scope);
  }
  return { ...tools, tavrinFetchPreventSockets, SocketService, actionHandlers, loaders, commands };
}
