import type { LazyModule } from '../../framework/lazyModules';

/** The general settings of a form, which the designer adds to the dialog with the options of the view. */
export default {
  name: 'tavrin.forms.viewSettings',
  dependencies: ['tavrin.forms.settings', 'tavrin.markdown.plugins'],
} satisfies LazyModule;
