/*
 * Puts an object named `tavrinApi` on the window, whose groups forward to services of the client,
 * so that scripts on the page can open dialogs, read the store, navigate and listen to state
 * changes. The run block at the end assigns it when the client starts. Navigation by URL or state
 * name is deferred through `$timeout`, and the options of a listener are validated before it is
 * registered. The lines drawn for layout checks share one class, by which they are found and
 * removed again.
 */
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { type ParametersFor, validateParameters } from '../../shared/utils/validateParameters';

const lineClass = 'tavrin-debug-ui-line';

/** Draws a line across the window, to check the alignment of elements. */
function drawLine(styles: Partial<CSSStyleDeclaration>) {
  const line = document.createElement('div');
  line.className = lineClass;
  // The caller's styles are applied last, so `top: '120px'` replaces the default `'0'` while the
  // other defaults stay.
  Object.assign(line.style, { position: 'fixed', top: '0', left: '0', background: 'blue', zIndex: '99999999' }, styles);
  document.body.append(line);
  return line;
}

/**
 * The callback has no default, so a call without it is rejected.
 */
const listenerParameters = { callback: { type: 'function' }, preventStateChange: { type: 'boolean', default: false } } as const;

/** Defines `tavrinApi`, the API for external scripts. */
export const publishScriptingObject = inject(
  [
    '$injector',
    '$location',
    '$q',
    '$rootScope',
    '$state',
    '$timeout',
    '$window',
    'AuthenticationService',
    'NotificationService',
    'TavrinStore',
    'TavrinUrlService',
    'utils',
  ],
  (
    $injector,
    $location,
    $q,
    $rootScope,
    $state,
    $timeout,
    $window,
    AuthenticationService,
    NotificationService,
    TavrinStore,
    TavrinUrlService,
    utils,
  ) => {
    $window.tavrinApi = {
      ui: {
        openProfileDialog: AuthenticationService.openProfileDialog,
        // The service is looked up when the dialog is opened, so publishing the API does not
        // request it.
        openGlobalAddEntryDialog: (parameters?: object) => $injector.get('GlobalAddEntryService').openDialog(parameters),
        horizontalLine: (top = 0) => drawLine({ top: `${top}px`, width: '100vw', height: '1px' }),
        verticalLine: (left = 0) => drawLine({ left: `${left}px`, width: '1px', height: '100vh' }),
        clearLines() {
          for (const line of document.querySelectorAll(`.${lineClass}`)) line.remove();
        },
      },
      store: { getSharedLists: () => $q.resolve([]), ...TavrinStore },
      utils,
      auth: {
        // Read on each call, because a value copied here would stay that of the moment of
        // publishing.
        getCurrentUser: () => AuthenticationService.currentUser,
        requestCurrentUser: AuthenticationService.requestCurrentUser,
        onCurrentUserChanged: AuthenticationService.onChange,
        logout: () => $state.go('logout'),
      },
      router: {
        openHomescreen: () => $state.go('index'),
        openList: ({ shortId }: { shortId: string }) => TavrinUrlService.goToListState({ listShortId: shortId }),
        openUrl(url: string) {
          // The base URI allows a relative URL such as `/login`. Only the path is used, so the
          // host, query and hash of the argument have no effect.
          const { pathname } = new URL(url, document.baseURI);
          // Scripts call this from outside a digest, and AngularJS applies a new `$location` path
          // only during one, which `$timeout` starts.
          $timeout(() => {
            $location.path(pathname);
          });
        },
        goToState(name: string, parameters?: object) {
          $timeout(() => {
            $state.go(name, parameters);
          });
        },
        onStateChangeStart(options: ParametersFor<typeof listenerParameters>) {
          const { callback, preventStateChange } = validateParameters(options, listenerParameters);
          // The returned function removes the listener.
          return $rootScope.$on('$stateChangeStart', (event, ...details) => {
            // Cancels before the callback runs, so the callback already sees `defaultPrevented` as
            // true.
            if (preventStateChange) event.preventDefault();
            // the target, its parameters, the source, its parameters, and the options
            (callback as (...values: unknown[]) => void)(event, ...details.slice(0, 5));
          });
        },
      },
      notifications: NotificationService,
    };
  },
);

runBlock('kelbro.utils', 'scriptingObject', publishScriptingObject);
