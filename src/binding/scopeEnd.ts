const endsOfScopes = new WeakMap<angular.IScope, (() => void)[]>();

/**
 * Runs the callbacks when the scope is destroyed, or at once if it already is. Use this for all clean-up. It adds only one listener
 * per scope.
 */
export function onScopeEnd(scope: angular.IScope, ...callbacks: (() => void)[]) {
  const known = endsOfScopes.get(scope);
  if (known) {
    known.push(...callbacks);
    return;
  }
  if ((scope as { $$destroyed?: boolean }).$$destroyed) {
    runAll(callbacks);
    return;
  }
  endsOfScopes.set(scope, callbacks);
  scope.$on('$destroy', () => {
    endsOfScopes.delete(scope);
    runAll(callbacks);
  });
}

function runAll(callbacks: (() => void)[]) {
  for (const callback of callbacks) {
    try {
      callback();
    } catch (error) {
      // one failure must not leak the other subscriptions
      console.error(error);
    }
  }
}
