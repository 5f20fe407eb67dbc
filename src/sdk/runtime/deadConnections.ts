import type { ConnectionChecker } from '../types';

/** How long a request may take in ms if the server was unreachable and can be reached again, or if it still cannot be reached. */
const [patience, patienceOffline] = [20_000, 30_000];

/** Returns a signal that can abort the request until `end` is called. Call `noteResponse` as soon as the response begins. */
export type WatchConnection = () => { signal: AbortSignal; noteResponse(): void; end(): void };

/**
 * A connection can break unnoticed, for example when a device changes its network. If the server was unreachable during a request, the
 * request is aborted after a delay, so that it can be repeated. A response that has begun may only be slow, so it is not aborted until the
 * server can be reached again. The other requests cannot wait for that: browsers limit the number of connections, and if dead requests use
 * all of them, the checks fail too.
 */
export const makeWatchConnection =
  ({ onConnectionChanged }: Pick<ConnectionChecker, 'onConnectionChanged'>): WatchConnection =>
  () => {
    const controller = new AbortController();
    const start = Date.now();
    let [wasLost, hasResponse] = [false, false];
    const end = onConnectionChanged(({ onLine }) => {
      wasLost ||= !onLine;
      const age = Date.now() - start;
      const isDead = onLine ? wasLost && age > patience : !hasResponse && age > patienceOffline;
      if (isDead) controller.abort(new TypeError('The connection was lost.'));
    });
    const noteResponse = () => {
      hasResponse = true;
    };
    return { signal: controller.signal, noteResponse, end };
  };
