import type { Injector } from '../../framework/injectables';
import type { ListEntry, Uuid } from '../../shared/records';

/** Tells the entries that the user has archived, moved, or changed so that they left the view, from those that somebody else has removed. */
export function makeRemovals($injector: Injector) {
  const removedByUser = new Set<Uuid>();
  return {
    isRemovedByUser: (uuid: Uuid) => removedByUser.has(uuid),
    note(removed: readonly ListEntry[]) {
      const userId = $injector.get('AuthenticationService').getCurrentUserId();
      for (const { uuid, deprecated_by, updated_by } of removed) {
        if ((deprecated_by ?? updated_by) === userId) removedByUser.add(uuid);
        else removedByUser.delete(uuid);
      }
    },
  };
}
