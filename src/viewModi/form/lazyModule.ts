import type { LazyModule } from '../../framework/lazyModules';

/** Shows a list as a questionnaire. The designer and the results are a separate module, which visitors do not load. */
export default { name: 'tavrin.viewModi.form', viewTypes: ['FORM'], dependencies: ['tavrin.forms'] } satisfies LazyModule;
