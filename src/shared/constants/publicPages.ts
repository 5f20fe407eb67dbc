import { CODES } from '../records';

/** The subdomain for public pages. */
export const publicSubdomain = 'public';

const { tavrin, recaptcha, none } = CODES.captchaOptions;

/** The captchas that visitors may have to solve before they submit a public form, by the value that the form view stores. */
export const captchaOptions = {
  tavrin: { key: tavrin, sortOrder: 1, translateId: 'CAPTCHA_OPTIONS.TAVRIN', subTitleTranslateId: 'CAPTCHA_OPTIONS.TAVRIN_EXPLANATION' },
  recaptcha: { key: recaptcha, sortOrder: 2, displayString: 'reCAPTCHA', subTitleTranslateId: 'CAPTCHA_OPTIONS.RECAPTCHA_EXPLANATION' },
  none: { key: none, sortOrder: 3, translateId: 'CAPTCHA_OPTIONS.NONE', subTitleTranslateId: 'CAPTCHA_OPTIONS.NONE_EXPLANATION' },
} as const;

/** In milliseconds. */
export const captchaLifetime = 30 * 60_000;

/** The running A/B tests. The user record contains the user's group under the test's `key`. */
export const abTests = {
  homeScreenOnboarding: {
    key: 'homeScreenOnboarding',
    groups: {
      showAll: { key: 'showAll' },
      hideVideo: { key: 'hideVideo' },
      hideVideoAndBackgrounds: { key: 'hideVideoAndBackgrounds' },
    },
  },
} as const;

/** The keys of unfinished answers to forms in the tab's storage begin with this. */
export const formAnswersPrefix = 'tavrin-form-result--';
