/** Loads the linked entries, and keeps them up to date until the scope ends. */
import { unionBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { FilterTree, ListEntry, OrderTerm, ReferencedEntry, Uuid } from '../../shared/records';
import { withRenumbered } from '../../shared/utils/entries/renumbering';
import type { EntriesModel, EntryChanges } from '../../shell/contracts';

interface LinkedEntries<Entry> {
  entries$: ReadOnlyObservableValue<Entry[]>;
  /** True until the first load has ended. */
  isLoading$: ReadOnlyObservableValue<boolean>;
  /** Whether the last load has failed. The entries that were loaded before are kept. */
  hasFailed$: ReadOnlyObservableValue<boolean>;
  reload(): void;
}

/**
 * Follows the full records of references, in the same order. Entries that cannot be loaded are shown with their short reference
 * record.
 */
export function followReferencedEntries(
  scope: angular.IScope,
  model: EntriesModel,
  references$: ReadOnlyObservableValue<readonly ReferencedEntry[]>,
): LinkedEntries<ListEntry | ReferencedEntry> {
  const entries$ = ObservableValue<(ListEntry | ReferencedEntry)[]>([]);
  const isLoading$ = ObservableValue(true);
  const hasFailed$ = ObservableValue(false);
  const records = new Map<Uuid, ListEntry>();
  /**
   * Entries that have been requested, whether the request has succeeded or not. A card reads its entry only once, so it is shown
   * after the response.
   */
  const requested = new Set<Uuid>();
  let latestRequest = 0;

  function show() {
    const ready = references$.getValue().filter(({ uuid }) => requested.has(uuid));
    entries$.setValue(ready.map((reference) => records.get(reference.uuid) ?? reference));
  }

  async function refresh() {
    const request = ++latestRequest;
    const uuids = references$.getValue().flatMap(({ uuid }) => (requested.has(uuid) ? [] : uuid));
    if (uuids.length > 0) {
      show();
      const loaded = await model.loadViaUUID({ uuids, allowDeprecated: true }).catch(console.warn);
      if (request !== latestRequest) return;
      // A change that arrived in the meantime is newer than the response.
      for (const entry of loaded ?? []) if (!records.has(entry.uuid)) records.set(entry.uuid, entry);
      for (const uuid of uuids) requested.add(uuid);
      hasFailed$.setValue(!loaded);
    }
    for (const uuid of requested) {
      if (references$.getValue().some((reference) => reference.uuid === uuid)) continue;
      requested.delete(uuid);
      records.delete(uuid);
    }
    if (requested.size === 0) hasFailed$.setValue(false);
    show();
    isLoading$.setValue(false);
  }

  function reload() {
    records.clear();
    requested.clear();
    void refresh();
  }

  function onChanges(changes: EntryChanges) {
    const { added, changed, removed } = withRenumbered(changes, records.values());
    const wanted = new Set(references$.getValue().map(({ uuid }) => uuid));
    const entries = [...(added ?? []), ...(changed ?? []), ...(removed ?? [])].filter(({ uuid }) => wanted.has(uuid));
    for (const entry of entries) records.set(entry.uuid, entry);
    if (entries.length > 0) show();
  }

  onScopeEnd(scope, model.subscribe(onChanges), model.onReloadNeeded(reload), references$.stream(refresh), () => latestRequest++);
  return { entries$, isLoading$, hasFailed$, reload };
}

export interface EntryQuery {
  filter: FilterTree;
  orderBy?: OrderTerm[];
  /** Tests the same condition as the filter, for entries that change. */
  matches(entry: ListEntry): boolean;
}

const PAGE_SIZE = 500;

/** Follows all entries of a list that match a query, except archived ones. */
export function followMatchingEntries(
  scope: angular.IScope,
  model: EntriesModel,
  query$: ReadOnlyObservableValue<EntryQuery>,
): LinkedEntries<ListEntry> {
  const entries$ = ObservableValue<ListEntry[]>([]);
  const isLoading$ = ObservableValue(true);
  const hasFailed$ = ObservableValue(false);
  /** Changes during the current load, whose response may be older. */
  let changesDuringLoad: EntryChanges[] | undefined;

  function applyChanges(entries: ListEntry[], changes: EntryChanges) {
    const { added, changed, removed, deleted } = withRenumbered(changes, entries);
    const latest = new Map([...(changed ?? []), ...(added ?? [])].map((entry) => [entry.uuid, entry]));
    const gone = new Set([...(removed ?? []), ...(deleted ?? [])].map(({ uuid }) => uuid));
    const kept = unionBy(entries, [...latest.values()], 'uuid')
      .map((entry) => latest.get(entry.uuid) ?? entry)
      .filter((entry) => !gone.has(entry.uuid) && !entry.deprecated_at && query$.getValue().matches(entry));
    return kept.length === entries.length && kept.every((entry, index) => entry === entries[index]) ? entries : kept;
  }

  async function loadAll() {
    const { filter, orderBy } = query$.getValue();
    const entries: ListEntry[] = [];
    let page: ListEntry[];
    do {
      page = await model.load({ filter, orderBy, skip: entries.length, limit: PAGE_SIZE });
      entries.push(...page);
    } while (page.length === PAGE_SIZE);
    return entries;
  }

  async function reload() {
    const changes: EntryChanges[] = [];
    changesDuringLoad = changes;
    const loaded = await loadAll().catch(console.warn);
    if (changesDuringLoad !== changes) return;
    changesDuringLoad = undefined;
    // The filter only preselects: it may also match the entry itself.
    if (loaded) entries$.setValue([{}, ...changes].reduce(applyChanges, loaded));
    hasFailed$.setValue(!loaded);
    isLoading$.setValue(false);
  }

  function onChanges(changes: EntryChanges) {
    changesDuringLoad?.push(changes);
    const entries = applyChanges(entries$.getValue(), changes);
    if (entries !== entries$.getValue()) entries$.setValue(entries);
  }

  onScopeEnd(scope, model.subscribe(onChanges), model.onReloadNeeded(reload), query$.stream(reload));
  return { entries$, isLoading$, hasFailed$, reload: () => void reload() };
}
