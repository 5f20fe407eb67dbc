import { compact } from 'lodash-es';
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ElementRestrictions, EntryRestrictions, List, RoleId } from '../../shared/records';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  roleId$: ReadOnlyObservableValue<RoleId | null | undefined>;
  entryRestrictions$: ObservableValue<EntryRestrictions | null | undefined>;
  elementRestrictions$: ObservableValue<ElementRestrictions | null | undefined>;
  containerKey?: string;
}

/** Opens the restrictions of an access to a list, if its role allows any. */
lazyModule('tavrin.dialogs').component('tavrinListAccessControlRow', {
  templateUrl: '/lazy-modules/tavrin.dialogs/list-access-control-row',
  controller: inject(
    ['$attrs', '$scope', '$translate', 'ListAccessRestrictionsDialog', 'ListAccessService', 'tavgularComponentBindings'],
    ($attrs, $scope, $translate, ListAccessRestrictionsDialog, ListAccessService, tavgularComponentBindings) => {
      const { list$, roleId$, entryRestrictions$, elementRestrictions$, containerKey } = tavgularComponentBindings<Bindings>(
        $scope,
        $attrs,
        {
          list$: '$',
          roleId$: '$',
          entryRestrictions$: '=',
          elementRestrictions$: '=',
          containerKey: '*',
        },
      );

      const disabledReason$ = computed($scope, [roleId$], (roleId) => {
        if (!roleId) console.warn('No role id was passed to check access control restrictions.');
        return roleId && ListAccessService.canSetRestrictionsForRoleId({ roleId })
          ? ''
          : $translate.instant('ACCESS_RESTRICTIONS_NOT_SUPPORTED_FOR_ROLE');
      });

      expose($scope, {
        containerKey,
        disabledReason$,
        isDisabled$: computed($scope, [disabledReason$], Boolean),
        subTitle$: computed(
          $scope,
          [disabledReason$, entryRestrictions$, elementRestrictions$],
          (reason, entryRestrictions, elementRestrictions) => {
            const kinds = compact([entryRestrictions && 'ENTRY_RESTRICTIONS', elementRestrictions && 'ELEMENT_RESTRICTIONS']);
            return reason || kinds.map((id) => $translate.instant(id)).join(' & ') || $translate.instant('NO_RESTRICTIONS');
          },
        ),
        getRestrictionsDialog: () => ListAccessRestrictionsDialog({ list$, entryRestrictions$, elementRestrictions$ }),
      });
    },
  ),
});
