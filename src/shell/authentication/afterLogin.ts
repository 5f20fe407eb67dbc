import type { Injector } from '../../framework/injectables';

/** The storage key for the URL that was open when the session ended. */
const returnUrlKey = 'tavrin-url-before-session-end';

/** Navigates after a sign-in: to the requested state, or else back to the previous page. */
export function makeWayAfterLogin($injector: Injector) {
  const $state = $injector.get('$state');

  function sanitizeNextState(given: unknown) {
    const stateName = String(given ?? '').replace(/^\W+/, '');
    const name = (stateName && $state.get(stateName)?.name) || null;
    // do not return to the sign-in screens
    return name && /^(login|logout|register)$/.test(name) ? null : name;
  }

  return {
    sanitizeNextState,

    /** Signing out reloads the page, which clears the history of states. */
    rememberUrl() {
      const url = $injector.get('$location').url();
      const isInvitation = url.startsWith('/register?') && $injector.get('$location').search().verify;
      if (isInvitation || !/^\/(login|logout|register)\b/.test(url)) $injector.get('SessionStorageService').setItem(returnUrlKey, url);
    },

    onAfterLogin({ nextState }: { nextState?: string | null }): angular.IPromise<unknown> | undefined {
      const name = sanitizeNextState(nextState);
      const storage = $injector.get('SessionStorageService');
      const returnUrl = storage.getItem(returnUrlKey);
      if (returnUrl) storage.removeItem(returnUrlKey);
      if (returnUrl && !name) {
        const openReturnUrl = () => void $injector.get('$location').url(returnUrl).replace();
        // After a sign-in by link, the login state is still being entered, and would replace this URL by its own.
        const { transition } = $state;
        if (transition) transition.promise.then(openReturnUrl, openReturnUrl);
        else openReturnUrl();
        return undefined;
      }
      const move = name ? $state.go(name, {}, { location: 'replace' }) : null;
      // the state name comes from the URL, and the state may need parameters that are missing here
      if (move && move.transition?.valid() !== false) return move;
      $injector.get('TavrinHistoryService').goBackToLastState();
      return undefined;
    },
  };
}
