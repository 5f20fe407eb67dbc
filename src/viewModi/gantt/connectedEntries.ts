/** Loads the entries of the timeline's tree and keeps them up to date. Long lists keep complete records only near the view. */
import { partition } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { ListEntry, OrderTerm, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { makeValueSharing } from '../../shared/utils/entries/shareValues';
import type { EntryChanges } from '../../shell/contracts';
import { makeRemovals } from '../entryData/removals';
import { type EntryTable, makeEntryTable, type Slot } from './entryTable';
import type { GanttContext, GanttFields } from './ganttData';

const distinct = { distinctUntilChanged: true };
const PAGE_SIZE = 500;
/** Lists with more entries keep complete records only for the rows in and near the view. */
const MAX_WHOLE_ENTRIES = 500;

/** Loads all connected entries, and keeps them up to date. */
export function followConnectedEntries({ $injector, scope, list }: GanttContext, fields: GanttFields) {
  const TavrinStore = $injector.get('TavrinStore');
  const removals = makeRemovals($injector);
  const model = TavrinStore.entries({ listId: list.id });
  const { subentriesElement$, dateElement$, secondaryDateElement$, dependenciesElement$, taskData$, getFilterBuilder } = fields;
  const makeTable = () =>
    makeEntryTable({
      tree: subentriesElement$.getValue(),
      date: dateElement$.getValue(),
      secondaryDate: secondaryDateElement$.getValue(),
      dependencies: dependenciesElement$.getValue(),
      taskData: taskData$.getValue(),
    });
  /** The table is changed in place, and set again to notify the observers. */
  const entries$ = ObservableValue<EntryTable>(makeTable());
  const loadState$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
  /** Entries that change while pages are loading. They may be newer than the pages. */
  let running: { table: EntryTable; changed: Set<Uuid> } | undefined;

  async function reload() {
    const tree = subentriesElement$.getValue();
    if (!tree) return;
    const load = { table: makeTable(), changed: new Set<Uuid>() };
    running = load;
    const builder = getFilterBuilder();
    const filter = builder.filterTree({ terms: [builder.subentryTerm({ elementId: tree.id, connected: true })] });
    const orderBy: OrderTerm[] = [
      { elementId: tree.id, direction: 'asc' },
      { column: 'id', direction: 'asc' },
    ];
    const shareValues = makeValueSharing();
    loadState$.setValue('loading');
    try {
      for (let [skip, loaded] = [0, PAGE_SIZE]; loaded === PAGE_SIZE; skip += PAGE_SIZE) {
        const page = shareValues(await model.load({ filter, orderBy, skip, limit: PAGE_SIZE, loadFromCache: false }));
        if (load !== running) return;
        loaded = page.length;
        const current = page.filter(({ uuid }) => !load.changed.has(uuid));
        load.table.put(current);
        // Show the top of a long tree while the rest is loading.
        if (skip > 0 || loaded < PAGE_SIZE || entries$.getValue().getSize() > 0) continue;
        const top = makeTable();
        top.put(current);
        entries$.setValue(top);
      }
    } catch (error) {
      console.warn('The timeline could not be loaded.', error);
      if (load !== running) return;
      running = undefined;
      loadState$.setValue('failed');
      return;
    }
    running = undefined;
    entries$.setValue(load.table);
    loadState$.setValue('loaded');
  }

  function merge(table: EntryTable, { added, changed, removed, deleted }: EntryChanges) {
    const arrived = [...(changed ?? []), ...(added ?? [])];
    const isConnected = (entry: ListEntry) => !entry.deprecated_at && getEntryValue(entry, subentriesElement$.getValue(), 'connected');
    const [present, gone] = partition(arrived, isConnected);
    table.put(present);
    removals.noteChanged(gone);
    removals.noteGone(removed ?? []);
    for (const { uuid } of [...gone, ...(removed ?? []), ...(deleted ?? [])]) table.remove(uuid);
    return [...arrived, ...(removed ?? []), ...(deleted ?? [])].map(({ uuid }) => uuid);
  }

  function showChosenFields() {
    const table = entries$.getValue();
    if (running || !table.isWhole()) return void reload();
    const next = makeTable();
    next.put([...table.getSlots()].flatMap((slot) => table.getRecord(slot) ?? []));
    entries$.setValue(next);
  }

  onScopeEnd(
    scope,
    model.subscribe((changes) => {
      if (running) for (const uuid of merge(running.table, changes)) running.changed.add(uuid);
      const table = entries$.getValue();
      if (loadState$.getValue() !== 'loaded' && table.getSize() === 0) return;
      merge(table, changes);
      entries$.setValue(table);
    }),
    model.onReloadNeeded(() => void reload()),
    computed(scope, [subentriesElement$], (tree) => tree?.uuid, distinct).stream(() => void reload()),
    computed(
      scope,
      [dateElement$, secondaryDateElement$, dependenciesElement$, taskData$],
      (date, secondaryDate, dependencies, taskData) =>
        [date?.uuid, secondaryDate?.uuid, dependencies?.uuid, taskData?.listElementKey, taskData?.done?.id].join(),
      distinct,
    ).onChange(showChosenFields),
    () => {
      running = undefined;
    },
  );
  /** Counts up whenever complete records or links have been loaded. */
  const arrivals$ = ObservableValue(0);

  const findRecord = (uuid: Uuid): ListEntry | undefined => entries$.getValue().getRecord(entries$.getValue().find(uuid));

  const awaited = new Map<Uuid, Promise<boolean>>();
  async function loadRecords(uuids: Uuid[]): Promise<boolean> {
    try {
      const records = await model.loadViaUUID({ uuids });
      const hasArrived = entries$.getValue().addRecords(records) > 0;
      if (hasArrived) arrivals$.setValue(arrivals$.getValue() + 1);
      // after the records are drawn
      setTimeout(() => makeValueSharing()(records));
      return hasArrived;
    } finally {
      for (const uuid of uuids) awaited.delete(uuid);
    }
  }
  /** Resolves once the records are loaded, as far as they are available. Returns whether any has been loaded. */
  async function complete(uuids: readonly Uuid[]): Promise<boolean> {
    const missing = uuids.filter((uuid) => !findRecord(uuid));
    const unasked = missing.filter((uuid) => !awaited.has(uuid));
    const request = unasked.length > 0 ? loadRecords(unasked) : undefined;
    if (request) for (const uuid of unasked) awaited.set(uuid, request);
    const results = await Promise.all(new Set(missing.map((uuid) => awaited.get(uuid))));
    return results.includes(true);
  }
  /** Loads the links of entries outside the tree. A cycle that runs through them could not be found otherwise. */
  async function loadLinksOfOthers() {
    const table = entries$.getValue();
    const requested = new Set<Uuid>();
    const findNotRequested = () => table.findTargetsOutside().filter((uuid) => !requested.has(uuid));
    for (let uuids = findNotRequested(); uuids.length > 0; uuids = findNotRequested()) {
      for (const uuid of uuids) requested.add(uuid);
      table.putLinksOfOthers(await model.loadViaUUID({ uuids }));
      arrivals$.setValue(arrivals$.getValue() + 1);
    }
  }
  /** Drops all but these records of a long list, if the others can be loaded again without the server. `findKept` may return undefined. */
  async function keepRecords(findKept: () => ReadonlySet<Slot> | undefined) {
    const isLong = () => loadState$.getValue() === 'loaded' && entries$.getValue().getSize() > MAX_WHOLE_ENTRIES;
    if (!isLong() || !(await TavrinStore.isListAvailableOffline({ listId: list.id }))) return;
    // A pending response may be older than a change that came with its record.
    const kept = isLong() && awaited.size === 0 ? findKept() : undefined;
    if (kept) entries$.getValue().keepRecords(kept);
  }

  return {
    entries$,
    loadState$,
    reload,
    arrivals$: arrivals$.readOnly(),
    findRecord,
    complete,
    loadLinksOfOthers,
    keepRecords,
    isRemovedByUser: removals.isRemovedByUser,
  };
}
