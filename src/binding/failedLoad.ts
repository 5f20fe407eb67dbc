import type { Injector } from '../framework/injectables';
import type { ToastFields } from '../ui/contracts';
import { inDigest } from './digest';
import { onScopeEnd } from './scopeEnd';

/** Repeats a failed load as soon as there is a connection, or when the user clicks the tab of the current view. */
export function retryFailedLoad(scope: angular.IScope, $injector: Injector, hasFailed: () => boolean, reload: () => unknown) {
  const retry = () => hasFailed() && inDigest(scope, () => void reload());
  onScopeEnd(
    scope,
    $injector.get('TavrinStore').onConnectionChanged(({ onLine }) => void (onLine && retry())),
    $injector.get('$rootScope').$on('tavrin-retry-failed-view', (event) => {
      if (!hasFailed()) return;
      event.preventDefault();
      retry();
    }),
  );
}

/** Shows a toast for a view that could not be loaded. It stays until the view has been loaded or closed. */
export function makeLoadFailure(scope: angular.IScope, $injector: Injector, reload: () => unknown) {
  let dismiss: (() => void) | undefined;
  function clear() {
    dismiss?.();
    dismiss = undefined;
  }
  function show(toast: Pick<ToastFields, 'message' | 'uniqueKey'>) {
    clear();
    if (!scope.$root) return;
    const { dismiss: dismissToast } = $injector.get('ToastService').create({ type: 'error', showReloadButton: true, ...toast });
    dismiss = dismissToast;
  }
  retryFailedLoad(
    scope,
    $injector,
    () => dismiss !== undefined,
    () => {
      clear();
      return reload();
    },
  );
  onScopeEnd(scope, clear);
  return { show, clear };
}
