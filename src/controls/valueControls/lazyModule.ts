import type { LazyModule } from '../../framework/lazyModules';

/** The values in the details of an entry, one control for each category of field. The details need it first. */
export default {
  name: 'tavrin.controls.values',
  dependencies: ['tavrin.markdown.plugins'],
} satisfies LazyModule;
