import { angular } from './bareAngular';

const templates = new Map<string, string>();

/** Called by the generated module of each template. Files that contain the key of a template import that module. */
export const registerTemplate = (key: string, markup: string) => void templates.set(key, markup);

/** All templates that are loaded, by key. */
export const loadedTemplates: ReadonlyMap<string, string> = templates;

// templates can be loaded before and after the injector is created, so its cache reads them from here
angular
  .module('ng')
  .decorator('$templateCache', [
    '$delegate',
    (cache: angular.ITemplateCacheService) => ({ ...cache, get: (key: string) => cache.get(key) ?? templates.get(key) }),
  ]);
