import { ignoreCancel } from '../../binding/ignoreCancel';
import { type Injector, inject } from '../../framework/injectables';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { TextId } from '../../shared/textIds';
import { path } from '../../shared/urls';
import { errorOf } from '../../shared/utils/errorOf';
import { titled } from './routerService';
import { askToSignOut, signOutAndReload } from './signInStates';

const { FORBIDDEN, NOT_ELIGIBLE, TIMESTAMP_INVALID, HASH_INVALID } = TavrinErrorCodes;

interface Link {
  emailShortId: string;
  timestamp: string;
  hash: string;
  didRegister: unknown;
}

async function verify($injector: Injector, { emailShortId, timestamp, hash, didRegister: flag }: Link) {
  const authentication = $injector.get('AuthenticationService');
  const $state = $injector.get('$state');
  const $translate = $injector.get('$translate');
  const questions = $injector.get('TavrinConfirmService');
  const text = (id: TextId) => $translate.instant(id);
  const didRegister = String(flag) === 'true';

  const own = authentication.currentUser?.emails?.find(({ shortId }) => shortId === emailShortId);
  if (didRegister && own?.isVerified) {
    $state.go('index');
    return;
  }

  const signIn = async () => {
    const link = await $injector
      .get('TavrinRest')
      .get<{ email?: string }>(path`auth/invitations/${emailShortId}`, { timestamp, hash })
      .catch(() => null);
    $state.go('login', { email: link?.email });
  };
  // do not wait for the next state, because it may redirect
  const goOn = () => {
    if (authentication.isGuest()) void signIn();
    else if (didRegister) $state.go('index');
    else $state.go('myProfileRedirect', { tab: 'profile' });
  };

  try {
    await authentication.verifyEmail({ emailAllId: emailShortId, timestamp, hash, didRegister });
  } catch (failure) {
    const error = errorOf(failure);

    // an e-mail address can only be confirmed by an account that has it, and another user may have opened the link
    if (error?.code === FORBIDDEN.code) {
      if (authentication.isRegistered()) {
        if (didRegister) await signOutAndReload($injector);
        else askToSignOut($injector, 'EMAIL_VERIFICATION_FAILED.OTHER_ACCOUNT');
        return;
      }
      authentication.returnAfterLogin();
      const request = $injector
        .get('ToastService')
        .create({ type: 'warning', message: text('EMAIL_VERIFICATION_FAILED.SIGN_IN'), showOkayButton: true, waitsForTyping: true });
      const stop = $injector.get('$transitions').onSuccess({ from: 'login', to: (state) => state?.name !== 'login' }, () => {
        stop();
        request.dismiss();
      });
      return signIn();
    }

    if (error?.code === NOT_ELIGIBLE.code) {
      await ignoreCancel(
        questions.alert({
          title: text('EMAIL_VERIFICATION_FAILED.ALREADY_VERIFIED'),
          text: text('EMAIL_VERIFICATION_FAILED.ALREADY_VERIFIED_INFO'),
          okButtonText: text('BUTTONS.CONTINUE'),
        }),
      );
      return goOn();
    }

    if ([TIMESTAMP_INVALID.code, HASH_INVALID.code].includes(error?.code ?? '')) {
      const maySendAgain = Boolean(emailShortId) && authentication.isRegistered();
      const goesBack = await questions.confirmAsBoolean({
        title: error?.name,
        text: text('EMAIL_VERIFICATION_FAILED.RESTART_INSTRUCTIONS'),
        okButtonText: text('BUTTONS.BACK'),
        showCancelButton: maySendAgain,
        cancelButtonText: maySendAgain ? text('EMAIL_VERIFICATION_FAILED.RESEND_EMAIL') : '',
      });
      if (!goesBack && maySendAgain) {
        await $injector
          .get('UserModelService')
          .resendVerificationEmail(emailShortId)
          .catch((error) => console.error('The verification e-mail could not be sent again:', error));
      }
      return goOn();
    }

    await $injector.get('ErrorDialogService').openErrorDialog({ error: error ?? {} });
    return;
  }

  // a new user sees the setup instead
  if (authentication.isGuest() || !didRegister) {
    $injector
      .get('ToastService')
      .create({ type: 'success', message: text('EMAIL_SUCCESSFULLY_VERIFIED'), showOkayButton: true, timeout: 5000 });
  }
  return goOn();
}

/** Handles the link in the e-mail that asks a user to confirm their e-mail address. */
export const verifyEmailState = {
  url: '/emails/verify/:emailShortId/:timestamp/:hash?didRegister',
  views: {},
  resolve: titled('PAGE_TITLES.VERIFY_EMAIL'),
  onEnter: inject(['$injector', '$transition$'], ($injector, $transition$) => {
    verify($injector, $transition$.params() as Link).catch((error) => console.error(error));
  }),
};
