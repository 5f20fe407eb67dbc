import type { LazyModule } from '../../../framework/lazyModules';

/** Only for the print frame. The browser does the paging. */
export default { name: 'tavrin.listEntry.export', files: ['/css/print-entries.css'] } satisfies LazyModule;
