import type { Ng1StateDeclaration, Transition } from '@uirouter/angularjs';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import type { TypedStateProvider } from '../../framework/states';
import { TavrinControlsShared } from '../../shared/constants';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CurrentUser } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { errorOf } from '../../shared/utils/errorOf';
import type { DialogOptions } from '../../ui/contracts';
import { isRefusal } from '../authentication/isRefusal';
import { isTokenOfThisBrowser } from '../authentication/tokenCookie';
import type { AuthenticationService, SignInParams } from '../contracts';
import { serviceSettings } from '../serviceSettings';
import { makeDialogSlot } from './dialogSlot';
import { lazyLoad } from './screens';

const { publicSubdomain, reasonsToCloseDialog } = TavrinControlsShared;

const centred = {
  isForFirstScreen: true,
  showHeader: false,
  windowClassNames: ['tavrin-ui-dialog-window--centered-dialog-without-backdrop'],
};

const barTitle = (title: string) => ({
  navigationParams: inject(['NavigationBarParameterService'], (NavigationBarParameterService) =>
    NavigationBarParameterService.setParams({ title }),
  ),
});

/**
 * Disables the sign-in on the public host. Other sites can embed its pages, so users must not enter passwords there. This is decided
 * when the states are declared.
 */
export const guardSignInOnPublicHost = (declaration: Ng1StateDeclaration, host = window.location.host): Ng1StateDeclaration =>
  host.startsWith(`${publicSubdomain}.`)
    ? {
        url: declaration.url,
        views: {},
        onEnter: inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => {
          TavrinUiDialogService.createDialog({
            title: $translate.instant('LOGIN_NOT_SUPPORTED.TITLE'),
            templateUrl: '/templates/AccessManagement/login-not-supported-for-host',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              expose($scope, { loginAddress: serviceSettings.loginAddress });
              $dialog.setCloseHandler(({ reasonToClose, reject }) => {
                if (reasonToClose === reasonsToCloseDialog.stateChange) reject();
              });
            }),
          })
            .open()
            .catch(() => {});
        }),
      }
    : declaration;

interface SignInScreen {
  modules: string[];
  templateUrl: string;
  options: DialogOptions;
  passedUrlParams: SignInParams;
}

/** Creates the dialog of a sign-in state. Its template and controller are in lazy modules. */
async function makeSignInDialog($injector: Injector, { modules, templateUrl, options, passedUrlParams }: SignInScreen) {
  await $injector.get('tavrinLazyLoad').load(modules);
  return $injector
    .get('TavrinUiDialogService')
    .createDialog({ ...centred, templateUrl, swipeToDismiss: false, resolve: { passedUrlParams }, ...options });
}

interface OtherAccount {
  token: string;
  owner: CurrentUser;
  current: CurrentUser;
}

/** Asks before switching accounts. Otherwise, somebody could send a link with their own token, and would then see what the user types. */
async function askToSwitchAccount($injector: Injector, { token, owner, current }: OtherAccount) {
  const $translate = $injector.get('$translate');
  await $translate.onReady();
  const nameOf = ({ fullname, username }: CurrentUser) => `${fullname} (@${username})`;
  const switches = await $injector.get('TavrinConfirmService').confirmAsBoolean({
    title: $translate.instant('LOGIN.SWITCH_ACCOUNT.TITLE'),
    text: $translate.instant('LOGIN.SWITCH_ACCOUNT.TEXT', { current: nameOf(current), other: nameOf(owner) }),
    okButtonText: $translate.instant('LOGIN.SWITCH_ACCOUNT.SWITCH'),
    cancelButtonText: $translate.instant('REGISTER.OPENED_REGISTER_LINK_AS_USER.STAY_LOGGED_IN'),
  });
  if (!switches) {
    $injector.get('$state').go('index', {}, { location: 'replace' });
    return;
  }
  await $injector.get('AuthenticationService').loginWithToken(token);
  // The caches of the page still contain the previous user's data.
  $injector.get('$window').location.reload();
}

/** The sign-in screen: with a password, or with a token or an error from the URL. */
function loginState(): Ng1StateDeclaration {
  const slot = makeDialogSlot();
  /** The token from the URL, kept until the next state has used it. */
  let token: string | null = null;
  /** Set if the token belongs to another account than that of the current user. */
  let otherAccount: OtherAccount | null = null;

  return {
    url: '/login?token&didRegister&nextState&errorCode',
    params: { email: { value: null } },
    views: {},
    // remove the token from the URL and the history, so that others cannot sign in with it
    redirectTo(transition: Transition) {
      const { token: tokenFromUrl, nextState, errorCode, ...params } = transition.params();
      if (!tokenFromUrl && !nextState && !errorCode && transition.from().name) {
        // The browser's Back button returns here from the first screen after a sign-in.
        const { currentUser, isAuthenticated } = transition.injector().get('AuthenticationService') as AuthenticationService;
        if (currentUser && isAuthenticated()) return 'index';
      }
      if (!tokenFromUrl) return undefined;
      token = tokenFromUrl;
      const target = { state: 'login', params: { ...params, nextState, errorCode, token: null } };
      // in the phone app, the token arrives while this state is open, and the router would not detect the change without a reload
      if (transition.from().name === 'login')
        return transition.router.stateService.target('login', target.params, { reload: 'login', location: 'replace' });
      const $location: angular.ILocationService = transition.injector().get('$location');
      if ($location.search().token) {
        $location.search('token', null).replace();
        // otherwise the router would restore the previous URL
        transition.router.urlRouter.update(true);
      }
      return target;
    },
    resolve: {
      ...barTitle('Tavrin'),
      attemptLogin: inject(
        ['$transition$', 'AuthenticationService', 'authenticatedUser', 'globals', 'tavrinIsInsideElectron'],
        async ($transition$, AuthenticationService, user, globals, isInDesktopShell) => {
          const usedToken = token;
          token = null;
          otherAccount = null;
          if ($transition$.params().errorCode) return AuthenticationService.isAuthenticated() ? AuthenticationService.logout() : null;
          if (!usedToken) return user;
          if (user) {
            const owner = await AuthenticationService.getOwnerOfToken(usedToken);
            if (owner && owner.id !== user.id) otherAccount = { token: usedToken, owner, current: user };
            if (owner?.id !== user.id) return user;
          }
          // the apps get the token from a browser, so they have no cookie
          else if (!globals.isMobileApp && !isInDesktopShell && !isTokenOfThisBrowser(usedToken)) return null;
          try {
            return await AuthenticationService.loginWithToken(usedToken);
          } catch (error) {
            // the link has expired, so the user signs in normally
            if (isRefusal(error)) return null;
            throw error;
          }
        },
      ),
    },
    onEnter: inject(
      ['$injector', '$transition$', '$translate', 'AuthenticationService', 'TavrinTitleService', 'attemptLogin'],
      ($injector, $transition$, $translate, AuthenticationService, TavrinTitleService, user) => {
        const passedUrlParams = $transition$.params();
        if (otherAccount) {
          askToSwitchAccount($injector, otherAccount).catch((error) => console.error(error));
          otherAccount = null;
          return;
        }
        // do not check the token: one for a password-protected list belongs to no user, and screens for users would redirect back here
        if (user) {
          void AuthenticationService.onAfterLogin({ nextState: passedUrlParams.nextState });
          return;
        }
        TavrinTitleService.setTranslatedTitle('NAVIGATION.LOGIN');
        const dialog = makeSignInDialog($injector, {
          modules: ['tavrin.auth.login', 'tavrin.auth.passwordReset'],
          templateUrl: '/lazy-modules/tavrin.auth.login/login',
          options: {
            title: $translate.instant('BUTTONS.LOGIN'),
            controller: 'LoginController',
            controllerAs: 'LoginCtrl',
            dialogClassNames: ['tavrin-login-dialog'],
          },
          passedUrlParams,
        });
        slot.open(dialog).catch(() => {});
      },
    ),
    onExit: inject([], () => slot.close(reasonsToCloseDialog.stateChange)),
  };
}

/** The error messages of the single sign-on dialog, by the error code of the server. */
const singleSignOnErrors: Record<string, string> = {
  [TavrinErrorCodes.API_VALIDATION_FAILED.code]: 'SSO.ENTER_VALID_EMAIL_OR_USERNAME',
  [TavrinErrorCodes.MISSING_PARAMETERS.code]: 'LOGIN.ERROR_MESSAGES.EMAIL_OR_USERNAME_REQUIRED',
  [TavrinErrorCodes.NOT_FOUND.code]: 'SSO.USER_CANNOT_USE_SSO',
  [TavrinErrorCodes.FORBIDDEN.code]: 'SSO.USER_CANNOT_USE_SSO',
};

const singleSignOn = inject(
  ['$dialog', '$scope', '$translate', 'TavrinOrganizationService'],
  ($dialog, $scope, $translate, TavrinOrganizationService) => {
    const emailOrUsername$ = ObservableValue('');
    const errorMessage$ = ObservableValue<string | null>(null);
    expose($scope, { emailOrUsername$, errorMessage$ });

    $dialog.setCloseHandler(async ({ reasonToClose, isSubmit, reject }) => {
      if (reasonToClose === reasonsToCloseDialog.stateChange) return reject(reasonToClose);
      const emailOrUsername = emailOrUsername$.getValue().trim();
      if (!isSubmit || !emailOrUsername) return undefined;
      errorMessage$.setValue(null);
      try {
        const [url] = await TavrinOrganizationService.getSAMLUrlsForUser({ emailOrUsername });
        if (url) await TavrinOrganizationService.authenticateWithSAMLUrl(url);
      } catch (error) {
        const { code } = errorOf(error) ?? {};
        errorMessage$.setValue($translate.instant(singleSignOnErrors[code ?? ''] ?? 'ERRORS.UNKNOWN_ERROR.DESCRIPTION'));
      }
      return undefined;
    });
  },
);

function ssoLoginState(): Ng1StateDeclaration {
  const slot = makeDialogSlot();
  return {
    url: '/login/sso',
    views: {},
    onEnter: inject(['$injector', '$translate', 'TavrinTitleService'], ($injector, $translate, TavrinTitleService) => {
      const title = $translate.instant('SSO.SINGLE_SIGN_ON');
      TavrinTitleService.setTitle(title);
      const dialog = makeSignInDialog($injector, {
        modules: ['tavrin.auth.login'],
        templateUrl: '/templates/authentication/sso-login-dialog',
        options: {
          isForFirstScreen: false,
          title,
          controller: singleSignOn,
          dialogClassNames: ['tavrin-login-dialog', 'tavrin-sso-login-dialog'],
        },
        passedUrlParams: {},
      });
      slot.open(dialog).catch(() => {});
    }),
    onExit: inject([], () => slot.close(reasonsToCloseDialog.stateChange)),
  };
}

function registerState(): Ng1StateDeclaration {
  const slot = makeDialogSlot();
  return {
    url: '/register?verify&timestamp&hash&nextState',
    params: { email: { value: null } },
    // do not reload the screen if only the query of the URL changes
    reloadOnSearch: false,
    views: {},
    resolve: {
      lazyLoad: lazyLoad('tavrin.auth.register'),
      ...barTitle('Tavrin'),
      passedUrlParams: inject(['$transition$'], ($transition$) => {
        const { verify, hash, timestamp, nextState, email } = $transition$.params();
        return { verify, hash, timestamp, nextState, email };
      }),
    },
    onEnter: inject(
      ['$injector', '$state', '$translate', 'AuthenticationService', 'TavrinTitleService', 'passedUrlParams'],
      ($injector, $state, $translate, AuthenticationService, TavrinTitleService, passedUrlParams) => {
        TavrinTitleService.setTranslatedTitle('NAVIGATION.REGISTER');
        // after a sign-out elsewhere the user is still known here, and the home screen would redirect back to this state
        if (AuthenticationService.isRegistered() && AuthenticationService.isAuthenticated()) {
          const { verify, timestamp, hash } = passedUrlParams;
          if (verify) {
            const accept = () => AuthenticationService.verifyEmail({ emailAllId: verify, timestamp: timestamp ?? '', hash: hash ?? '' });
            void acceptInvitation($injector, accept, 'REGISTER.OPENED_REGISTER_LINK_AS_USER.TEXT');
          } else $state.go('index', {}, { location: 'replace' });
          return;
        }
        $injector.get('TavrinUserTrackingService').startStatCounter();
        const dialog = makeSignInDialog($injector, {
          modules: ['tavrin.auth.login', 'tavrin.auth.register'],
          templateUrl: '/lazy-modules/tavrin.auth.register/register',
          options: {
            controller: 'RegisterController',
            controllerAs: 'RegisterCtrl',
            dialogClassNames: ['tavrin-login-dialog', 'tavrin-register-dialog'],
          },
          passedUrlParams,
        });
        slot.open(dialog).catch(() => {});
      },
    ),
    onExit: inject([], () => slot.close(reasonsToCloseDialog.stateChange)),
  };
}

/** Accepts an invitation with the current account, if it was signed up with the invited e-mail address. */
export async function acceptInvitation($injector: Injector, accept: () => PromiseLike<unknown>, otherAccountTextId: TextId) {
  try {
    await accept();
  } catch (failure) {
    const error = errorOf(failure);
    if (error?.code === TavrinErrorCodes.FORBIDDEN.code) return askToSignOut($injector, otherAccountTextId);
    // links end when they were used
    if (error?.code !== TavrinErrorCodes.HASH_INVALID.code) {
      await $injector.get('ErrorDialogService').openErrorDialog({ error: error ?? {} });
    }
  }
  $injector.get('$state').go('index', {}, { location: 'replace' });
}

/** Asks a signed-in user to sign out, because they opened a link meant for somebody without an account. */
export function askToSignOut($injector: Injector, textId: TextId) {
  const $translate = $injector.get('$translate');
  $injector
    .get('TavrinConfirmService')
    .confirmAsBoolean({
      text: $translate.instant(textId),
      okButtonText: $translate.instant('BUTTONS.LOGOUT'),
      cancelButtonText: $translate.instant('REGISTER.OPENED_REGISTER_LINK_AS_USER.STAY_LOGGED_IN'),
    })
    .then(async (signsOut) => {
      if (signsOut) await signOutAndReload($injector);
      else $injector.get('$state').go('index', {}, { location: 'replace' });
    })
    .catch((error) => console.error(error));
}

export const signOutAndReload = ($injector: Injector) =>
  $injector
    .get('AuthenticationService')
    .logout()
    .then(() => $injector.get('$window').location.reload());

export function declareSignInStates($stateProvider: TypedStateProvider) {
  $stateProvider
    .state('login', guardSignInOnPublicHost(loginState()))
    .state('ssoLogin', guardSignInOnPublicHost(ssoLoginState()))
    .state('register', guardSignInOnPublicHost(registerState()));
}
