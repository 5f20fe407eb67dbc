/*
 * Describes the lazily loaded module for the view type `MINDMAP`.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.mindmap',
  viewTypes: ['MINDMAP'],
  dependencies: ['tavrin.viewModi.entriesPanel'],
} satisfies LazyModule;
