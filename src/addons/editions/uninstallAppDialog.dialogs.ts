import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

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
    ],
    ($state, $translate, $window, { currentUser$ }, { appType }, SharedAppLogic, TavrinMobileService, TavrinStore, TavrinUiDialogService) =>
      () =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('UNINSTALL_APP_CONFIRMATION.HEADING', { appName: SharedAppLogic.getAppName(appType) }),
          templateUrl: '/lazy-modules/tavrin.dialogs/uninstall-app-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const expectedConfirmationText = $translate.instant('UNINSTALL_APP_CONFIRMATION.CONFIRMATION_TEXT');
            const password$ = ObservableValue<string>('');
            const confirmationText$ = ObservableValue<string>('');
            const showPassword$ = ObservableValue<boolean>(false);
            const inProgress$ = ObservableValue<boolean>(false);
            const isDisabled$ = computed($scope, [currentUser$, password$, confirmationText$], (user, password, text) =>
              user?.isPasswordGenerated ? text !== expectedConfirmationText : !password,
            );

            async function uninstall() {
              if (isDisabled$.getValue() || inProgress$.getValue()) return;
              inProgress$.setValue(true);
              try {
                await TavrinStore.dispatch(TavrinStore.currentUser().uninstallApp({ appType, password: password$.getValue() }));
                // not before: a wrong password must not cost the changes that wait in the queue
                await TavrinStore.clearOfflineStorage();
                $window.location.href = $state.href('index');
                if (TavrinMobileService.isMobileApp()) $window.location.reload();
              } catch (error) {
                // the store has told the user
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
              inProgress$,
              isDisabled$,
            });
          }),
        }),
  ),
);
