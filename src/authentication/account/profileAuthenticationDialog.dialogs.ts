/*
 * Runs the dialog for a user's sign-in methods: linked providers, password, two-factor
 * authentication and the sessions on other devices. The provider list and the two-factor state are
 * computed from currentUser$, so they follow changes to the user without a reload. The actions go
 * to the store, to AuthenticationService or into another dialog, and only the logout of other
 * devices keeps busy and failure state here.
 */
import { makeFailureToast } from '../../binding/failureToast';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

const controller = inject(
  [
    '$injector',
    '$scope',
    '$translate',
    'AuthenticationService',
    'TavrinConfirmService',
    'tavrinLazyLoad',
    'TavrinStore',
    'TavrinUiDialogService',
    'ThirdPartyAuthenticationService',
    'ToastService',
    'TwoFactorAuthenticationDialog',
  ],
  (
    $injector,
    $scope,
    $translate,
    AuthenticationService,
    TavrinConfirmService,
    tavrinLazyLoad,
    TavrinStore,
    { createDialog },
    { providers },
    ToastService,
    TwoFactorAuthenticationDialog,
  ) => {
    const { currentUser$ } = AuthenticationService;
    const failure = makeFailureToast($injector, undefined, 'other devices');
    const loggingOutOtherDevices$ = ObservableValue(false);

    // Waits for the confirmation first; if it is declined, the rejection skips the store call and
    // goes to ignoreCancel.
    async function removeAuthProvider({ uuid, displayName: provider }: { uuid: string; displayName: string }) {
      await TavrinConfirmService.confirmDelete({
        title: $translate.instant('PROFILE.SETTINGS.PROVIDERS.CONFIRM_DELETE_TITLE', { provider }),
        text: $translate.instant('PROFILE.SETTINGS.PROVIDERS.CONFIRM_DELETE_TEXT', { provider }),
        okButtonText: $translate.instant('BUTTONS.REMOVE'),
      });
      await TavrinStore.dispatch(TavrinStore.currentUser().deprecateProvider({ providerUUID: uuid }));
    }

    // A provider of the user is joined with the known provider of the same name. Its own fields
    // are spread last and win, and without a match the spread of undefined adds nothing, so the
    // entry stays in the list.
    expose($scope, {
      providers$: computed($scope, [currentUser$], (user) =>
        (user?.providers ?? []).map((own) => ({ ...Object.values(providers).find(({ name }) => name === own.provider), ...own })),
      ),
      isTwoFactorEnabled$: computed($scope, [currentUser$], (user) => user?.isTwoFactorAuthenticationEnabled === true),
      loggingOutOtherDevices$,
      removeAuthProvider: (provider: { uuid: string; displayName: string }) => ignoreCancel(removeAuthProvider(provider)),
      TwoFactorAuthenticationDialog,
      // The controller is given by name and not as a function, and resolve loads the lazy module
      // tavrin.user.profile along with the dialog.
      ChangePasswordDialog: () =>
        createDialog({
          title: $translate.instant('PASSWORD_CHANGE_DIALOG.HEADING'),
          isForm: true,
          isAction: true,
          templateUrl: '/templates/authentication/profile/change-password-dialog',
          controller: 'MyProfileChangePasswordController',
          resolve: { profile: () => tavrinLazyLoad.load('tavrin.user.profile') },
        }),
      async logoutOtherDevices() {
        loggingOutOtherDevices$.setValue(true);
        // Removes the message of an earlier attempt, so that it does not stay beside a new result.
        failure.clear();
        try {
          await AuthenticationService.logoutOtherDevices();
          const message = $translate.instant('LOGOUT_OTHER_DEVICES_SUCCESS');
          ToastService.create({ type: 'success', message, showOkayButton: true, timeout: 3000 });
        } catch (error) {
          failure.show(error, $translate.instant('LOGOUT_OTHER_DEVICES'));
        }
        // Reached after success and failure alike, since the catch block does not throw again.
        loggingOutOtherDevices$.setValue(false);
      },
    });
  },
);

lazyModule('tavrin.dialogs').factory(
  'ProfileAuthenticationDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, { createDialog }) =>
      () =>
        createDialog({
          title: $translate.instant('AUTHENTICATION'),
          isForm: false,
          templateUrl: '/templates/authentication/profile/profile-authentication-dialog',
          controller,
        }),
  ),
);
