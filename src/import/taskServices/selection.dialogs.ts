import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Selection } from './selection';

const controller = inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
  const { selection } = tavgularComponentBindings<{ selection: Selection }>($scope, $attrs, { selection: '*' });
  expose($scope, { selection });
});

/** The lists to choose from, and the footer that goes with them. */
lazyModule('tavrin.dialogs')
  .component('tavrinImportSelection', { templateUrl: '/templates/import/tavrin-import-selection', controller })
  .component('tavrinImportSelectionOptions', { templateUrl: '/templates/import/tavrin-import-selection-options', controller });
