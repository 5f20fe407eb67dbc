import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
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
      'TavrinMobileService',
      'TavrinStore',
      'TavrinUiDialogService',
      'UserModelService',
    ],
    (
      $state,
      $translate,
      $window,
      { currentUser$ },
      { appType },
      SharedAppLogic,
      TavrinMobileService,
      TavrinStore,
      TavrinUiDialogService,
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
                $window.location.href = $state.href('index');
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
