import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ListElement } from '../../../shared/records';
import { isOfEdition } from '../../../shared/utils/isOfEdition';

/** Shows the fields for which the running edition has no layout of its own, each with its control. */
lazyModule('tavrin.collection.entry').component('tavrinEntryDetailsDialogCustomElements', {
  templateUrl: '/lazy-modules/tavrin.collection.entry/tavrin-entry-details-dialog-custom-elements',
  controller: inject(
    ['$attrs', '$scope', 'FieldControls', 'TavrinStore', 'globals', 'tavgularComponentBindings'],
    ($attrs, $scope, FieldControls, TavrinStore, { appType }, tavgularComponentBindings) => {
      const bindings = tavgularComponentBindings($scope, $attrs, {
        list$: '<',
        listElements$: '<',
        listEntry$: '<',
        laidOutElements$: '?<',
      } as const);
      const listElements$: ReadOnlyObservableValue<ListElement[]> = bindings.listElements$;
      /** Fields that the host shows itself, although they do not belong to the running edition. */
      const laidOut$: ReadOnlyObservableValue<ListElement[]> = bindings.laidOutElements$ ?? ObservableValue([]);
      expose($scope, {
        ...bindings,
        ...FieldControls,
        customListElements$: computed($scope, [listElements$, laidOut$], (elements, laidOut) =>
          elements.filter(
            (element) =>
              !TavrinStore.getEcMap()[element.elementcategory]?.isStatic && !isOfEdition(element, appType) && !laidOut.includes(element),
          ),
        ),
      });
    },
  ),
});
