/*
 * Lets the user turn two-factor authentication on or off in a dialog that first obtains the
 * verified password through `resolve`. The controller follows the flag of the current user: when
 * it is off, `loadSetup` fetches a secret and a QR code, and `sendSetupToken` completes the setup
 * and keeps the backup codes. `disable` asks for a code and closes the dialog on success. Both
 * changes send the password along with the token, and they share `isBusy` with `loadSetup`.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TextId } from '../../shared/textIds';
import { describeError, errorOf } from '../../shared/utils/errorOf';

/**
 * Starts empty and mainly carries the type of the injected password. The name has to match the key
 * under `resolve` in the factory below.
 */
const locals = {} as { verifiedPassword: string };

const controller = inject(
  [
    '$dialog',
    '$scope',
    '$translate',
    'ActionFailedDialog',
    'AuthenticationService',
    'TavrinConfirmService',
    'TavrinRest',
    'TavrinStore',
    'ToastService',
    'utils',
    local(locals, 'verifiedPassword'),
  ],
  (
    $dialog,
    $scope,
    $translate,
    ActionFailedDialog,
    { currentUser$ },
    TavrinConfirmService,
    TavrinRest,
    TavrinStore,
    ToastService,
    utils,
    password,
  ) => {
    const t = (id: TextId) => $translate.instant(id);
    // A missing user or an unset flag counts as disabled.
    const isEnabled$ = computed($scope, [currentUser$], (user) => user?.isTwoFactorAuthenticationEnabled === true);
    const setup$ = ObservableValue<{ secret: string; qrcode: string } | null>(null);
    const hasFailed$ = ObservableValue(false);
    const token$ = ObservableValue('');
    // only stored here, because the server returns them only once
    const backupCodes$ = ObservableValue<string[]>([]);
    // A plain variable, so the template cannot follow it. It blocks a second submit and keeps
    // `loadSetup` from running during a change.
    let isBusy = false;

    // When the flag turns true after a successful setup, the early return keeps the backup codes
    // on display. When it turns false, the old secret and codes are cleared before new ones are
    // requested.
    function loadSetup(isEnabled: boolean) {
      // ignore this while the dialog disables two-factor authentication, because it is about to close
      if (isEnabled || isBusy) return;
      setup$.setValue(null);
      backupCodes$.setValue([]);
      TavrinRest.get<{ secret: string; qrcode: string }>('users/me/twofactor/setup').then(
        (setup) => setup$.setValue(setup),
        () => hasFailed$.setValue(true),
      );
    }
    onScopeEnd($scope, isEnabled$.stream(loadSetup));

    async function sendSetupToken() {
      // ' 123456 ' is sent as '123456', and an input of nothing but spaces is not sent.
      const token = token$.getValue().trim();
      if (!token || isBusy) return;
      isBusy = true;
      try {
        backupCodes$.setValue((await TavrinStore.finish2FASetup({ token, password })).backupCodes);
      } catch (failure) {
        const details = {
          translateId: '2FA.ERROR_INVALID_TOKEN',
          code: errorOf(failure)?.code,
          serverSideErrorMessage: describeError(failure),
          actionIsAvailableOffline: false,
        };
        // Not awaited, so that `isBusy` is released while the error dialog is still open and the
        // user can try another token.
        void ignoreCancel(ActionFailedDialog(details).open());
      }
      isBusy = false;
    }

    async function disable() {
      // Runs before `isBusy` is set. If the prompt rejects, the function ends here and the flag
      // stays false.
      const token = await TavrinConfirmService.prompt({
        title: t('2FA.TITLE'),
        text: `${t('2FA.PLEASE_ENTER_2FA_CODE')} ${t('2FA.DISABLE_CONFIRMATION')}`,
        inputPlaceholder: t('2FA.TOKEN_PLACEHOLDER'),
        okButtonText: t('BUTTONS.DISABLE'),
        okButtonClass: 'tavrin-button-danger',
      });
      // Has to precede the dispatch, which may change the flag that `loadSetup` follows. A
      // rejected dispatch is only logged, so the flag is released afterwards and the dialog stays
      // open.
      isBusy = true;
      // the store reports a failure
      await TavrinStore.dispatch(TavrinStore.currentUser().disable2FA({ token, password })).then(() => $dialog.cancel(), console.warn);
      isBusy = false;
    }

    const toast = (type: 'success' | 'error', id: TextId) =>
      ToastService.create({ type, message: t(id), showOkayButton: true, timeout: 3000 });
    expose($scope, {
      isEnabled$,
      setup$,
      hasFailed$,
      token$,
      backupCodes$,
      sendSetupToken,
      disable: () => ignoreCancel(disable()),
      // Requires a loaded setup, because `setup$` holds null until the request succeeds.
      copySecretToClipboard: () =>
        utils.copyToClipboard(setup$.getValue()!.secret).then(
          () => toast('success', '2FA.COPY_SECRET_TO_CLIPBOARD.SUCCESS'),
          () => toast('error', '2FA.COPY_SECRET_TO_CLIPBOARD.ERROR'),
        ),
    });
  },
);

lazyModule('tavrin.dialogs').factory(
  'TwoFactorAuthenticationDialog',
  inject(
    ['$translate', 'PasswordVerificationDialog', 'TavrinUiDialogService'],
    ($translate, PasswordVerificationDialog, { createDialog }) =>
      () =>
        createDialog({
          title: $translate.instant('2FA.TITLE'),
          isForm: false,
          templateUrl: '/templates/authentication/profile/two-factor-dialog',
          resolve: { verifiedPassword: () => PasswordVerificationDialog().open() },
          controller,
        }),
  ),
);
