import type { Page } from '@playwright/test';
import { mapValues } from 'lodash-es';
import { type FilledList, makeFilledList } from '../tests/fixtures/filledList';
import { type WithSdk, withBuiltSdk } from './support/builtSdk';
import { median } from './support/timing';

export const environment = 'node';

const ROUNDS = 5;

interface Changes {
  action: 'CREATE_LIST_ENTRY' | 'UPDATE_LIST_ENTRY';
  count: number;
  /** The event to wait for before the next change: the page shows the last one, or the server has saved it. */
  pace: 'shown' | 'saved';
}

/** Measures the time from dispatching each change until the page receives the changed entry. */
const measureChanges = (page: Page, { id, fields }: FilledList, changes: Changes) =>
  page.evaluate(
    async ({ listId, title, action, count, pace }) => {
      const { sdk } = window as unknown as WithSdk;
      const waiting = new Map<string, () => void>();
      let whenSaved = () => {};
      let last = '';
      let isLastQueued = false;
      sdk.onEvent = ({ changes, queue }) => {
        for (const entry of [...(changes?.added ?? []), ...(changes?.changed ?? [])]) waiting.get(entry[title])?.();
        if (isLastQueued && queue?.length === 0) whenSaved();
      };
      const times: number[] = [];
      const edited = crypto.randomUUID();
      for (let index = 0; index < count; index++) {
        const text = crypto.randomUUID();
        const isNew = action === 'CREATE_LIST_ENTRY' || index === 0;
        const identifiers = { listId, uuid: action === 'CREATE_LIST_ENTRY' ? crypto.randomUUID() : edited };
        const params = { action: isNew ? 'CREATE_LIST_ENTRY' : action, identifiers, payload: { [title]: text }, uuid: text };
        [last, isLastQueued] = [text, false];
        const saved = new Promise<void>((resolve) => (whenSaved = resolve));
        const started = performance.now();
        await new Promise<void>((resolve, reject) => {
          waiting.set(text, resolve);
          // the response arrives once the change is queued; with a long queue, updates are so rare that the page may never receive
          // this change
          sdk.request({ type: 'dispatchRequest', params }).then(() => (isLastQueued = text === last), reject);
        });
        times.push(performance.now() - started);
        if (pace === 'saved' || index === count - 1) await saved;
      }
      return times;
    },
    { listId: id, title: `${fields.Title.uuid}_text`, ...changes },
  );

const measureRoundTrips = (page: Page) =>
  page.evaluate(async () => {
    const worker = new Worker(URL.createObjectURL(new Blob(['onmessage = ({ data }) => postMessage(data)'])));
    const times: number[] = [];
    for (let round = 0; round < 17; round++) {
      // Wait until the worker is idle, as before a key press, and then send a message of the size of an entry.
      await new Promise((resolve) => setTimeout(resolve, 5));
      const entry = Object.fromEntries(Array.from({ length: 40 }, () => [`${crypto.randomUUID()}_text`, 'Some value']));
      const started = performance.now();
      await new Promise((resolve) => {
        worker.onmessage = resolve;
        worker.postMessage(entry);
      });
      times.push(performance.now() - started);
    }
    worker.terminate();
    return times;
  });

/** Returns the mean of the middle half, which is more precise than the median, because the page's clock has a low resolution. */
const typical = (times: number[]) => {
  const middle = [...times].sort((one, other) => one - other).slice(times.length >> 2, times.length - (times.length >> 2));
  return middle.reduce((sum, time) => sum + time, 0) / middle.length;
};

/** Dispatches real actions to the built worker, for lists with ten filled fields that are available offline. */
export default () =>
  withBuiltSdk(async ({ page, user, keepOffline }) => {
    async function measureList(entryCount: number) {
      const list = await makeFilledList(user, entryCount);
      await keepOffline(list.id);
      const measure = (action: Changes['action'], count: number, pace: Changes['pace']) =>
        measureChanges(page, list, { action, count, pace });
      const first = median(await measure('CREATE_LIST_ENTRY', 1, 'saved'));
      const times = { roundTrip: [] as number[], edit: [] as number[], create: [] as number[], inARow: [] as number[] };
      // Take turns, so that a busy machine affects all results equally.
      for (let round = 0; round < ROUNDS; round++) {
        times.edit.push(...(await measure('UPDATE_LIST_ENTRY', 15, 'saved')));
        times.roundTrip.push(...(await measureRoundTrips(page)));
        times.create.push(...(await measure('CREATE_LIST_ENTRY', 15, 'saved')));
        times.roundTrip.push(...(await measureRoundTrips(page)));
        times.inARow.push(...(await measure('CREATE_LIST_ENTRY', 100, 'shown')));
        times.roundTrip.push(...(await measureRoundTrips(page)));
      }
      return { first, ...mapValues(times, typical) };
    }
    const small = await measureList(1000);
    const large = await measureList(50_000);
    const { roundTrip } = large;
    return {
      'bare worker round trip, ms': roundTrip,
      'edit among 50,000 entries, until the page has it, ms': large.edit,
      '  in round trips (budget 3)': large.edit / roundTrip,
      '  beside 1,000 entries (budget 1.5)': large.edit / small.edit,
      'new entry among 50,000, ms': large.create,
      '  in round trips, new entry (budget 3)': large.create / roundTrip,
      '  beside 1,000 entries, new entry (budget 1.5)': large.create / small.create,
      'each of 100 new entries in a row, ms': large.inARow,
      '  in round trips, in a row (budget 3)': large.inARow / roundTrip,
      'first new entry after the first synchronization of 50,000, ms': large.first,
      '  beside 1,000 entries, first (budget 1.5)': large.first / small.first,
    };
  });
