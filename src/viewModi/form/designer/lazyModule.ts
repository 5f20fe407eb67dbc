import type { LazyModule } from '../../../framework/lazyModules';

/** The parts of a form view that only members of the list see: the designer with its dialogs, and the results. */
export default {
  name: 'tavrin.viewModi.form.designer',
  dependencies: ['tavrin.forms.viewSettings', 'tavrin.controls.grid'],
} satisfies LazyModule;
