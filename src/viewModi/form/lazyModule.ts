import type { LazyModule } from '../../framework/lazyModules';

/** A list as a questionnaire. Visitors get only the form: its designer and its results are a module of their own. */
export default { name: 'tavrin.viewModi.form', viewTypes: ['FORM'], dependencies: ['tavrin.forms'] } satisfies LazyModule;
