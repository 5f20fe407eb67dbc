import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { apps } from '../../shared/editions';
import { describeError } from '../../shared/utils/errorOf';

lazyModule('tavrin.dialogs').factory(
  'UninstallAppDialog',
  inject(
    [
      '$state',
      '$translate',
      '$window',
      'AuthenticationService',
      'globals',
      'SharedAppLogic',
      'tavrinIsInsideElectron',
      'TavrinMobileService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinUrlService',
      'UserModelService',
    ],
    (
      $state,
      $translate,
      $window,
      { currentUser$ },
      { appType, serverUrl },
      SharedAppLogic,
      isInsideElectron,
      TavrinMobileService,
      TavrinStore,
      TavrinUiDialogService,
      TavrinUrlService,
      UserModelService,
    ) =>
      () =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('UNINSTALL_APP_CONFIRMATION.HEADING', { appName: SharedAppLogic.getAppName(appType) }),
          templateUrl: '/lazy-modules/tavrin.dialogs/uninstall-app-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const expectedConfirmationText = $translate.instant('UNINSTALL_APP_CONFIRMATION.CONFIRMATION_TEXT');
            const password$ = ObservableValue<string>('');
            const confirmationText$ = ObservableValue<string>('');
            const showPassword$ = ObservableValue<boolean>(false);
            const error$ = ObservableValue<string | null>(null);
            onScopeEnd(
              $scope,
              password$.onChange(() => error$.setValue(null)),
            );
            const inProgress$ = ObservableValue<boolean>(false);
            const isDisabled$ = computed($scope, [currentUser$, password$, confirmationText$], (user, password, text) =>
              user?.isPasswordGenerated ? text !== expectedConfirmationText : !password,
            );

            /** Returns the home screen of an edition that the user still has, because this one would offer to install itself again. */
            function getNextHome() {
              const isShell = isInsideElectron || TavrinMobileService.isMobileApp();
              const installed = currentUser$.getValue()?.appInstances ?? [];
              const edition = Object.values(apps).find(({ type }) => type !== appType && installed.some((other) => other.appType === type));
              return edition && !isShell ? TavrinUrlService.convertToAppUrl(serverUrl, edition) : $state.href('index');
            }

            async function uninstall() {
              if (isDisabled$.getValue() || inProgress$.getValue()) return;
              error$.setValue(null);
              inProgress$.setValue(true);
              try {
                // verify the password first, because a rejected removal would only offer to retry with the same password
                if (!currentUser$.getValue()?.isPasswordGenerated) await UserModelService.verifyPasswordForMe(password$.getValue());
              } catch (error) {
                error$.setValue(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'));
                inProgress$.setValue(false);
                return;
              }
              try {
                await TavrinStore.dispatch(TavrinStore.currentUser().uninstallApp({ appType, password: password$.getValue() }));
                // not earlier, because a wrong password must not delete the queued changes
                await TavrinStore.clearOfflineStorage();
                $window.location.href = getNextHome();
                if (TavrinMobileService.isMobileApp()) $window.location.reload();
              } catch (error) {
                // the store has reported the failure
                console.warn('The edition was not uninstalled.', error);
              }
              inProgress$.setValue(false);
            }
            $dialog.setCloseHandler(({ isCancel, reject }) => (isCancel ? reject() : void uninstall()));

            expose($scope, {
              currentUser$,
              expectedConfirmationText,
              password$,
              confirmationText$,
              showPassword$,
              error$,
              inProgress$,
              isDisabled$,
            });
          }),
        }),
  ),
);
