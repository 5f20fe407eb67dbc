/*
 * Passes each call to one server endpoint and returns the answer without touching the store.
 */
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { Commands, CommandTools } from '../../types';

/** Commands that always ask the server, because their results are not stored. */
export default ({ tavrinFetch }: CommandTools): Commands => ({
  getLinkMetadata: (query) => tavrinFetch.get('links/metadata', { query }),
  async getExternalOembedSnippet(options) {
    // A missing options object is treated like a missing url, and both reject before any request
    // is made.
    if (!options?.url) throw { ...TavrinErrorCodes.MISSING_PARAMETERS, description: 'Missing resource url.' };
    return tavrinFetch.post('/oembed', options);
  },
  getCaptchaChallenge: (query) => tavrinFetch.get('auth/captcha/challenge', { query }),
  // Picks the two fields, so other members of the argument are not sent.
  validateCaptchaSolution: ({ key, solution }) => tavrinFetch.post('auth/captcha/solution', { key, solution }),
  getReleaseNotes: ({ deviceType }) => tavrinFetch.get('release-notes/latest', { query: { deviceType } }),
});
