import type { StateDeclaration } from '@uirouter/angularjs';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { afterSecondPart } from '../../framework/secondPart';
import { serviceSettings } from '../serviceSettings';

const toastKey = 'tavrin-show-new-version-toast';
/** The number of hours in the background after which the page is reloaded with the next navigation. */
const longAbsence = 6;
const millisecondsPerHour = 60 * 60 * 1000;

interface Place {
  state: Pick<StateDeclaration, 'name'>;
  params: Record<string, unknown>;
}

/** Whether the user would not notice a reload of the page during this navigation. */
export const isGoodMomentToReload = (from: Place, to: Place) =>
  from.state.name === 'index' ||
  to.state.name === 'index' ||
  Boolean(from.params.listShortId && to.params.listShortId && from.params.listShortId !== to.params.listShortId);

/** Tabs stay open for days, so new versions are loaded when the user navigates. */
export const followVersions = inject(
  [
    '$rootScope',
    '$state',
    '$translate',
    '$window',
    'globals',
    'LocalStorageService',
    'SharedAppLogic',
    'TavrinDesktopService',
    'TavrinLanguageService',
    'TavrinUrlService',
    'ToastService',
    'tavrinIsInsideElectron',
    'tavrinIsInLegacyBrowser',
    'utils',
  ],
  (
    $rootScope,
    $state,
    $translate,
    $window,
    { environment, isMobileApp, version },
    LocalStorageService,
    SharedAppLogic,
    TavrinDesktopService,
    TavrinLanguageService,
    TavrinUrlService,
    ToastService,
    isInsideElectron,
    isInLegacyBrowser,
    utils,
  ) => {
    if (isMobileApp) return;
    const { document, location, navigator } = $window;

    const whenTextsAreThere = (show: () => unknown) => {
      TavrinLanguageService.isReady()
        .then(show)
        .catch(() => {});
    };
    const app = () => SharedAppLogic.getCurrentAppName();

    if (isInsideElectron && !TavrinDesktopService.isLatestVersion()) {
      whenTextsAreThere(() => {
        const openDownloads = (_event: unknown, toast: { dismiss(): void }) => {
          TavrinUrlService.openInNewTab(TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.apps));
          toast.dismiss();
        };
        ToastService.create({
          title: $translate.instant('TAVRIN_VERSION.NEW_ELECTRON_APP_VERSION'),
          message: $translate.instant('TAVRIN_VERSION.NEW_ELECTRON_APP_VERSION_INFO', { app: app() }),
          showCustomButton: true,
          customButtonIcon: 'tvi tvi-download',
          showDismissButton: true,
          onClick: openDownloads,
          onCustomButtonClicked: openDownloads,
        });
      });
    }

    if (LocalStorageService.getItem(toastKey) === 'yes') {
      LocalStorageService.removeItem(toastKey);
      whenTextsAreThere(() =>
        ToastService.create({
          type: 'success',
          uniqueKey: 'tavrin-new-version-toast',
          title: $translate.instant('TAVRIN_VERSION.UPDATE_COMPLETE'),
          message: $translate.instant('TAVRIN_VERSION.RUNNING_LATEST_VERSION', { app: app() }),
          timeout: 10_000,
          showCustomButton: true,
          customButtonText: version,
          customButtonIcon: 'fa fa-code-fork',
          onCustomButtonClicked: () => TavrinUrlService.openInNewTab(serviceSettings.changeLogUrl),
        }),
      );
    }

    let stopWaiting = () => {};

    function reloadOnNavigation({ isNewVersion }: { isNewVersion: boolean }) {
      stopWaiting();
      const take = (event: angular.IAngularEvent) => {
        event.preventDefault();
        stopWaiting();
        // ignore new versions for published lists that are embedded in other sites
        if (isNewVersion && !TavrinUrlService.isPublicSubdomain()) LocalStorageService.setItem(toastKey, 'yes');
      };

      const ends = [
        $rootScope.$on('$stateChangeStart', (event, to, toParams, from, fromParams) => {
          // the user is asked whether to save a text, and navigates after that
          if (event.defaultPrevented) return;
          if (!isNewVersion && !isGoodMomentToReload({ state: from, params: fromParams }, { state: to, params: toParams })) return;
          const url = $state.href(to.name, toParams, { absolute: true });
          // there is no URL to load, so wait for the next navigation
          if (!url) return;
          take(event);
          location.href = url;
        }),
      ];
      if (isNewVersion) {
        ends.push(
          $rootScope.$on('tavrin-lazy-load-start', (event) => {
            take(event);
            location.reload();
          }),
        );
      }
      stopWaiting = () => {
        for (const end of ends) end();
      };
    }

    let hiddenSince: number | null = null;
    document.addEventListener('visibilitychange', () => {
      if (document.hidden) {
        hiddenSince = Date.now();
        return;
      }
      if (hiddenSince !== null && Date.now() - hiddenSince >= longAbsence * millisecondsPerHour)
        reloadOnNavigation({ isNewVersion: false });
      hiddenSince = null;
    });

    if (!navigator.serviceWorker || environment === 'development') return;
    const hadController = Boolean(navigator.serviceWorker.controller);
    // The first service worker downloads all files of the client, which would delay those of the first screen.
    (hadController ? Promise.resolve() : afterSecondPart())
      .then(() => navigator.serviceWorker.register(`/service-worker${isInLegacyBrowser ? '.legacy' : ''}.js`))
      .then((registration) => {
        // the first service worker is not an update
        if (!hadController) return;
        registration.addEventListener('updatefound', () => {
          const worker = registration.installing;
          worker?.addEventListener('statechange', () => {
            if (worker.state === 'installed' && navigator.serviceWorker.controller) reloadOnNavigation({ isNewVersion: true });
          });
        });
      })
      .catch((error) => {
        if (utils.isQuotaExceededError(error)) {
          whenTextsAreThere(() =>
            ToastService.create({ type: 'error', message: $translate.instant('STORE.ERROR_MESSAGES.DISC_SPACE_EXCEEDED') }),
          );
        }
        console.error('Could not install the newest version of Tavrin.', error);
      });
  },
);

runBlock('tavrin.sdk', 'versionUpdates', followVersions);
