/*
 * Makes a selection from `makeSelection` available to two templates, one for the lists and one for
 * the footer. Both components use the same controller, so if they are given the same selection
 * object, a change in one shows in the other.
 */
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Selection } from './selection';

const controller = inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
  const { selection } = tavgularComponentBindings<{ selection: Selection }>($scope, $attrs, { selection: '*' });
  expose($scope, { selection });
});

/** Shows the lists that the user can select, and the matching footer. */
lazyModule('tavrin.dialogs')
  .component('tavrinImportSelection', { templateUrl: '/templates/import/tavrin-import-selection', controller })
  .component('tavrinImportSelectionOptions', { templateUrl: '/templates/import/tavrin-import-selection-options', controller });
