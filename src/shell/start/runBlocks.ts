import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModules } from '../../framework/lazyModules';
import { runBlock } from '../../framework/runBlocks';
import { afterSecondPart, secondPart } from '../../framework/secondPart';

/** Removes the loading screen when there is a screen or an error to show. */
runBlock(
  'kelbro',
  'loadingScreen',
  inject(['$state', '$transitions', 'globals'], ($state, $transitions, { isMobileApp }) => {
    const remove = () => document.getElementById('tavrin-loading-screen')?.remove();
    // the phone app has its own splash screen
    if (isMobileApp || ($state.current.name && !$state.current.abstract)) {
      remove();
      return;
    }
    const ends: (() => void)[] = [];
    const removeOnce = () => {
      for (const end of ends) end();
      requestAnimationFrame(remove);
    };
    ends.push($transitions.onSuccess({}, removeOnce) as () => void);
    ends.push(
      $transitions.onError({}, (transition) => {
        // another transition has replaced it, and will show a screen
        const { type } = transition.error() ?? {};
        if (type !== 2 && type !== 5) removeOnce();
      }) as () => void,
    );
  }),
);

const statesInTeamChat = /^(legacy-)?msteams\b|^(list|entry)\b/;

/**
 * Opens all screens except those for the team chat in a separate window. Any site could embed the chat's pages and cover them
 * (clickjacking).
 */
runBlock(
  'kelbro',
  'teamChatFrame',
  inject(['$state', '$transitions', '$window', 'tavrinIsInsideAnIframe'], ($state, $transitions, $window, isInsideAFrame) => {
    // read the URL that the page was opened with, because the address bar may have changed since
    const [document] = performance.getEntriesByType('navigation');
    if (!isInsideAFrame || !document || !new URL(document.name).pathname.startsWith('/msteams/')) return;
    $transitions.onBefore({}, (transition) => {
      const { name = '' } = transition.to();
      if (statesInTeamChat.test(name)) return undefined;
      $window.open($state.href(name, transition.params(), { absolute: true }), '_blank', 'noopener');
      return false;
    });
  }),
);

/** Preloads a lazy module. Errors are ignored, because the code that needs the module loads it again and reports them. */
const loadAhead = (name: string) => Promise.resolve(lazyModules.find((row) => row.name === name)?.load()).catch(() => {});

/** Loads the rest of the client as soon as the first screen is visible. */
runBlock(
  'kelbro',
  'secondPart',
  inject(['$injector', '$location', '$transitions', 'LocalStorageService'], ($injector, $location, $transitions, LocalStorageService) => {
    const isSignedIn = () => Boolean(LocalStorageService.getItem('jwt'));
    // signed-out users will sign in or register, so load that page while the data SDK starts
    if (!isSignedIn() && !$location.search().token)
      void loadAhead($location.path() === '/login' ? 'tavrin.auth.login' : 'tavrin.auth.register');
    // and whoever is at home opens a list
    void afterSecondPart().then(() => isSignedIn() && loadAhead('tavrin.viewModi.list'));
    const stop = $transitions.onSuccess({}, () => {
      stop();
      // the code that needs it loads it again and reports the error
      requestAnimationFrame(() => setTimeout(() => secondPart($injector)?.catch(() => {})));
    });
  }),
);

runBlock(
  'kelbro',
  'initServices',
  inject(
    [
      'TavrinHistoryService',
      'BackgroundsService',
      'ReminderService',
      'ReminderToastService',
      'ReminderTemplateService',
      'TavrinNewListsService',
      'DimensionsService',
    ],
    (...services) => {
      for (const service of services) service.init();
    },
  ),
);

runBlock(
  'kelbro',
  'scopeFlags',
  inject(
    ['$rootScope', 'TavrinStore', 'tavrinIsInsideElectron', 'tavrinIsOnMobile', 'tavrinIsOnMobilePhone', 'tavrinIsOnTablet'],
    ($rootScope, TavrinStore, isInsideElectron, isOnMobile, isOnMobilePhone, isOnTablet) => {
      // every scope, isolated ones too, inherits from this record
      Object.assign(Object.getPrototypeOf($rootScope), {
        isOnMobile,
        isOnMobilePhone,
        isOnTablet,
        isInsideElectron,
        ecMapReady$: ObservableValue.fromPromise(TavrinStore.whenEcMapReady).readOnly(),
      });
    },
  ),
);
