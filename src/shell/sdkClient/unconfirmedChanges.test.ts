/*
 * Checks that changes still on their way when a page is left reach the storage and then the data
 * SDK of the next page. Clients from `open` share the storage and the user id, so two of them act
 * as successive pages of one browser. The tests fire the page events by hand and keep changes
 * unconfirmed by holding back or never giving responses.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { SdkEvent } from '../../sdk/types';
import { makeTestStorage } from '../../ui/testing/dialogs';
import { makeClient } from './testing/sdkDouble';

// not the browser's own, in which the clients of earlier tests write down their changes as well
let storage = makeTestStorage();
const written = () => storage.getKeys().flatMap((key) => JSON.parse(storage.getItem(key)!).actions.map(({ payload }: any) => payload.name));
const rename = (name: string) => ({ action: 'UPDATE_LIST', identifiers: { id: 1 }, payload: { name } }) as const;
let userId = 1;
const open = () => makeClient({}, storage, () => userId);

afterEach(() => {
  // The window listeners of earlier clients are not removed, so this resets their state of being
  // left. Otherwise they would go on writing at every change.
  window.dispatchEvent(new Event('pageshow'));
  storage = makeTestStorage();
  vi.restoreAllMocks();
});

test('changes that the data SDK has not confirmed are dispatched by the next page, in their order', async () => {
  const { sdk, store } = open();
  await store.dispatch(rename('answered'));
  const response = sdk.hold();
  const dispatches = [store.dispatch(rename('first')), store.dispatch(rename('second'))];
  // While the page is visible, changes are only kept in memory.
  expect(written()).toEqual([]);
  window.dispatchEvent(new Event('pagehide'));
  // editors only save when they close, which is later
  dispatches.push(store.dispatch(rename('last')));
  // Once the page is being left, each added change writes the whole list again under the page's
  // own key. The answered change is missing because its response removed it.
  expect(written()).toEqual(['first', 'second', 'last']);

  const next = open();
  await vi.waitFor(() => expect(next.sdk.sent('takeLeftChanges')).toHaveLength(1));
  const sent = ['first', 'second', 'last'].map((name) => sdk.requests.find(({ params }) => params?.payload?.name === name).params);
  expect(next.sdk.sent('takeLeftChanges')[0].params).toEqual({ userId: 1, actions: sent });
  // the changes belong to another user, who signs in later
  expect(written()).toHaveLength(3);

  // Until now the double answered null, which does not count as accepted, so the entry stayed in
  // the storage.
  next.sdk.respondTo('takeLeftChanges', () => true);
  next.sdk.emit({ name: 'resourceChanged', resource: 'CURRENT_USER' } as SdkEvent);
  await vi.waitFor(() => expect(written()).toEqual([]));

  // the page was only hidden
  window.dispatchEvent(new Event('pagehide'));
  // The first page still has its three changes in memory and writes them again. The entry is
  // removed when the last of them is answered.
  expect(written()).toHaveLength(3);
  response();
  await Promise.all(dispatches);
  expect(written()).toEqual([]);
});

test('does not store files, secrets, incomplete transactions, and changes of users who have signed out', async () => {
  const { sdk, store } = open();
  let transactions = 0;
  userId = 2;
  sdk.respondTo('beginTransaction', () => ({ transactionId: `t${++transactions}` }));
  for (const name of ['UPDATE_LIST', 'CREATE_EMAIL', 'commitTransaction']) sdk.respondTo(name, () => new Promise(() => {}));
  // Recorded under user 2, so it is left out when user 1 is signed in at the time of writing.
  store.dispatch(rename('of who has left'));
  userId = 1;
  store.dispatch({ action: 'CREATE_EMAIL', identifiers: {}, payload: { name: 'secret', password: 'x' } });
  store.dispatch({ ...rename('file'), payload: { name: 'file', files: [new File([], 'a')] } });

  // The callbacks must get past their awaited dispatches to reach the commit. Answered members
  // stay recorded until their transaction ends.
  sdk.respondTo('UPDATE_LIST', () => null);
  const inTransaction = (name: string, further?: object) =>
    store.runInTransaction(async ({ transactionId }) => {
      await store.dispatch(rename(name), { transactionId });
      if (further) await store.dispatch({ ...rename(name), payload: further }, { transactionId });
    });
  inTransaction('whole');
  store.runInTransaction(({ transactionId }) => store.dispatch(rename('dependent'), { dependentOnTransactionId: transactionId }));
  // The token is nested and in only one of the two payloads, yet it excludes both changes, since
  // they share a transaction.
  inTransaction('with a token', { name: 'with a token', providerData: { token: 'x' } });
  store.runInTransaction(({ transactionId }) => store.dispatch(rename('open'), { transactionId }).then(() => new Promise(() => {})));
  // The fourth transaction never commits because its callback does not finish.
  await vi.waitFor(() => expect(sdk.sent('commitTransaction')).toHaveLength(3));
  window.dispatchEvent(new Event('pagehide'));
  expect(written()).toEqual(['whole', 'dependent']);
});

test('full storage does not affect dispatching', async () => {
  const { store } = open();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(storage, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  window.dispatchEvent(new Event('pagehide'));
  // The page is already being left, so this dispatch writes at once and meets the error, which is
  // caught and logged. Null is the double's default answer.
  await expect(store.dispatch(rename('a'))).resolves.toBeNull();
});
