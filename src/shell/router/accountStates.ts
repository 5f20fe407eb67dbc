import type { Transition } from '@uirouter/angularjs';
import { noop } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { type Injector, inject } from '../../framework/injectables';
import type { TypedStateProvider } from '../../framework/states';
import { describeError } from '../../shared/utils/errorOf';
import { wait } from '../../shared/utils/wait';
import { oauthAuthorizationState } from './oauthState';
import { getOwnPath } from './ownPath';
import { resolvePartials, titled, whenRightsAreKnown } from './routerService';
import { dialogPage, lazyLoad, makeDialog, screen } from './screens';
import { acceptInvitation, declareSignInStates } from './signInStates';
import { verifyEmailState } from './verifyEmailState';

const addEntryClass = 'tavrin-is-on-global-add-entry-state';
const replace = { location: 'replace' } as const;

/** Opens the settings on top of the home screen. */
const overHome = (open: ($injector: Injector, tab: string | undefined) => unknown) =>
  inject(['$injector', '$state', '$transition$'], ($injector, $state, $transition$) => {
    $state
      .go('index')
      .then(() => open($injector, $transition$.params().tab))
      // visitors are redirected to another page
      .catch(() => {});
  });

/** For states that only show a dialog. Returns to the previous page when the dialog is closed, unless the dialog has already navigated. */
const leaveEmptyPage = ($injector: Injector, $transition$: Transition) => () => {
  const { globals } = $injector.get('$uiRouter');
  if (globals.transition || globals.current.name !== $transition$.to().name) return;
  $injector.get('$state').go($injector.get('AuthenticationService').isGuest() ? 'login' : 'index', {}, replace);
};

export function declareAccountStates($stateProvider: TypedStateProvider) {
  declareSignInStates($stateProvider);

  $stateProvider
    .state('accountHasBeenDeleted', {
      url: '/account-deleted',
      views: {},
      onEnter: inject(
        ['$state', '$translate', 'AuthenticationService', 'TavrinConfirmService'],
        ($state, $translate, AuthenticationService, TavrinConfirmService) => {
          if (AuthenticationService.isRegistered()) {
            $state.go('index', {}, replace);
            return;
          }
          const goOn = () => $state.go('register', {}, replace);
          TavrinConfirmService.alert({
            title: $translate.instant('ACCOUNT_DELETED_PAGE.HEADING'),
            text: $translate.instant('ACCOUNT_DELETED_PAGE.TEXT'),
          }).then(goOn, goOn);
        },
      ),
    })

    .state('globalAddEntry', {
      url: '/add-item',
      views: {},
      onEnter: inject(
        ['$state', '$window', 'AuthenticationService', 'GlobalAddEntryService'],
        ($state, $window, AuthenticationService, GlobalAddEntryService) => {
          if (AuthenticationService.isGuest()) {
            $state.go('login');
            return;
          }
          document.body.classList.add(addEntryClass);
          const close = () => $window.close();
          GlobalAddEntryService.openDialog({ showListSelection: true, closeOnClickOutside: false, closeOnEscape: false }).then(
            close,
            close,
          );
        },
      ),
      onExit: inject([], () => document.body.classList.remove(addEntryClass)),
    })

    .state('mobileAppLandingPage', {
      url: '/mobile-app-landing-page',
      views: {
        '@': screen(
          '/templates/onboarding/mobile-app-landing-page',
          inject([], () => {}),
        ),
      },
      onEnter: inject(['$state', 'AuthenticationService'], ($state, AuthenticationService) => {
        // after a sign-out elsewhere the user is still known here, and the home screen would redirect back to this state
        if (AuthenticationService.isRegistered() && AuthenticationService.isAuthenticated()) $state.go('index', {}, replace);
      }),
    })

    .state('authenticate-password-protected-access', {
      url: '/pw/:accessAllId?redirect',
      views: {},
      resolve: {
        hasAccess: inject(['$transition$', 'TavrinStore'], ($transition$, TavrinStore) =>
          TavrinStore.checkAccess({ accessAllId: $transition$.params().accessAllId }).then(
            () => true,
            () => false,
          ),
        ),
      },
      onEnter: inject(
        [
          '$injector',
          '$state',
          '$transition$',
          '$translate',
          'appConfig',
          'SharedAppLogic',
          'TavrinConfirmService',
          'TavrinUrlService',
          'hasAccess',
        ],
        ($injector, $state, $transition$, $translate, appConfig, SharedAppLogic, TavrinConfirmService, TavrinUrlService, hasAccess) => {
          const { accessAllId, redirect } = $transition$.params();
          const goOn = () => {
            const path = getOwnPath(redirect);
            if (path) TavrinUrlService.openUrlInCurrentTab(path);
            else $state.go('index', {}, replace);
          };
          if (hasAccess) {
            goOn();
          } else if (appConfig.get('supportsPasswordAccesses') !== false) {
            const PasswordDialog = makeDialog(
              $injector,
              'tavrin.auth.password-protected-access',
              'AuthenticatePasswordProtectedAccessDialog',
            );
            void ignoreCancel(
              PasswordDialog({ accessAllId })
                .then((dialog) => dialog.open())
                .then(goOn),
            );
          } else {
            const goHome = () => $state.go('index');
            TavrinConfirmService.alert({
              title: $translate.instant('PASSWORD_PROTECTED_ACCESSES'),
              text: $translate.instant('FEATURE_NOT_SUPPORTED_BY_APP', { app: SharedAppLogic.getCurrentAppName() }),
            }).then(goHome, goHome);
          }
        },
      ),
    })

    .state('myProfileRedirect', {
      url: '/profile?tab',
      views: {},
      resolve: resolvePartials.forbidIfGuest,
      onEnter: overHome(($injector, tab) =>
        $injector.get('AuthenticationService').openProfileDialog({
          initialTab: Object.values($injector.get('TavrinProfileTabs')).find(({ id }) => id === tab),
        }),
      ),
    })
    .state('myOrganizationRedirect', {
      url: '/organization',
      views: {},
      resolve: { ...resolvePartials.forbidIfGuest, rights: inject(['AuthenticationService'], whenRightsAreKnown) },
      onEnter: overHome(($injector) => $injector.get('TavrinOrganizationService').openPrimaryOrganizationSettingsDialog()),
    })

    .state('verifyEmail', verifyEmailState)

    .state('passwordresetInit', {
      url: '/passwordreset',
      views: {},
      resolve: { lazyLoad: lazyLoad('tavrin.auth.passwordReset'), ...titled('PAGE_TITLES.PASSWORD_RECOVERY') },
      onEnter: inject(['$injector', '$transition$'], ($injector, $transition$) => {
        const { PasswordResetDialog, STATES } = $injector.get('AuthenticationControllerPasswordResetInitDialog');
        const leave = leaveEmptyPage($injector, $transition$);
        PasswordResetDialog({ state: STATES.INIT }).open().then(leave, leave);
      }),
    })
    .state('passwordresetFinish', {
      url: '/passwordreset/finish/:userShortId/:hash',
      views: {},
      resolve: { lazyLoad: lazyLoad('tavrin.auth.passwordReset'), ...titled('PAGE_TITLES.RESET_PASSWORD') },
      onEnter: inject(['$injector', '$transition$'], ($injector, $transition$) => {
        const { userShortId, hash } = $transition$.params();
        makeDialog(
          $injector,
          'tavrin.dialogs',
          'AuthenticationControllerPasswordResetFinishDialog',
        )({ userShortId, hash })
          .then((dialog) => dialog.open())
          .catch(leaveEmptyPage($injector, $transition$));
      }),
    })

    .state('organizationInvite', {
      url: '/organization-invite/:userShortId/:hash',
      views: {},
      resolve: titled('PAGE_TITLES.ORGANIZATION_INVITE'),
      onEnter: inject(['$injector', '$transition$', 'AuthenticationService'], ($injector, $transition$, AuthenticationService) => {
        const { userShortId, hash } = $transition$.params();
        if (AuthenticationService.isRegistered()) {
          void acceptInvitation(
            $injector,
            () => $injector.get('TavrinStore').confirmOrganizationInvite({ userShortId, hash }),
            'ORGANIZATION_INVITE_LOGGED_IN_TEXT',
          );
          return;
        }
        makeDialog(
          $injector,
          'tavrin.dialogs',
          'OrganizationInviteDialog',
        )({ userShortId, hash })
          .then((dialog) => dialog.open())
          .catch(leaveEmptyPage($injector, $transition$));
      }),
    })
    .state('organizationAcquisition', {
      url: '/organization-acquisition/:organizationId/:hash',
      views: {},
      resolve: {
        ...titled('PAGE_TITLES.ORGANIZATION_ACQUISITION'),
        checkAuthenticatedUser: resolvePartials.forbidIfGuest.forbidIfGuest,
        acquisitionData: inject(['$transition$', 'TavrinStore', 'checkAuthenticatedUser'], async ($transition$, TavrinStore) => {
          const { organizationId, hash } = $transition$.params();
          return { hash, ...(await TavrinStore.getOrganizationAcquisition({ organizationId, hash })) };
        }),
      },
      onEnter: inject(['$injector', 'acquisitionData'], ($injector, acquisitionData) => {
        void ignoreCancel(
          makeDialog($injector, 'tavrin.dialogs', 'OrganizationAcquisitionDialog')(acquisitionData).then((dialog) => dialog.open()),
        );
      }),
    })

    .state('logout', {
      url: '/logout?iframesource',
      views: {},
      resolve: {
        // does not declare any resolves that could prevent the user from signing out
        logout: inject(['$injector', '$transition$'], ($injector, $transition$) =>
          signOut($injector, $transition$.params('from').iframesource ?? $transition$.params().iframesource),
        ),
      },
    })

    .state('oauthClients', {
      url: '/developer',
      views: { '@': dialogPage({ from: 'tavrin.dialogs', name: 'OAuthClientsDialog' }) },
      resolve: { ...resolvePartials.setTitle, ...resolvePartials.forbidIfGuest, ...resolvePartials.notAvailableOffline },
    })
    .state('oauthAuthorization', oauthAuthorizationState);
}

/** Maximum number of lines with unsaved work, so that the question fits on a phone. */
const maxShownChanges = 8;

/** Signing out discards unsent changes and drafts. Waits a moment for them to be sent, and then asks the user. */
async function maySignOut($injector: Injector): Promise<boolean> {
  const TavrinStore = $injector.get('TavrinStore');
  // the data SDK reports its queue before it returns the token
  const token = await TavrinStore.accessToken().load();
  // the session has ended already, and its unsent changes are kept for the next one
  if (!token) return true;
  for (let patience = 20; patience > 0 && TavrinStore.isOnline() && TavrinStore.getQueue().some(({ error }) => !error); patience--) {
    await wait(100);
  }
  // drafts belong to a user, who may still be loading
  await Promise.resolve($injector.get('AuthenticationService').requestCurrentUser()).catch(noop);
  const $translate = $injector.get('$translate');
  await $translate.onReady();
  const { describeUnsavedWork } = await import('../signOut/unsavedWork');
  const unsaved = await describeUnsavedWork($injector);
  if (unsaved.length === 0) return true;
  const shown = unsaved.length > maxShownChanges ? [...unsaved.slice(0, maxShownChanges - 1), '…'] : unsaved;
  return $injector.get('TavrinConfirmService').confirmAsBoolean({
    title: $translate.instant('LOGOUT.UNSENT_CHANGES.TITLE'),
    text: [$translate.instant('LOGOUT.UNSENT_CHANGES.TEXT', { amount: unsaved.length }), ...shown].join('\n'),
    okButtonText: $translate.instant('BUTTONS.LOGOUT'),
    okButtonClass: 'tavrin-button-danger',
  });
}

/** Reloads the page, so that nothing of the previous session remains. */
async function signOut($injector: Injector, iframesource: string | undefined) {
  if (!(await maySignOut($injector))) {
    $injector.get('$state').go('index', {}, { location: 'replace', reload: true });
    return;
  }
  try {
    await $injector.get('AuthenticationService').logout({ iframesource });
  } catch (error) {
    $injector.get('ToastService').create({
      type: 'error',
      message: describeError(error) ?? $injector.get('$translate').instant('LOGOUT.FAILED'),
      showOkayButton: true,
    });
    $injector.get('$state').go('index', {}, { location: 'replace', reload: true });
    return;
  }

  const urls = $injector.get('TavrinUrlService');
  const { location } = $injector.get('$window');
  const getUrl = () => {
    if ($injector.get('tavrinIsOnMobile') && $injector.get('appConfig').get('hasMobileAppLandingPage')) {
      return urls.getAbsolutePathOfState('mobileAppLandingPage');
    }
    if (iframesource === 'msteams') return urls.getAbsolutePathOfState('msteams.authenticate', { iframesource });
    return urls.getAbsolutePath(`/login${iframesource ? urls.stringifyQuery({ iframesource }) : ''}`);
  };
  location.href = getUrl();
  if ($injector.get('globals').isMobileApp) location.reload();
}
