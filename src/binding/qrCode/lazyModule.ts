/*
 * Importing this entry is cheap: `./main` is fetched when `load` runs.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default { name: 'tavrin.qrCode', load: () => import('./main') } satisfies LazyModule;
