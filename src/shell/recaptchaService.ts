import { loadScript } from '../binding/utils/loadScript';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { RecaptchaService } from './contracts';
import { serviceSettings } from './serviceSettings';

interface Library {
  ready(callback: () => void): void;
  execute(siteKey: string, options: { action: string }): PromiseLike<string>;
}

/** Uses a third-party captcha service to check whether a visitor is human. */
export const makeRecaptchaService = ({ $q, scriptUrl, siteKey }: { $q: angular.IQService; scriptUrl: string; siteKey: string }) => {
  async function load(): Promise<Library> {
    if (!scriptUrl || !siteKey) throw new Error('No captcha service is set up.');
    const url = new URL(scriptUrl, document.baseURI);
    url.searchParams.set('render', siteKey);
    await loadScript(url.href);
    const library = (window as { grecaptcha?: Library }).grecaptcha;
    if (!library) throw new Error('recaptcha is not initialized');
    return library;
  }

  const service: RecaptchaService = {
    preloadDependencies: () => $q.when(load().then(() => {})),
    getRecaptchaToken: () =>
      $q.when(
        load().then(async (library) => {
          await new Promise<void>((resolve) => library.ready(resolve));
          return library.execute(siteKey, { action: 'submit' });
        }),
      ),
  };
  return service;
};

module('kelbro.authentication').factory(
  'RecaptchaService',
  inject(['$q'], ($q) => makeRecaptchaService({ $q, ...serviceSettings.captcha })),
);
