import type { LazyModule } from '../../../framework/lazyModules';

/** The data SDK for browsers and shells in which it cannot have a thread of its own. */
export default { name: 'tavrin.sdk.mainThreadWorker', isForFirstScreen: true } satisfies LazyModule;
