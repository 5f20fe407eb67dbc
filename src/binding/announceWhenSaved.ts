import type { Injector } from '../framework/injectables';

/**
 * Makes a change, and calls `announce` with its result when the server has saved it, or at once without a connection. It is never called if
 * the server refuses the change: the store tells the user, and a message of success would contradict it.
 */
export async function announceWhenSaved<Result>(
  $injector: Injector,
  change: () => PromiseLike<Result>,
  announce: (result: Result) => void,
): Promise<Result> {
  const { getQueue, isOnline, onConnectionChanged, onQueueChange } = $injector.get('TavrinStore');
  const others = new Set(getQueue().map(({ uuid }) => uuid));
  const result = await change();
  const own = new Set(getQueue().flatMap(({ uuid }) => (others.has(uuid) ? [] : uuid)));

  function follow() {
    const unsaved = getQueue().filter(({ uuid }) => own.has(uuid));
    const hasFailed = unsaved.some(({ error }) => error);
    if (unsaved.length > 0 && !hasFailed && isOnline()) return;
    for (const unsubscribe of subscriptions) unsubscribe();
    if (!hasFailed) $injector.get('$rootScope').$applyAsync(() => announce(result));
  }
  const subscriptions = [onQueueChange(follow), onConnectionChanged(follow)];
  follow();
  return result;
}
