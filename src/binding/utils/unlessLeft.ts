import type { Injectables } from '../../framework/injectables';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';

type Services = Pick<Injectables, '$q' | '$rootScope'>;

/**
 * Resolves like the promise, which loads a dialog, but rejects if the user presses Escape or opens another page in the meantime. The
 * dialog would appear there and take the keys.
 */
export function unlessLeft<Result>({ $q, $rootScope }: Services, loading: PromiseLike<Result>): angular.IPromise<Result> {
  const { promise, resolve, reject } = $q.defer<Result>();
  const waiting = new AbortController();
  const onKeyDown = ({ key }: KeyboardEvent) => key === 'Escape' && reject(reasonsToCloseDialog.escKeyPress);
  addEventListener('keydown', onKeyDown, { capture: true, signal: waiting.signal });
  const endOfStates = $rootScope.$on('$stateChangeStart', (_event, _to, _toParams, _from, _fromParams, options) => {
    if (!options?.custom?.keepsDialogsOpen) reject(reasonsToCloseDialog.stateChange);
  });
  $q.when(loading).then(resolve, reject);
  return promise.finally(() => {
    waiting.abort();
    endOfStates();
  });
}
