import type { LazyModule } from '../../../framework/lazyModules';

export default { name: 'tavrin.spreadsheetReader', load: () => import('./main') } satisfies LazyModule;
