import { pull } from 'lodash-es';

/**
 * When a listener is removed, AngularJS leaves an empty slot in `$$listeners`, which it only removes when the event is sent to that
 * scope. So the array of a long-lived scope would grow with every dialog that has listened for its `$destroy`.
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
      // not immediately, because an event that is being sent iterates over this array by index
      if (withHoles.size === 0) queueMicrotask(compact);
      withHoles.add(listeners);
    };
  } as typeof $on;
}
