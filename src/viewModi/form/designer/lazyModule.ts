import type { LazyModule } from '../../../framework/lazyModules';

/** What the members of a list see of a form view: the designer with its dialogs, and the results. */
export default {
  name: 'tavrin.viewModi.form.designer',
  dependencies: ['tavrin.forms.viewSettings', 'tavrin.controls.grid'],
} satisfies LazyModule;
