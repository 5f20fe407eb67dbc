/*
 * Tests which way a loader rule calls, offline or server, in which order, and what follows when
 * one fails. `setUp` builds the rules on stubs, and its ways note their names in `asked`, which
 * the tests compare with the expected order. The initial load stays pending until a test calls
 * `finishStart`, so a rule can be observed before and after the start.
 */
import { describe, expect, test } from 'vitest';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { makeAbortRequestService } from '../runtime/abortRequests';
import { makeLoaderRules } from './loaderRules';

interface World {
  isHeld?: boolean;
  isOnline?: boolean;
}

/**
 * The stubs report entries that are not loaded and slow to load, so a place with `entriesOf` asks
 * the server while the entries are being read. The queue is empty, so the server is asked without
 * a wait.
 */
function setUp({ isHeld = false, isOnline = true }: World = {}) {
  const AbortRequestService = makeAbortRequestService();
  let finishStart = () => {};
  let isStarted = false;
  const initialLoad = new Promise<void>((resolve) => {
    finishStart = () => {
      isStarted = true;
      resolve();
    };
  });
  const rules = makeLoaderRules({
    AbortRequestService,
    optimisticState: { initialLoad, getData: () => ({}), isQueueEmpty: () => true } as any,
    inMemoryDb: {
      isListAvailableOffline: () => isStarted && isHeld,
      areEntriesLoaded: () => false,
      areEntriesSlowToLoad: async () => true,
      // Takes a turn of the event loop, so a server way that needs just promise callbacks responds
      // first.
      ensureListStateIsLoaded: () => new Promise(setImmediate),
    } as any,
    connectionChecker: { isOnline: () => isOnline } as any,
    resourceHandlers: { GROUPS: { get: () => undefined } } as any,
  });
  const asked: string[] = [];
  const ways = (failing: string[] = []) => {
    const way = (name: string) => async () => {
      asked.push(name);
      if (failing.includes(name)) throw new Error(name);
      return name;
    };
    return { offline: way('offline'), server: way('server') };
  };
  return { rules, ways, asked, finishStart, AbortRequestService };
}

const place = { listId: 1 };
const both = ['offline', 'server'];

describe('data sources of a loader', () => {
  const held = { isHeld: true };
  // Columns: name, world, failing ways, expected order of calls, and the call itself. When both
  // ways fail, a single expected name shows that the rule makes no second attempt.
  test.each<[string, World, string[], string[], (setup: ReturnType<typeof setUp>, failing: string[]) => Promise<string>]>([
    ['offline first', held, [], ['offline'], ({ rules, ways }, f) => rules.offlineFirst(place, ways(f))],
    ['offline first, nothing held', {}, both, ['server', 'offline'], ({ rules, ways }, f) => rules.offlineFirst(place, ways(f))],
    ['offline first, failing', held, both, ['offline', 'server'], ({ rules, ways }, f) => rules.offlineFirst(place, ways(f))],
    ['when available', held, both, ['offline'], ({ rules, ways }, f) => rules.offlineWhenAvailable(place, ways(f))],
    ['when available, nothing held', {}, both, ['server'], ({ rules, ways }, f) => rules.offlineWhenAvailable(place, ways(f))],
    [
      'when available, from the cache',
      {},
      [],
      ['offline'],
      ({ rules, ways }, f) => rules.offlineWhenAvailable({ ...place, loadFromCache: true }, ways(f)),
    ],
    ['server, then cache', held, both, ['server', 'offline'], ({ rules, ways }, f) => rules.serverThenCache(ways(f))],
    ['cache, then server', {}, both, ['offline', 'server'], ({ rules, ways }, f) => rules.cacheThenServer(ways(f))],
    ['by connection', { isOnline: false }, both, ['offline'], ({ rules, ways }, f) => rules.byConnection(ways(f))],
  ])('%s', async (_name, world, failing, expected, load) => {
    const setup = setUp(world);
    // A failing way throws its own name, so the last expected name is either the returned value or
    // the message of the last error.
    const result = load(setup, failing).catch((error: Error) => error.message);
    await Promise.resolve();
    expect(setup.asked).toEqual([]);
    setup.finishStart();
    expect(await result).toBe(expected.at(-1));
    expect(setup.asked).toEqual(expected);
  });

  test.each<[server: string, respond: () => Promise<string>, expected: string]>([
    ['responds', async () => 'server', 'server'],
    ['fails', () => Promise.reject(new Error('server')), 'offline'],
    ['does not respond in time', () => new Promise(() => {}), 'offline'],
  ])('many entries with a head start for the server, which %s', async (_name, server, expected) => {
    const { rules, ways, asked, finishStart } = setUp(held);
    finishStart();
    const { offline } = ways();
    // This `server` notes nothing, so `asked` shows whether the offline way was called. A response
    // within the 20 ms keeps the reading from starting.
    expect(await rules.offlineWhenAvailable({ ...place, entriesOf: [1], headStart: 20 }, { offline, server })).toBe(expected);
    expect(asked).toEqual(expected === 'offline' ? ['offline'] : []);
  });

  test('the response of the server is not computed again after the entries were read', async () => {
    const { rules, ways, asked, finishStart } = setUp(held);
    finishStart();
    expect(await rules.offlineWhenAvailable({ ...place, entriesOf: [1] }, ways())).toBe('server');
    // Reading ends after the response. These turns let it finish, so a needless offline call would
    // show up in `asked`.
    for (let turn = 0; turn < 3; turn += 1) await new Promise(setImmediate);
    expect(asked).toEqual(['server']);
  });

  test('a request that does not wait for the start uses the offline copy if the server cannot be reached', async () => {
    const { rules, ways, asked, finishStart } = setUp(held);
    const result = rules.offlineWhenAvailable({ ...place, atOnce: true }, ways(['server']));
    // The server way has failed by now, but the rule waits for the initial load before it checks
    // for an offline copy again.
    await new Promise(setImmediate);
    expect(asked).toEqual(['server']);
    finishStart();
    expect(await result).toBe('offline');
  });
});

test('missing data is "not found"; a newer request aborts an older one, which then sends nothing', async () => {
  const { rules, finishStart, AbortRequestService } = setUp();
  finishStart();
  await expect(rules.cacheOnly(() => rules.read('GROUPS'))).rejects.toBe(TavrinErrorCodes.NOT_FOUND);

  const search = () =>
    rules.abortable({ name: 'search', abortKey: 'box' }, async (checkpoint) => {
      await Promise.resolve();
      checkpoint();
      return 'found';
    });
  let timesAsked = 0;
  const older = rules.cacheThenServer({ offline: search, server: () => String(++timesAsked) });
  // Lets the older search start first. Without this turn, `newer` would start before it and be the
  // one that is aborted.
  await Promise.resolve();
  const newer = search();
  await expect(older).rejects.toSatisfy(AbortRequestService.isAbortError);
  expect(await newer).toBe('found');
  // An abort error is passed on instead of leading to the second way.
  expect(timesAsked).toBe(0);
});
