/*
 * Creates the service that decides by environment what is tracked. Conversions and the counter run
 * only in production, and conversions not in the phone app; error tracking is also enabled in
 * staging.
 */
import { once } from 'lodash-es';
import { loadScript } from '../../binding/utils/loadScript';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { TavrinUserTrackingService } from '../contracts';
import type { AdNetworkGlobals } from './adNetworks/conversions';
import { type ConversionKey, readConversion, readTrackingSettings } from './settings';

module('kelbro.authentication').factory(
  'TavrinUserTrackingService',
  inject(['globals'], ({ appType, environment, isMobileApp }): TavrinUserTrackingService => {
    const settings = readTrackingSettings();
    const isUsageTracked = environment === 'production';
    // Caches the promise, so all conversions share one sender, and with it the tags that are
    // already set up.
    const loadSender = once(async () => {
      const { makeConversionSender } = await import('./adNetworks/conversions');
      return makeConversionSender(window as AdNetworkGlobals, settings, loadScript);
    });
    const track = (key: ConversionKey) => () => {
      if (isUsageTracked && !isMobileApp) loadSender().then((send) => send(readConversion(appType, key)), console.warn);
    };
    return {
      isErrorTrackingEnabled: isUsageTracked || environment === 'staging',
      trackRegisterConversion: track('REGISTER'),
      trackEmailVerificationConversion: track('EMAIL_VERIFICATION'),
      startStatCounter() {
        const { scriptUrl, projectId, securityCode } = settings.counter;
        // `sc_project` also marks the counter as started, so a second call does nothing.
        if (!isUsageTracked || !scriptUrl || !projectId || 'sc_project' in window) return;
        // The counter's script reads its settings from these global variables, so they must exist
        // before it loads.
        Object.assign(window, { sc_invisible: 1, sc_project: Number(projectId), sc_security: securityCode });
        loadScript(scriptUrl).catch(console.warn);
      },
    };
  }),
);
