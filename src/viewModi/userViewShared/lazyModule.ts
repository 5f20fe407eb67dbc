import type { LazyModule } from '../../framework/lazyModules';

/** The controls that all views over many lists share. Their shared logic is in `userViewFrame.ts`. */
export default { name: 'tavrin.viewModi.userViewShared' } satisfies LazyModule;
