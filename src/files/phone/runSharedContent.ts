/*
 * Forwards content from the shell's sharing plugin to the handler configured in appConfig.
 */
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { getPhoneShell, onDeviceReady } from '../../shell/contracts/phoneShell';

/** Passes content that other apps share to the edition, once the translations have loaded. */
export const takeSharedContent = inject(['$injector', 'appConfig', 'globals'], ($injector, appConfig, { isMobileApp }) => {
  // Without a handler function, the plugin is not even initialized.
  const handle = isMobileApp ? appConfig.getInContext('mobileShareHandler') : null;
  if (typeof handle !== 'function') return;

  onDeviceReady(() => {
    const { sharedContent } = getPhoneShell();
    sharedContent?.init();
    sharedContent?.addHandler((content) => {
      // Serves as both the success and the failure callback, so shared content still arrives if
      // loading the translations fails.
      const pass = () => void handle(content);
      $injector.get('TavrinLanguageService').isReady().then(pass, pass);
    });
  });
});

runBlock('tavrin.mobile', 'sharedContent', takeSharedContent);
