import type { Injector } from '../../framework/injectables';
import type { ListEntry, Uuid } from '../../shared/records';

/** Tells the entries that the user has archived, moved, or changed so that they left the view, from those that somebody else has removed. */
export function makeRemovals($injector: Injector) {
  const removedByUser = new Set<Uuid>();
  function note(entries: readonly ListEntry[], authorOf: (entry: ListEntry) => number | null | undefined) {
    const userId = $injector.get('AuthenticationService').getCurrentUserId();
    for (const entry of entries) {
      if ((authorOf(entry) ?? null) === userId) removedByUser.add(entry.uuid);
      else removedByUser.delete(entry.uuid);
    }
  }
  return {
    isRemovedByUser: (uuid: Uuid) => removedByUser.has(uuid),
    /** For entries that the view no longer shows since a change. */
    noteChanged: (entries: readonly ListEntry[]) => note(entries, ({ deprecated_by, updated_by }) => deprecated_by ?? updated_by),
    /** For entries that are gone. If they are not archived, the user may no longer see them, and has not meant to remove them. */
    noteGone: (entries: readonly ListEntry[]) => note(entries, ({ deprecated_by }) => deprecated_by),
  };
}
