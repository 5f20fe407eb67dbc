import { inject } from './injectables';
import { runBlock } from './runBlocks';

/** The address at which screens ask for a template: its path without the endings. */
const addressOf = (file: string) => file.replace(/(\.later)?\.html$/, '');

/** Without those that come with the second part of the client. */
const startUpTemplates = import.meta.glob(['/templates/**/*.html', '!/templates/**/*.later.html', '!/templates/{lazy-modules,debug}/**'], {
  eager: true,
  query: '?raw',
  import: 'default',
}) as Record<string, string>;

/** Puts templates into the framework's cache, from where components, dialogs and states take them. */
export function cacheTemplates($templateCache: angular.ITemplateCacheService, templates: Record<string, string>) {
  for (const [file, text] of Object.entries(templates)) {
    // templates of lazy modules and editions have addresses of their own beside /templates
    $templateCache.put(addressOf(file).replace(/^\/templates\/(?=lazy-modules\/|apps\/[^/]+\/)/, '/'), text);
  }
}

runBlock(
  'kelbro',
  'templateCache',
  inject(['$templateCache'], ($templateCache) => cacheTemplates($templateCache, startUpTemplates)),
);
