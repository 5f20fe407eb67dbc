import formulaStyles from 'katex/dist/katex.min.css?url';
import type { LazyModule } from '../../../framework/lazyModules';

/** Used only in the print frame. The browser splits the pages. */
export default { name: 'tavrin.listEntry.export', files: ['/css/print-entries.css', formulaStyles] } satisfies LazyModule;
