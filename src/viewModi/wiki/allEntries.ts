import { sortBy, uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { ListEntry } from '../../shared/records';
import { makeValueSharing } from '../../shared/utils/shareValues';
import type { EntriesModel, EntryChanges } from '../../shell/contracts';

/** Every page costs a trip to the data SDK, and nothing shows before the last one. */
const PAGE_SIZE = 5000;
/** Enough to draw the screen. */
const SHARING_DELAY = 500;

function applyChanges(entries: ListEntry[], { added, changed, removed }: EntryChanges) {
  const removedUuids = new Set(removed?.map(({ uuid }) => uuid));
  const united = uniqBy([...(added ?? []), ...(changed ?? []), ...entries], 'uuid');
  return sortBy(
    united.filter(({ uuid, deprecated_at }) => !deprecated_at && !removedUuids.has(uuid)),
    'id',
  );
}

/** Loads all entries of a list page by page, and keeps them up to date. */
export function followAllEntries(scope: angular.IScope, model: EntriesModel) {
  const listEntries$ = ObservableValue<ListEntry[]>([]);
  const loadState$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
  /** The changes that arrive during the running load, whose pages may be older. */
  let collected: EntryChanges[] | undefined;

  async function load() {
    const changes: EntryChanges[] = [];
    collected = changes;
    const entries: ListEntry[] = [];
    const shareValues = makeValueSharing();
    try {
      for (let skip = 0; skip === entries.length; skip += PAGE_SIZE) {
        const page = await model.load({ skip, limit: PAGE_SIZE, loadFromCache: false });
        if (collected !== changes) return;
        entries.push(...page);
        // The last page is shown first.
        if (page.length < PAGE_SIZE) setTimeout(() => shareValues(page), SHARING_DELAY);
        else shareValues(page);
      }
      listEntries$.setValue(changes.reduce(applyChanges, uniqBy(entries, 'uuid')));
      loadState$.setValue('loaded');
    } catch (error) {
      if (collected !== changes) return;
      console.warn('The entries of the list could not be loaded.', error);
      loadState$.setValue('failed');
    }
    collected = undefined;
  }

  onScopeEnd(
    scope,
    model.subscribe((changes) => {
      collected?.push(changes);
      listEntries$.setValue(applyChanges(listEntries$.getValue(), changes));
    }),
    model.onReloadNeeded(load),
    () => {
      collected = undefined;
    },
  );
  void load();
  return { listEntries$: listEntries$.readOnly(), loadState$: loadState$.readOnly(), reload: load };
}
