/*
 * Declares the module tavrin.debug and, once it runs, puts the raw HTML of the debug templates,
 * bundled by the eager glob, into the template cache.
 */
import { inject } from '../../framework/injectables';
import { declareLazyModule } from '../../framework/modules';
import { cacheTemplates } from '../../framework/templates';

const templates = import.meta.glob('/templates/debug/*.html', { eager: true, query: '?raw', import: 'default' }) as Record<string, string>;

declareLazyModule('tavrin.debug').run(inject(['$templateCache'], ($templateCache) => cacheTemplates($templateCache, templates)));
