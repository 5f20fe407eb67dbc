import { omit } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { isWithoutResponse, TavrinErrorCodes } from '../../shared/errorCodes';
import { isPublicHost } from '../../shared/hosts';
import { isRefusal } from '../authentication/isRefusal';
import { errorOfState } from '../errors/errorOfState';

/** The reason for a rejection after a state has redirected to the marketing site. */
const redirectToMarketing = 'redirect-to-marketing';

/** Shows an error when a state fails to load. The current screen stays, and the address bar shows the URL that the user requested. */
export const followStateErrors = inject(
  [
    '$browser',
    '$rootScope',
    '$state',
    '$timeout',
    '$window',
    'AuthenticationService',
    'ErrorDialogService',
    'ListModelService',
    'TavrinStore',
    'TavrinUrlService',
    'tavrinIsInsideAnIframe',
  ],
  (
    $browser,
    $rootScope,
    $state,
    $timeout,
    $window,
    AuthenticationService,
    ErrorDialogService,
    ListModelService,
    TavrinStore,
    TavrinUrlService,
    isInsideAFrame,
  ) => {
    /**
     * For a private list, the server tells visitors that it does not exist. A member who follows a link from an e-mail must sign in
     * first.
     */
    const mayNeedSignIn = (code: string | undefined, state: string) =>
      code === TavrinErrorCodes.NOT_FOUND.code &&
      /^(list|workspace)\b/.test(state) &&
      AuthenticationService.isGuest() &&
      TavrinStore.isOnline() &&
      !isInsideAFrame &&
      !isPublicHost($window.location.host);

    $rootScope.$on(
      '$stateChangeError',
      async (event, to: { name: string }, toParams: Record<string, unknown>, _from, _fromParams, rejection: unknown) => {
        const error = errorOfState(rejection);
        if (!error || error.code === redirectToMarketing) return;

        if (error.code === TavrinErrorCodes.UNAUTHENTICATED.code || mayNeedSignIn(error.code, to.name)) {
          event.preventDefault();
          if (AuthenticationService.isGuest()) {
            $state.go('login');
            return;
          }
          // If there is still a session, the sign-in screen would immediately redirect back here. If it has ended, the user is notified
          // elsewhere.
          TavrinStore.syncCurrentUser().then(
            () => ErrorDialogService.openErrorDialog({ error }),
            (failure: unknown) => {
              if (!isRefusal(failure)) void ErrorDialogService.openErrorDialog({ error });
            },
          );
          return;
        }

        // a list is often archived after its entries were moved to another one
        const moved = to.name === 'list.entry' && (await ListModelService.findMovedEntry(toParams.entryAllId as string));
        if (moved) {
          TavrinUrlService.goToEntryState({ ...moved, includeView: false });
          return;
        }

        console.error('StateChangeError', error);
        const needsConnection = error.code === TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.code || isWithoutResponse(error);
        void ErrorDialogService.openErrorDialog({
          error,
          ...(needsConnection && { onConnected: () => void $state.go(to.name, toParams) }),
        });

        // a token in the URL is a credential, so leave it out
        const failedUrl = $state.href(to.name, omit(toParams, 'token'), { absolute: true });
        const currentUrl = $state.current.name && $state.href($state.current.name, $state.params, { absolute: true });
        if (!failedUrl || !currentUrl || failedUrl === currentUrl) return;
        // keep the router from restoring the URL of the current screen
        const stopListening = $rootScope.$on('$locationChangeStart', (change) => {
          change.preventDefault();
          stopListening();
        });
        $timeout(
          () => {
            stopListening();
            // use AngularJS to change the URL, because it would open the state again after a change by others
            $browser.url(failedUrl);
          },
          0,
          false,
        );
      },
    );
  },
);

runBlock('kelbro', 'stateErrors', followStateErrors);
