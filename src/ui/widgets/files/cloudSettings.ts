import { readBuildSetting } from '../../../shared/readBuildSetting';

/**
 * Keys that the providers issue to whoever runs the service, and the addresses of their scripts. Without them a provider's
 * files cannot be chosen. Whoever sets an address also allows it in the page's script policy.
 */
export const cloudSettings = {
  dropbox: { scriptUrl: readBuildSetting('VITE_DROPBOX_SCRIPT'), appKey: readBuildSetting('VITE_DROPBOX_APP_KEY') },
  google: {
    scriptUrl: readBuildSetting('VITE_GOOGLE_API_SCRIPT'),
    clientId: readBuildSetting('VITE_GOOGLE_CLIENT_ID'),
    developerKey: readBuildSetting('VITE_GOOGLE_DEVELOPER_KEY'),
  },
  box: { scriptUrl: readBuildSetting('VITE_BOX_SCRIPT'), clientId: readBuildSetting('VITE_BOX_CLIENT_ID') },
};
