const endsOfScopes = new WeakMap<angular.IScope, (() => void)[]>();

/** Calls back when the scope is destroyed, at once if it is already: one listener a scope, however many bindings it has. */
export function onScopeEnd(scope: angular.IScope, end: () => void) {
  const known = endsOfScopes.get(scope);
  if (known) {
    known.push(end);
    return;
  }
  if ((scope as any).$$destroyed) {
    end();
    return;
  }
  const ends = [end];
  endsOfScopes.set(scope, ends);
  scope.$on('$destroy', () => {
    endsOfScopes.delete(scope);
    for (const callback of ends) {
      try {
        callback();
      } catch (error) {
        // the others must still let go
        console.error(error);
      }
    }
  });
}
