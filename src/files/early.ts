import type { EarlyServices } from '../framework/earlyServices';
import { getPhoneShell, isLocalFileUri } from '../shell/contracts/phoneShell';

export default {
  TavrinMobileFileService: () => ({ isSupported: () => Boolean(getPhoneShell().files), isFileSrc: isLocalFileUri }),
  TavrinMobilePushNotificationService: () => ({ getDevice: () => null }),
} satisfies EarlyServices;
