import type { InMemoryDb } from '../types';

/**
 * Asks the service at once and stores its answer, but only while the same user is signed in. Whatever arrives after signing
 * out is not stored: the emptied state would hold data of somebody who has left.
 */
export async function askAndStore<Answer>(
  inMemoryDb: Pick<InMemoryDb, 'initialLoad' | 'getData'>,
  ask: () => Promise<Answer>,
  store: (answer: Answer) => Promise<unknown>,
): Promise<{ answer: Answer; isStored: boolean }> {
  const asked = ask();
  const getToken = () => inMemoryDb.getData().accessToken ?? null;
  // requests wait for the start too, since it brings the token
  const token = inMemoryDb.initialLoad.then(getToken, getToken);
  const answer = await asked;
  const isStored = (await token) === getToken();
  if (isStored) await store(answer);
  return { answer, isStored };
}
