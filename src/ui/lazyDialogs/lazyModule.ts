import type { LazyModule } from '../../framework/lazyModules';

/** The dialogs of all areas that the first screen does not need: their files end in `.dialogs.ts`. */
export default { name: 'tavrin.dialogs', load: () => import('./main') } satisfies LazyModule;
