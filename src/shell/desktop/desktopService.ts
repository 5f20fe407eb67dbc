import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import type { TavrinDesktopService } from '../../files/contracts';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { AppType } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { getProviderUrl } from '../authentication/providerUrl';
import { desktopWindow, getDesktopBridge } from '../contracts/desktopBridge';

/** Shell versions by edition. Editions without an entry accept every version. */
const shellVersions: Partial<Record<AppType, { latest: string; pdfInFrame?: string }>> = {
  fendra: { latest: '2.1.3', pdfInFrame: '1.1.1' },
  pemmo: { latest: '1.1.3' },
  murmo: { latest: '1.0.1' },
};

function isAtLeast(version: string, wanted = '0') {
  const numbers = version.split('.').map((part) => Number.parseInt(part, 10) || 0);
  const differences = wanted.split('.').map((part, index) => (numbers[index] ?? 0) - Number(part));
  return (differences.find(Boolean) ?? 0) >= 0;
}

module('tavrin.desktop').factory(
  'TavrinDesktopService',
  inject(
    ['$injector', '$q', '$window', 'globals', 'tavrinIsInsideElectron'],
    ($injector, $q, $window, { appType }, isInsideElectron): TavrinDesktopService => {
      const bridge = getDesktopBridge() ?? {};
      // The URL service calls this one, so it is looked up when used.
      const urls = () => $injector.get('TavrinUrlService');
      const translate = (id: TextId) => $injector.get('$translate').instant(id);

      const currentWindow = bridge.getCurrentWindow?.();
      const isFullScreen$ = ObservableValue<boolean>(currentWindow?.isFullScreen() ?? false);
      for (const event of ['enter-full-screen', 'leave-full-screen'] as const) {
        currentWindow?.on(event, () => isFullScreen$.setValue(currentWindow.isFullScreen()));
      }

      async function downloadWithToast(download: () => Promise<unknown>) {
        const tellFailure = startAttempt($injector, { textId: 'FILES.PREVIEW.DOWNLOAD_FAILED' });
        const ToastService = $injector.get('ToastService');
        const toast = ToastService.create({ message: translate('FILES.PREVIEW.DOWNLOADING'), showSpinner: true });
        try {
          const result = await download();
          toast.update({ type: ToastService.SUCCESS, showSpinner: false, message: translate('FILES.PREVIEW.DOWNLOAD_SUCCES') });
          toast.setToastTimeout(3000);
          return result;
        } catch (error) {
          toast.dismiss();
          tellFailure();
          console.error('Failed to download the file:', error);
          throw error;
        }
      }

      const service: TavrinDesktopService = {
        isDesktopApp: () => isInsideElectron,
        isMacOS: () => bridge.is?.macos === true,
        getAppVersion: () => bridge.version || desktopWindow.electronAppVersion || '0.0.0',
        isLatestVersion: () => isAtLeast(service.getAppVersion(), shellVersions[appType]?.latest),
        canPreviewPDFInIframe: () => isAtLeast(service.getAppVersion(), shellVersions[appType]?.pdfInFrame),
        isFullScreen$: isFullScreen$.readOnly(),

        openUrl: (url) => $q.when(bridge.openUrl ? bridge.openUrl(url) : void $window.open(url, '_blank', 'noopener')),
        openPopup: (url, options) => (bridge.openPopup ? $q.when(bridge.openPopup(url, options)) : service.openUrl(url)),
        closeOtherWindows: () => bridge.closeOtherWindows?.(),
        clearStorageData: (options) => $q.when(bridge.clearStorageData?.(options)),

        oAuthSupported: () => Boolean(bridge.startOAuthServer),
        authenticateThirdParty(parameters) {
          const starting = bridge.startOAuthServer?.({ data: translate('THIRD_PARTY_AUTH.LOGIN_SUCCESS_IN_DESKTOP_APP') });
          if (!starting) return $q.reject(new Error('The desktop app cannot sign in through other providers.'));
          return $q.when(starting).then((returnUrl) => service.openUrl(getProviderUrl(urls(), parameters, returnUrl)));
        },

        isAppProtocolSupported: (scheme) => Boolean(bridge.getApplicationNameForProtocol?.(`${scheme}:`)),
        isAppInstalled: (type) => service.isAppProtocolSupported(urls().getAppProtocol(type)),
        openUrlInApp({ url, appType: type }) {
          const { pathname, search, hash } = new URL(url);
          return service.openUrl(`${urls().getAppProtocol(type)}:${pathname}${search}${hash}`);
        },

        downloadFile({ id }) {
          const url = urls().fileUrl({ fileId: id });
          const download = bridge.download?.bind(bridge) ?? desktopWindow.electronDownload;
          return { promise: download ? $q.when(downloadWithToast(() => download(url))) : service.openUrl(`${url}?dl=true`) };
        },
      };
      return service;
    },
  ),
);
