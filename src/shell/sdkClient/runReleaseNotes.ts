import { ignoreCancel } from '../../binding/ignoreCancel';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** Shows the release notes, once for each user and version. */
runBlock(
  'tavrin.sdk',
  'releaseNotes',
  inject(
    ['AuthenticationService', 'tavrinIsOnMobile', 'tavrinIsOnMobilePhone', 'tavrinLazyLoad', 'TavrinStore'],
    (AuthenticationService, isOnMobile, isOnPhone, tavrinLazyLoad, TavrinStore) => {
      async function showReleaseNotes() {
        await AuthenticationService.whenInitialUserResourceSyncDone;
        // the page may still be asking who is signed in
        await AuthenticationService.requestCurrentUser();
        if (!AuthenticationService.isRegistered() || !AuthenticationService.isCurrentAppInstalled()) return;
        const deviceType = isOnPhone ? 'mobilePhone' : isOnMobile ? 'tablet' : 'desktop';
        const release = await TavrinStore.getReleaseNotes({ deviceType });
        if (!release) return;
        const dialog = await tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ReleaseNotesDialog')({ release });
        await ignoreCancel(dialog.open());
        await AuthenticationService.updateUserSettings({ releaseNotesWatermark: release.watermark });
      }
      // release notes are optional, so errors are only logged, and only when online
      showReleaseNotes().catch((error) => TavrinStore.isOnline() && console.warn('No release notes:', error));
    },
  ),
);
