import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { ListEntry, Uuid } from '../../shared/records';
import { renumberInPlace } from '../../shared/utils/entries/renumbering';
import type { EntriesModel, EntryChanges } from '../../shell/contracts';
import { makePacker } from '../packing/packedRecords';

/** Large, because every page is a round trip to the data SDK, and nothing is shown before the last one. */
const PAGE_SIZE = 5000;
/** Fewer new records are not packed. */
const FEWEST_TO_PACK = 100;

/** Sets new paths in the entries themselves, because copying them would be too slow. */
function applyChanges(entries: readonly ListEntry[], { added, changed, removed, renumbered }: EntryChanges) {
  if (renumbered) renumberInPlace(entries, renumbered);
  const touched = new Map<Uuid, ListEntry | undefined>(removed?.map(({ uuid }) => [uuid, undefined]));
  for (const entry of [...(added ?? []), ...(changed ?? [])]) if (!touched.has(entry.uuid)) touched.set(entry.uuid, entry);
  const latest = [...touched.values()].filter((entry) => entry !== undefined);
  const others = entries.filter(({ uuid }) => !touched.has(uuid));
  const live = [...latest, ...others].filter((entry) => !entry.deprecated_at);
  return live.sort((one, other) => (one.id ?? Infinity) - (other.id ?? Infinity) || 0);
}

/** Loads all entries of a list page by page, and keeps them up to date. */
export function followAllEntries(scope: angular.IScope, model: EntriesModel) {
  const listEntries$ = ObservableValue<ListEntry[]>([]);
  const loadState$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
  /** Changes that arrive while loading, since the pages may be older. */
  let collected: EntryChanges[] | undefined;
  /** True if new paths were set in the entries, possibly while these were being packed. */
  let isRenumbered = false;

  /** Saves memory for long lists. */
  const packer = makePacker({
    fewest: FEWEST_TO_PACK,
    getRecords() {
      isRenumbered = false;
      return listEntries$.getValue();
    },
    replace(packed) {
      if (!isRenumbered) listEntries$.setValue(listEntries$.getValue().map((entry) => packed.get(entry) ?? entry));
    },
  });

  async function load() {
    const changes: EntryChanges[] = [];
    collected = changes;
    const entries: ListEntry[] = [];
    try {
      for (let skip = 0; skip === entries.length; skip += PAGE_SIZE) {
        const page = await model.load({ skip, limit: PAGE_SIZE, loadFromCache: false });
        if (collected !== changes) return;
        entries.push(...page);
      }
      listEntries$.setValue(changes.reduce(applyChanges, uniqBy(entries, 'uuid')));
      loadState$.setValue('loaded');
      packer.pack();
    } catch (error) {
      if (collected !== changes) return;
      console.warn('The entries of the list could not be loaded.', error);
      loadState$.setValue('failed');
    }
    collected = undefined;
  }

  let timer: ReturnType<typeof setTimeout> | undefined;
  function onChange(changes: EntryChanges) {
    collected?.push(changes);
    const { added, changed, removed, renumbered } = changes;
    if (renumbered) isRenumbered = true;
    const entries = applyChanges(listEntries$.getValue(), changes);
    clearTimeout(timer);
    // The moved entry itself is usually reported right after the new paths of the others. Wait for it, to compute everything only once.
    if (renumbered && !added && !changed && !removed) {
      timer = setTimeout(() => scope.$apply(() => listEntries$.setValue([...listEntries$.getValue()])));
      return;
    }
    listEntries$.setValue(entries);
    packer.pack();
  }

  onScopeEnd(scope, model.subscribe(onChange), model.onReloadNeeded(load), () => {
    collected = undefined;
    packer.end();
    clearTimeout(timer);
  });
  void load();
  return { listEntries$: listEntries$.readOnly(), loadState$: loadState$.readOnly(), reload: load };
}
