import { completeUtils } from './binding/utils';
import './framework/effects';
import { inject } from './framework/injectables';
import { module } from './framework/modules';
import { cacheTemplates } from './framework/templates';
import { installGlobals } from './shared/installGlobals';

import.meta.glob('./**/later.ts', { eager: true });

const templates = import.meta.glob('/templates/**/*.later.html', { eager: true, query: '?raw', import: 'default' }) as Record<
  string,
  string
>;

installGlobals(window);
module('kelbro').run(
  inject(['$templateCache'], ($templateCache) => {
    cacheTemplates($templateCache, templates);
    completeUtils();
  }),
);
