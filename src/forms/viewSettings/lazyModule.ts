import type { LazyModule } from '../../framework/lazyModules';

/** The settings of a form as a whole, which the designer puts into the dialog of the view's options. */
export default {
  name: 'tavrin.forms.viewSettings',
  dependencies: ['tavrin.forms.settings', 'tavrin.markdown.plugins'],
} satisfies LazyModule;
