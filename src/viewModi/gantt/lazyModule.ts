/*
 * Registers the gantt view type and names the modules it depends on.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.gantt',
  viewTypes: ['GANTT'],
  dependencies: ['tavrin.controls.grid', 'tavrin.viewModi.entriesPanel', 'tavrin.viewModi.timeAxis'],
} satisfies LazyModule;
