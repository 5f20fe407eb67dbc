import { pull } from 'lodash-es';

/**
 * AngularJS leaves a hole in `$$listeners` for each listener that is removed, and closes it only when the event is next sent
 * to that scope. A long-lived scope would grow with every dialog that has listened for its `$destroy`.
 */
export function closeListenerHoles(scopeType: angular.IScope) {
  const { $on } = scopeType;
  const withHoles = new Set<unknown[]>();
  const compact = () => {
    for (const listeners of withHoles) pull(listeners, undefined);
    withHoles.clear();
  };

  scopeType.$on = function (this: angular.IScope & { $$listeners: Record<string, unknown[]> }, ...parameters: Parameters<typeof $on>) {
    const remove = $on.apply(this, parameters);
    const listeners = this.$$listeners[parameters[0]];
    return () => {
      remove();
      if (!listeners) return;
      // not now: an event that is being sent walks this array by index
      if (withHoles.size === 0) queueMicrotask(compact);
      withHoles.add(listeners);
    };
  } as typeof $on;
}
