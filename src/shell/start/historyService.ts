import { omit } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { TavrinHistoryService } from '../contracts';

/** Screens that interrupt the user. Going back skips them. */
const excludedStates = new Set([
  'passwordresetInit',
  'passwordresetFinishFailRestart',
  'passwordresetFinishFailDone',
  'passwordresetFinishDone',
  'organizationInvite',
  'desktopAppLandingPage',
  'desktopAppFeatures',
  'mobileAppLandingPage',
  'login',
  'register',
  'verifyEmail',
]);

type State = Exclude<ReturnType<TavrinHistoryService['getLastState']>, null | undefined>;
type Params = Record<string, unknown>;

const nameOf = (state: State) => (typeof state === 'string' ? state : (state.name ?? ''));
const isAbstract = (state: State) => typeof state !== 'string' && Boolean(state.abstract);

module('kelbro.services.history').factory(
  'TavrinHistoryService',
  inject(['$rootScope', '$state', '$window'], ($rootScope, $state, $window): TavrinHistoryService => {
    let lastState: State | undefined;
    let lastParams: Params = {};
    /** True while the user is on the way to the remembered state, for example while signing in. */
    let isAwaited = false;
    let ends: (() => void)[] = [];

    function remember(state: State, params: Params = {}) {
      if (isAbstract(state)) return;
      lastState = state;
      // do not keep the token of a sign-in link
      lastParams = omit(params, 'token');
    }

    const service: TavrinHistoryService = {
      init() {
        service.stop();
        ends = [
          $rootScope.$on('$stateChangeStart', (_event, _to, _toParams, from: State, fromParams: Params) => {
            if (!isAwaited) remember(from, fromParams);
          }),
          $rootScope.$on('$stateChangeError', (_event, to: State, toParams: Params) => {
            remember(to, toParams);
            isAwaited = !isAbstract(to);
          }),
          $rootScope.$on('$stateChangeSuccess', (_event, to: State, _toParams, from: State, fromParams: Params) => {
            if (!isAwaited || excludedStates.has(nameOf(to))) return;
            isAwaited = false;
            remember(from, fromParams);
          }),
        ];
      },
      stop() {
        for (const end of ends) end();
        ends = [];
      },
      setLastState(state, params) {
        if (!state) {
          console.error('TavrinHistoryService.setLastState: invalid params:', state, params);
          return;
        }
        remember(state, params);
        isAwaited = true;
      },
      getLastState: () => lastState,
      getLastStateParams: () => lastParams,
      goBackToLastState({ forceReload = false, stateFnOptions = {} } = {}) {
        const goesHome = !lastState || excludedStates.has(nameOf(lastState));
        const name = goesHome ? 'index' : nameOf(lastState!);
        const params = goesHome ? {} : lastParams;
        if (!forceReload) return $state.go(name, params, stateFnOptions);
        $window.location.href = $state.href(name, params, stateFnOptions) ?? '/';
        return undefined;
      },
    };
    return service;
  }),
);
