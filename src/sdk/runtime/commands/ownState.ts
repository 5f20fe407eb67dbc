/*
 * Controls the SDK's own language, links, pending requests and offline database, without asking
 * the server itself.
 */
import type { Commands, CommandTools } from '../../types';

/** Commands for the data SDK itself: its language, pending requests and offline store. */
export default ({ tavrinIndexedDB, inMemoryDb, languageService, openedLinks, AbortRequestService }: CommandTools): Commands => ({
  setLanguage: languageService.set,
  openLink: openedLinks.open,
  async abort({ abortKey }) {
    AbortRequestService.abort(abortKey);
  },

  // Clears the store with the login kept, whereas `internalLogout` clears it without that option.
  clearOfflineStorage: () => inMemoryDb.clear({ stayLoggedIn: true }),
  async closeIndexedDB() {
    await inMemoryDb.initialLoad.catch(() => {});
    return tavrinIndexedDB.close();
  },
  async terminateIndexedDB() {
    // Loading must have settled before the database is terminated, whether it succeeded or not.
    await inMemoryDb.initialLoad.catch(() => {});
    return tavrinIndexedDB.terminate();
  },
});
