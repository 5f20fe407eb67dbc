/*
 * Combines background lookups, small server requests and control of the offline store. Backgrounds
 * come from local data where possible, while links, captchas and release notes are requested on
 * each call. The commands that shut down the database first let the initial load settle.
 */
import { apps } from '../../../shared/editions';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { Background } from '../../../shared/records';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Commands, CommandTools } from '../../types';

/** Backgrounds, links, captchas, the language, and the offline store. */
export default ({
  globals,
  tavrinFetch,
  tavrinIndexedDB,
  inMemoryDb,
  optimisticState,
  languageService,
  AbortRequestService,
}: CommandTools): Commands => ({
  async getDefaultBackground({ dark = false } = {}) {
    // If the initial load fails, this command rejects, whereas `getBackground` carries on and asks
    // the server.
    await optimisticState.initialLoad;
    const backgrounds: Background[] = optimisticState.getData().backgrounds ?? [];
    const { darkDefault, lightDefault } = apps[globals.appType].interfaces.backgrounds;
    const wanted = dark ? darkDefault : lightDefault;
    // The first background stands in when no tag matches; an empty list gives undefined.
    return backgrounds.find(({ resourceTags }) => resourceTags?.some(({ tag }) => tag === wanted)) ?? backgrounds[0];
  },
  async getBackground(params) {
    const { backgroundId, hasChanged } = validateParameters(params, {
      backgroundId: { type: 'number', customCheck: Number.isInteger },
      hasChanged: { type: 'boolean', default: false },
    });
    await optimisticState.initialLoad.catch(() => {});
    // A caller that knows of a change sets `hasChanged`, which bypasses the stored copy.
    const stored = !hasChanged && optimisticState.getData().backgrounds?.find(({ id }) => id === backgroundId);
    if (stored) return stored;
    const background = await tavrinFetch.get(tavrinFetch.buildUrl('backgrounds/:backgroundId', { backgroundId }));
    // the page need not wait for the store, which reports its own failures
    inMemoryDb.update('BACKGROUND', { id: background.id }, background).catch(() => {});
    return background;
  },

  getLinkMetadata: (query) => tavrinFetch.get('links/metadata', { query }),
  async getExternalOembedSnippet(options) {
    // Thrown inside an async function, so the caller gets a rejection and no request is sent.
    if (!options?.url) throw { ...TavrinErrorCodes.MISSING_PARAMETERS, description: 'Missing resource url.' };
    return tavrinFetch.post('/oembed', options);
  },
  getCaptchaChallenge: () => tavrinFetch.get('auth/captcha/challenge'),
  validateCaptchaSolution: ({ key, solution }) => tavrinFetch.post('auth/captcha/solution', { key, solution }),
  getReleaseNotes: ({ deviceType }) => tavrinFetch.get('release-notes/latest', { query: { deviceType } }),

  setLanguage: languageService.set,
  // Resolves to undefined whatever the service returns, so nothing uncopyable can end up in a
  // message.
  async abort({ abortKey }) {
    AbortRequestService.abort(abortKey);
  },

  clearOfflineStorage: () => inMemoryDb.clear({ stayLoggedIn: true }),
  async closeIndexedDB() {
    // Waits so that the database is not closed in the middle of loading. A failed load must not
    // prevent the closing, hence the empty catch.
    await inMemoryDb.initialLoad.catch(() => {});
    return tavrinIndexedDB.close();
  },
  async terminateIndexedDB() {
    await inMemoryDb.initialLoad.catch(() => {});
    return tavrinIndexedDB.terminate();
  },
});
