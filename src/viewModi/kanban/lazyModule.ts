import type { LazyModule } from '../../framework/lazyModules';

/** The board view shows the entries of a list as cards, in columns and optionally in sections. */
export default { name: 'tavrin.viewModi.kanban', viewTypes: ['KANBAN'] } satisfies LazyModule;
