/*
 * Ties the FILES view type to its lazy module and dependency.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.files',
  viewTypes: ['FILES'],
  dependencies: ['tavrin.viewModi.genericFilesView'],
} satisfies LazyModule;
