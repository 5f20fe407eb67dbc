/*
 * Registers the files view for lazy loading under its view type.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userFiles',
  viewTypes: ['USER_FILES'],
  dependencies: ['tavrin.viewModi.genericFilesView'],
} satisfies LazyModule;
