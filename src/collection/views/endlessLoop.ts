/*
 * Wraps operations so that those sharing a key can run only a limited number of times before a
 * pause. Counts are kept per key for the whole injector, and a timer sets them back to 0.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { validateParameters } from '../../shared/utils/validateParameters';

const parameters = {
  key: { type: 'string' },
  max: { type: 'number', default: 100 },
  timeout: { type: 'number', default: 1000 },
} as const;

module('kelbro.utils').factory(
  'EndlessLoopPrevention',
  inject(['$q'], ($q) => {
    const runs = new Map<string, number>();

    return (options) => {
      const { key, max, timeout } = validateParameters(options, parameters);
      let endOfBurst: ReturnType<typeof setTimeout> | undefined;

      return (operation) => {
        const count = runs.get(key) ?? 0;
        clearTimeout(endOfBurst);
        // Refused calls restart this timer too, so a guard called without a break does not reset
        // the count itself.
        endOfBurst = setTimeout(() => runs.set(key, 0), timeout);
        // With a max of 5, counts 0 to 4 run and the sixth call is rejected.
        if (count >= max) {
          console.warn(`Looks like we were about to run into an endless loop. Key: ${key}. Calls: ${count}`);
          return $q.reject(new Error('EndlessLoopPrevention: Max calls exceeded.'));
        }
        runs.set(key, count + 1);
        return operation();
      };
    };
  }),
);
