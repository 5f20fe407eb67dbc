import { readBuildSetting } from '../../../shared/readBuildSetting';

/**
 * API keys that the cloud providers issue to the server's operator, and the URLs of the providers' scripts. Without them, users
 * cannot choose files from that provider. The URLs must also be allowed in the script policy (CSP) of the page.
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
