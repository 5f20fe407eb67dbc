import { uniqBy, xorBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { onNewDay } from '../../binding/dates/newDay';
import { onScopeEnd } from '../../binding/scopeEnd';
import type { Injector } from '../../framework/injectables';
import type { EntrySource, FilterTree, List, ListElement, ListEntry, OrderTerm, TagAssignment } from '../../shared/records';
import { withRenumbered } from '../../shared/utils/entries/renumbering';
import { type EntrySortingHandler, getListEntrySortingHandlerForSources } from '../../shared/utils/entries/sorting';
import { dependsOnDay, getAllFilterTerms, isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { makeLoadedEntries } from './loadedEntries';

/** A list whose entries are shown, with the host's filter and sorting for it. */
export interface Source extends EntrySource {
  filter: FilterTree | Record<string, never>;
  orderBy: OrderTerm[];
}

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  sources$: ReadOnlyObservableValue<Source[]>;
  listsById$: ReadOnlyObservableValue<Record<number, List>>;
  listElementsPerList$: ReadOnlyObservableValue<Record<number, ListElement[]> | null>;
  /** Called before changes by others are shown. */
  onLiveChange(): void;
}

/** Loads the entries of the sources in pages, and keeps them up to date with the store's events for each list. */
export function followSources({ $injector, scope, sources$, listsById$, listElementsPerList$, onLiveChange }: Options) {
  const TavrinStore = $injector.get('TavrinStore');
  const { currentUser } = $injector.get('AuthenticationService');
  const userTags = $injector.get('TavrinUserTagsService');
  const utils = $injector.get('utils');
  const elementcategories = () => Object.values(TavrinStore.getEcMap());

  /** True while a change that only others have made is applied. */
  let isChangedByOthers = false;
  const isByOther = ({ deprecated_by, updated_by }: ListEntry) => (deprecated_by ?? updated_by) !== currentUser?.id;

  let sorting: EntrySortingHandler | undefined;
  const forgetSorting = () => {
    sorting = undefined;
  };

  const loaded = makeLoadedEntries({
    load: (range) => TavrinStore.globalEntries().load({ sources: sources$.getValue(), ...range }),
    getSorting() {
      const listElementsByListId = listElementsPerList$.getValue() ?? {};
      sorting ??= getListEntrySortingHandlerForSources({
        sources: sources$.getValue(),
        listElementsByListId,
        elementcategories: elementcategories(),
        taskDataByListId: Object.fromEntries(
          sources$.getValue().map(({ listId }) => {
            const list = listsById$.getValue()[listId];
            const listElements = listElementsByListId[listId] ?? [];
            return [listId, list && utils.getTaskData({ list, listElements, elementcategories: elementcategories() })];
          }),
        ),
        timezone: currentUser?.timezone,
      });
      return sorting;
    },
    filter(listId, listEntries) {
      const source = sources$.getValue().find((candidate) => candidate.listId === listId);
      if (!source) return [];
      return TavrinStore.entries({ listId }).applyFilterSync({
        listEntries,
        filter: source.filter as FilterTree,
        listElements: listElementsPerList$.getValue()?.[listId] ?? [],
        elementcategories: elementcategories(),
        currentUser: $injector.get('AuthenticationService').currentUser,
        userTagAssignments: userTags.tagAssignments$.getValue(),
      });
    },
  });

  /** Tag assignments do not change the entry itself, so this requests the entries that got or lost a tag. */
  function followTags({ listId }: Source) {
    const keyOf = ({ listEntryId }: TagAssignment) => listEntryId;
    return userTags.tagAssignments$.onChange((assignments, last = []) => {
      const ofList = (all: readonly TagAssignment[]) => all.filter((assignment) => assignment.listId === listId);
      // include removed assignments
      const changed = uniqBy(
        xorBy(ofList(assignments), ofList(last), ({ listEntryId, tagIds }) => `${listEntryId} ${tagIds}`),
        keyOf,
      );
      for (const assignment of changed) {
        const response: PromiseLike<ListEntry> = TavrinStore.entries({ listId }).loadEntryUsingAllId({ listEntryAllId: keyOf(assignment) });
        // apply each response immediately: the entry may change again while others are loading
        response.then(
          (entry) => loaded.change({ listId, changed: [entry] }),
          () => {}, // it has been removed in the meantime
        );
      }
    });
  }

  const reload = () => void loaded.reload(Math.max(250, loaded.entries$.getValue().length)).catch(() => {});

  let ends: (() => void)[] = [];
  const release = () => {
    for (const end of ends.splice(0)) end();
  };
  /** Replaces the subscriptions to the lists. The caller loads the first page. */
  function follow() {
    release();
    forgetSorting();
    ends = sources$.getValue().flatMap((source) => {
      const { listId, filter } = source;
      const entries = TavrinStore.entries({ listId });
      const asksForTags = !isFilterEmpty(filter) && getAllFilterTerms(filter).some(({ type }) => type === 'userTags');
      return [
        entries.subscribe((event) => {
          onLiveChange();
          const ofList = loaded.entries$.getValue().filter((entry) => entry.listId === listId);
          const changes = withRenumbered(event, ofList);
          // the user's own change may include entries that somebody else was the last to edit, such as subtasks
          const entries = [event.added, event.changed, event.removed].flatMap((ofKind) => ofKind ?? []);
          // what visitors without an account change has no author, so they could not click after their own changes
          isChangedByOthers = Boolean(currentUser) && entries.length > 0 && entries.every(isByOther);
          loaded.change({ listId, ...changes, removed: [...(changes.removed ?? []), ...(changes.deleted ?? [])] });
          isChangedByOthers = false;
        }),
        entries.onReloadNeeded(reload),
        ...(asksForTags ? [followTags(source)] : []),
      ];
    });
  }
  onScopeEnd(scope, sources$.onChange(follow));
  onScopeEnd(scope, listElementsPerList$.onChange(forgetSorting));
  onScopeEnd(scope, release);
  onScopeEnd(
    scope,
    onNewDay(() => {
      if (sources$.getValue().some(({ filter }) => dependsOnDay(getAllFilterTerms(filter)))) reload();
    }),
  );
  onScopeEnd(scope, loaded.destroy);
  follow();
  return { ...loaded, isChangedByOthers: () => isChangedByOthers };
}
