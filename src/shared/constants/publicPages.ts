import { CODES } from '../records';

/** First label of the host that serves public pages. */
export const publicSubdomain = 'public';

const { tavrin, recaptcha, none } = CODES.captchaOptions;

/** The challenges that a visitor may have to solve before sending a public form, by the value stored in the form view. */
export const captchaOptions = {
  tavrin: { key: tavrin, sortOrder: 1, translateId: 'CAPTCHA_OPTIONS.TAVRIN', subTitleTranslateId: 'CAPTCHA_OPTIONS.TAVRIN_EXPLANATION' },
  recaptcha: { key: recaptcha, sortOrder: 2, displayString: 'reCAPTCHA', subTitleTranslateId: 'CAPTCHA_OPTIONS.RECAPTCHA_EXPLANATION' },
  none: { key: none, sortOrder: 3, translateId: 'CAPTCHA_OPTIONS.NONE', subTitleTranslateId: 'CAPTCHA_OPTIONS.NONE_EXPLANATION' },
} as const;

/** Running comparison tests. A user's group stands in the user record under the test's `key`. */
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
