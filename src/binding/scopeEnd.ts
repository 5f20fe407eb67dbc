const endsOfScopes = new WeakMap<angular.IScope, (() => void)[]>();

/** The one clean-up call: runs the callbacks when the scope is destroyed, at once if it already is. One listener per scope. */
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
