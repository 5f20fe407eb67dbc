import { debounce } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { ListElement } from '../../shared/records';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import type { TavrinStore } from '../../shell/contracts';

const DELAY_MS = 500;

interface Options {
  scope: angular.IScope;
  TavrinStore: TavrinStore;
  listId: number;
  count(entries: ReturnType<TavrinStore['entries']>): PromiseLike<{ filteredTotal: number }>;
  /** The observables, besides the entries, on which the count depends. */
  sources: readonly ReadOnlyObservableValue<unknown>[];
}

/** Counts the entries outside a tree or map. Without this number, users would think that those entries are lost. */
export function followUnconnectedCount({ scope, TavrinStore, listId, count, sources }: Options): ReadOnlyObservableValue<number> {
  const entries = TavrinStore.entries({ listId });
  const count$ = ObservableValue(0);
  let latestRequest = 0;
  async function recount() {
    const request = ++latestRequest;
    try {
      const { filteredTotal } = await count(entries);
      if (request === latestRequest) count$.setValue(filteredTotal);
    } catch {
      // keep the previous number
    }
  }
  const recountSoon = debounce(() => void recount(), DELAY_MS);
  onScopeEnd(
    scope,
    entries.subscribe(recountSoon),
    ObservableValue.onChange(sources, recountSoon),
    recountSoon.cancel,
    () => latestRequest++,
  );
  recountSoon();
  return count$;
}

interface TreeOptions extends Omit<Options, 'count' | 'sources'> {
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  subentriesElement$: ReadOnlyObservableValue<ListElement | undefined>;
}

/** Counts the unconnected entries of a view that is built from a Subentries field. */
export function followUnconnectedCountOfTree({ listElements$, subentriesElement$, ...options }: TreeOptions) {
  const elementcategories = Object.values(options.TavrinStore.getEcMap());
  return followUnconnectedCount({
    ...options,
    sources: [subentriesElement$],
    async count(entries) {
      const tree = subentriesElement$.getValue();
      if (!tree) return { filteredTotal: 0 };
      const builder = makeFilterTreeBuilder({ listElements: listElements$.getValue(), elementcategories });
      return entries.count({ filter: builder.filterTree({ terms: [builder.subentryTerm({ elementId: tree.id, connected: false })] }) });
    },
  });
}
