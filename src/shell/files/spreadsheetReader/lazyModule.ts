import type { LazyModule } from '../../../framework/lazyModules';

export default { name: 'tavrin.spreadsheetReader' } satisfies LazyModule;
