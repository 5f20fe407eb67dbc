import type { LazyModule } from '../../framework/lazyModules';

/** Shared by charts, the dashboard and resource planning: all entries of many lists, their groups, and the entries panel. */
export default { name: 'tavrin.viewModi.userChartShared', dependencies: ['tavrin.viewModi.userViewShared'] } satisfies LazyModule;
