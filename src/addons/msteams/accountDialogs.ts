/*
 * Registers two Microsoft Teams dialogs, one for signing in and one for signing out the bot user.
 * Both controllers leave the work to `MSTeamsService` and then look at `currentUser$` to see
 * whether it had the intended effect, showing failures through `error$`. Signing in also leads the
 * user back to the page they came from.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { describedError, describeError } from '../../shared/utils/errorOf';

const signInController = inject(
  [
    '$scope',
    '$translate',
    '$window',
    'AuthenticationService',
    'MSTeamsService',
    'SharedAppLogic',
    'TavrinHistoryService',
    'TavrinUrlService',
  ],
  ($scope, $translate, $window, { currentUser$ }, MSTeamsService, SharedAppLogic, history, TavrinUrlService) => {
    const error$ = ObservableValue<string | null>(null);

    // Prefers the previous state of the app and uses the configured content page only if there is
    // none to return to.
    async function goBack() {
      // The last state may be a plain name or an object with a name.
      const lastState = history.getLastState();
      const name = typeof lastState === 'string' ? lastState : lastState?.name;
      // Returning to the sign-in state itself would lead the user in a circle.
      if (name && name !== 'msteams.authenticate') return history.goBackToLastState();
      // without a configuration there is no page to go to, so stay here
      const config = await MSTeamsService.getSettings().then(undefined, () => null);
      // Only an address below the app's own `msteams/` path is opened; for any other the user
      // stays here.
      if (config?.contentUrl?.startsWith(TavrinUrlService.getAbsolutePath('msteams/'))) $window.location.href = config.contentUrl;
    }

    expose($scope, {
      error$,
      currentUser$,
      iconPath: TavrinUrlService.getCurrentAppIconPath(),
      appName: SharedAppLogic.getCurrentAppName(),
      currentAppDescription: SharedAppLogic.getCurrentAppDescription(),
      // Does nothing unless a user is already signed in.
      continueToPage: () => currentUser$.getValue() && goBack(),
      async authenticateUser() {
        if (currentUser$.getValue()) return;
        error$.setValue(null);
        try {
          await MSTeamsService.authenticateUser();
          // The call can finish without a user being signed in. Throwing here sends that case
          // through the same catch block as a failed call.
          if (!currentUser$.getValue()) throw describedError($translate.instant('INTEGRATIONS.MSTEAMS.ERRORS.AUTHENTICATION_FAILED'));
          // Awaited inside the try block, so a failure on the way back is shown as well.
          await goBack();
        } catch (error) {
          error$.setValue(describeError(error) ?? $translate.instant('INTEGRATIONS.MSTEAMS.ERRORS.LOGIN_FAILED'));
        }
      },
    });
  },
);

const signOutController = inject(
  ['$scope', '$translate', 'AuthenticationService', 'MSTeamsService', 'SharedAppLogic', 'TavrinUrlService'],
  ($scope, $translate, { currentUser$ }, MSTeamsService, SharedAppLogic, TavrinUrlService) => {
    const error$ = ObservableValue<string | null>(null);
    const logoutInProgress$ = ObservableValue<boolean>(false);

    expose($scope, {
      error$,
      currentUser$,
      logoutInProgress$,
      iconPath: TavrinUrlService.getCurrentAppIconPath(),
      appName: SharedAppLogic.getCurrentAppName(),
      async logoutUser() {
        // Ignores repeated clicks while a logout is running.
        if (!currentUser$.getValue() || logoutInProgress$.getValue()) return;
        const failed = $translate.instant('INTEGRATIONS.MSTEAMS.ERRORS.LOGOUT_FAILED');
        error$.setValue(null);
        logoutInProgress$.setValue(true);
        try {
          await MSTeamsService.logoutBotUser();
          // A user who is still present after the call counts as a failed logout, even though
          // nothing was thrown.
          if (currentUser$.getValue()) error$.setValue(failed);
        } catch (error) {
          error$.setValue(describeError(error) ?? failed);
        }
        // Runs after either outcome, so a failed logout can be repeated.
        logoutInProgress$.setValue(false);
      },
    });
  },
);

lazyModule('tavrin.integrations.msteams')
  .factory(
    'MSTeamsAuthenticateDialog',
    inject(
      ['TavrinUiDialogService'],
      ({ createDialog }) =>
        () =>
          createDialog({
            showHeader: false,
            dialogClassNames: ['overflow-hidden'],
            templateUrl: '/lazy-modules/tavrin.integrations.msteams/authenticate-dialog',
            controller: signInController,
          }),
    ),
  )
  .factory(
    'MSTeamsBotLogoutDialog',
    inject(
      ['TavrinUiDialogService'],
      ({ createDialog }) =>
        () =>
          createDialog({
            showHeader: false,
            templateUrl: '/lazy-modules/tavrin.integrations.msteams/bot-logout-dialog',
            controller: signOutController,
          }),
    ),
  );
