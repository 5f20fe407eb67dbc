import { version } from '../../package.json';
import { editionOfHost } from './hosts';
import type { AppType } from './records';

const settings = import.meta.env;

/**
 * Settings of this build, for the page and for the data SDK in its worker. A build takes them from the environment:
 * VITE_APP_TYPE, VITE_ENVIRONMENT, VITE_IS_MOBILE_APP and VITE_PRETEND_TO_BE_OFFLINE.
 */
export const buildConstants = {
  version,
  environment: (settings.VITE_ENVIRONMENT ?? (settings.DEV ? 'development' : 'staging')) as 'production' | 'staging' | 'development',
  // the client sends its requests to the server that it was loaded from: no URL is built in
  serverUrl: globalThis.location?.origin ?? '',
  // the phone shell puts its plugins on the window before the page's scripts run
  isMobileApp: settings.VITE_IS_MOBILE_APP === 'true' || 'tavrinPhone' in globalThis,
  pretendToBeOffline: settings.VITE_PRETEND_TO_BE_OFFLINE === 'true',
  // one build serves all editions, each under its subdomain; a phone app has no host to go by
  appType: (settings.VITE_APP_TYPE ?? editionOfHost(globalThis.location?.host ?? '').type) as AppType,
};
