/*
 * Turns the loader, builder, subscription and broadcast functions of the resource tools into short
 * helpers whose results a model can spread into one object. The tools themselves are passed
 * through too, so a model can use them directly where no helper fits. Nothing is stored here.
 */
import type { ActionName, ResourceKind } from '../../../shared/sdkConstants';
import type { ActionParams, Builds, Changes, Identifiers } from '../../contracts';
import { didNotChange, type ResourceTools } from '../resources';

/** Helpers for resource models, which are mostly tables of names. The types come from their contracts. */
export function makeModelKit(tools: ResourceTools) {
  // The variants differ only in the tool that makes each loader. The const type parameter keeps
  // the literal names, so long('ACCESSES', {}, 'load') has exactly the key load, and reading
  // another key does not compile.
  const loaders =
    (make: ResourceTools['loaderFor']) =>
    <const Name extends string>(resource: ResourceKind, identifiers: Identifiers, ...names: Name[]) =>
      Object.fromEntries(names.map((name) => [name, make(name, resource, identifiers)])) as Record<Name, ReturnType<typeof make>>;

  return {
    ...tools,
    plain: loaders(tools.loaderFor),
    short: loaders(tools.shortCachedLoaderFor),
    long: loaders(tools.longCachedLoaderFor),

    /** Creates one builder for each action. Payloads are passed on unchanged. */
    builders<const Actions extends Record<string, ActionName>>(identifiers: Identifiers, actions: Actions) {
      const builders = {} as { [Name in keyof Actions]: Builds<Actions[Name]> };
      for (const name in actions) builders[name] = tools.actionBuilderFor(identifiers, actions[name]);
      return builders;
    },

    /** Observes a collection and passes its changes. */
    changesOf: (resource: ResourceKind, identifiers: Identifiers) => ({
      subscribe: tools.subscribeFor<never>({ resource, identifiers, transform: (event) => event.changes }),
    }),

    /** Observes a resource whose events contain the record. */
    recordOf: (resource: ResourceKind, identifiers: Identifiers) => ({
      subscribe: tools.subscribeFor<never>({
        resource,
        identifiers,
        load: tools.shortCachedLoaderFor('load', resource, identifiers),
        // The first part that is present wins: an event with both added and changed passes added.
        transform: ({ changes }) => changes?.added ?? changes?.changed ?? changes?.removed,
      }),
    }),

    /** Observes a collection and passes the changes of the record with these values. */
    oneOf: (resource: ResourceKind, collection: Identifiers, wanted: Record<string, unknown>, load?: () => angular.IPromise<unknown>) => ({
      subscribe: tools.subscribeFor<never>({
        resource,
        identifiers: collection,
        load,
        transform(event) {
          const changes = event.changes as Changes<Record<string, unknown>> | undefined;
          const records = [...(changes?.added ?? []), ...(changes?.changed ?? []), ...(changes?.removed ?? [])];
          // Needs strict equality for each wanted value, so { id: 7 } does not match a record with
          // the id '7'. Removed records are searched last.
          const found = records.find((record) => Object.entries(wanted).every(([key, value]) => record[key] === value));
          // Rejects instead of returning undefined, so that an event about other records can be
          // told apart from one with a value.
          return found ?? tools.$q.reject(didNotChange);
        },
      }),
    }),

    broadcasts: (resource: ResourceKind, identifiers: Identifiers) => ({
      broadcast: tools.broadcastFor(resource, identifiers),
      onBroadcastMessage: tools.broadcastReceiverFor(resource, identifiers),
    }),
  };
}

export type ModelKit = ReturnType<typeof makeModelKit>;

/**
 * Only describes an action as a plain object; nothing is sent here.
 */
export const action = (name: ActionName, identifiers: Identifiers, payload: object): ActionParams => ({
  action: name,
  identifiers,
  payload,
});
