import { inject } from '../../framework/injectables';
import { configBlock } from '../../framework/runBlocks';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { mayGetAccessToken } from '../../shared/urls';
import { getOwnTimezone } from '../../shared/utils/dates/timezones';
import type { TavrinStore } from '../contracts';

/** The requests that fail in a build that simulates being offline. */
const serviceRequest = /\/api\/v1\//;

configBlock(
  'kelbro',
  'root',
  inject(
    ['$animateProvider', '$compileProvider', '$httpProvider', '$locationProvider', '$provide', '$qProvider', 'globals'],
    ($animateProvider, $compileProvider, $httpProvider, $locationProvider, $provide, $qProvider, globals) => {
      const { environment, isMobileApp, pretendToBeOffline, serverUrl } = globals;

      // only animate these pages, so that long lists stay fast
      $animateProvider.classNameFilter(/tavrin-ui-dialog__page/);
      $compileProvider.cssClassDirectivesEnabled(false);
      $compileProvider.commentDirectivesEnabled(false);
      $compileProvider.debugInfoEnabled(false);
      $qProvider.errorOnUnhandledRejections(environment !== 'production');
      // Closing a dialog rejects its promise and all derived ones, which is not an error. The user already knows of refused changes.
      const cancellations = Object.values<unknown>(reasonsToCloseDialog);
      window.addEventListener('unhandledrejection', (event) => {
        if (cancellations.includes(event.reason) || event.reason?.isReported) event.preventDefault();
      });
      const isExpected = (message: string) => {
        const [, reason] = /^Possibly unhandled rejection: (.*)/s.exec(message) ?? [];
        return cancellations.includes(reason ?? null) || reason?.includes('"isReported":true');
      };
      $provide.decorator(
        '$exceptionHandler',
        inject(
          ['$delegate' as '$exceptionHandler'],
          ($delegate) => (exception: Error, cause?: string) => isExpected(String(exception)) || $delegate(exception, cause),
        ) as unknown[],
      );

      // with this listener, browsers reload the page when the user comes back to it, instead of restoring it from their cache
      window.addEventListener('unload', () => {});

      const forOwnServer = (read: (store: TavrinStore) => string | null) => (request: angular.IRequestConfig) => {
        const store = (window as { tavrin?: TavrinStore }).tavrin;
        const isOwn = [serverUrl, document.baseURI].some((own) => mayGetAccessToken(new URL(request.url, document.baseURI).href, own));
        return (isOwn && store && read(store)) || null;
      };
      $httpProvider.defaults.headers!.common = {
        ...$httpProvider.defaults.headers!.common,
        Authorization: forOwnServer((store) => store.accessToken().getBearer()),
        'tavrin-links': forOwnServer((store) => store.getLinks().join()),
        'tavrin-timezone': forOwnServer(getOwnTimezone),
      };
      $httpProvider.interceptors.push('ErrorsHttpInterceptor');
      $httpProvider.useApplyAsync(true);

      // the phone app loads its pages from files
      $locationProvider.html5Mode({ enabled: !isMobileApp, requireBase: !isMobileApp });
      if (isMobileApp) $httpProvider.interceptors.push('MobileHttpInterceptor');

      if (pretendToBeOffline) {
        $httpProvider.interceptors.push(
          inject(['$q'], ($q) => ({
            request: (request: angular.IRequestConfig) =>
              serviceRequest.test(request.url) ? $q.reject(new Error('Network request failed')) : request,
          })),
        );
      }
    },
  ),
);
