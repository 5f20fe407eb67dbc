/*
 * Loads the entries of the shown months, keeps them up to date and derives the events and daily
 * counts that a calendar displays. A new range requests the months that are missing, and responses
 * and live changes meet in one map of records, from which a chain of derived observables filters
 * entries, turns them into events and selects those in range. Changed sources, recurrence rules or
 * a reload signal discard the records and start again, and `resetId` makes responses from before
 * such a reset ineffective. External events have their own request and join the chain where
 * entries become events.
 */
import { debounce, groupBy, isEmpty, isEqual, memoize, omit, unionBy, uniq } from 'lodash-es';
import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import type { Injectables } from '../../framework/injectables';
import { internalDateFormat } from '../../shared/constants/formats';
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { getEntryKey, getOccurrenceKey } from '../../shared/utils/entries/occurrences';
import { makeValueSharing } from '../../shared/utils/entries/shareValues';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { EntryChanges } from '../../shell/contracts';
import { makePacker } from '../packing/packedRecords';
import { countEventsPerDay, externalToCalendarEvent, makeDateReader, selectEventsInRange, toCalendarEvent } from './calendarEvents';
import type { ByListId, CalendarEngine, CalendarEngineParameters, CalendarEvent, CalendarSource, DateRange } from './contracts';

export type EngineServices = Pick<
  Injectables,
  '$rootScope' | 'AuthenticationService' | 'CalendarViewModelService' | 'ICalService' | 'TavrinStore'
>;

const observable = { type: 'object', customCheck: ObservableValue.isObservable } as const;
const engineParameters = {
  sources$: observable,
  filtersByListId$: observable,
  externalCalendars$: observable,
  listElementsByListId$: observable,
};

/**
 * Used as a debounce delay, so a burst of changes leads to one request: changes at 0, 200 and 400
 * ms renew once, at about 700 ms.
 */
const renewalMilliseconds = 300;

/** Fewer entries than this are not packed. Most months stay below it. */
const FEWEST_TO_PACK = 150;

/**
 * Built from formatted dates, so that equal ranges made of different moment objects find the same
 * entry in `months`.
 */
const getRangeKey = ({ start, end }: DateRange) => `${start.format(internalDateFormat)}-${end.format(internalDateFormat)}`;

/**
 * Covers each calendar month the range touches, including the one its end falls in. From 30
 * November 2025 to 10 January 2026 the count is 1 * 12 + 0 - 10 + 1 = 3, since moment numbers
 * months from 0. Each month ends at the start of the next.
 */
function getMonthsOfRange({ start, end }: DateRange): DateRange[] {
  const count = (end.year() - start.year()) * 12 + end.month() - start.month() + 1;
  const month = (index: number) => start.clone().startOf('month').add(index, 'months');
  return Array.from({ length: count }, (_, index) => ({ start: month(index), end: month(index + 1) }));
}

/** If two sources refer to the same list, the later one takes precedence. */
function getDateElementsByListId(
  sources: readonly CalendarSource[] | null | undefined,
  listElementsByListId: ByListId<readonly ListElement[]> | null | undefined,
): ByListId<ListElement> {
  // A list whose date element is not found maps to undefined, and `getEvent` then makes no events
  // for its entries.
  return Object.fromEntries(
    (sources ?? []).map(({ listId, dateElementId }) => [listId, listElementsByListId?.[listId]?.find(({ id }) => id === dateElementId)]),
  );
}

/**
 * The caller drives the engine by setting `range$` and has to call `destroy` at the end, because
 * the engine subscribes to the given observables, the store and `$rootScope`.
 */
export function makeCalendarEngine(services: EngineServices, parameters: CalendarEngineParameters): CalendarEngine {
  validateParameters(parameters, engineParameters);
  const { $rootScope, AuthenticationService, CalendarViewModelService, ICalService, TavrinStore } = services;
  const { sources$, filtersByListId$, externalCalendars$, listElementsByListId$ } = parameters;
  // Taken once, so categories added to the map later do not reach the filters of this engine.
  const elementcategories = Object.values(TavrinStore.getEcMap());

  const cleanUps: Unsubscribe[] = [];
  // Kept apart from `cleanUps` because these are replaced whenever the sources change, not just
  // released at the end.
  let entryListeners: Unsubscribe[] = [];

  /** Keyed by `getEntryKey`. Replaced on every change, never mutated. */
  const listEntriesAndOccurrences$ = ObservableValue<ReadonlyMap<string, ListEntry>>();
  const externalEvents$ = ObservableValue<CalendarEvent[]>();
  const range$ = ObservableValue<DateRange>();
  const loadFailed$ = ObservableValue(false);
  const isLoaded$ = ObservableValue(false);
  /** Keyed by `getRangeKey`. */
  const months = new Map<string, 'requested' | 'loaded' | 'failed'>();
  /** Entries that were removed. A response that was already on its way must not bring them back. */
  const removedKeys = new Set<Uuid>();
  /** The keys of the loaded virtual occurrences. */
  const virtualKeys = new Set<string>();
  // Identifies the current set of records. A request notes it before waiting and drops its result
  // if a reset has raised it since.
  let resetId = 1;

  /* ------------------------------------------------------------------ loading */

  function addLoadedEntries(entries: ListEntry[]) {
    // A month without entries leaves the records untouched, even undefined ones, so `isLoaded$`
    // rather than the events tells that it has arrived.
    if (entries.length === 0) return;
    const records = new Map(listEntriesAndOccurrences$.getValue());
    for (const entry of entries) {
      const key = getEntryKey(entry);
      // a record that is already present came from a live change and is at least as new
      const present = records.get(key);
      if (!present && removedKeys.has(key)) continue;
      // entries with the same time keep the order of the list, whichever arrived first
      records.delete(key);
      // A map keeps the position of an existing key, so only deleting it first moves it to the
      // end. With `new` recorded live and a response of `kept`, `new`, the result is `kept`,
      // `new`.
      records.set(key, present ?? entry);
    }
    listEntriesAndOccurrences$.setValue(records);
  }

  async function loadMonth(range: DateRange) {
    const key = getRangeKey(range);
    // A month that is loaded or on its way is not requested again; a failed one is, the next time
    // it is needed.
    if (months.has(key) && months.get(key) !== 'failed') return;
    // Marked before the first `await`, so that an overlapping call finds the mark and sends no
    // second request.
    months.set(key, 'requested');
    const requestId = resetId;
    try {
      const data = await CalendarViewModelService.getUserCalendarDataInRange({ sources: sources$.getValue() ?? [], range });
      if (requestId !== resetId) {
        console.debug('loadListEntries: Ignoring results because the cache has been reset in the meantime.');
        return;
      }
      for (const occurrence of data.virtualOccurrences ?? []) virtualKeys.add(getOccurrenceKey(occurrence));
      addLoadedEntries(makeValueSharing()([...(data.listEntries ?? []), ...(data.virtualOccurrences ?? [])]));
      // Follows the adding of the entries, so `isLoaded$` turns true only when they are in place.
      months.set(key, 'loaded');
    } catch (error) {
      console.error('CalendarDataLogic.ensureLoaded', error);
      // After a reset, `months` describes the new requests, and a late failure of an old one must
      // not mark them as failed.
      if (requestId !== resetId) return;
      months.set(key, 'failed');
    }
    updateLoadState();
  }

  // Both flags describe the shown months alone. One failed month sets `loadFailed$`, even while
  // others are pending. The length is checked because `every` is true for an empty array, which
  // would report a missing range as loaded.
  function updateLoadState() {
    const range = range$.getValue();
    const states = range ? getMonthsOfRange(range).map((month) => months.get(getRangeKey(month))) : [];
    loadFailed$.setValue(states.includes('failed'));
    isLoaded$.setValue(states.length > 0 && states.every((state) => state === 'loaded'));
  }

  // Also serves to retry failed months. It waits for the requests it starts itself, not for months
  // that an earlier call is still loading, so `isLoaded$` is the signal that the range is
  // complete.
  async function ensureRangeIsLoaded() {
    const range = range$.getValue();
    updateLoadState();
    if (range && !isEmpty(sources$.getValue())) await Promise.all(getMonthsOfRange(range).map(loadMonth));
  }

  /** Virtual occurrences look like the present entry of their recurrence, so they change with it. */
  async function renewOccurrences() {
    const range = range$.getValue();
    if (!range) return;
    const [requestId, shown] = [resetId, getMonthsOfRange(range)];
    // One request spans all shown months: for November to January it runs from 1 November to 1
    // February.
    const span = { start: shown[0].start, end: shown[shown.length - 1].end };
    try {
      const request = { sources: sources$.getValue() ?? [], range: span, limitPerDay: 0 };
      const { virtualOccurrences = [] } = await CalendarViewModelService.getUserCalendarDataInRange(request);
      if (requestId !== resetId) return;
      // The user has moved on, and this result covers other months than the ones now shown. The
      // comparison is by identity, so a new range object counts as a move.
      if (range !== range$.getValue()) return renewSoon();
      // Read after the request, so that live changes made in the meantime are kept.
      const former = listEntriesAndOccurrences$.getValue();
      const records = new Map(former);
      // Removes the virtual occurrences of the other months too, since these may be outdated as
      // well.
      for (const key of virtualKeys) records.delete(key);
      virtualKeys.clear();
      for (const occurrence of makeValueSharing()(virtualOccurrences)) {
        const key = getOccurrenceKey(occurrence);
        // A stored entry has taken the place of this occurrence, and adding it again would show
        // both.
        if (removedKeys.has(key)) continue;
        virtualKeys.add(key);
        const last = former?.get(key);
        // only what has changed is drawn again
        records.set(key, isEqual(last, occurrence) ? last! : occurrence);
      }
      // other months are loaded again when they are shown
      const shownKeys = shown.map(getRangeKey);
      // Forgets that the other months were loaded, so that showing them requests them and brings
      // back their occurrences. Their stored entries stay in the records.
      for (const key of months.keys()) if (!shownKeys.includes(key)) months.delete(key);
      listEntriesAndOccurrences$.setValue(records);
    } catch (error) {
      // without a connection, they stay as they are
      console.error('CalendarDataLogic.renewOccurrences', error);
    }
  }
  const renewSoon = debounce(() => void renewOccurrences(), renewalMilliseconds);

  // The order matters: raising `resetId` disables pending responses, and `months` must be empty
  // before loading starts, or `loadMonth` would skip what it believes to be loaded. The load state
  // is updated before the records vanish, so that their absence is not announced as loaded.
  function reloadListEntries() {
    resetId += 1;
    months.clear();
    removedKeys.clear();
    virtualKeys.clear();
    updateLoadState();
    listEntriesAndOccurrences$.setValue(undefined);
    void ensureRangeIsLoaded();
  }

  /* ------------------------------------------------------------- live changes */

  function applyEntryChanges({ added, changed, removed }: EntryChanges) {
    const records = new Map(listEntriesAndOccurrences$.getValue());
    let hasChanged = false;
    function remove(key: string) {
      // Remembered even if there is no such record yet, because a pending response may still
      // contain it.
      removedKeys.add(key);
      if (records.delete(key)) hasChanged = true;
    }
    for (const { uuid } of removed ?? []) remove(uuid);
    // Removals come first, so an entry that is both removed and added ends up present. If a UUID
    // is in both `added` and `changed`, the added version is used.
    for (const entry of unionBy(added ?? [], changed ?? [], 'uuid')) {
      if (entry.deprecated_at) continue;
      // the stored entry of an occurrence replaces the virtual one
      if (entry.id && entry.occurrence) remove(getOccurrenceKey(entry));
      // Recorded whatever its date, since `calendarEvents$` selects by range later. An entry moved
      // to another month thereby leaves the view without a reload.
      records.set(entry.uuid, entry);
      hasChanged = true;
    }
    if (hasChanged) listEntriesAndOccurrences$.setValue(records);
    // Tests all three lists, because removing or adding the present entry of a recurrence affects
    // its virtual occurrences as much as changing it.
    if ([added, changed, removed].some((some) => some?.some(({ occurrence }) => occurrence))) renewSoon();
  }

  function setupDeltaManagementForSource(listId: number): Unsubscribe[] {
    const entries = TavrinStore.entries({ listId });
    // A reload signal of one list discards the records of all lists, since they share one map.
    return [entries.subscribe(applyEntryChanges), entries.onReloadNeeded(reloadListEntries)];
  }

  function releaseEntryListeners() {
    for (const unsubscribe of entryListeners) unsubscribe();
    entryListeners = [];
  }

  // Colours play no part in what is loaded, so a change of colour alone must not cause a reload.
  const withoutColors = (sources: readonly CalendarSource[] | null | undefined) => (sources ?? []).map((source) => omit(source, 'color'));

  function onSourcesChanged(sources: readonly CalendarSource[] | null | undefined, previous: readonly CalendarSource[] | null | undefined) {
    if (isEqual(withoutColors(sources), withoutColors(previous))) return;
    releaseEntryListeners();
    // Only an explicit `false` hides a list; a missing value counts as visible.
    const visibleListIds = (sources ?? []).flatMap(({ listId, visible }) => (visible === false ? [] : listId));
    // Two sources can refer to the same list, and subscribing twice would apply each of its
    // changes twice.
    entryListeners = uniq(visibleListIds).flatMap(setupDeltaManagementForSource);
    reloadListEntries();
  }

  function onRecurrenceRuleChanged(_event: unknown, rule: { listId: number }) {
    if (sources$.getValue()?.some(({ listId }) => listId === rule.listId)) reloadListEntries();
  }

  let externalRequestId = 0;
  async function loadExternalEvents() {
    // Raised before the early return below, so that taking away the calendars also invalidates a
    // request still on its way.
    externalRequestId += 1;
    const requestId = externalRequestId;
    const [range, calendars] = [range$.getValue(), externalCalendars$.getValue()];
    if (!range || isEmpty(calendars)) return externalEvents$.setValue(undefined);
    try {
      const events = await ICalService.loadEventsForRange({ calendars, range });
      if (requestId === externalRequestId) externalEvents$.setValue(events.map(externalToCalendarEvent));
    } catch (error) {
      // The events shown before stay in place when a request fails.
      console.error('CalendarDataLogic.loadExternalEvents', error);
    }
  }

  /* ----------------------------------------------------------- derived values */

  function derive<Value>(inputs: ReadOnlyObservableValue<unknown>[], compute: () => Value): ReadOnlyObservableValue<Value> {
    // Computes at once, so the observables that `compute` reads have to be defined further up.
    const value$ = ObservableValue.withOptions(compute());
    cleanUps.push(ObservableValue.onChange(inputs, () => value$.setValue(compute())));
    return value$.readOnly();
  }

  const dateElementsByListId$ = derive([sources$, listElementsByListId$], () =>
    getDateElementsByListId(sources$.getValue(), listElementsByListId$.getValue()),
  );
  const entries$ = derive([listEntriesAndOccurrences$], () => {
    const records = listEntriesAndOccurrences$.getValue();
    // Undefined passes through, which keeps "not loaded" apart from "no entries".
    return records && [...records.values()];
  });
  const filteredEntries$ = derive([entries$, filtersByListId$, listElementsByListId$], () => {
    const filters = filtersByListId$.getValue();
    if (isEmpty(filters)) return entries$.getValue();
    // Filters belong to lists, so the entries are grouped and each group is filtered with its own
    // list's elements. A list without a filter passes unchanged.
    return Object.values(groupBy(entries$.getValue(), 'listId')).flatMap((listEntries) => {
      const [{ listId }] = listEntries;
      const [filter, listElements] = [filters?.[listId], listElementsByListId$.getValue()?.[listId]];
      if (!filter || !listElements) return listEntries;
      const currentUser = AuthenticationService.currentUser$.getValue();
      return TavrinStore.entries({ listId }).applyFilterSync({ listEntries, filter, listElements, elementcategories, currentUser });
    });
  });

  /** Reuses the event object of an unchanged entry, so that the grids redraw only what has changed. */
  const getEventsOfField = memoize((_uuid: Uuid) => new WeakMap<ListEntry, CalendarEvent | null>());
  // Shared by all events of this engine, so that equal dates are parsed once across months and
  // lists.
  const readDates = makeDateReader();
  function getEvent(entry: ListEntry): CalendarEvent | null {
    const dateElement = dateElementsByListId$.getValue()[entry.listId];
    if (!dateElement) return null;
    // Looked up per field, because the same entry yields other dates with another date element.
    // The entry object itself is the key, so an entry that arrives as a new object gets a new
    // event, while one altered in place would keep its former event.
    const known = getEventsOfField(dateElement.uuid);
    const event = known.get(entry) ?? toCalendarEvent(entry, dateElement, readDates);
    known.set(entry, event);
    return event;
  }

  /** Packs entries into bytes. Only those near the viewport are drawn, so most are never unpacked. */
  const packer = makePacker<ListEntry>({
    fewest: FEWEST_TO_PACK,
    getRecords: () => listEntriesAndOccurrences$.getValue()?.values() ?? [],
    replace(packed) {
      // undefined while the entries are being reloaded
      if (!listEntriesAndOccurrences$.getValue()) return;
      const records = new Map(listEntriesAndOccurrences$.getValue());
      const dateElements = dateElementsByListId$.getValue();
      for (const [key, entry] of records) {
        // Records that were changed or removed since packing began are not found here and stay as
        // they are.
        const equal = packed.get(entry);
        if (!equal) continue;
        records.set(key, equal);
        const known = getEventsOfField(dateElements[entry.listId]?.uuid ?? '');
        const event = known.get(entry);
        // reuse the event object, so that nothing is redrawn
        if (event) known.set(equal, Object.assign(event, { listEntry: equal }));
      }
      // Replaces the map as every change does, but the events derived from it are the same objects
      // as before.
      listEntriesAndOccurrences$.setValue(records);
    },
  });

  const deriveEvents = (source$: ReadOnlyObservableValue<ListEntry[] | undefined>) =>
    derive([source$, externalEvents$, dateElementsByListId$], () => {
      const [entries, externalEvents] = [source$.getValue(), externalEvents$.getValue()];
      // Either kind is enough, so external events are shown while the entries are still loading.
      if (!entries && !externalEvents) return undefined;
      return [...(entries ?? []).map(getEvent).filter((event) => event !== null), ...(externalEvents ?? [])];
    });
  const filteredCalendarEvents$ = deriveEvents(filteredEntries$);
  // Built from unfiltered entries, to give the totals in `aggregations$` beside the filtered
  // counts.
  const allCalendarEvents$ = deriveEvents(entries$);

  const calendarEvents$ = derive([filteredCalendarEvents$, range$], () => {
    const [events, range] = [filteredCalendarEvents$.getValue(), range$.getValue()];
    // Undefined until there are both events and a range. A new range selects again from the
    // existing events without rebuilding them.
    return events && range && selectEventsInRange(events, range);
  });
  const aggregations$ = derive([allCalendarEvents$, calendarEvents$], () =>
    countEventsPerDay(allCalendarEvents$.getValue() ?? [], calendarEvents$.getValue() ?? [], range$.getValue()),
  );

  // Listeners of the lists are released through `releaseEntryListeners`, which reads the current
  // ones when it is called. Cancelling `renewSoon` keeps a waiting renewal from sending a request
  // after `destroy`.
  cleanUps.push(
    range$.onChange(() => void ensureRangeIsLoaded()),
    ObservableValue.onChange([range$, externalCalendars$], () => void loadExternalEvents()),
    sources$.stream(onSourcesChanged),
    $rootScope.$on('tavrin-recurrence-rule-added', onRecurrenceRuleChanged),
    $rootScope.$on('tavrin-recurrence-rule-removed', onRecurrenceRuleChanged),
    releaseEntryListeners,
    renewSoon.cancel,
    listEntriesAndOccurrences$.onChange(packer.pack),
    packer.end,
  );

  return {
    range$,
    allCalendarEvents$,
    filteredCalendarEvents$,
    calendarEvents$,
    aggregations$,
    loadFailed$: loadFailed$.readOnly(),
    isLoaded$: isLoaded$.readOnly(),
    ensureRangeIsLoaded,
    destroy() {
      // `splice(0)` empties the array while returning its content, so a second call does nothing.
      for (const cleanUp of cleanUps.splice(0)) cleanUp();
    },
  };
}
