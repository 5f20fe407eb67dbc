import { inDigest } from '../../binding/digest';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { Toast } from '../../ui/contracts';

const FIRST_DELAY_MS = 1000;
const LONGEST_DELAY_MS = 30_000;

type Request = () => PromiseLike<unknown>;

/**
 * Loads entries that a long view has dropped and needs again. The returned function makes a request and repeats it while it fails:
 * after growing delays, and as soon as the connection is back. The user is told when the first retry fails too.
 */
export function makeRetries($injector: Injector, scope: angular.IScope) {
  const failed = new Set<Request>();
  let delay = FIRST_DELAY_MS;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let toast: Toast | undefined;

  function showFailure() {
    const [ToastService, $translate] = [$injector.get('ToastService'), $injector.get('$translate')];
    const entryNamePlural = $translate.instant('LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL');
    const message = $translate.instant('LIST_ENTRIES.ERRORS.LOADING_FAILED', { entryNamePlural });
    toast ??= ToastService.create({ type: ToastService.ERROR, message, showReloadButton: true });
  }
  function hideFailure() {
    toast?.dismiss();
    toast = undefined;
  }

  /** Never rejects. A new request of the same function replaces the previous one. */
  async function attempt(request: Request): Promise<void> {
    failed.delete(request);
    try {
      await request();
    } catch (error) {
      if (!scope.$root) return;
      if (timer === undefined) console.warn('Entries of the view could not be loaded.', error);
      failed.add(request);
      timer ??= setTimeout(() => void retry(), delay);
    }
  }

  async function retry() {
    clearTimeout(timer);
    timer = undefined;
    delay = Math.min(2 * delay, LONGEST_DELAY_MS);
    await Promise.all([...failed].map(attempt));
    if (failed.size === 0) delay = FIRST_DELAY_MS;
    inDigest(scope, failed.size > 0 ? showFailure : hideFailure);
  }

  onScopeEnd(
    scope,
    $injector.get('TavrinStore').onConnectionChanged(({ onLine }) => {
      if (!onLine || timer === undefined) return;
      delay = FIRST_DELAY_MS;
      void retry();
    }),
    () => clearTimeout(timer),
    hideFailure,
  );
  return attempt;
}
