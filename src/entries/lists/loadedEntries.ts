import { clamp, debounce, isEqual, partition, uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import type { ListEntry, Uuid } from '../../shared/records';
import { type EntrySortingHandler, findPlaceInOrder, sortListEntries } from '../../shared/utils/entries/sorting';

export interface EntryPage {
  listEntries: ListEntry[];
  /** The number of entries, loaded or not. */
  filteredTotal: number;
}

export interface ChangedEntries {
  listId: number;
  added?: readonly ListEntry[] | null;
  changed?: readonly ListEntry[] | null;
  removed?: readonly ListEntry[] | null;
}

interface Options {
  load(range: { skip: number; limit: number }): PromiseLike<EntryPage>;
  /** The order in which the store returns the entries. */
  getSorting(): EntrySortingHandler;
  /** Returns the entries that match the filter of their list. */
  filter(listId: number, entries: ListEntry[]): readonly ListEntry[];
}

/** A page is requested with this many entries before it, which show whether it directly follows the loaded ones. */
const overlap = 10;
/** From this number of changes on, sorting all entries again is faster than finding the place of each one. */
const manyAtOnce = 100;
const recountMilliseconds = 200;

const keysOf = (entry: ListEntry, { functions }: EntrySortingHandler) => functions.map((getKey) => getKey(entry));

/**
 * Holds the loaded entries of a view: pages of the store from the start on, updated with all changes in the meantime.
 * The entries up to index `gapless` have no gaps. After it there may be entries that arrived as changes, before their page was
 * loaded. After a jump the pages start at `skipped` instead, so that the user does not wait for all entries in between.
 * A response may be older than the changes that arrived while it was being loaded, so these are applied to it again.
 */
export function makeLoadedEntries({ load, getSorting, filter }: Options) {
  const entries$ = ObservableValue<ListEntry[]>([]);
  const total$ = ObservableValue(0);
  let gapless = 0;
  /** The number of entries before the first loaded one. Updated before `entries$` notifies. */
  let skipped = 0;
  /** Incremented by each reload. Responses to requests from before the last reload are dropped. */
  let generation = 0;
  let runningPage: Promise<void> | undefined;
  let pendingRequests = 0;
  let journal: ChangedEntries[] = [];

  const isAtEnd = () => gapless === entries$.getValue().length && skipped + gapless >= total$.getValue();
  const isComplete = () => skipped === 0 && isAtEnd();

  /** Returns the response and the changes since the request. Undefined if the response is outdated. */
  async function request(range: { skip: number; limit: number }): Promise<{ page: EntryPage; meanwhile: ChangedEntries[] } | undefined> {
    const current = generation;
    const known = journal.length;
    pendingRequests += 1;
    try {
      const page = await load(range);
      return current === generation ? { page, meanwhile: journal.slice(known) } : undefined;
    } finally {
      pendingRequests -= 1;
      if (pendingRequests === 0) journal = [];
    }
  }

  const recount = debounce(async () => {
    const response = await request({ skip: 0, limit: 1 }).catch(() => undefined); // the next change counts again
    if (!response || isComplete()) return;
    if (response.meanwhile.length > 0) void recount();
    else total$.setValue(Math.max(response.page.filteredTotal, skipped + entries$.getValue().length));
  }, recountMilliseconds);

  function apply({ listId, added, changed, removed }: ChangedEntries) {
    const gone = new Set((removed ?? []).map(({ uuid }) => uuid));
    const incoming = uniqBy([...(added ?? []), ...(changed ?? [])], 'uuid');
    const touched = new Set<Uuid>([...gone, ...incoming.map(({ uuid }) => uuid)]);
    if (touched.size === 0) return;

    const before = entries$.getValue();
    const [wasComplete, wasAtEnd] = [isComplete(), isAtEnd()];
    const after: ListEntry[] = [];
    let keptGapless = 0;
    before.forEach((entry, index) => {
      if (entry.listId === listId && touched.has(entry.uuid)) return;
      after.push(entry);
      if (index < gapless) keptGapless = after.length;
    });

    const wereLoaded = touched.size === before.length - after.length;
    const candidates = incoming.filter((entry) => !gone.has(entry.uuid) && !entry.deprecated_at);
    const matching = candidates.length > 0 ? filter(listId, candidates) : [];
    const sorting = getSorting();
    // entries that sort before the first loaded one count as skipped
    const first = before.slice(0, 1);
    const isSkipped = (entry: ListEntry) =>
      skipped > 0 &&
      findPlaceInOrder(first, entry, sorting) === 0 &&
      !isEqual(keysOf(entry, sorting), first[0] && keysOf(first[0], sorting));
    const [leaving, entering] = partition(matching, isSkipped);
    const movedUp = leaving.filter((entry) => before.some(({ uuid }) => uuid === entry.uuid)).length;
    let result = after;
    if (entering.length > manyAtOnce) {
      const last = after[keptGapless - 1];
      result = sortListEntries([...entering, ...after], sorting);
      keptGapless = last ? result.indexOf(last) + 1 : 0;
    } else {
      for (const entry of entering) {
        const place = findPlaceInOrder(after, entry, sorting);
        after.splice(place, 0, entry);
        if (place < keptGapless) keptGapless += 1;
      }
    }

    gapless = wasAtEnd ? result.length : keptGapless;
    skipped += movedUp;
    total$.setValue(Math.max(total$.getValue() + result.length + movedUp - before.length, skipped + result.length));
    entries$.setValue(result);
    // changed entries that were not loaded may or may not have been included in the total
    if (!wasComplete && !wereLoaded) void recount();
  }

  /** Loads the entries again, from `skip` or from where the loaded entries began. */
  async function reload(limit: number, skip = skipped): Promise<void> {
    generation += 1;
    runningPage = undefined;
    const response = await request({ skip, limit });
    if (!response) return;
    const { listEntries, filteredTotal } = response.page;
    const entries = uniqBy(listEntries, 'uuid');
    // the list has become shorter
    if (skip > 0 && entries.length === 0) return reload(limit, clamp(filteredTotal - limit, 0, skip - 1));
    gapless = entries.length;
    skipped = skip;
    total$.setValue(listEntries.length < limit ? skip + entries.length : filteredTotal);
    entries$.setValue(entries);
    response.meanwhile.forEach(apply);
  }

  async function loadPage(limit: number): Promise<void> {
    const skip = Math.max(0, gapless - overlap);
    const requested = limit + gapless - skip;
    const response = await request({ skip: skipped + skip, limit: requested });
    if (!response) return;

    const { listEntries, filteredTotal } = response.page;
    const loaded = entries$.getValue();
    const known = new Set(loaded.map(({ uuid }) => uuid));
    const joined = new Set(loaded.slice(0, gapless).map(({ uuid }) => uuid));
    const fresh = uniqBy(listEntries, 'uuid').filter(({ uuid }) => !known.has(uuid));
    const isEnd = listEntries.length < requested;
    // so many entries were added or removed before the page that it no longer follows the loaded ones directly
    const hasGap = gapless > 0 && !listEntries.some(({ uuid }) => joined.has(uuid));
    if (hasGap || (fresh.length === 0 && !isEnd)) {
      await reload(loaded.length + limit);
      return;
    }

    const all = [...loaded, ...fresh];
    const firstFresh = listEntries.findIndex(({ uuid }) => !known.has(uuid));
    const isInOrder = gapless === loaded.length && !listEntries.slice(firstFresh).some(({ uuid }) => joined.has(uuid));
    const entries = isInOrder ? all : sortListEntries(all, getSorting());
    const last = listEntries.at(-1)?.uuid;
    gapless = isEnd ? entries.length : entries.findIndex(({ uuid }) => uuid === last) + 1;
    // changes among the skipped entries are not followed, but their number can be computed at the end of the list
    if (isEnd && skipped > 0) skipped = Math.max(1, filteredTotal - entries.length);
    total$.setValue(isEnd ? skipped + entries.length : Math.max(filteredTotal, skipped + entries.length));
    entries$.setValue(entries);
    response.meanwhile.forEach(apply);
  }

  /** Returns the loaded entries with others at their places. Those that belong among entries that are not loaded yet are left out. */
  function getEntriesWith(others: readonly ListEntry[]): ListEntry[] {
    const entries = entries$.getValue();
    if (others.length === 0) return entries;
    const sorting = getSorting();
    const between = others.filter((entry) => {
      const place = findPlaceInOrder(entries, entry, sorting);
      return (place > 0 || skipped === 0) && (place < gapless || isAtEnd());
    });
    return sortListEntries([...entries, ...between], sorting);
  }

  return {
    entries$: entries$.readOnly(),
    getEntriesWith,
    total$: total$.readOnly(),
    isComplete,
    isAtEnd,
    getSkipped: () => skipped,
    reload,
    /** Loads one page at a time. Calls in the meantime return the promise of the running request. */
    loadMore(limit: number): Promise<void> {
      if (!runningPage) {
        const page = loadPage(limit).finally(() => {
          if (runningPage === page) runningPage = undefined;
        });
        runningPage = page;
      }
      return runningPage;
    },
    change(changes: ChangedEntries) {
      if (pendingRequests > 0) journal.push(changes);
      apply(changes);
    },
    clear() {
      generation += 1;
      runningPage = undefined;
      gapless = 0;
      skipped = 0;
      total$.setValue(0);
      entries$.setValue([]);
    },
    destroy() {
      generation += 1;
      recount.cancel();
    },
  };
}

export type LoadedEntries = ReturnType<typeof makeLoadedEntries>;
