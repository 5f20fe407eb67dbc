import { readBuildSetting } from '../../shared/readBuildSetting';

/**
 * The operator's accounts for external services. If a value is empty, its script is not loaded. If you set one, also add the script's host
 * to the content security policy of the page.
 */
export const readTrackingSettings = () => ({
  counter: {
    scriptUrl: readBuildSetting('VITE_COUNTER_SCRIPT'),
    projectId: readBuildSetting('VITE_COUNTER_PROJECT'),
    securityCode: readBuildSetting('VITE_COUNTER_SECURITY_CODE'),
  },
  gtag: { scriptUrl: readBuildSetting('VITE_GTAG_SCRIPT'), id: readBuildSetting('VITE_GTAG_ACCOUNT') },
  uet: { scriptUrl: readBuildSetting('VITE_UET_SCRIPT'), id: readBuildSetting('VITE_UET_TAG') },
  insight: { scriptUrl: readBuildSetting('VITE_INSIGHT_SCRIPT'), id: readBuildSetting('VITE_INSIGHT_PARTNER') },
  errorAgent: { scriptUrl: readBuildSetting('VITE_ERROR_AGENT_SCRIPT'), token: readBuildSetting('VITE_ERROR_AGENT_TOKEN') },
  chat: {
    scriptUrl: readBuildSetting('VITE_SUPPORT_CHAT_SCRIPT'),
    token: readBuildSetting('VITE_SUPPORT_CHAT_TOKEN'),
    host: readBuildSetting('VITE_SUPPORT_CHAT_HOST'),
  },
  supportPageUrl: readBuildSetting('VITE_SUPPORT_PAGE_URL'),
});

export type TrackingSettings = ReturnType<typeof readTrackingSettings>;
export type ConversionKey = 'REGISTER' | 'EMAIL_VERIFICATION';
export type Conversion = { label?: string; action?: string; id?: number };

/** Returns the name of the conversion in each ad network, for example `VITE_GTAG_LABEL_PEMMO_REGISTER`. */
export function readConversion(appType: string, key: ConversionKey): Conversion {
  if (appType === 'selvaro') return {};
  const suffix = `${appType.toUpperCase()}_${key}`;
  return {
    label: readBuildSetting(`VITE_GTAG_LABEL_${suffix}`),
    action: `${appType}-${key === 'REGISTER' ? 'register' : 'email-verification'}`,
    id: Number(readBuildSetting(`VITE_INSIGHT_CONVERSION_${suffix}`)),
  };
}
