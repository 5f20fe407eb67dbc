/*
 * Bridges the time between asking for a new entry and knowing its id, which a tag assignment
 * needs. Creations wait in one shared queue with the filter that applied to them, and two root
 * scope events bring the entries to compare with it. Register a creation before dispatching it, as
 * createEntry does, because an event that comes earlier finds nothing waiting.
 */
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { filterTermModi } from '../../shared/constants/filters';
import type { FilterTree, ListEntry, Uuid } from '../../shared/records';
import { getAllFilterTerms } from '../../shared/utils/filters/filterTrees';

interface PendingCreation {
  listId: number;
  uuid: Uuid;
  filter: FilterTree | null;
}

/** Assigns the tags that the list's filter requires to new entries, once the server has created them. */
export function makeFilterTags($injector: Injector, scope: angular.IScope) {
  const TavrinStore = $injector.get('TavrinStore');
  let pending: PendingCreation[] = [];

  // Negated CONTAINS and EQUALS terms add nothing: CONTAINS with tags 3 and 4 plus a negated
  // CONTAINS with 5 gives 3 and 4. A negated EMPTY accepts any tag, so the single mode tag is used
  // if there is one.
  function findTagIds(filter: FilterTree): number[] {
    return getAllFilterTerms(filter)
      .filter(({ type }) => type === 'userTags')
      .flatMap(({ modus, negated, tagIds }) => {
        if (modus === filterTermModi.EMPTY) return negated ? ($injector.get('TavrinUserTagsService').getSingleModeTag()?.id ?? []) : [];
        const asksForTags = modus === filterTermModi.CONTAINS || modus === filterTermModi.EQUALS;
        return asksForTags && !negated ? ((tagIds as number[]) ?? []) : [];
      });
  }

  function assignTags(entries: readonly ListEntry[]) {
    pending = pending.filter(({ listId, uuid, filter }) => {
      const id = entries.find((entry) => entry.listId === listId && entry.uuid === uuid)?.id;
      // Keep waiting while the entry is not in this batch or has no id yet.
      if (!id) return true;
      for (const tagId of filter ? findTagIds(filter) : []) {
        void TavrinStore.dispatch(TavrinStore.userTagAssignments().assign({ listId, listEntryId: id, tagId }), { addToUndoStack: false });
      }
      return false;
    });
  }
  for (const name of ['tavrin-collection-listentries-added', 'tavrin-collection-listentries-changed'] as const) {
    onScopeEnd(
      scope,
      $injector.get('$rootScope').$on(name, (_event, entries: ListEntry[]) => pending.length > 0 && assignTags(entries)),
    );
  }

  return { assignLater: (creation: PendingCreation) => void pending.push(creation) };
}
