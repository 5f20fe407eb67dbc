const environment = import.meta.env;
const read = (name: string) => (environment[name] as string | undefined) ?? '';

/**
 * Keys that the providers issue to whoever runs the service, and the addresses of their scripts. Without them a provider's
 * files cannot be chosen. Whoever sets an address also allows it in the page's script policy.
 */
export const cloudSettings = {
  dropbox: { scriptUrl: read('VITE_DROPBOX_SCRIPT'), appKey: read('VITE_DROPBOX_APP_KEY') },
  google: {
    scriptUrl: read('VITE_GOOGLE_API_SCRIPT'),
    clientId: read('VITE_GOOGLE_CLIENT_ID'),
    developerKey: read('VITE_GOOGLE_DEVELOPER_KEY'),
  },
  box: { scriptUrl: read('VITE_BOX_SCRIPT'), clientId: read('VITE_BOX_CLIENT_ID') },
};
