import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { FilterTerm, ListElement, ListEntry, Uuid } from '../../shared/records';
import { makeValueSharing } from '../../shared/utils/entries/shareValues';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import type { EntryChanges } from '../../shell/contracts';

const PAGE_SIZE = 1000;
/** More entries than fit on a screen. */
const FIRST_PAGE_SIZE = 250;

export interface TreeSource {
  $injector: Injector;
  scope: angular.IScope;
  listId: number;
  selectedElement$: ReadOnlyObservableValue<ListElement>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
}

interface TreeLoad {
  /** Further conditions. */
  terms?: FilterTerm[];
  /** Receives the next entries. No entry is passed twice. */
  add(entries: ListEntry[], isLast: boolean): void | Promise<void>;
  /** Shows the added entries. `changeSets` arrived during the load, and may be newer than its pages. */
  show(changeSets: EntryChanges[]): void;
}

interface Options extends TreeSource {
  connected: boolean;
  /** Returns whether to show the first entries while the others are loading. */
  beginsEarly?(): boolean;
  beginLoad(): TreeLoad;
  /** Called for each change after the entries are shown. */
  onChange(changes: EntryChanges): void;
}

/** Loads all entries in a tree, or all outside it, in path order. Loads and subscribes only after the first `reload`. */
export function makeTreeLoading(options: Options) {
  const { $injector, scope, listId, selectedElement$, listElements$, connected, beginsEarly, beginLoad, onChange } = options;
  const TavrinStore = $injector.get('TavrinStore');
  const model = TavrinStore.entries({ listId });
  const state$ = ObservableValue.withOptions<'idle' | 'loading' | 'begun' | 'loaded' | 'failed'>('idle', { distinctUntilChanged: true });
  let latestLoad = 0;
  let missed: EntryChanges[] | undefined;

  const getFilterContext = () => ({ listElements: listElements$.getValue(), elementcategories: Object.values(TavrinStore.getEcMap()) });

  async function reload() {
    const load = ++latestLoad;
    const elementId = selectedElement$.getValue().id;
    const { terms = [], add, show } = beginLoad();
    const builder = makeFilterTreeBuilder(getFilterContext());
    const filter = builder.filterTree({ terms: [builder.subentryTerm({ elementId, connected }), ...terms] });
    const known = new Set<Uuid>();
    const shareValues = makeValueSharing();
    missed = [];
    if (state$.getValue() !== 'loaded') state$.setValue('loading');
    try {
      const isFirstLoad = state$.getValue() === 'loading' && beginsEarly?.();
      for (let [skip, limit] = [0, isFirstLoad ? FIRST_PAGE_SIZE : PAGE_SIZE]; limit > 0; ) {
        // Request one entry more than needed, to know whether others follow without loading an empty page.
        const found = await model.load({ filter, skip, limit: limit + 1, orderBy: [{ elementId, direction: 'asc' }] });
        if (load !== latestLoad) return;
        const page = found.slice(0, limit);
        skip += limit;
        limit = found.length > page.length ? PAGE_SIZE : 0;
        // an entry that was moved meanwhile can occur twice
        const entries = shareValues(page.filter(({ uuid }) => !known.has(uuid)));
        for (const { uuid } of entries) known.add(uuid);
        await add(entries, limit === 0);
        if (load !== latestLoad) return;
        if (isFirstLoad && limit > 0 && state$.getValue() === 'loading') {
          show(missed);
          state$.setValue('begun');
        }
      }
    } catch (error) {
      if (load !== latestLoad) return;
      console.warn('The entries of the tree could not be loaded.', error);
      missed = undefined;
      state$.setValue('failed');
      return;
    }
    const changeSets = missed;
    missed = undefined;
    show(changeSets);
    state$.setValue('loaded');
  }

  function reloadIfStarted() {
    if (state$.getValue() !== 'idle') void reload();
  }

  onScopeEnd(
    scope,
    model.subscribe((changes) => {
      missed?.push(changes);
      if (['begun', 'loaded'].includes(state$.getValue())) onChange(changes);
    }),
    model.onReloadNeeded(reloadIfStarted),
    selectedElement$.onChange(reloadIfStarted),
    () => latestLoad++,
  );
  return { model, state$: state$.readOnly(), reload, getFilterContext };
}
