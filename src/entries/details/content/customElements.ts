/*
 * Collects the fields of an entry that need a generic control. From the fields of the list it
 * drops those of static categories, those that belong to the running edition and those the host
 * says it shows itself. The result is recomputed when the fields or the host's own selection
 * change, and is exposed to the template together with the bindings and the shared field controls.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { List, ListElement, ListEntry } from '../../../shared/records';
import { isOfEdition } from '../../../shared/utils/isOfEdition';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  listEntry$: ReadOnlyObservableValue<ListEntry>;
  /** Fields that the host shows itself, although they do not belong to the running edition. */
  laidOutElements$?: ReadOnlyObservableValue<ListElement[]>;
}

/** Shows the fields for which the running edition has no layout of its own, each with its control. */
lazyModule('tavrin.collection.entry').component('tavrinEntryDetailsDialogCustomElements', {
  templateUrl: '/lazy-modules/tavrin.collection.entry/tavrin-entry-details-dialog-custom-elements',
  controller: inject(
    ['$attrs', '$scope', 'FieldControls', 'TavrinStore', 'globals', 'tavgularComponentBindings'],
    ($attrs, $scope, FieldControls, TavrinStore, { appType }, tavgularComponentBindings) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        listElements$: '<',
        listEntry$: '<',
        laidOutElements$: '?<',
      });
      const listElements$ = bindings.listElements$;
      // The host may omit this binding, in which case an empty list stands in and nothing is left
      // out on its account. Fields are matched by identity, so the host has to pass the same
      // objects as in `listElements$`, not copies.
      const laidOut$ = bindings.laidOutElements$ ?? ObservableValue<ListElement[]>([]);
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
