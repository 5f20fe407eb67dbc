/*
 * Tells where an open entry stands among those of the list page behind it, and which entries come
 * before and after it. The collection service supplies everything; one update function copies its
 * answers into observables, first at once and then whenever the visible entries or the counts
 * change, until the scope ends. This only happens if the page shows the same list as the details.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { List, ListEntry } from '../../../shared/records';

type Observable<Value> = ReadOnlyObservableValue<Value>;

/** The position of an entry among the entries of the open list page. */
interface EntryNeighbours {
  /** -1 if the page does not show the entry, or shows another list. */
  indexOfListEntry$: Observable<number>;
  nextListEntry$: Observable<ListEntry | null>;
  previousListEntry$: Observable<ListEntry | null>;
  listEntriesTotal$: Observable<number>;
  listEntriesFilteredTotal$: Observable<number>;
  /** Returns the URL of an entry, or an empty string without one. */
  getLinkForListEntry(entry: ListEntry | null | undefined): string;
}

declare module '../../../framework/injectables' {
  interface Injectables {
    followEntryNeighbours: (scope: angular.IScope, list$: Observable<List>, listEntry$: Observable<ListEntry>) => EntryNeighbours;
  }
}

lazyModule('tavrin.collection.entry').factory(
  'followEntryNeighbours',
  inject(['CollectionService', 'TavrinUrlService'], (CollectionService, TavrinUrlService) => (scope, list$, listEntry$) => {
    // These starting values remain for good if the page shows another list: no index, no
    // neighbours and totals of 0.
    const indexOfListEntry$ = ObservableValue(-1);
    const nextListEntry$ = ObservableValue<ListEntry | null>(null);
    const previousListEntry$ = ObservableValue<ListEntry | null>(null);
    const listEntriesTotal$ = ObservableValue(0);
    const listEntriesFilteredTotal$ = ObservableValue(0);

    function update() {
      const entry = listEntry$.getValue();
      const index = CollectionService.indexOfEntry(entry);
      indexOfListEntry$.setValue(index);
      // Neighbours are only asked for while the entry is on the page; otherwise null clears those
      // of the previous update.
      nextListEntry$.setValue(index === -1 ? null : CollectionService.getNextEntry(entry));
      previousListEntry$.setValue(index === -1 ? null : CollectionService.getPreviousEntry(entry));
      // The totals keep their last values when the entry drops out of the page, for instance
      // through a filter, while index and neighbours are reset.
      if (index === -1) return;
      listEntriesTotal$.setValue(CollectionService.countEntries());
      listEntriesFilteredTotal$.setValue(CollectionService.countFilteredEntries());
    }

    // Compared once, when following starts; with another list, or none, nothing is subscribed.
    if (CollectionService.getList()?.id === list$.getValue().id) {
      update();
      onScopeEnd(scope, CollectionService.onVisibleEntriesChanged(update));
      onScopeEnd(scope, CollectionService.onEntryCountsChanged(update));
    }

    return {
      indexOfListEntry$,
      nextListEntry$,
      previousListEntry$,
      listEntriesTotal$,
      listEntriesFilteredTotal$,
      // Reads the list on each call, and prefers the short id of the entry to its uuid for the
      // address.
      getLinkForListEntry: (entry) =>
        entry
          ? TavrinUrlService.getEntryHref({
              listShortId: list$.getValue().shortId,
              entryAllId: entry.shortId ?? entry.uuid,
              entryName: entry.displayString,
            })
          : '',
    };
  }),
);
