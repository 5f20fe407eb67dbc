/*
 * Decides which roles and elements of a list can have access restrictions, and offers a dialog for
 * setting them. The service sorts and merges the elements to choose from, while the dialog works
 * directly on three observables that belong to its caller, so the caller reads the outcome from
 * them and not from a result.
 */
import { sortBy, unionBy } from 'lodash-es';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement } from '../../shared/records';
import { canCarryRestrictions } from './accessRules';

lazyModule('tavrin.dialogs')
  .factory(
    'ListAccessService',
    inject(['$q', 'TavrinStore'], ($q, TavrinStore) => {
      // An element whose category is not in the map counts as not static.
      const isStatic = ({ elementcategory }: ListElement) => Boolean(TavrinStore.getEcMap()[elementcategory]?.isStatic);
      return {
        canSetRestrictionsForRoleId: ({ roleId }) => canCarryRestrictions(roleId),
        isUnrestrictableElement: (element) => element.isPrimary || isStatic(element),
        getElementsForRestrictions({ listId }) {
          const model = TavrinStore.elements({ listId });
          // Both loads have to succeed. An element in both results is kept once, in its current
          // version, since unionBy prefers the first array. False sorts before true, so the
          // primary element comes first and static ones come last.
          return $q
            .all([model.load(), model.loadDeprecated()])
            .then(([current, archived]) =>
              sortBy(unionBy(current, archived, 'id'), [({ isPrimary }) => !isPrimary, isStatic, 'sortOrder', 'id']),
            );
        },
        getDefaultListRoleId: () => 'listAdmin',
      };
    }),
  )

  /** Not saved by itself: its controls change the observables of the dialog that has opened it. */
  .factory(
    'ListAccessRestrictionsDialog',
    inject(
      ['$translate', 'SharedAppLogic', 'TavrinUiDialogService'],
      ($translate, SharedAppLogic, TavrinUiDialogService) =>
        ({ list$, elementRestrictions$, entryRestrictions$ }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('ACCESS_CONTROL'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.dialogs/list-access-restrictions-dialog',
            controller: inject(['$scope'], ($scope) => {
              expose($scope, {
                list$,
                elementRestrictions$,
                entryRestrictions$,
                entryWords: SharedAppLogic.getEntryInterpolateParamsForList(list$.getValue()),
              });
            }),
          }),
    ),
  );
