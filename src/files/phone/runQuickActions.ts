/*
 * Waits for the device to be ready in the mobile app, then loads the quick actions code on demand
 * and runs it.
 */
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { onDeviceReady } from '../../shell/contracts/phoneShell';

/** Only the app has quick actions, so browsers don't load them. */
export const mobileShortcutsRun = inject(['$injector', 'globals'], ($injector, { isMobileApp }) => {
  if (!isMobileApp) return;
  onDeviceReady(() => {
    // One catch handles both a failed download of the module and a failed setup.
    import('./quickActions/offerQuickActions')
      .then(({ offerQuickActions }) => offerQuickActions($injector))
      .catch((error) => console.error('Failed to set the quick actions:', error));
  });
});

runBlock('tavrin.mobile', 'appShortcuts', mobileShortcutsRun);
