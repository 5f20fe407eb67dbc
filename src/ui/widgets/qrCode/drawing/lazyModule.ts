/*
 * Names the lazy module in which `drawQrCode` is registered.
 */
import type { LazyModule } from '../../../../framework/lazyModules';

export default { name: 'tavrin.qrCode' } satisfies LazyModule;
