/**
 * Runs the function in the current digest, or starts one. Skips destroyed scopes, because events still reach the handlers of elements
 * that an earlier handler has removed.
 */
export function inDigest(scope: angular.IScope, run: () => void) {
  if (!scope.$root) return;
  if (scope.$root.$$phase) run();
  else scope.$apply(run);
}
