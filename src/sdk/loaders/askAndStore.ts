import type { InMemoryDb } from '../types';

/**
 * Sends the request immediately and stores the response, but only while the same user is signed in. Responses that arrive after
 * signing out are not stored: the cleared state would then contain data of the previous user.
 */
export async function askAndStore<Result>(
  inMemoryDb: Pick<InMemoryDb, 'initialLoad' | 'getData'>,
  ask: () => Promise<Result>,
  store: (response: Result) => Promise<unknown>,
): Promise<{ response: Result; isStored: boolean }> {
  const asked = ask();
  const getToken = () => inMemoryDb.getData().accessToken ?? null;
  // requests wait for the initial load too, because it provides the token
  const token = inMemoryDb.initialLoad.then(getToken, getToken);
  const response = await asked;
  const isStored = (await token) === getToken();
  if (isStored) await store(response);
  return { response, isStored };
}
