import { uniqBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { FilterTerm, ListElement, ListEntry } from '../../shared/records';
import { makeFilterTreeBuilder } from '../../shared/utils/filterTrees';
import { renumberInPlace } from '../../shared/utils/renumbering';
import { makeValueSharing } from '../../shared/utils/shareValues';
import type { EntryChanges } from '../../shell/contracts';
import { isAbridged, MAX_WHOLE_ENTRIES, makeAbridging, makeCompletion } from './entriesOutOfView';
import { isConnected, sortByPath } from './tree';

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

export type TreeEntries = ReturnType<typeof followTreeEntries>;

/** All entries inside the tree, or all outside it, in path order. Nothing is loaded or followed before the first `reload`. */
export function followTreeEntries({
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
  const entries$ = ObservableValue<ListEntry[]>([]);
  const state$ = ObservableValue.withOptions<'idle' | 'loading' | 'begun' | 'loaded' | 'failed'>('idle', { distinctUntilChanged: true });
  let latestLoad = 0;
  /** Changes that arrived during the running load, whose pages may be older. */
  let missed: EntryChanges[] | undefined;
  let terms: FilterTerm[] = [];
  const completion = makeCompletion({ load: (uuids) => model.loadViaUUID({ uuids }), getField: selectedElement$.getValue });

  const getContext = () => ({ listElements: listElements$.getValue(), elementcategories: Object.values(TavrinStore.getEcMap()) });

  function merge(entries: readonly ListEntry[], changeSets: EntryChanges[]) {
    const field = selectedElement$.getValue();
    const { currentUser } = $injector.get('AuthenticationService');
    let merged = entries;
    for (const { added, changed, removed, renumbered } of changeSets) {
      if (renumbered) renumberInPlace(merged, renumbered);
      const touched = new Map([...(added ?? []), ...(changed ?? [])].map((entry) => [entry.uuid, entry]));
      const gone = new Set([...touched.keys(), ...(removed ?? []).map(({ uuid }) => uuid)]);
      if (gone.size === 0) continue;
      for (const { uuid } of removed ?? []) touched.delete(uuid);
      const listEntries = [...touched.values()].filter((entry) => !entry.deprecated_at && isConnected(entry, field) === connected);
      const filter = { AND: { TERMS: terms } };
      const matching = terms.length ? model.applyFilterSync({ listEntries, filter, currentUser, ...getContext() }) : listEntries;
      merged = [...merged.filter(({ uuid }) => !gone.has(uuid)), ...matching];
    }
    return sortByPath(merged, field);
  }

  async function reload() {
    const load = ++latestLoad;
    const elementId = selectedElement$.getValue().id;
    const builder = makeFilterTreeBuilder(getContext());
    terms = getTerms?.() ?? [];
    const filter = builder.filterTree({ terms: [builder.subentryTerm({ elementId, connected }), ...terms] });
    const loaded: ListEntry[] = [];
    const shareValues = makeValueSharing();
    const shownWhole = new Set(entries$.getValue().flatMap((entry) => (isAbridged(entry) ? [] : entry.uuid)));
    const abridge = makeAbridging(selectedElement$.getValue(), listElements$.getValue(), TavrinStore.getEcMap());
    missed = [];
    if (state$.getValue() !== 'loaded') state$.setValue('loading');
    try {
      const isFirstLoad = state$.getValue() === 'loading' && beginsEarly?.();
      for (let limit = isFirstLoad ? FIRST_PAGE_SIZE : PAGE_SIZE; limit > 0; ) {
        const page = await model.load({ filter, skip: loaded.length, limit, orderBy: [{ elementId, direction: 'asc' }] });
        if (load !== latestLoad) return;
        // Without a copy in the worker, the rest of a record would come from the server, or not at all.
        const isLong = loaded.length >= MAX_WHOLE_ENTRIES && mayAbridge?.() && (await TavrinStore.isListAvailableOffline({ listId }));
        loaded.push(...shareValues(isLong ? page.map((entry) => (shownWhole.has(entry.uuid) ? entry : abridge(entry))) : page));
        limit = page.length < limit ? 0 : PAGE_SIZE;
        if (isFirstLoad && limit > 0 && state$.getValue() === 'loading') {
          entries$.setValue(merge(uniqBy(loaded, 'uuid'), missed));
          state$.setValue('begun');
        }
      }
      if (!mayAbridge?.()) await completion.complete(loaded);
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
    entries$.setValue(merge(uniqBy(loaded, 'uuid'), changeSets));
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
    if (changeSets.length > 0) entries$.setValue(merge(entries$.getValue(), changeSets));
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
  return { entries$: entries$.readOnly(), state$: state$.readOnly(), reload, ...completion };
}
