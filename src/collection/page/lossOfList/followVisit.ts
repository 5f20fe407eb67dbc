import { onScopeEnd } from '../../../binding/screen';
import { withoutSecrets } from '../../../binding/texts/typedTexts';
import type { Injector } from '../../../framework/injectables';
import type { List } from '../../../shared/records';
import { explainLoss } from './explainLoss';

const CHECK_INTERVAL_MS = 30_000;

/** Not found, or the session that a password has opened is over. */
const isRefusal = (error: unknown) => [401, 403, 404].includes((error as { status?: number } | undefined)?.status ?? 0);

/**
 * Closes a published list when it becomes private, or when the password that opened it expires. Visitors receive no pushes, so the page
 * asks the server from time to time, and whenever the user returns to it.
 */
export function followVisit($injector: Injector, scope: angular.IScope, list$: { getValue(): List }) {
  const { documentIsVisible$ } = $injector.get('TavrinGlobalEventService');
  let isOver = scope.$$destroyed;

  async function leave() {
    const dialogs = $injector.get('TavrinUiDialogService').openDialogContainers$.getValue();
    const hasTyped = dialogs.some(({ controller }) => controller.getTypedTexts(withoutSecrets, true).length > 0);
    const isEmbedded = $injector.get('TavrinUrlService').isPublicSubdomain() || $injector.get('tavrinIsInsideAnIframe');
    // other sites do not show our sign-in, and the page says itself that the list is not available
    if (isEmbedded && !hasTyped) return location.reload();
    await explainLoss($injector, list$.getValue());
    void $injector
      .get('$state')
      .go($injector.get('AuthenticationService').isGuest() ? 'login' : 'index', {}, { custom: { isListLost: true } });
  }

  async function check() {
    if (isOver || !documentIsVisible$.getValue()) return;
    try {
      await $injector.get('ListModelService').getList(list$.getValue().id);
    } catch (error) {
      // without a connection, the next check tells
      if (isOver || !isRefusal(error)) return;
      isOver = true;
      await leave();
    }
  }

  if (isOver) return;
  const timer = setInterval(check, CHECK_INTERVAL_MS);
  onScopeEnd(
    scope,
    () => {
      isOver = true;
      clearInterval(timer);
    },
    documentIsVisible$.onChange(() => void check()),
  );
}
