/*
 * Asks the user whether an OAuth client may have access and sends the browser back to that client
 * with the answer. The factory at the end turns a request into a dialog, and its controller
 * prepares the texts and links for the template. Authorizing and denying run through one shared
 * function, which blocks repeated clicks, checks the target URL and navigates. An error on that
 * way appears in a toast and lets the user decide again.
 */
import { makeFailureToast } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { isSafeLink, withQueryItem } from '../../shared/urls';
import { describedError, describeError } from '../../shared/utils/errorOf';
import type { OAuthAuthorizationRequest } from '../contracts';
import { isTrusted, toWebLink } from './clientUrls';

/** Whether the request itself is wrong or expired. After all other errors, another attempt can succeed. */
const isInvalid = (error: OAuthAuthorizationRequest['error']) =>
  Object.values(TavrinErrorCodes).some(({ code, statusCode }) => code === error?.code && statusCode >= 400 && statusCode < 429);

const makeController = ({ requestKey, client, hasExistingToken, redirectUri = '', error }: OAuthAuthorizationRequest) =>
  inject(
    ['$dialog', '$injector', '$scope', '$translate', '$window', 'AuthenticationService', 'TavrinStore', 'TavrinUiActionSheet'],
    ($dialog, $injector, $scope, $translate, $window, AuthenticationService, TavrinStore, TavrinUiActionSheet) => {
      const failureToast = makeFailureToast($injector, undefined, 'authorization');
      const loadInProgress$ = ObservableValue(false);
      // isTrusted only asks for non-empty texts, while these two are null for anything but a web
      // page. With "mailto:legal" as the privacy policy, isTrustedClient can be true and
      // legalLinks is still null.
      const [privacyLink, termsLink] = [toWebLink(client?.privacyPolicyUrl), toWebLink(client?.termsOfServiceUrl)];
      const isTrustedClient = isTrusted(client);

      /** Both decisions redirect the browser to the OAuth client. */
      async function decide(getUrl: () => Promise<string>) {
        // A second click during a pending decision does nothing, so an authorization and a denial
        // cannot overlap.
        if (loadInProgress$.getValue()) return;
        loadInProgress$.setValue(true);
        failureToast.clear();
        try {
          const url = await getUrl();
          if (!isSafeLink(url)) throw describedError($translate.instant('OAUTH.AUTHORIZE.UNSAFE_REDIRECT'));
          // The flag stays true from here on, so clicks are ignored while the browser leaves the
          // page. Only the catch block resets it.
          $window.location.href = url;
        } catch (failure) {
          failureToast.show(failure, $translate.instant('OAUTH.CLIENT_DETAILS.ERROR_TITLE'));
          loadInProgress$.setValue(false);
        }
      }

      // An error that is listed with a status from 400 to 428 gets the fixed text and no retry.
      // With 429 or 500, the user sees the described error and can reload.
      expose($scope, {
        currentUser$: AuthenticationService.currentUser$,
        client,
        error,
        reason: isInvalid(error)
          ? $translate.instant('OAUTH.AUTHORIZE.ERROR')
          : (describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION')),
        retry: isInvalid(error) ? null : () => $window.location.reload(),
        hasExistingToken,
        isTrustedClient,
        clientLink: toWebLink(client?.url),
        legalLinks: isTrustedClient && privacyLink && termsLink ? { privacyLink, termsLink } : null,
        loadInProgress$,
        getUserMenu: () =>
          TavrinUiActionSheet([
            {
              title: $translate.instant('BUTTONS.LOGOUT'),
              iconClassNames: 'fa fa-long-arrow-right',
              destructive: true,
              // The page reloads even if the logout fails.
              onClick: () => AuthenticationService.logout().finally(() => $window.location.reload()),
            },
          ]),
        onAuthorizeButtonClicked: () =>
          decide(async () => {
            // A failed call becomes null and is treated like an answer without a redirect URI: the
            // client receives error=server_error.
            const authorized = await TavrinStore.authorizeOAuthRequest({ requestKey }).catch(() => null);
            return authorized?.redirectUri ?? withQueryItem(redirectUri, 'error=server_error');
          }),
        onDenyButtonClicked: () =>
          decide(async () => {
            // Denying also withdraws access that was granted earlier. If this fails, decide shows
            // the error and does not redirect.
            if (hasExistingToken) await TavrinStore.disconnectOAuthClientAccess({ clientId: client!.id });
            return withQueryItem(redirectUri, 'error=access_denied');
          }),
      });

      // the user cannot close it, only navigate to another page
      $dialog.setCloseHandler(({ reasonToClose, reject }) => reasonToClose === $dialog.reasonsToClose.stateChange && reject());
    },
  );

lazyModule('tavrin.dialogs').factory(
  'OAuthAuthorizationDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, { createDialog }) =>
      (request) =>
        createDialog({
          title: request.error
            ? $translate.instant('OAUTH.CLIENT_DETAILS.ERROR_TITLE')
            : $translate.instant('OAUTH.AUTHORIZE.DIALOG_TITLE', { clientName: request.client?.name }),
          showHeader: false,
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          shouldCloseOnStateChange: ({ toState }) => toState.name !== 'oauthAuthorization',
          templateUrl: '/templates/authentication/profile/oauth-authorization-dialog',
          controller: makeController(request),
        }),
  ),
);
