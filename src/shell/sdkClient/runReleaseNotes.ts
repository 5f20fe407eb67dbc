import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** Shows the release notes after the start, once for each user and version. */
runBlock(
  'tavrin.sdk',
  'releaseNotes',
  inject(
    ['AuthenticationService', 'tavrinIsOnMobile', 'tavrinIsOnMobilePhone', 'tavrinLazyLoad', 'TavrinStore'],
    (AuthenticationService, isOnMobile, isOnPhone, tavrinLazyLoad, TavrinStore) => {
      /**
       * If the user has already started to work, the dialog would receive the next key or click. It is then shown at the next start
       * instead.
       */
      let hasBegunToWork = false;
      const onInput = () => {
        hasBegunToWork = true;
      };
      const whenSignedIn = new Promise<void>((resolve) => {
        ObservableValue.when(AuthenticationService.isRegistered$, () => {
          for (const type of ['keydown', 'pointerdown']) addEventListener(type, onInput, { capture: true, once: true });
          resolve();
        });
      });

      async function showReleaseNotes() {
        await AuthenticationService.whenInitialUserResourceSyncDone;
        // After a sign-in in another tab, this one waits for a reload. Until then, it has no user.
        await whenSignedIn;
        if (!AuthenticationService.isCurrentAppInstalled()) return;
        const deviceType = isOnPhone ? 'mobilePhone' : isOnMobile ? 'tablet' : 'desktop';
        const release = await TavrinStore.getReleaseNotes({ deviceType });
        if (!release) return;
        const dialog = await tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ReleaseNotesDialog')({ release });
        if (hasBegunToWork) return;
        await ignoreCancel(dialog.open());
        await AuthenticationService.updateUserSettings({ releaseNotesWatermark: release.watermark });
      }
      // the release notes are optional, so errors are only logged
      showReleaseNotes().catch((error) => TavrinStore.isOnline() && console.warn('No release notes:', error));
    },
  ),
);
