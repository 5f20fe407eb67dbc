/*
 * Checks the calendar engine against fake services whose requests stay pending until a test
 * answers them, so that a test can choose the order in which responses, live changes and range
 * changes arrive. `start` builds the engine, shows the week from 2 March 2026 and returns the
 * inputs together with handles for answering requests and calling the captured listeners. The
 * tests then read the engine's observables, often as the event keys of the shown range.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { settle } from '../../framework/testing';
import { moment } from '../../shared/dateTime';
import type { ListElement, ListEntry } from '../../shared/records';
import type { EntryChanges } from '../../shell/contracts';
import { isPacked } from '../packing/packedRecords';
import { type EngineServices, makeCalendarEngine } from './calendarEngine';
import type { CalendarDataRequest, CalendarEngineParameters, CalendarSource, ExternalCalendar, ExternalEvent } from './contracts';
import { dateElement, makeEntry } from './testing/fixtures';

const source: CalendarSource = { listId: 1, dateElementId: dateElement.id };
const entry = (uuid: string, date: string, columns: Partial<ListEntry> = {}) => makeEntry({ date }, { uuid, ...columns });

/**
 * Showing the first week already requests March 2026, so `requests[0]` is that month in each test.
 */
function start(sources: CalendarSource[] = [source]) {
  const requests: {
    month: string;
    respond(listEntries: ListEntry[], virtualOccurrences?: ListEntry[]): Promise<void>;
    fail(): Promise<void>;
  }[] = [];
  const externalRequests: ((events: ExternalEvent[]) => void)[] = [];
  const entryListeners = new Map<number, (changes: EntryChanges) => void>();
  const rootListeners = new Map<string, (event: null, rule: { listId: number }) => void>();
  // Unsubscribing deletes the key, so the maps hold just the present subscriptions and their size
  // shows what `destroy` has released. A second listener under the same key would replace the
  // first.
  function listen<Key, Listener>(listeners: Map<Key, Listener>, key: Key, listener: Listener) {
    listeners.set(key, listener);
    return () => listeners.delete(key);
  }
  const services = {
    $rootScope: { $on: (name: string, listener: () => void) => listen(rootListeners, name, listener) },
    AuthenticationService: { currentUser$: ObservableValue(null) },
    ICalService: { loadEventsForRange: () => new Promise((resolve) => externalRequests.push(resolve)) },
    CalendarViewModelService: {
      getUserCalendarDataInRange: ({ range }: CalendarDataRequest) =>
        new Promise((resolve, reject) => {
          // The argument is evaluated first, so the request is settled before `settle` starts to
          // wait. Awaiting `respond` or `fail` thus lets the engine handle the outcome before the
          // next assertion.
          const after = (_settled: unknown) => settle(1);
          requests.push({
            month: range.start.format('YYYY-MM'),
            respond: (listEntries, virtualOccurrences) => after(resolve({ listEntries, virtualOccurrences })),
            fail: () => after(reject(new Error('Offline'))),
          });
        }),
    },
    TavrinStore: {
      getEcMap: () => ({}),
      entries: ({ listId }: { listId: number }) => ({
        subscribe: (listener: () => void) => listen(entryListeners, listId, listener),
        onReloadNeeded: () => () => {},
        // Ignores the content of the filter and goes by the UUID, so the names chosen in a test
        // decide which entries pass.
        applyFilterSync: ({ listEntries }: { listEntries: ListEntry[] }) => listEntries.filter(({ uuid }) => uuid.startsWith('match')),
      }),
    },
  };
  // Both lists get the same date element, so a source of either list can place its entries on
  // days.
  const elements = [dateElement as ListElement];
  const inputs = {
    sources$: ObservableValue(sources),
    filtersByListId$: ObservableValue<Record<number, object>>(),
    externalCalendars$: ObservableValue<ExternalCalendar[]>(),
    listElementsByListId$: ObservableValue({ 1: elements, 2: elements }),
  };
  const engine = makeCalendarEngine(services as unknown as EngineServices, inputs as CalendarEngineParameters);
  const show = (from: string, to: string) => engine.range$.setValue({ start: moment(from), end: moment(to) });
  show('2026-03-02', '2026-03-09');
  const keys = () => engine.calendarEvents$.getValue()?.map(({ key }) => key);
  return { ...inputs, engine, requests, externalRequests, entryListeners, rootListeners, show, keys };
}

// The engine logs failed requests with `console.error`, and the failure in these tests is
// intended.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('each month is requested once, and again only after it has failed', async () => {
  const { engine, requests, show } = start();
  expect(engine.isLoaded$.getValue()).toBe(false);
  await requests[0].respond([]);
  expect(engine.isLoaded$.getValue()).toBe(true);
  // Still within March, so this range adds no request. The next one touches three months and adds
  // three.
  show('2026-03-09', '2026-03-16');
  show('2025-11-30', '2026-01-10');
  expect(requests.map(({ month }) => month)).toEqual(['2026-03', '2025-11', '2025-12', '2026-01']);

  // December fails while November and January load. One failed month is enough to set
  // `loadFailed$` and to keep `isLoaded$` false.
  await requests[2].fail();
  for (const index of [1, 3]) await requests[index].respond([]);
  expect(engine.loadFailed$.getValue()).toBe(true);
  expect(engine.isLoaded$.getValue()).toBe(false);
  // December and January are both shown, but January is already loaded, so December alone is
  // requested again.
  show('2025-12-29', '2026-01-04');
  expect(requests.slice(4).map(({ month }) => month)).toEqual(['2025-12']);
  await requests[4].respond([]);
  expect(engine.loadFailed$.getValue()).toBe(false);
});

test('a new colour reloads nothing; a new rule or visibility reloads and ignores pending responses', async () => {
  const { sources$, requests, rootListeners, entryListeners, keys } = start([source, { ...source, listId: 2 }]);
  sources$.setValue([
    { ...source, color: 'red' },
    { ...source, listId: 2 },
  ]);
  // No source refers to list 3, so its rule is ignored.
  rootListeners.get('tavrin-recurrence-rule-added')?.(null, { listId: 3 });
  expect(requests).toHaveLength(1);

  // This reload sends `requests[1]` and the hidden list below sends `requests[2]`, the only one
  // whose answer still counts.
  rootListeners.get('tavrin-recurrence-rule-added')?.(null, { listId: 1 });
  sources$.setValue([source, { ...source, listId: 2, visible: false }]);
  expect([...entryListeners.keys()]).toEqual([1]);
  await requests[2].respond([entry('fresh', '2026-03-03')]);
  // Answered last, but requested before both reloads, so its entry must not appear.
  await requests[0].respond([entry('stale', '2026-03-03')]);
  expect(keys()).toEqual(['fresh']);

  // Without sources nothing is requested, and the events are undefined rather than an empty list.
  sources$.setValue([]);
  expect(keys()).toBeUndefined();
});

test('live changes take precedence over a pending response, which determines the order', async () => {
  const { requests, entryListeners, keys } = start();
  // These arrive while March is still pending. `moved` now lies outside the shown week, and
  // `archived` is remembered as removed although no record of it exists yet.
  entryListeners.get(1)?.({
    changed: [entry('moved', '2026-05-01')],
    removed: [entry('archived', '2026-03-03')],
    added: [entry('new', '2026-03-04')],
  });
  // The response holds former versions of the entries. The live ones win, yet the order of the
  // response puts `new` behind `kept`, although `new` was recorded first.
  await requests[0].respond(['moved', 'archived', 'kept', 'new'].map((uuid) => entry(uuid, '2026-03-03')));
  expect(keys()).toEqual(['kept', 'new']);
});

test('a stored entry replaces its virtual occurrence, but the entry with the same UUID does not', async () => {
  const { requests, entryListeners, keys } = start();
  // All of them share the UUID `model` and differ in rule and sequence: sequence 1 falls on 3
  // March and has the key `9-1`.
  const virtual = (sequence: number) => entry('model', `2026-03-0${sequence + 2}`, { occurrence: { ruleId: 9, sequence } });
  await requests[0].respond([], [virtual(1), virtual(2)]);
  // Sequence 0 is recorded under its UUID and matches neither virtual key. Its date in February
  // keeps it out of the shown week.
  entryListeners.get(1)?.({ changed: [entry('model', '2026-02-01', { occurrence: { id: 1, ruleId: 9, sequence: 0 } })] });
  expect(keys()).toEqual(['9-1', '9-2']);
  // Sequence 1 removes `9-1`. The stored entry has a new key and goes to the end of the records,
  // hence behind `9-2`.
  entryListeners.get(1)?.({ added: [entry('stored', '2026-03-03', { occurrence: { id: 2, ruleId: 9, sequence: 1 } })] });
  expect(keys()).toEqual(['9-2', 'stored']);
});

test('virtual occurrences change with the present entry, in other months as soon as these are shown', async () => {
  const { engine, requests, entryListeners, show } = start();
  const virtual = (day: string, displayString: string) =>
    entry('present', day, { displayString, occurrence: { ruleId: 9, sequence: Number(day.slice(8)) } });
  await requests[0].respond([], [virtual('2026-03-03', 'Call'), virtual('2026-03-04', 'Call')]);
  show('2026-04-01', '2026-04-08');
  await requests[1].respond([], [virtual('2026-04-05', 'Call')]);
  const present = entry('present', '2026-03-01', { occurrence: { id: 1, ruleId: 9, sequence: 0 } });
  const titles = () => engine.calendarEvents$.getValue()?.map(({ listEntry }) => listEntry?.displayString);
  // the recurrence moves to another list, and an undo brings it back
  entryListeners.get(1)?.({ removed: [present] });
  // The renewal is debounced, so its request has to be waited for.
  await vi.waitFor(() => expect(requests).toHaveLength(3));
  await requests[2].respond([]);
  expect(titles()).toEqual([]);
  entryListeners.get(1)?.({ added: [present] });
  await vi.waitFor(() => expect(requests).toHaveLength(4));
  await requests[3].respond([], [virtual('2026-04-05', 'Meeting')]);
  expect(titles()).toEqual(['Meeting']);
  show('2026-03-02', '2026-03-09');
  // The renewal covered April alone and dropped March from the loaded months, so showing March
  // requests it again. The former `Call` occurrences of 3 and 4 March must not reappear beside the
  // new one.
  await requests[4].respond([], [virtual('2026-03-04', 'Meeting')]);
  expect(titles()).toEqual(['Meeting']);
});

test('events are filtered per list, selected with inclusive ends and counted on each of their days', async () => {
  const { engine, requests, filtersByListId$, keys } = start([source, { ...source, listId: 2 }]);
  // The first entry ends on the day the range starts and is selected, while the second ends before
  // it starts and is not. `other` fails the fake filter, and `match later` lies outside the week.
  await requests[0].respond([
    makeEntry({ date: '2026-02-28', endDate: '2026-03-02' }, { uuid: 'match until the start' }),
    makeEntry({ date: '2026-03-05', endDate: '2026-03-04' }, { uuid: 'match backwards' }),
    entry('other', '2026-03-02'),
    entry('unfiltered list', '2026-03-02', { listId: 2 }),
    entry('match later', '2026-03-20'),
  ]);
  // List 2 has no filter here, so its entry passes whatever its name.
  filtersByListId$.setValue({ 1: {} });
  expect(keys()).toEqual(['match until the start', 'unfiltered list']);
  // A selected event counts on all its days, even before the range: 1 March is the middle day of
  // the entry from 28 February to 2 March. The entry of 20 March is loaded but not selected, so it
  // has a total and no filtered total.
  expect(engine.aggregations$.getValue()).toMatchObject({
    '2026-03-01': { total: 1, filteredTotal: 1 },
    '2026-03-02': { total: 3, filteredTotal: 2 },
    '2026-03-20': { total: 1, filteredTotal: undefined },
  });
});

test('many entries are packed after drawing, keep their event objects, and still receive changes', async () => {
  vi.useFakeTimers();
  const { engine, requests, entryListeners } = start();
  const getEvents = () => engine.calendarEvents$.getValue() ?? [];
  const makeNumbered = (index: number, displayString = `${index}`) =>
    entry(`entry-${index}`, `2026-03-0${(index % 5) + 3}`, { displayString });
  // 200 entries are more than the 150 from which the engine packs.
  const entries = Array.from({ length: 200 }, (_, index) => makeNumbered(index));
  // Cloned, so that the comparison with `entries` at the end goes by value. Advancing the fake
  // clock takes the place of awaiting the response.
  void requests[0].respond(structuredClone(entries));
  await vi.advanceTimersByTimeAsync(100);
  const drawn = getEvents();
  const countPacked = () => getEvents().filter(({ listEntry }) => isPacked(listEntry!)).length;
  expect([drawn.length, countPacked()]).toEqual([200, 0]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(countPacked()).toBe(200);
  // Packing replaces the entries inside the events, but the event objects themselves must stay
  // identical.
  expect(getEvents().every((event, index) => event === drawn[index])).toBe(true);

  const changed = makeNumbered(7, 'New');
  entryListeners.get(1)?.({ changed: [changed], removed: [entries[8]] });
  // Setting an existing key of a map keeps its position, so the changed entry stays at index 7.
  expect(getEvents().map(({ listEntry }) => listEntry)).toEqual(entries.with(7, changed).toSpliced(8, 1));
  expect(getEvents().filter((event) => !drawn.includes(event))).toMatchObject([{ key: 'entry-7' }]);
});

test('only the latest request for external events counts, and none after destroy', async () => {
  const { engine, externalCalendars$, externalRequests, entryListeners, rootListeners, show } = start();
  // Without `hasTime` the last day counts in full, which gives two spanning days.
  const external = (title: string) => [{ title, startDate: moment('2026-03-03'), endDate: moment('2026-03-04') } as ExternalEvent];
  externalCalendars$.setValue([{ uuid: 'one' } as ExternalCalendar]);
  // Replaces the calendars while the first request is pending, so the answer to that request is
  // outdated even though it arrives last.
  externalCalendars$.setValue([{ uuid: 'two' } as ExternalCalendar]);
  externalRequests[1](external('second'));
  externalRequests[0](external('first'));
  await settle(1);
  expect(engine.calendarEvents$.getValue()).toMatchObject([{ externalEvent: { title: 'second' }, numberOfSpanningDays: 2 }]);

  engine.destroy();
  // Would send a third external request if the engine still listened to its range.
  show('2026-04-01', '2026-04-02');
  expect([externalRequests.length, entryListeners.size, rootListeners.size]).toEqual([2, 0, 0]);
});
