/*
 * Loads each later.ts eagerly, installs the globals on window and then registers completeUtils as
 * a run block.
 */
import 'virtual:tavrin:lazyFiles';
import { completeUtils } from './binding/utils/utilsService';
import { inject } from './framework/injectables';
import { module } from './framework/modules';
import { installGlobals } from './shared/installGlobals';

import.meta.glob('./**/later.ts', { eager: true });

installGlobals(window);
module('kelbro').run(inject([], completeUtils));
