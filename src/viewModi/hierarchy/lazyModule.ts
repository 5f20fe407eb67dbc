/*
 * Declares the view type this module serves and its dependency.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.hierarchy',
  viewTypes: ['HIERARCHY'],
  dependencies: ['tavrin.viewModi.entriesPanel'],
} satisfies LazyModule;
