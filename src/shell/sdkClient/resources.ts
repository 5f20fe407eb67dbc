import { isEqual } from 'lodash-es';
import type { ActionPayload } from '../../sdk/contracts';
import type { ResourceChange } from '../../sdk/types';
import type { ActionName, ResourceKind } from '../../shared/sdkConstants';
import type { ActionParams, BroadcastEvent, Identifiers, Subscribe, TavrinStore } from '../contracts';
import type { Channel } from './channel';

/** A transform rejects with this value if the change does not affect its resource. */
export const didNotChange = { code: 'RESOURCE_DID_NOT_CHANGE' } as const;

/** The contract of each model defines the results of its loaders. */
type Load = (params?: unknown) => angular.IPromise<never>;
type MakeLoader = (functionName: string, resource: ResourceKind, identifiers: Identifiers) => Load;

interface Subscription {
  resource: ResourceKind;
  /** Compared with the identifiers of the event, including their types: 1 is different from "1". */
  identifiers: Identifiers;
  transform?: (event: ResourceChange) => unknown;
  /** Loads the same value that an event contains, for subscribers that may have missed one. */
  load?: () => angular.IPromise<unknown>;
  shouldPublish?: (event: ResourceChange) => boolean;
}

/** Functions from which the resource models are built. */
export interface ResourceTools {
  $q: angular.IQService;
  /** Sends a request to the SDK on every call. */
  loaderFor: MakeLoader;
  /** Calls with the same parameters share a pending request. */
  shortCachedLoaderFor: MakeLoader;
  /** Caches the result until any resource of this kind changes. */
  longCachedLoaderFor: MakeLoader;
  subscribeFor<Value>(subscription: Subscription): Subscribe<Value>;
  actionBuilderFor<Name extends ActionName>(
    identifiers: Identifiers,
    action: Name,
    transform?: (payload: ActionPayload<Name>) => unknown,
  ): (payload?: unknown) => ActionParams;
  broadcastFor(resource: ResourceKind, identifiers: Identifiers): (message: unknown) => angular.IPromise<unknown>;
  broadcastReceiverFor(resource: ResourceKind, identifiers: Identifiers): Subscribe;
}

/** Maximum time between loading a record and subscribing to it, because a screen may download its code in between. */
const LONGEST_OPENING = 60_000;

const identifiersKey = (identifiers: Identifiers) =>
  Object.keys(identifiers)
    .sort()
    .map((key) => identifiers[key as keyof Identifiers])
    .join('-');

interface Options {
  $q: angular.IQService;
  ask: Channel['ask'];
  onBroadcastEvent: TavrinStore['onBroadcastEvent'];
}

export function makeResourceTools({ $q, ask, onBroadcastEvent }: Options) {
  const pendingLoads = new Map<string, { params: unknown; promise: angular.IPromise<never> }[]>();
  const keptLoads = new Map<ResourceKind, Map<string, angular.IPromise<never>>>();
  // the arrays are replaced instead of changed, so that an event only reaches those who had subscribed when it occurred
  const subscribers = new Map<string, readonly ((event: ResourceChange) => void)[]>();
  /** The times of the last changes, oldest first. Old ones are removed, because no screen could have missed them. */
  const changeTimes = new Map<string, number>();
  const changeKey = (resource: string, identifiers: Identifiers = {}) => `${resource}/${identifiersKey(identifiers)}`;
  function noteChange({ resource, identifiers }: ResourceChange) {
    const key = changeKey(resource, identifiers);
    const now = Date.now();
    changeTimes.delete(key);
    changeTimes.set(key, now);
    for (const [other, time] of changeTimes) {
      if (now - time < LONGEST_OPENING) break;
      changeTimes.delete(other);
    }
  }

  const loaderFor: MakeLoader = (functionName, resource, identifiers) => (params) =>
    ask({ type: 'loadRequest', function: functionName, resource, identifiers, params });

  const tools: ResourceTools = {
    $q,
    loaderFor,

    shortCachedLoaderFor(functionName, resource, identifiers) {
      const load = loaderFor(functionName, resource, identifiers);
      const path = `${resource}/${identifiersKey(identifiers)}/${functionName}`;

      return (params) => {
        const pending = pendingLoads.get(path) ?? [];
        const shared = pending.find((candidate) => isEqual(candidate.params, params));
        if (shared) return shared.promise;

        const started = {
          params,
          promise: load(params).finally(() => {
            const others = (pendingLoads.get(path) ?? []).filter((candidate) => candidate !== started);
            if (others.length > 0) pendingLoads.set(path, others);
            else pendingLoads.delete(path);
          }),
        };
        pendingLoads.set(path, [...pending, started]);
        return started.promise;
      };
    },

    longCachedLoaderFor(functionName, resource, identifiers) {
      const load = loaderFor(functionName, resource, identifiers);
      const path = `${identifiersKey(identifiers)}/${functionName}`;

      return (params) => {
        const kept = keptLoads.get(resource)?.get(path);
        if (kept) return kept;

        const promise = load(params);
        const loads = keptLoads.get(resource) ?? new Map();
        keptLoads.set(resource, loads.set(path, promise));
        promise.catch(() => {
          // a change may have removed this request, and a newer one may have replaced it
          if (loads.get(path) === promise) loads.delete(path);
        });
        return promise;
      };
    },

    subscribeFor({ resource, identifiers, transform = (event) => event, load, shouldPublish = () => true }) {
      const subscribe = (callback: (value: never) => unknown) => {
        const subscriber = (event: ResourceChange) => {
          if (!isEqual(event.identifiers, identifiers) || shouldPublish(event) !== true) return;
          $q.resolve()
            .then(() => transform(event))
            .then((value) => callback(value as never))
            .catch((error) => {
              if (error?.code !== didNotChange.code) console.error('Error in subscription handler:', { error, resource, identifiers });
            });
        };
        subscribers.set(resource, [...(subscribers.get(resource) ?? []), subscriber]);
        return () => {
          subscribers.set(
            resource,
            (subscribers.get(resource) ?? []).filter((other) => other !== subscriber),
          );
        };
      };
      const hasJustChanged = () => Date.now() - (changeTimes.get(changeKey(resource, identifiers)) ?? 0) < LONGEST_OPENING;

      return (callback, { catchUp = false } = {}) => {
        if (!catchUp || !load || !hasJustChanged()) return subscribe(callback);
        let isCatchingUp = true;
        const end = subscribe((value) => {
          isCatchingUp = false;
          return callback(value);
        });
        load().then(
          (value) => isCatchingUp && callback(value as never),
          () => {}, // the displayed data does not change
        );
        return () => {
          isCatchingUp = false;
          end();
        };
      };
    },

    actionBuilderFor:
      <Name extends ActionName>(identifiers: Identifiers, action: Name, transform?: (payload: ActionPayload<Name>) => unknown) =>
      (payload) => ({
        action,
        identifiers,
        payload: (payload && transform ? transform(payload as ActionPayload<Name>) : payload) || {},
      }),

    broadcastFor: (resource, identifiers) => (message) => ask({ type: 'broadcastRequest', resource, identifiers, message }),

    broadcastReceiverFor: (resource, identifiers) => (callback) =>
      onBroadcastEvent((event: BroadcastEvent) => {
        if (event.resource === resource && isEqual(event.identifiers, identifiers)) callback(event.message);
      }),
  };

  return {
    tools,
    /** Clears cached results after a change without an event, so that the next call asks the SDK again. */
    forgetLoads: (resource: ResourceKind) => keptLoads.delete(resource),
    /** Clears the cached results first and then notifies the subscribers, so that they load the new data. */
    onResourceChanged(event: ResourceChange) {
      keptLoads.delete(event.resource);
      noteChange(event);
      for (const subscriber of subscribers.get(event.resource) ?? []) subscriber(event);
    },
  };
}
