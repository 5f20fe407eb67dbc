import type { LazyModule } from '../../framework/lazyModules';

/** The engine, grids and dialogs of every calendar screen. Nothing here requires the list page to be open. */
export default { name: 'tavrin.viewModi.calendarShared' } satisfies LazyModule;
