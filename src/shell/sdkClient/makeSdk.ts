/*
 * Builds the store object through which the page talks to the data SDK. It picks a thread, starts
 * the SDK there and puts a channel over it: requests leave through the channel, and its events go
 * to the event handlers, which pass resource changes on to the resource tools. The store is filled
 * step by step, and later steps read what earlier ones have added, so the order of the blocks
 * matters.
 */
import { keyBy } from 'lodash-es';
import type { KeyValueStorage } from '../../binding/contracts';
import type { BuildConstants, ResourceChange } from '../../sdk/types';
import { tavrinSDKConstants } from '../../shared/sdkConstants';
import type { filterListEntries } from '../../shared/utils/filters/filterEntries';
import type { EcMap, TavrinStore } from '../contracts';
import { makeChannel } from './channel';
import { makeDispatch } from './dispatch';
import { takeEarlyWorker } from './earlyWorker';
import { checkConnectionWithBrowser, makeEvents } from './events';
import { makeListModels } from './models/lists';
import { makeModelKit } from './models/modelKit';
import { makePeopleModels } from './models/people';
import { makePermissions } from './permissions';
import { makeResourceTools } from './resources';
import { threadKey } from './threadNames';
import { defaultThread, offeredThread, type Surroundings, startSdk, type ThreadName, workerScriptUrl } from './threads';
import { makeUnconfirmedChanges } from './unconfirmedChanges';
import { onUserActivity } from './userActivity';

interface Options {
  $q: angular.IQService;
  globals: BuildConstants;
  surroundings: Omit<Surroundings, 'isInDevelopment' | 'isMobileApp'>;
  isInLegacyBrowser: boolean;
  storage: KeyValueStorage;
  /** Returns the user who makes the dispatched changes. */
  getUserId: () => number | null;
  /** Loads the SDK into the page. */
  loadIntoPage: () => PromiseLike<unknown>;
  filterListEntries: typeof filterListEntries;
  /** Puts the texts of the SDK's errors into the user's language. */
  translateError?: (error: unknown) => unknown;
  /** Worker constructors of the browser. Tests leave them out. */
  browser?: Pick<typeof globalThis, 'SharedWorker' | 'Worker'>;
}

/** Starts the data SDK, and creates the client through which the page uses it. */
export function makeSDK({ $q, globals, browser = globalThis, storage, ...options }: Options): TavrinStore {
  const { actions, resources, workerErrors, commands: commandNames } = tavrinSDKConstants;
  const store = { actions, resources, workerErrors } as TavrinStore;
  // The object is published while it is almost empty and then filled in place, so a reference
  // taken from the window early also sees the members that are added later.
  Object.assign(window, { tavrin: store });

  // The choice is stored before the reload because the thread is picked only while the page
  // starts. Null removes the choice, so that the default applies again.
  const restartWith = (thread: ThreadName | null) => () => {
    if (thread) storage.setItem(threadKey, thread);
    else storage.removeItem(threadKey);
    location.reload();
  };
  const preferred =
    storage.getItem(threadKey) ||
    defaultThread({
      ...options.surroundings,
      isInDevelopment: globals.environment === 'development',
      isMobileApp: globals.isMobileApp,
    });

  const events = makeEvents({ $q, globals, onResourceChanged });
  // This handler uses resourceTools and unconfirmed, which are assigned further down. An event
  // that reached it before then would throw, so both must exist before the SDK delivers any.
  function onResourceChanged(event: ResourceChange) {
    resourceTools.onResourceChanged(event);
    // changes from an earlier page are kept until the same user signs in again
    if (event.resource === 'CURRENT_USER') void unconfirmed.handOverLeft();
  }
  const resourceTools = makeResourceTools({
    $q,
    // The arrow function delays the access to channel, which does not exist yet at this point.
    ask: (message) => channel.ask(message),
    onBroadcastEvent: events.members.onBroadcastEvent,
  });
  events.members.onLegacyEvent(([name]) => {
    // only open list pages load the changed data
    if (name === 'tavrin-elements-might-be-outdated') resourceTools.forgetLoads('LIST_ELEMENTS');
  });

  // The early worker is only taken along with the real browser globals. A caller that passes its
  // own constructors gets null instead.
  const sdk = startSdk({
    config: offeredThread(preferred, browser),
    scriptUrl: workerScriptUrl(globals, options.isInLegacyBrowser),
    browser,
    earlyWorker: browser === globalThis ? takeEarlyWorker() : null,
    loadIntoPage() {
      // the SDK reads them from here if it runs in the page
      Object.assign(window, { globals });
      return options.loadIntoPage();
    },
  });
  const channel = makeChannel({ sdk, $q, onEvent: events.handleEvent, translateError: options.translateError ?? ((error) => error) });
  onUserActivity(channel.reportUserActivity);
  // SharedWorker can be undefined, and instanceof would then throw, so its existence is checked
  // first. The test looks at the worker that was really started and not at the preferred thread.
  const isUsingSharedWorker = !!browser.SharedWorker && sdk.worker instanceof browser.SharedWorker;
  if (isUsingSharedWorker) {
    window.addEventListener('pagehide', (event) => {
      // the browser may restore this page, which then needs its port
      if (event.persisted) return;
      console.info('Disconnecting from shared worker.');
      channel.disconnect();
    });
  }

  Object.assign(store, {
    useMainThread: restartWith('main thread'),
    useWebWorker: restartWith('web worker'),
    useSharedWorker: restartWith('shared worker'),
    useDefaultThread: restartWith(null),
    isUsingSharedWorker: () => isUsingSharedWorker,
    ...events.members,
  });

  // Each command becomes a method that sends its name and one params value through the channel.
  // The code below reads openLink, checkConnection and takeLeftChanges from the store, so they
  // must be there by then.
  for (const name of commandNames) {
    Object.assign(store, { [name]: (params?: unknown) => channel.ask({ type: 'commandRequest', function: name, params }) });
  }
  // The earlier function is kept here, because the replacement would otherwise call itself.
  const { openLink } = store;
  // A Set keeps the order in which values were first added, so opening a link again neither
  // repeats it nor moves it to the end.
  const links = new Set<string>();
  store.openLink = (shortId) => {
    links.add(shortId);
    return openLink(shortId);
  };
  // After 130 different links, this returns the 31st to the 130th.
  store.getLinks = () => [...links].slice(-100);
  checkConnectionWithBrowser(store.checkConnection);

  const unconfirmed = makeUnconfirmedChanges({ storage, getUserId: options.getUserId, handOver: store.takeLeftChanges });
  // must run before any other change
  void unconfirmed.handOverLeft();
  Object.assign(
    store,
    { withOwnChanges: unconfirmed.withOwnChanges },
    makeDispatch({
      $q,
      ask: channel.ask,
      isMobileApp: globals.isMobileApp,
      commands: store,
      reportWorkerError: events.reportWorkerError,
      unconfirmed,
      // This is evaluated on each call, so it sees the current token and user. Without a user ID,
      // the result is false even if the token has ended.
      hasSessionEnded: () => store.accessToken().hasEnded() && options.getUserId() !== null,
    }),
  );

  const { access, checks } = makePermissions({ $q, store });
  const kit = makeModelKit(resourceTools.tools);
  Object.assign(
    store,
    { access },
    // the access token must be the first request
    makePeopleModels({ ...kit, store, permissionChecks: checks }),
    makeListModels({ ...kit, filterListEntries: options.filterListEntries }),
  );

  // It stays undefined until the categories have loaded. Code that cannot be sure of that should
  // wait for whenEcMapReady, because getEcMap throws until then, and goes on throwing if the load
  // has failed.
  let ecMap: EcMap | undefined;
  const whenEcMapReady = store
    .elementcategories()
    .load()
    .then((categories) => {
      ecMap = keyBy(categories, 'id');
      return ecMap;
    });
  // callers that wait for this promise handle the error
  whenEcMapReady.catch(() => {});

  return Object.assign(store, {
    activateListSyncForList: ({ listId }: { listId: number }) => store.createListSynchronization({ listId }),
    deactivateListSyncForList: ({ listId }: { listId: number }) => store.deactivateListSynchronization({ listId }),
    whenEcMapReady,
    getEcMap() {
      if (!ecMap) throw new Error('ecMap is not initialized, yet');
      return ecMap;
    },
  });
}
