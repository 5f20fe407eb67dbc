import { isEmpty, pick } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { askBeforeClosing } from '../../binding/texts/valueDraft';
import type { Injector } from '../../framework/injectables';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Access, ElementRestrictions, EntryRestrictions, List, OrganizationGroup, RoleId, User } from '../../shared/records';
import type { Role } from '../../shared/roles';
import { type AccessValues, canCarryRestrictions, diffAccess, holderKindOf, isPublicAccess, listRolesFor } from './accessRules';
import { alreadyReported } from './memberRows';

interface Editor {
  title: string | undefined;
  submitTitle: string;
  list: List;
  offeredRoles: readonly Role[];
  initial: AccessValues;
  /** The user to whom the ownership can be transferred. */
  newOwner?: User;
  /** If this rejects, the dialog stays open and keeps the user's choices. */
  save(chosen: AccessValues): PromiseLike<unknown>;
}

/** Edits the role and the restrictions of an access to a list. */
function createEditor($injector: Injector, { title, submitTitle, list, offeredRoles, initial, newOwner, save }: Editor) {
  return $injector.get('TavrinUiDialogService').createDialog({
    listId: list.id,
    about: { listId: list.id, permission: 'assignRolesInList' },
    title: title || $injector.get('$translate').instant('ACCESS'),
    isForm: true,
    isAction: true,
    templateUrl: '/lazy-modules/tavrin.dialogs/list-access-editor',
    controller: inject(
      ['$dialog', '$scope', 'TavrinStore', 'TransferOwnershipService'],
      ($dialog, $scope, TavrinStore, TransferOwnershipService) => {
        const roleId$ = ObservableValue<RoleId>(initial.roleId);
        const elementRestrictions$ = ObservableValue<ElementRestrictions | null>(initial.elementRestrictions ?? null);
        const entryRestrictions$ = ObservableValue<EntryRestrictions | null>(initial.entryRestrictions ?? null);
        const isOwner = initial.roleId === 'listOwner';
        const isRoleDisabled = ({ id }: Role) => isOwner || id === 'listOwner';
        const mayTransfer$ = followRight($scope, TavrinStore, { listId: list.id, workspaceId: null }, 'transferOwnershipOfList');

        expose($scope, {
          submitTitle,
          list,
          offeredRoles,
          roleId$,
          elementRestrictions$,
          entryRestrictions$,
          isRoleDisabled,
          selectRole: (role: Role) => isRoleDisabled(role) || roleId$.setValue(role.id),
          canTransfer$: computed($scope, [mayTransfer$], (mayTransfer) => mayTransfer && newOwner !== undefined && !isOwner),
          transferOwnership() {
            if (newOwner)
              TransferOwnershipService.transferOwnershipOfList({ list, user: newOwner }).then(() => $dialog.cancel(), alreadyReported);
          },
        });

        $dialog.setCloseHandler(async (request) => {
          const restrictions = { elementRestrictions: elementRestrictions$.getValue(), entryRestrictions: entryRestrictions$.getValue() };
          const isRestricted = !isEmpty(diffAccess(initial, { ...initial, ...restrictions }));
          const answer = request.isCancel ? await askBeforeClosing($injector, request, isRestricted) : 'save';
          if (answer === 'discard') request.reject();
          if (answer === 'save') await save({ roleId: roleId$.getValue(), ...restrictions }).then(request.resolve, alreadyReported);
        });
      },
    ),
  });
}

function findMistake(access: Access, list?: List, user?: User, group?: OrganizationGroup): string | undefined {
  const mistakes: [unknown, string][] = [
    [!access.listId, "Passed accesses wasn't a list access."],
    [!list, 'A list must be passed for a list access.'],
    [list?.id !== access.listId, 'The passed list did not match the list access.'],
    [access.userId && !user, 'A user must be passed for a user access.'],
    [user && user.id !== access.userId, 'The passed user did not match the user access.'],
    [access.groupId && !group, 'A group must be passed for a group access.'],
    [group && group.id !== access.groupId, 'The passed group did not match the group access.'],
  ];
  return mistakes.find(([isMade]) => isMade)?.[1];
}

function refuse(warning: string): null {
  console.warn(warning);
  return null;
}

lazyModule('tavrin.dialogs')
  .factory(
    'ListAccessDetailsDialog',
    inject(
      ['$injector', '$translate', 'TavrinConfirmService', 'TavrinOrganizationService', 'TavrinStore'],
      ($injector, $translate, TavrinConfirmService, { getGroupName }, TavrinStore) =>
        ({ access, list, user, group }) => {
          const mistake = findMistake(access, list, user, group);
          if (mistake) return refuse(mistake);
          const ownName = isPublicAccess(access) ? $translate.instant('PUBLIC_ACCESS') : access.providerData?.name;

          return createEditor($injector, {
            title: user?.fullname || getGroupName(group) || ownName,
            submitTitle: 'BUTTONS.SAVE',
            list,
            offeredRoles: listRolesFor[holderKindOf(access)],
            initial: access,
            newOwner: user,
            async save(chosen) {
              const change = diffAccess(access, chosen);
              if ((chosen.elementRestrictions || chosen.entryRestrictions) && !canCarryRestrictions(chosen.roleId)) {
                await TavrinConfirmService.confirm({
                  title: $translate.instant('ACCESS_ELEMENT_RESTRICTIONS_CONFIRMATION'),
                  text: $translate.instant('ACCESS_RESTRICTIONS_NOT_SUPPORTED_FOR_ROLE'),
                  okButtonText: $translate.instant('REMOVE_ACCESS_RESTRICTIONS'),
                });
                Object.assign(change, { elementRestrictions: null, entryRestrictions: null });
              }
              if (Object.keys(change).length === 0) return access;
              return TavrinStore.dispatch(TavrinStore.listAccesses({ listId: list.id }).update({ ...change, uuid: access.uuid }), {
                ...(change.elementRestrictions && { formerValues: pick(access, 'elementRestrictions') }),
              });
            },
          });
        },
    ),
  )

  .factory(
    'CreateListAccessDialog',
    inject(
      ['$injector', 'ListAccessService', 'TavrinOrganizationService', 'TavrinStore'],
      ($injector, ListAccessService, { getGroupName }, TavrinStore) =>
        ({ list, user, group, roleId, elementRestrictions, entryRestrictions }) => {
          if (!list) return refuse('A list must be passed for a list access.');
          if (!user && !group) return refuse('Either a user or group must be passed.');

          return createEditor($injector, {
            title: user?.fullname || getGroupName(group),
            submitTitle: 'BUTTONS.ADD',
            list,
            // New accesses never make a user the owner, so users get the same roles as groups.
            offeredRoles: listRolesFor.group,
            initial: { roleId: roleId ?? ListAccessService.getDefaultListRoleId(), elementRestrictions, entryRestrictions },
            save(chosen) {
              const action = TavrinStore.listAccesses({ listId: list.id }).create({
                uuid: createUuid(),
                userUUID: user?.uuid ?? null,
                groupUUID: user ? null : (group?.uuid ?? null),
                roleId: chosen.roleId,
                ...(chosen.elementRestrictions && { elementRestrictions: chosen.elementRestrictions }),
                ...(chosen.entryRestrictions && { entryRestrictions: chosen.entryRestrictions }),
              });
              // The server rejects restrictions for some roles. Wait for its response in these cases, so that the dialog can stay open.
              const isRefusalLikely =
                Boolean(chosen.elementRestrictions || chosen.entryRestrictions) && !canCarryRestrictions(chosen.roleId);
              return TavrinStore.dispatch(action, { waitForServerResponse: isRefusalLikely && 'whileOnline' });
            },
          });
        },
    ),
  );
