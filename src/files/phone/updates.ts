/*
 * Wraps the shell's update plugin in promises and controls the app's start. At device ready, a
 * waiting update is installed or a download begins, then the splash screen is hidden once a
 * background exists or the wait runs out. A missing plugin only causes rejections that are
 * handled, so the splash screen still goes away.
 */
import { noop } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { getPhoneShell } from '../../shell/contracts/phoneShell';
import type { TavrinMobileUpdateService } from '../contracts';

/**
 * In milliseconds, as passed to setTimeout.
 */
const longestSplashWait = 2000;

module('tavrin.mobile').factory(
  'TavrinMobileUpdateService',
  inject(
    ['$q', 'BackgroundsService', 'TavrinMobileService', 'TavrinStore'],
    ($q, { activeBackground$ }, TavrinMobileService, TavrinStore): TavrinMobileUpdateService => {
      // The plugin is looked up at each call, not when the service is created, and its absence
      // becomes a rejected promise.
      const operation = (name: 'fetch' | 'install' | 'getVersionInfo' | 'checkDownloaded') => () => {
        const { updates } = getPhoneShell();
        return updates ? $q.when(updates[name]()) : $q.reject(new Error("Update plugin isn't installed"));
      };

      /**
       * Returns whether a downloaded update is waiting. If not, starts a download, which is installed at the next start. The plugin
       * reports its failures as events.
       */
      const isUpdateWaiting = () =>
        service.isUpdateAvailableForInstallation().then(
          () => true,
          () => void service.fetchUpdate().catch(noop),
        );

      function waitForBackground() {
        if (activeBackground$.getValue()) return;
        return new Promise<void>((resolve) => {
          const timer = setTimeout(end, longestSplashWait);
          // The value was empty just above, so even an immediate call of this listener would not
          // reach end before unsubscribe is assigned.
          const unsubscribe = activeBackground$.onChange(() => activeBackground$.getValue() && end());
          function end() {
            clearTimeout(timer);
            unsubscribe();
            resolve();
          }
        });
      }

      const service: TavrinMobileUpdateService = {
        fetchUpdate: operation('fetch'),
        installUpdate: operation('install'),
        getVersionInfo: operation('getVersionInfo'),
        isUpdateAvailableForInstallation: operation('checkDownloaded'),
        // Resuming may start a download but installs nothing, so the running page is not replaced.
        updateOnResume: () => void isUpdateWaiting(),
        async onDeviceReady() {
          if (await isUpdateWaiting()) {
            // On iOS, the reloaded page cannot open a database that is still connected.
            if (TavrinMobileService.isIOS()) await TavrinStore.terminateIndexedDB().catch(noop);
            await service.installUpdate().catch((error) => console.error('Failed to install the update:', error));
          }
          // Reached after a failed installation as well, because that error is caught above.
          await waitForBackground();
          getPhoneShell().splashScreen?.hide();
        },
      };
      return service;
    },
  ),
);
