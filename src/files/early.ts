import { getPhoneShell, isLocalFileUri } from '../binding/phoneShell';
import type { EarlyServices } from '../framework/earlyServices';

export default {
  TavrinMobileFileService: () => ({ isSupported: () => Boolean(getPhoneShell().files), isFileSrc: isLocalFileUri }),
  TavrinMobilePushNotificationService: () => ({ getDevice: () => null }),
} satisfies EarlyServices;
