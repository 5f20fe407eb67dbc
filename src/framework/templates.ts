import { angular } from './bareAngular';

const templates = new Map<string, string>();

/** Called by the module that the build generates for each template. A file that names a template's key imports that module. */
export const registerTemplate = (key: string, markup: string) => void templates.set(key, markup);

/** The templates that have been loaded so far, by key. */
export const loadedTemplates: ReadonlyMap<string, string> = templates;

// chunks arrive before and after an injector is made, so its cache looks here instead of being filled
angular
  .module('ng')
  .decorator('$templateCache', [
    '$delegate',
    (cache: angular.ITemplateCacheService) => ({ ...cache, get: (key: string) => cache.get(key) ?? templates.get(key) }),
  ]);
