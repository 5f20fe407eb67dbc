/*
 * Declares the lazy module `tavrin.zip`, in which `zipLibrary` is registered.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.zip' } satisfies LazyModule;
