import type { Injector } from '../../framework/injectables';

const editors = 'tavrin.controls.filter';

/** The lazy module of the rows that edit terms. While it is not built, filters show without them. */
export const getTermEditorsModule = ($injector: Injector) =>
  $injector.get('TavrinLazyModules').modules.some(({ name }) => name === editors) ? editors : 'tavrin.dialogs';

/** Offers the fields for a new term. */
export const openAddTermDialog = ($injector: Injector, elements: readonly object[]) =>
  $injector.get('tavrinLazyLoad').makeDialog(getTermEditorsModule($injector), 'AddFilterTermDialog')({ elements });
