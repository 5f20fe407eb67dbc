import type { ConnectionChecker, SocketService } from '../types';

const patience = 20_000;

/** Returns a signal that can abort the request until `end` is called. */
export type WatchConnection = () => { signal: AbortSignal; end(): void };

/**
 * A connection can break unnoticed, for example when a device changes its network. If the server was unreachable during a request and
 * can be reached again, the request is aborted after a delay, so that it can be repeated.
 */
export function makeWatchConnection(
  { onConnectionChanged }: Pick<ConnectionChecker, 'onConnectionChanged'>,
  socketService: Pick<SocketService, 'on'>,
): WatchConnection {
  // Browsers limit the number of connections. If dead requests use all of them, the checks fail too, and only a new socket, which does
  // not count, shows that the server can be reached.
  let socketOpened = 0;
  socketService.on('online', () => {
    socketOpened = Date.now();
  });
  return () => {
    const controller = new AbortController();
    const start = Date.now();
    let lost = Infinity;
    const end = onConnectionChanged(({ onLine }) => {
      const now = Date.now();
      if (!onLine) lost = Math.min(lost, now);
      const isBack = lost <= (onLine ? now : socketOpened);
      if (isBack && now - start > patience) controller.abort(new TypeError('The connection was lost.'));
    });
    return { signal: controller.signal, end };
  };
}
