import { v4 as createUuid } from 'uuid';
import type { Injector } from '../../framework/injectables';
import type { FilterTree, List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { reportIfFilterHides } from '../hiddenByFilter';
import { makeFilterTags } from './filterTags';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  parent: { entry: ListEntry; element: ListElement } | null;
  /** Returns the host's initial values for a new entry, before those for the filter are added. */
  createPrototype(args: { list: List; text: string; indexInBuffer: number }): object | PromiseLike<object>;
  readFilter(list: List): PromiseLike<FilterTree | null>;
  onProgress(difference: 1 | -1): void;
  onCreated(entry: ListEntry): void;
  /** Called with the text that the user typed. */
  onFailed(text: string): void;
}

/** Creates an entry from a text, with values that match the list's filter. */
export function makeEntryCreation(options: Options) {
  const { $injector, scope, parent, createPrototype, readFilter, onProgress, onCreated, onFailed } = options;
  const $q = $injector.get('$q');
  const TavrinStore = $injector.get('TavrinStore');
  const tags = makeFilterTags($injector, scope);

  function dispatch(entry: Partial<ListEntry> & { listId: number; uuid: Uuid }, undoStep?: string): PromiseLike<ListEntry> {
    const { listId, uuid } = entry;
    if (!parent) return TavrinStore.dispatch(TavrinStore.entry({ listId, uuid }).create(entry), { undoStep });
    const { entry: parentEntry, element } = parent;
    return TavrinStore.dispatch<{ subentry: ListEntry }>(
      TavrinStore.entry({ listId: parentEntry.listId, uuid: parentEntry.uuid }).createSubentry({
        subentry: entry,
        listElementUuid: element.uuid,
      }),
      { undoStep },
    ).then(({ subentry }) => subentry);
  }

  return async function createEntry(
    text: string,
    selected: List,
    {
      listEntryPrototype = {},
      indexInBuffer = 0,
      typed = text,
      undoStep,
    }: { listEntryPrototype?: object; indexInBuffer?: number; typed?: string; undoStep?: string } = {},
  ): Promise<ListEntry> {
    let isCounted = false;
    try {
      const filter = await $q.when(readFilter(selected));
      // call this last, since it may define the order of several new entries
      const values = await $q.when(createPrototype({ list: selected, text, indexInBuffer }));
      const now = new Date().toISOString();
      const identity = { created_at: now, updated_at: now, uuid: createUuid(), listId: selected.id };
      // the title in the values comes later, because it has no tags any more
      let entry = { displayString: text, ...values, ...listEntryPrototype, ...identity };
      tags.assignLater({ listId: selected.id, uuid: identity.uuid, filter });
      if (filter && !isFilterEmpty(filter)) {
        const userId = $injector.get('AuthenticationService').currentUser?.id;
        entry = await TavrinStore.entries({ listId: selected.id }).tryToMatchFilter({ listEntry: entry, filter, userId });
      }
      onProgress(1);
      isCounted = true;
      const created = await dispatch(entry, undoStep);
      onCreated(created);
      // the entry has been created, even if this check fails
      reportIfFilterHides($injector, created, selected, filter).catch(console.warn);
      return created;
    } catch (error) {
      console.error('Entry could not be created', error);
      onFailed(typed);
      throw error;
    } finally {
      if (isCounted) onProgress(-1);
    }
  };
}
