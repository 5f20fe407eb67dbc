import { ignoreCancel } from '../../binding/ignoreCancel';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** What is new, once for each user and version. */
runBlock(
  'tavrin.sdk',
  'releaseNotes',
  inject(
    ['$injector', 'AuthenticationService', 'tavrinIsOnMobile', 'tavrinIsOnMobilePhone', 'TavrinStore'],
    ($injector, AuthenticationService, isOnMobile, isOnPhone, TavrinStore) => {
      async function showReleaseNotes() {
        await AuthenticationService.whenInitialUserResourceSyncDone;
        // the page may still be asking who is signed in
        await AuthenticationService.requestCurrentUser();
        if (!AuthenticationService.isRegistered() || !AuthenticationService.isCurrentAppInstalled()) return;
        const deviceType = isOnPhone ? 'mobilePhone' : isOnMobile ? 'tablet' : 'desktop';
        const release = await TavrinStore.getReleaseNotes({ deviceType });
        if (!release) return;
        const closed = $injector.get('ReleaseNotesDialog')({ release }).open();
        await ignoreCancel(closed);
        await AuthenticationService.updateUserSettings({ releaseNotesWatermark: release.watermark });
      }
      // nobody misses them, least of all without a connection
      showReleaseNotes().catch((error) => TavrinStore.isOnline() && console.warn('No release notes:', error));
    },
  ),
);
