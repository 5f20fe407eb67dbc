/*
 * Declares the lazy module that holds the PDF export.
 */
import type { LazyModule } from '../../../framework/lazyModules';

export default { name: 'tavrin.list.export' } satisfies LazyModule;
