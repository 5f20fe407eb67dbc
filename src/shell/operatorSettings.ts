/*
 * Passes a few service settings on for injection. Of the captcha settings, only whether a script
 * URL is set gets through, as a boolean.
 */
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { OperatorSettings } from './contracts';
import { serviceSettings } from './serviceSettings';

module('tavrin.constants').factory(
  'operatorSettings',
  inject([], (): OperatorSettings => {
    const { contactEmail, mimeTypesHelpUrl, patternsHelpUrl, captcha } = serviceSettings;
    return { contactEmail, mimeTypesHelpUrl, patternsHelpUrl, hasExternalCaptcha: Boolean(captcha.scriptUrl) };
  }),
);
