import { loadScript } from '../../binding/utils/loadScript';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { TavrinUserTrackingService } from '../contracts';
import { type AdNetworkGlobals, makeConversionSender } from './adNetworks';
import { type ConversionKey, readConversion, readTrackingSettings } from './settings';

module('kelbro.authentication').factory(
  'TavrinUserTrackingService',
  inject(['globals'], ({ appType, environment, isMobileApp }): TavrinUserTrackingService => {
    const settings = readTrackingSettings();
    const isUsageTracked = environment === 'production';
    const send = makeConversionSender(window as AdNetworkGlobals, settings, loadScript);
    const track = (key: ConversionKey) => () => {
      if (isUsageTracked && !isMobileApp) send(readConversion(appType, key));
    };
    return {
      isErrorTrackingEnabled: isUsageTracked || environment === 'staging',
      trackRegisterConversion: track('REGISTER'),
      trackEmailVerificationConversion: track('EMAIL_VERIFICATION'),
      startStatCounter() {
        const { scriptUrl, projectId, securityCode } = settings.counter;
        if (!isUsageTracked || !scriptUrl || !projectId || 'sc_project' in window) return;
        Object.assign(window, { sc_invisible: 1, sc_project: Number(projectId), sc_security: securityCode });
        loadScript(scriptUrl).catch(console.warn);
      },
    };
  }),
);
