import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { HeldKind, IdentifiersOf, Loaders, LoaderTools } from '../types';

/**
 * All files in this folder have the same structure: the default export creates the loaders of one or more resource kinds, by kind.
 * The pages call their functions by name, with the identifiers of the resource and an options object. They return plain data that can
 * be copied into a message, or reject. A loader that needs another one calls `loaders.VIEWS.load(…)`.
 */
export default ({ optimisticState, resourceHandlers }: LoaderTools): Loaders => {
  const read = <Name extends HeldKind>(resource: Name, identifiers: IdentifiersOf<Name>) =>
    resourceHandlers[resource].get(optimisticState.getData(), identifiers);

  /** For data that exists once per user. */
  const whole = (resource: 'ACCESS_TOKEN' | 'ACCESSES' | 'GROUPS' | 'USER_TAGS' | 'USER_TAG_ASSIGNMENTS') => ({
    async load() {
      await optimisticState.initialLoad;
      return read(resource, {});
    },
  });

  return {
    ACCESS_TOKEN: whole('ACCESS_TOKEN'),
    ACCESSES: whole('ACCESSES'),
    GROUPS: whole('GROUPS'),
    USER_TAGS: whole('USER_TAGS'),
    USER_TAG_ASSIGNMENTS: whole('USER_TAG_ASSIGNMENTS'),
    GROUP: {
      async load(identifiers) {
        await optimisticState.initialLoad;
        const group = read('GROUP', identifiers);
        if (!group) throw TavrinErrorCodes.NOT_FOUND;
        return group;
      },
    },
    // returns immediately, because this number is not worth waiting for
    MINIMAL_NEW_NOTIFICATIONS: { load: () => read('MINIMAL_NEW_NOTIFICATIONS', {}) ?? [] },
  };
};
