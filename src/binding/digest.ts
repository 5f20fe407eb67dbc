/** Runs inside a digest: the one under way, else one of its own. */
export function inDigest(scope: angular.IScope, run: () => void) {
  if (scope.$root.$$phase) run();
  else scope.$apply(run);
}
