import type { LazyModule } from '../../framework/lazyModules';

/** The engine, grids and dialogs of all calendar screens. They also work without an open list page. */
export default { name: 'tavrin.viewModi.calendarShared' } satisfies LazyModule;
