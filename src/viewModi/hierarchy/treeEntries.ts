import { partition } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { FilterTerm, ListEntry, Uuid } from '../../shared/records';
import type { EntryChanges } from '../../shell/contracts';
import { isConnected } from '../entryData/tree';
import { makeTreeLoading, type TreeSource } from '../entryData/treeLoading';
import { FIRST_WHOLE_ENTRIES, MAX_WHOLE_ENTRIES, makeCompletion } from './entriesOutOfView';
import { isAbridged, type Packed, PackedEntries } from './packedEntries';
import { TreeRows } from './treeRows';

interface Options extends TreeSource {
  connected: boolean;
  /** Returns further conditions. Called for each load. */
  getTerms?(): FilterTerm[];
  /** Returns whether to show the first entries while the others are loading. */
  beginsEarly?(): boolean;
  /** Returns whether a long list may keep abridged records out of view. The caller then uses `complete` and `completeAround`. */
  mayAbridge?(): boolean;
}

export type TreeEntries = ReturnType<typeof followTreeRows>;

/** Follows all entries in the tree, or all outside it, in path order. Loads and subscribes only after the first `reload`. */
export function followTreeRows({ connected, getTerms, beginsEarly, mayAbridge, ...source }: Options) {
  const { $injector, scope, listId, selectedElement$, listElements$ } = source;
  const TavrinStore = $injector.get('TavrinStore');
  const makePacked = () => new PackedEntries(selectedElement$.getValue(), listElements$.getValue(), TavrinStore.getEcMap());
  const rows$ = ObservableValue<TreeRows>(TreeRows.of([], makePacked(), selectedElement$.getValue()));
  let terms: FilterTerm[] = [];
  const { model, state$, reload, getFilterContext } = makeTreeLoading({ ...source, connected, beginsEarly, beginLoad, onChange });
  const completion = makeCompletion({ load: (uuids) => model.loadViaUUID({ uuids }), getField: selectedElement$.getValue });

  function merge(rows: TreeRows, changeSets: EntryChanges[]): TreeRows {
    const field = selectedElement$.getValue();
    const { currentUser } = $injector.get('AuthenticationService');
    let merged = rows;
    for (const { added, changed, removed, renumbered } of changeSets) {
      if (renumbered) merged = merged.renumbered(renumbered);
      const touched = new Map([...(added ?? []), ...(changed ?? [])].map((entry) => [entry.uuid, entry]));
      const gone = new Set([...touched.keys(), ...(removed ?? []).map(({ uuid }) => uuid)]);
      if (gone.size === 0) continue;
      for (const { uuid } of removed ?? []) touched.delete(uuid);
      const listEntries = [...touched.values()].filter((entry) => !entry.deprecated_at && isConnected(entry, field) === connected);
      const filter = { AND: { TERMS: terms } };
      const matching = terms.length ? model.applyFilterSync({ listEntries, filter, currentUser, ...getFilterContext() }) : listEntries;
      merged = merged.changed(gone, matching);
    }
    return merged;
  }

  function beginLoad() {
    terms = getTerms?.() ?? [];
    const packed = makePacked();
    const loaded: (ListEntry | Packed)[] = [];
    const toRows = () => TreeRows.of(loaded, packed, selectedElement$.getValue());
    const shownWhole = new Set<Uuid>();
    rows$.getValue().forEachHeld((entry) => isAbridged(entry) || shownWhole.add(entry.uuid));
    return {
      terms,
      async add(entries: ListEntry[], isLast: boolean) {
        // Without a copy in the worker, the rest of a record would have to come from the server, which may be out of reach.
        const isLong =
          loaded.length + entries.length > MAX_WHOLE_ENTRIES && mayAbridge?.() && (await TavrinStore.isListAvailableOffline({ listId }));
        const room = isLong ? FIRST_WHOLE_ENTRIES - loaded.length : entries.length;
        const [whole, others] = partition(entries, (entry) => shownWhole.has(entry.uuid) || entries.indexOf(entry) < room);
        loaded.push(...whole, ...packed.pack(others));
        if (isLast && !mayAbridge?.()) await completion.complete(toRows().between(0, loaded.length));
      },
      show: (changeSets: EntryChanges[]) => rows$.setValue(merge(toRows(), changeSets)),
    };
  }

  let unshown: EntryChanges[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  function showChanges() {
    clearTimeout(timer);
    timer = undefined;
    const changeSets = unshown;
    unshown = [];
    const rows = merge(rows$.getValue(), changeSets);
    // new paths that change no order are already written into the rows, and the cards are notified separately
    if (rows !== rows$.getValue()) rows$.setValue(rows);
  }

  function onChange(changes: EntryChanges) {
    unshown.push(changes);
    // The moved entry itself is usually reported right after the new paths of the others. Wait for it, to redraw the tree only once.
    const mayBeFollowed = changes.renumbered && !changes.added && !changes.changed && !changes.removed;
    if (mayBeFollowed) timer ??= setTimeout(() => scope.$apply(showChanges));
    else showChanges();
  }

  onScopeEnd(scope, () => clearTimeout(timer));
  return { rows$: rows$.readOnly(), state$, reload, ...completion };
}
