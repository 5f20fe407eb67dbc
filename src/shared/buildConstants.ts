import { version } from '../../package.json';
import { editionOfHost } from './hosts';
import type { AppType } from './records';

const settings = import.meta.env;

/**
 * Build settings for the page and the data SDK. They are set by the environment variables VITE_APP_TYPE, VITE_ENVIRONMENT,
 * VITE_IS_MOBILE_APP and VITE_PRETEND_TO_BE_OFFLINE.
 */
export const buildConstants = {
  version,
  environment: (settings.VITE_ENVIRONMENT ?? (settings.DEV ? 'development' : 'staging')) as 'production' | 'staging' | 'development',
  // the client sends its requests to the server that it was loaded from, so no URL is built in
  serverUrl: globalThis.location?.origin ?? '',
  // the phone shell adds its plugins to the window before the page's scripts run
  isMobileApp: settings.VITE_IS_MOBILE_APP === 'true' || 'tavrinPhone' in globalThis,
  pretendToBeOffline: settings.VITE_PRETEND_TO_BE_OFFLINE === 'true',
  // One build serves all editions, each on its own subdomain. A phone app has no such host.
  appType: (settings.VITE_APP_TYPE ?? editionOfHost(globalThis.location?.host ?? '').type) as AppType,
};
