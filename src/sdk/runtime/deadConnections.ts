import type { ConnectionChecker } from '../types';

const patience = 20_000;

/** Returns a signal that can abort the request until `end` is called. */
export type WatchConnection = () => { signal: AbortSignal; end(): void };

/**
 * A connection can break unnoticed, for example when a device changes its network. If the server was unreachable during a request and
 * can be reached again, the request is aborted after a delay, so that it can be repeated.
 */
export const makeWatchConnection =
  ({ onConnectionChanged }: Pick<ConnectionChecker, 'onConnectionChanged'>): WatchConnection =>
  () => {
    const controller = new AbortController();
    const start = Date.now();
    let wasLost = false;
    const end = onConnectionChanged(({ onLine }) => {
      wasLost ||= !onLine;
      if (wasLost && onLine && Date.now() - start > patience) controller.abort(new TypeError('The connection was lost.'));
    });
    return { signal: controller.signal, end };
  };
