import type { LazyModule } from '../../framework/lazyModules';

/** The controls that the views over many lists share. Their shared logic is imported from `userViewFrame.ts`. */
export default { name: 'tavrin.viewModi.userViewShared' } satisfies LazyModule;
