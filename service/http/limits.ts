import type { ServerResponse } from 'node:http';
import { serviceKey } from '../db/database';
import { describedFailure, failure, type Refusal } from './errors';

/** The counts are kept outside the database, so that a failed attempt still counts after its transaction is rolled back. */
const counts = new Map<string, { count: number; until: number }>();
let nextCleaning = 0;

function add(what: string, minutes: number, amount = 1) {
  const time = Date.now();
  if (time > nextCleaning) {
    for (const [key, { until }] of counts) if (until < time) counts.delete(key);
    nextCleaning = time + 60_000;
  }
  const key = `${serviceKey().toString('base64')}/${what}`;
  const known = counts.get(key);
  const entry = known && known.until > time ? known : { count: 0, until: time + minutes * 60_000 };
  counts.set(key, entry);
  entry.count += amount;
  return { ...entry, forget: () => void counts.delete(key) };
}

/** Counts an attempt, and returns how many there were in these minutes. */
export const countTry = (what: string, minutes: number): number => add(what, minutes).count;

/**
 * Counts an attempt, or an amount such as its bytes, and throws once there were too many: with this text, or with general words. Returns a
 * function that resets the count.
 */
export function limitTries(what: string, most: number, minutes: number, descriptionId?: Refusal, amount?: number) {
  const { count, forget } = add(what, minutes, amount);
  if (count > most) throw descriptionId ? describedFailure('API_LIMIT_EXCEEDED', descriptionId) : failure('API_LIMIT_EXCEEDED');
  return forget;
}

/** The limit is high, since synchronization sends many requests and this server serves one machine. */
const REQUESTS_A_MINUTE = 60_000;

/** Counts a request, and sets the rate limit headers, also if there were too many. */
export function limitRequests(who: string, response: Pick<ServerResponse, 'setHeader'>): void {
  const { count, until } = add(`requests of ${who}`, 1);
  response.setHeader('x-ratelimit-limit', REQUESTS_A_MINUTE);
  response.setHeader('x-ratelimit-remaining', Math.max(0, REQUESTS_A_MINUTE - count));
  response.setHeader('x-ratelimit-reset', Math.ceil(until / 1000));
  if (count > REQUESTS_A_MINUTE) throw failure('API_LIMIT_EXCEEDED');
}
