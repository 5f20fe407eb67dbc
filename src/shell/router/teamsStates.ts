/*
 * Declares the states for the client inside Teams and keeps the old URLs working. Pages that need
 * an account redirect signed-out users to msteams.authenticate after storing the requested state.
 * Outside a frame, that state passes on to the login, which leads to msteams.authenticated, where
 * Teams is notified. The tab for a list has no screen of its own and ends in the ordinary list
 * state.
 */
import type { Transition } from '@uirouter/angularjs';
import { inject } from '../../framework/injectables';
import type { TypedStateProvider } from '../../framework/states';
import type { AuthenticationService, TavrinHistoryService } from '../contracts';
import { dialogPage, lazyLoad } from './screens';

const teamsModule = 'tavrin.integrations.msteams';
/**
 * The default fills in the parameter when the URL lacks it, so /msteams/tab/config has
 * iframesource 'msteams'. Being dynamic, a change of it does not reload the state.
 */
const iframesource = { dynamic: true, value: 'msteams' };
const authenticated = 'msteams.authenticated';

type CurrentUser = Awaited<ReturnType<AuthenticationService['requestCurrentUser']>>;
/**
 * Waits for the `authenticatedUser` resolve of the transition, so redirects can decide before the
 * state is entered. A falsy result means signed out.
 */
const getUser = (transition: Transition): Promise<CurrentUser> => transition.injector().getAsync('authenticatedUser');

const signIn = { state: 'login', params: { nextState: authenticated } };

/** Redirects signed-out users to the sign-in for Teams, which returns to the same URL. */
async function authenticateFirst(transition: Transition) {
  // To the router, undefined means no redirect, so the transition goes on.
  if (await getUser(transition)) return undefined;
  const history: TavrinHistoryService = transition.injector().get('TavrinHistoryService');
  // This must happen before the redirect, while the transition still points to the requested
  // state.
  history.setLastState(transition.to(), transition.params());
  return { state: 'msteams.authenticate', params: transition.params() };
}

/** Redirects from old URLs to the states that replace them. */
const movedStates = [
  ['legacy-msteams-states.tabLoggedOut', '/msteams/tab-logged-out?iframesource', 'msteams.authenticate'],
  ['msteams-legacy-tabLandingPage', '/msteams/tab-landing?iframesource', 'msteams.tab.config'],
  ['legacy-msteams-states.tabCollectionsRedirect', '/msteams/tab-redirect/:listShortId?iframesource', 'msteams.tab.list'],
  ['legacy-msteams-states.loginStart', '/msteams/tab-login-start', signIn],
  ['legacy-msteams-states.loginEnd', '/msteams/tab-login-end', authenticated],
  ['legacy-msteams-states.connectorLandingPage', '/msteams/connector-landing?iframesource', 'msteams.connector-config'],
  ['legacy-msteams-states.botLogout', '/msteams/bot-logout?immediateLogout', 'msteams.bot-logout'],
] as const;

/** Declares the states for Teams: the tab, its settings, and the sign-in window. */
export function declareTeamsStates($stateProvider: TypedStateProvider, { isInsideAFrame }: { isInsideAFrame: boolean }) {
  $stateProvider
    .state('msteams-unsupported', {
      url: '/msteams/unsupported',
      views: { '@': { templateUrl: '/templates/layout/msteams-unsupported' } },
    })
    .state('msteams', {
      abstract: true,
      url: '/msteams',
      resolve: {
        supportsMSTeamsIntegration: inject(['$state', 'appConfig'], ($state, appConfig) => {
          const isSupported = appConfig.get('supportsMSTeamsIntegration');
          // this replaces the current transition
          if (!isSupported) $state.go('msteams-unsupported');
          // The value is returned even if it is false, as $state.go does not stop this function.
          return isSupported;
        }),
        lazyLoad: lazyLoad(teamsModule, ['supportsMSTeamsIntegration']),
      },
    })

    .state('msteams.authenticate', {
      url: '/authenticate?iframesource',
      params: { iframesource },
      // without a frame, this is the sign-in window itself
      redirectTo: isInsideAFrame ? undefined : signIn,
      views: { '@': dialogPage({ from: teamsModule, name: 'MSTeamsAuthenticateDialog' }) },
      resolve: {
        preloadedMSTeamsSDK: inject(['$injector', 'lazyLoad'], ($injector) => $injector.get('MSTeamsService').loadMSTeamsSDK()),
      },
    })
    .state(authenticated, {
      url: '/authenticated',
      // Teams closes its sign-in window. The page stays when it was opened in another way.
      views: { '@': { templateUrl: '/templates/layout/msteams-authenticated' } },
      // A signed-out user goes to the login with this state as nextState, and stays here on
      // returning with a session.
      redirectTo: async (transition: Transition) => ((await getUser(transition)) ? undefined : signIn),
      onEnter: inject(['$injector'], ($injector) => {
        // The notification is not awaited, so the page appears regardless of how long it takes.
        void $injector.get('MSTeamsService').notifyAuthentication();
      }),
    })

    .state('msteams.tab', { abstract: true, url: '/tab' })
    .state('msteams.tab.config', {
      url: '/config?iframesource',
      params: { iframesource },
      redirectTo: authenticateFirst,
      views: {
        '@': dialogPage({
          from: teamsModule,
          name: 'MSTeamsTabConfigDialog',
          getOpener: ($injector) => $injector.get('appConfig').getInContext('MSTeamsTabConfigDialog'),
        }),
      },
    })
    .state('msteams.tab.list', {
      url: '/c/:listShortId?iframesource',
      params: { iframesource },
      // The sign-in redirect takes precedence. For a signed-in user it is undefined, and
      // /msteams/tab/c/abc continues to `list` with listShortId 'abc'. One of the two always
      // applies, so this state is never entered itself.
      redirectTo: async (transition: Transition) =>
        (await authenticateFirst(transition)) ?? {
          state: 'list',
          params: { listShortId: transition.params().listShortId, iframesource: 'msteams', hide: 'workspaceLists' },
        },
    })
    .state('msteams.connector-config', {
      url: '/connector/config?iframesource',
      params: { iframesource },
      redirectTo: authenticateFirst,
      views: { '@': dialogPage({ from: teamsModule, name: 'MSTeamsConnectorConfigDialog' }) },
    })
    .state('msteams.bot-logout', {
      url: '/bot/logout?immediateLogout',
      views: { '@': dialogPage({ from: teamsModule, name: 'MSTeamsBotLogoutDialog' }) },
      resolve: {
        immediateLogout: inject(['$injector', '$transition$', 'authenticatedUser', 'lazyLoad'], async ($injector, $transition$) => {
          // The conversion accepts both the text 'true' from a URL and a boolean. For other
          // values, including a missing one, the bot user is not logged out here.
          if (String($transition$.params().immediateLogout) !== 'true') return false;
          // A failed logout becomes false instead of a rejection, which would keep the state and
          // its dialog from opening.
          return $injector
            .get('MSTeamsService')
            .logoutBotUser()
            .then(
              () => true,
              () => false,
            );
        }),
      },
    })

    .state('legacy-msteams-states', { abstract: true });
  // For a redirect given as a plain name, the router passes the parameters on:
  // /msteams/tab-redirect/abc reaches msteams.tab.list with listShortId 'abc'. The abstract parent
  // has no URL, so the old URLs stay as written.
  for (const [name, url, redirectTo] of movedStates) $stateProvider.state(name, { url, redirectTo });
}
