import { expose } from '../../binding/screen';
import type { editableText } from '../../binding/texts/editableText';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** The field for the description of a list, workspace, organization or group. */
lazyModule('tavrin.dialogs').component('tavrinDescriptionRow', {
  templateUrl: '/lazy-modules/tavrin.dialogs/description-row',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { field } = tavgularComponentBindings<{ field: ReturnType<typeof editableText> }>($scope, $attrs, { field: '*' });
    expose($scope, { field });
  }),
});
