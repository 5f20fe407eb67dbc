/**
 * Runs inside a digest: the one under way, else one of its own. Not for a scope that has ended: an event still reaches the
 * handlers of what its earlier handlers took away.
 */
export function inDigest(scope: angular.IScope, run: () => void) {
  if (!scope.$root) return;
  if (scope.$root.$$phase) run();
  else scope.$apply(run);
}
