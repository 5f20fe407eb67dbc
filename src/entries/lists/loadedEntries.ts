import { clamp, debounce, isEqual, partition, uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import type { ListEntry, Uuid } from '../../shared/records';
import { type EntrySortingHandler, findPlaceInOrder, sortListEntries } from '../../shared/utils/entries/sorting';

export interface EntryPage {
  listEntries: ListEntry[];
  /** How many entries there are, loaded or not. */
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
  /** The order in which the store gives them. */
  getSorting(): EntrySortingHandler;
  /** Those that the filter of their list lets through. */
  filter(listId: number, entries: ListEntry[]): ListEntry[];
}

/** A page is asked for together with so many entries before it: they tell whether it fits on. */
const overlap = 10;
/** From so many on, sorting everything anew is faster than finding each one's place. */
const manyAtOnce = 100;
const recountMilliseconds = 200;

const keysOf = (entry: ListEntry, { functions }: EntrySortingHandler) => functions.map((getKey) => getKey(entry));

/**
 * The entries of a view that are here already: pages of the store from the start on, and among them whatever changes
 * meanwhile. What is loaded before `gapless` has no gap; behind it may stand entries that came as changes, before their page.
 * After a far jump the pages begin at `skipped` instead, so that nobody waits for all the entries on the way there.
 * Changes that come while the store answers are applied to its answer again, which may be older than they are.
 */
export function makeLoadedEntries({ load, getSorting, filter }: Options) {
  const entries$ = ObservableValue<ListEntry[]>([]);
  const total$ = ObservableValue(0);
  let gapless = 0;
  /** How many entries stand before the first loaded one. It changes before `entries$` tells. */
  let skipped = 0;
  /** Answers to questions from before the last reload are dropped. */
  let generation = 0;
  let runningPage: Promise<void> | undefined;
  let openQuestions = 0;
  let journal: ChangedEntries[] = [];

  const isAtEnd = () => gapless === entries$.getValue().length && skipped + gapless >= total$.getValue();
  const isComplete = () => skipped === 0 && isAtEnd();

  /** The answer, and what has changed since the question. Nothing when nobody waits for it any more. */
  async function ask(range: { skip: number; limit: number }): Promise<{ page: EntryPage; meanwhile: ChangedEntries[] } | undefined> {
    const asked = generation;
    const known = journal.length;
    openQuestions += 1;
    try {
      const page = await load(range);
      return asked === generation ? { page, meanwhile: journal.slice(known) } : undefined;
    } finally {
      openQuestions -= 1;
      if (openQuestions === 0) journal = [];
    }
  }

  const recount = debounce(async () => {
    const answer = await ask({ skip: 0, limit: 1 }).catch(() => undefined); // the next change counts again
    if (!answer || isComplete()) return;
    if (answer.meanwhile.length > 0) recount();
    else total$.setValue(Math.max(answer.page.filteredTotal, skipped + entries$.getValue().length));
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
    // what sorts before the first loaded entry belongs to the skipped ones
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
    // others may have been counted or not
    if (!wasComplete && !wereLoaded) recount();
  }

  /** Begins anew: at `skip`, or where the loaded entries began. */
  async function reload(limit: number, skip = skipped): Promise<void> {
    generation += 1;
    runningPage = undefined;
    const answer = await ask({ skip, limit });
    if (!answer) return;
    const { listEntries, filteredTotal } = answer.page;
    const entries = uniqBy(listEntries, 'uuid');
    // the list has shrunk
    if (skip > 0 && entries.length === 0) return reload(limit, clamp(filteredTotal - limit, 0, skip - 1));
    gapless = entries.length;
    skipped = skip;
    total$.setValue(listEntries.length < limit ? skip + entries.length : filteredTotal);
    entries$.setValue(entries);
    answer.meanwhile.forEach(apply);
  }

  async function loadPage(limit: number): Promise<void> {
    const skip = Math.max(0, gapless - overlap);
    const asked = limit + gapless - skip;
    const answer = await ask({ skip: skipped + skip, limit: asked });
    if (!answer) return;

    const { listEntries, filteredTotal } = answer.page;
    const loaded = entries$.getValue();
    const known = new Set(loaded.map(({ uuid }) => uuid));
    const joined = new Set(loaded.slice(0, gapless).map(({ uuid }) => uuid));
    const fresh = uniqBy(listEntries, 'uuid').filter(({ uuid }) => !known.has(uuid));
    const isEnd = listEntries.length < asked;
    // so much has come or gone before the page that something is missing between
    const isTorn = gapless > 0 && !listEntries.some(({ uuid }) => joined.has(uuid));
    if (isTorn || (fresh.length === 0 && !isEnd)) {
      await reload(loaded.length + limit);
      return;
    }

    const all = [...loaded, ...fresh];
    const firstFresh = listEntries.findIndex(({ uuid }) => !known.has(uuid));
    const isInOrder = gapless === loaded.length && !listEntries.slice(firstFresh).some(({ uuid }) => joined.has(uuid));
    const entries = isInOrder ? all : sortListEntries(all, getSorting());
    const last = listEntries.at(-1)?.uuid;
    gapless = isEnd ? entries.length : entries.findIndex(({ uuid }) => uuid === last) + 1;
    // changes among the skipped entries are not followed: at the end their number is known again
    if (isEnd && skipped > 0) skipped = Math.max(1, filteredTotal - entries.length);
    total$.setValue(isEnd ? skipped + entries.length : Math.max(filteredTotal, skipped + entries.length));
    entries$.setValue(entries);
    answer.meanwhile.forEach(apply);
  }

  return {
    entries$: entries$.readOnly(),
    total$: total$.readOnly(),
    isComplete,
    isAtEnd,
    getSkipped: () => skipped,
    reload,
    /** One page at a time: whoever asks meanwhile waits for the same one. */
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
      if (openQuestions > 0) journal.push(changes);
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
