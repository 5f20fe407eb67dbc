import { ignoreCancel } from '../../binding/ignoreCancel';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** Shows the release notes after the start, once for each user and version. */
runBlock(
  'tavrin.sdk',
  'releaseNotes',
  inject(
    ['AuthenticationService', 'tavrinIsOnMobile', 'tavrinIsOnMobilePhone', 'tavrinLazyLoad', 'TavrinStore'],
    (AuthenticationService, isOnMobile, isOnPhone, tavrinLazyLoad, TavrinStore) => {
      /** The dialog would take the keys or the click of somebody who has begun to work. It then waits for the next start. */
      let hasBegunToWork = false;
      const onInput = () => {
        hasBegunToWork = true;
      };
      AuthenticationService.isRegistered$.stream((isRegistered) => {
        if (isRegistered) for (const type of ['keydown', 'pointerdown']) addEventListener(type, onInput, { capture: true, once: true });
      });

      async function showReleaseNotes() {
        await AuthenticationService.whenInitialUserResourceSyncDone;
        // the page may still be asking who is signed in
        await AuthenticationService.requestCurrentUser();
        if (!AuthenticationService.isRegistered() || !AuthenticationService.isCurrentAppInstalled()) return;
        const deviceType = isOnPhone ? 'mobilePhone' : isOnMobile ? 'tablet' : 'desktop';
        const release = await TavrinStore.getReleaseNotes({ deviceType });
        if (!release) return;
        const dialog = await tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ReleaseNotesDialog')({ release });
        if (hasBegunToWork) return;
        await ignoreCancel(dialog.open());
        await AuthenticationService.updateUserSettings({ releaseNotesWatermark: release.watermark });
      }
      // release notes are optional, so errors are only logged, and only when online
      showReleaseNotes().catch((error) => TavrinStore.isOnline() && console.warn('No release notes:', error));
    },
  ),
);
