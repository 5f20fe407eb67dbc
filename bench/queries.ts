/*
 * Times the requests behind several views on the built server, and page loads through the SDK in a
 * browser, whose first page is the yardstick for the server. Two lists are created and downloaded
 * by the SDK before anything is timed. After the queries, the worker is stopped and started
 * repeatedly to time an opening, first with the network and then without. Bare IndexedDB reads of
 * the large list show how much of the offline time is unavoidable.
 */
import { type FilledList, makeFilledList } from '../tests/fixtures/filledList';
import { ask } from '../tests/fixtures/service';
import { type BuiltSdk, type WithSdk, withBuiltSdk } from './support/builtSdk';
import { medianOf, mediansInTurn, time } from './support/timing';

export const environment = 'node';

/**
 * Also used as the round of the untimed load below, which gives a `numberFrom` of 116, beyond the
 * 101 to 115 of rounds 0 to 14.
 */
const ROUNDS = 15;
const DAY = 86_400_000;

/** Each round has a different filter, so that nothing comes from a cache. Nearly all entries match. */
const filterOf = ({ fields }: FilledList, round: number) => ({
  AND: { TERMS: [{ elementId: fields.Budget.id, modus: 'greater_or_equal', numberFrom: 101 + round }] },
});
/** The same request as in the list view. */
const pageOf = (list: FilledList, round: number, skip = 0) => ({
  sources: [{ listId: list.id, filter: filterOf(list, round), orderBy: [{ column: 'taskIsDone' }, { column: 'sortOrder' }] }],
  skip,
  limit: 100,
});

/**
 * Runs in the browser, so the request must be serializable. The time covers the fields and the
 * entries, one after the other. A page with fewer entries than the limit throws, because a short
 * answer would look fast.
 */
const loadPage = ({ page }: BuiltSdk, params: ReturnType<typeof pageOf>) =>
  page.evaluate(async (request) => {
    const { sdk } = window as unknown as WithSdk;
    const started = performance.now();
    await sdk.load('LIST_ELEMENTS', 'load', { listId: request.sources[0].listId });
    const { listEntries } = (await sdk.load('GLOBAL_ENTRIES', 'load', {}, request)) as { listEntries: unknown[] };
    if (listEntries.length !== request.limit) throw new Error('The page is not full.');
    return performance.now() - started;
  }, params);

const readBare = ({ page }: BuiltSdk, listId: number) =>
  page.evaluate(async (id) => {
    const resultOf = <Value>(request: IDBRequest<Value>) =>
      new Promise<Value>((resolve) => (request.onsuccess = () => resolve(request.result)));
    const database = await resultOf(indexedDB.open('tavrin-offline-storage'));
    const started = performance.now();
    // In IndexedDB, arrays sort after numbers, strings and dates, and a shorter array sorts before
    // a longer one that starts with it. For id 7 the range from [7] to [7, []] thus contains a key
    // such as [7, 'a'], and none of list 8.
    await resultOf(
      database
        .transaction('listEntries')
        .objectStore('listEntries')
        .getAll(IDBKeyRange.bound([id], [id, []])),
    );
    database.close();
    return performance.now() - started;
  }, listId);

/** Measures the time from starting the SDK until the fields and the first page of an offline list are loaded. */
const measureOpening = (sdk: BuiltSdk, list: FilledList) =>
  medianOf(3, async () => {
    // Stopping the worker and the pause stay outside the timed part, which begins with the new
    // worker.
    await sdk.page.evaluate(() => (window as unknown as WithSdk).sdk.worker.terminate());
    // Wait, because the browser finishes the reads of the previous worker at some later time.
    await sdk.page.waitForTimeout(3000);
    return time(async () => {
      await sdk.restart();
      await loadPage(sdk, pageOf(list, 0));
    });
  });

/**
 * Runs the queries of a view for a list of 50,000 entries with ten filled fields, on the server and in an SDK that has the list
 * offline.
 */
export default () =>
  withBuiltSdk(async (sdk) => {
    const [small, large] = [await makeFilledList(sdk.user, 1000), await makeFilledList(sdk.user, 50_000)];
    const { id: listId, fields } = large;
    // Fixes the path and returns a function of the round, so that each round sends its own body.
    const ofServer = (path: string, bodyOf: (round: number) => object) => (round: number) =>
      time(() => ask(sdk.user, 'POST', path, bodyOf(round)));
    const month = { dateFrom: new Date(Date.now() - 15 * DAY).toISOString(), dateTo: new Date(Date.now() + 20 * DAY).toISOString() };

    for (const list of [small, large]) await sdk.keepOffline(list.id);
    await loadPage(sdk, pageOf(large, ROUNDS));
    // The two SDK figures are taken out by name, and the rest are server queries. A query added to
    // this object gets its lines in the result without further code.
    const { firstPage, nextPage, ...server } = await mediansInTurn(ROUNDS, {
      firstPage: (round) => loadPage(sdk, pageOf(large, round)),
      // Skips 100 entries in round 0 and 400 in round 3, so it does not ask for the first page.
      nextPage: (round) => loadPage(sdk, pageOf(large, round, 100 * (round + 1))),
      page: ofServer('users/me/entries', (round) => pageOf(large, round)),
      count: ofServer(`lists/${listId}/entries/filter/total`, (round) => ({ filter: filterOf(large, round) })),
      board: ofServer(`lists/${listId}/entries/filter/kanban`, (round) => ({
        filter: filterOf(large, round),
        elementIdX: fields.Stage.id,
        limitPerCategory: 50,
      })),
      month: ofServer('users/me/entries/calendar', (round) => ({
        sources: [{ listId, dateElementId: fields.Due.id, filter: filterOf(large, round) }],
        ...month,
      })),
    });

    const online = { small: await measureOpening(sdk, small), large: await measureOpening(sdk, large) };
    // The route stays in place, so the online openings have to come first. The worker script under
    // `/assets/` does not match the pattern and can still be loaded.
    await sdk.page.context().route('**/{api/**,alive*}', (route) => route.abort());
    const offline = { small: await measureOpening(sdk, small), large: await measureOpening(sdk, large) };
    const bare = await medianOf(3, () => readBare(sdk, listId));

    // Subtracting the small list removes the fixed cost of a start. If the openings took 900 and
    // 400 ms and the bare read 400 ms, the last figure would be 1.25.
    return {
      'SDK: a page with a new filter, ms': firstPage,
      'SDK: a further page, ms': nextPage,
      ...Object.fromEntries(
        Object.entries(server).flatMap(([what, figure]) => [
          [`server: ${what}, ms`, figure],
          [`  ${what} beside the SDK's page (budget 1.5)`, figure / firstPage],
        ]),
      ),
      'start of the SDK to the first page, online, ms': online.large,
      '  beside 1,000 entries (budget 1.5)': online.large / online.small,
      'start of the SDK to the first page, offline, ms': offline.large,
      '  beyond 1,000 entries, in bare IndexedDB reads (budget 1.3)': (offline.large - offline.small) / bare,
    };
  });
