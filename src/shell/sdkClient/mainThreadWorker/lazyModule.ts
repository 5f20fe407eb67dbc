import type { LazyModule } from '../../../framework/lazyModules';

/** Runs the data SDK in the main thread, for browsers and shells that do not support workers for it. */
export default { name: 'tavrin.sdk.mainThreadWorker', isForFirstScreen: true } satisfies LazyModule;
