import { serviceKey } from './database';
import { failure } from './errors';

const counts = new Map<string, { tries: number; until: number }>();

/**
 * Counts a try, and refuses it once there were too many. The counts live outside the database: a try that fails takes back what
 * it stored, but still counts. Answers the function that forgets them.
 */
export function limitTries(what: string, most: number, minutes: number) {
  const key = `${serviceKey().toString('base64')}/${what}`;
  const time = Date.now();
  for (const [other, { until }] of counts) if (until < time) counts.delete(other);
  const count = counts.get(key) ?? { tries: 0, until: time + minutes * 60_000 };
  counts.set(key, count);
  if (++count.tries > most) throw failure('API_LIMIT_EXCEEDED');
  return () => void counts.delete(key);
}
