import { partition } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { FilterTerm, ListElement, ListEntry, Uuid } from '../../shared/records';
import { makeFilterTreeBuilder } from '../../shared/utils/filterTrees';
import { makeValueSharing } from '../../shared/utils/shareValues';
import type { EntryChanges } from '../../shell/contracts';
import { MAX_WHOLE_ENTRIES, makeCompletion } from './entriesOutOfView';
import { isAbridged, type Packed, PackedEntries } from './packedEntries';
import { isConnected } from './tree';
import { TreeRows } from './treeRows';

const PAGE_SIZE = 1000;
/** More than a screen shows. */
const FIRST_PAGE_SIZE = 250;

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  listId: number;
  selectedElement$: ReadOnlyObservableValue<ListElement>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  connected: boolean;
  /** Further conditions, read at each load. */
  getTerms?(): FilterTerm[];
  /** Whether the first entries may be shown while the others load. */
  beginsEarly?(): boolean;
  /** Whether a long list may hold less of the entries out of view, for which the caller then uses `complete` and `completeAround`. */
  mayAbridge?(): boolean;
}

export type TreeEntries = ReturnType<typeof followTreeRows>;

/** All entries inside the tree, or all outside it, in path order. Nothing is loaded or followed before the first `reload`. */
export function followTreeRows({
  $injector,
  scope,
  listId,
  selectedElement$,
  listElements$,
  connected,
  getTerms,
  beginsEarly,
  mayAbridge,
}: Options) {
  const TavrinStore = $injector.get('TavrinStore');
  const model = TavrinStore.entries({ listId });
  const makePacked = () => new PackedEntries(selectedElement$.getValue(), listElements$.getValue(), TavrinStore.getEcMap());
  const rows$ = ObservableValue<TreeRows>(TreeRows.of([], makePacked(), selectedElement$.getValue()));
  const state$ = ObservableValue.withOptions<'idle' | 'loading' | 'begun' | 'loaded' | 'failed'>('idle', { distinctUntilChanged: true });
  let latestLoad = 0;
  /** Changes that arrived during the running load, whose pages may be older. */
  let missed: EntryChanges[] | undefined;
  let terms: FilterTerm[] = [];
  const completion = makeCompletion({ load: (uuids) => model.loadViaUUID({ uuids }), getField: selectedElement$.getValue });

  const getContext = () => ({ listElements: listElements$.getValue(), elementcategories: Object.values(TavrinStore.getEcMap()) });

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
      const matching = terms.length ? model.applyFilterSync({ listEntries, filter, currentUser, ...getContext() }) : listEntries;
      merged = merged.changed(gone, matching);
    }
    return merged;
  }

  async function reload() {
    const load = ++latestLoad;
    const elementId = selectedElement$.getValue().id;
    const builder = makeFilterTreeBuilder(getContext());
    terms = getTerms?.() ?? [];
    const filter = builder.filterTree({ terms: [builder.subentryTerm({ elementId, connected }), ...terms] });
    const packed = makePacked();
    const loaded: (ListEntry | Packed)[] = [];
    const toRows = () => TreeRows.of(loaded, packed, selectedElement$.getValue());
    const known = new Set<Uuid>();
    const shareValues = makeValueSharing();
    const shownWhole = new Set<Uuid>();
    rows$.getValue().forEachHeld((entry) => isAbridged(entry) || shownWhole.add(entry.uuid));
    missed = [];
    if (state$.getValue() !== 'loaded') state$.setValue('loading');
    try {
      const isFirstLoad = state$.getValue() === 'loading' && beginsEarly?.();
      for (let [skip, limit] = [0, isFirstLoad ? FIRST_PAGE_SIZE : PAGE_SIZE]; limit > 0; ) {
        const page = await model.load({ filter, skip, limit, orderBy: [{ elementId, direction: 'asc' }] });
        if (load !== latestLoad) return;
        skip += page.length;
        const isComplete = page.length < limit;
        // Without a copy in the worker, the rest of a record would come from the server, or not at all.
        const isLong =
          loaded.length + page.length > MAX_WHOLE_ENTRIES && mayAbridge?.() && (await TavrinStore.isListAvailableOffline({ listId }));
        // one that has moved meanwhile comes again
        const added = shareValues(page.filter(({ uuid }) => !known.has(uuid)));
        const room = isLong ? MAX_WHOLE_ENTRIES - loaded.length : added.length;
        const [whole, others] = partition(added, (entry) => shownWhole.has(entry.uuid) || added.indexOf(entry) < room);
        for (const { uuid } of page) known.add(uuid);
        loaded.push(...whole, ...packed.pack(others));
        limit = isComplete ? 0 : PAGE_SIZE;
        if (isFirstLoad && limit > 0 && state$.getValue() === 'loading') {
          rows$.setValue(merge(toRows(), missed));
          state$.setValue('begun');
        }
      }
      if (!mayAbridge?.()) await completion.complete(toRows().between(0, loaded.length));
      if (load !== latestLoad) return;
    } catch (error) {
      if (load !== latestLoad) return;
      console.warn('The entries of the tree could not be loaded.', error);
      missed = undefined;
      state$.setValue('failed');
      return;
    }
    const changeSets = missed ?? [];
    missed = undefined;
    rows$.setValue(merge(toRows(), changeSets));
    state$.setValue('loaded');
  }

  function reloadIfStarted() {
    if (state$.getValue() !== 'idle') void reload();
  }

  let unshown: EntryChanges[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  function showChanges() {
    clearTimeout(timer);
    timer = undefined;
    const changeSets = unshown;
    unshown = [];
    const rows = merge(rows$.getValue(), changeSets);
    // new paths that move nothing are in what the rows hold, and cards are told by themselves
    if (rows !== rows$.getValue()) rows$.setValue(rows);
  }

  onScopeEnd(
    scope,
    model.subscribe((changes) => {
      missed?.push(changes);
      if (!['begun', 'loaded'].includes(state$.getValue())) return;
      unshown.push(changes);
      // The entry for which the others have moved comes right behind their new paths: the whole tree is shown once for both.
      const mayBeFollowed = changes.renumbered && !changes.added && !changes.changed && !changes.removed;
      if (mayBeFollowed) timer ??= setTimeout(() => scope.$apply(showChanges));
      else showChanges();
    }),
    model.onReloadNeeded(reloadIfStarted),
    selectedElement$.onChange(reloadIfStarted),
    () => {
      latestLoad++;
      clearTimeout(timer);
    },
  );
  return { rows$: rows$.readOnly(), state$: state$.readOnly(), reload, ...completion };
}

/** The same as whole entries, for maps, which draw all of them. */
export function followTreeEntries(options: Options) {
  const { rows$, ...loading } = followTreeRows(options);
  const entries$ = ObservableValue<ListEntry[]>([]);
  onScopeEnd(
    options.scope,
    rows$.onChange((rows) => entries$.setValue(rows.toEntries())),
  );
  return { ...loading, entries$: entries$.readOnly() };
}
