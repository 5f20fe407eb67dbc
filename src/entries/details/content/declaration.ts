/*
 * Gathers the module's HTML templates as raw strings at build time and fills the template cache
 * with them when the templates module runs.
 */
import { inject } from '../../../framework/injectables';
import { declareLazyModule } from '../../../framework/modules';
import { cacheTemplates } from '../../../framework/templates';

const templates = import.meta.glob('/templates/lazy-modules/tavrin.collection.entry/*.html', {
  eager: true,
  query: '?raw',
  import: 'default',
}) as Record<string, string>;

declareLazyModule('tavrin.collection.entry.templates').run(
  inject(['$templateCache'], ($templateCache) => cacheTemplates($templateCache, templates)),
);
