/*
 * Keeps numbers by string key in memory; `has` rejects a value that is not finite, whereas `get`
 * would still return it.
 */
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

module('tavrin.apps').factory(
  'ChatScrollPositionCache',
  inject([], () => {
    const positions = new Map<string, number>();
    return {
      has: (key) => Number.isFinite(positions.get(key)),
      get: (key) => positions.get(key) ?? 0,
      set: (key, position) => void positions.set(key, position),
      unset: (key) => void positions.delete(key),
    };
  }),
);
