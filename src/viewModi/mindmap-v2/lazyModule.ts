import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.mindmap-v2',
  viewTypes: ['MINDMAP_V2'],
  dependencies: ['tavrin.viewModi.entriesPanel'],
} satisfies LazyModule;
