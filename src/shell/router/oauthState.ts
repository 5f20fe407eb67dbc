/*
 * Handles the page to which an OAuth client sends the user. The `requestData` resolve runs
 * `loadRequest`, which either sends the browser straight back to the client or returns the request
 * for the user to decide. Its failures become an `{ error }` value instead of a rejection, so
 * `onEnter` still runs and can choose between the sign-in screen and the dialog.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { type Injector, inject } from '../../framework/injectables';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { isSafeLink, withQueryItem } from '../../shared/urls';

/** Loads the authorization request of an OAuth client. Throws if the user cannot be asked for consent. */
async function loadRequest($injector: Injector, requestKey: string | undefined) {
  // Checked before the key, so a guest is asked to sign in even if the key is missing.
  if ($injector.get('AuthenticationService').isGuest()) throw TavrinErrorCodes.UNAUTHENTICATED;
  if (!requestKey) throw TavrinErrorCodes.BAD_REQUEST;
  const store = $injector.get('TavrinStore');
  const request = await store.getOAuthAuthorizationRequestData({ requestKey });
  const { client, prompt, hasExistingToken, redirectUri } = request;

  // Setting the address does not stop the script, so the request is still returned as the result
  // of `loadRequest`.
  const redirect = (url: string) => {
    // native clients use custom URL schemes, but a URL that would run a script here is never valid
    if (!isSafeLink(url)) throw TavrinErrorCodes.BAD_REQUEST;
    $injector.get('$window').location.href = url;
    return request;
  };
  // A failed authorization is not thrown: the client learns of it through `error=server_error` on
  // its own redirect address. Both outcomes pass the link check in `redirect`.
  const authorize = async () =>
    redirect(
      await store.authorizeOAuthRequest({ requestKey }).then(
        (authorized: { redirectUri: string }) => authorized.redirectUri,
        () => withQueryItem(redirectUri, 'error=server_error'),
      ),
    );

  // Comes before the check of `prompt`, so a first-party client needs no existing token. The
  // strict comparison sends a missing flag on to the next checks.
  if (client?.isFirstParty === true) return authorize();
  // With "none" no dialog may appear, so an existing token decides: `true` authorizes, and
  // anything else, including a missing value, returns `access_denied` to the client.
  if (prompt === 'none') return hasExistingToken === true ? authorize() : redirect(withQueryItem(redirectUri, 'error=access_denied'));
  return request;
}

/** Asks the user whether an OAuth client may act on their behalf. */
export const oauthAuthorizationState = {
  url: '/authorize?requestKey',
  views: {},
  resolve: {
    navigationParams: inject(['NavigationBarParameterService'], (NavigationBarParameterService) =>
      NavigationBarParameterService.setParams({ title: 'Tavrin' }),
    ),
    requestData: inject(
      ['$injector', '$q', '$transition$', 'globals', 'tavrinIsInsideElectron', 'authenticatedUser'],
      ($injector, $q, $transition$, { isMobileApp }, tavrinIsInsideElectron) =>
        isMobileApp || tavrinIsInsideElectron
          ? $q.reject(new Error('OAuth is not supported on this platform!'))
          : loadRequest($injector, $transition$.params().requestKey).catch((error) => ({ error })),
    ),
  },
  onEnter: inject(
    ['$state', '$state$', '$transition$', '$translate', 'tavrinLazyLoad', 'TavrinHistoryService', 'TavrinTitleService', 'requestData'],
    ($state, $state$, $transition$, $translate, tavrinLazyLoad, TavrinHistoryService, TavrinTitleService, requestData) => {
      const { error, client } = requestData;
      if (error?.code === TavrinErrorCodes.UNAUTHENTICATED.code) {
        // after signing in, the user returns to this page
        TavrinHistoryService.setLastState($state$, $transition$.params());
        $state.go('login');
        return;
      }
      // Other errors do not end here: the title changes, and the dialog below opens with `error`
      // among its parameters.
      TavrinTitleService.setTitle(
        error
          ? $translate.instant('OAUTH.CLIENT_DETAILS.ERROR_TITLE')
          : $translate.instant('OAUTH.AUTHORIZE.DIALOG_TITLE', { clientName: client?.name }),
      );
      void ignoreCancel(
        tavrinLazyLoad
          .makeDialog(
            'tavrin.dialogs',
            'OAuthAuthorizationDialog',
          )({ ...requestData, requestKey: $transition$.params().requestKey })
          .then((dialog) => dialog.open()),
      );
    },
  ),
};
