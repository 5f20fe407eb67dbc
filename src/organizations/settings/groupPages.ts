/*
 * Registers the list of an organization's groups and the page of a single group. The list filters
 * the loaded resources by name and opens a group with the same shared state, so both pages read
 * one resources$. The group page derives members, subgroups and reachable items from those
 * resources and passes its edits through settings.save together with that state. Rights are
 * followed as observables, so the available actions can change while the page is open.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { paginate } from '../../binding/paginate';
import { computed, expose } from '../../binding/screen';
import { editName } from '../../binding/texts/recordText';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationGroup } from '../../shared/records';
import type { Permission, Role } from '../../shared/roles';
import { findRole, rolesOfScope } from '../sharing/accessRules';
import { followRecord, handled, makeSearch } from './pageHelpers';
import { makeReachedSections } from './reachedSections';
import { findReachedByGroup, matchesQuery, noResources } from './resourceRules';

/**
 * Used for the list of groups and for each of the lists on the page of a group.
 */
const PAGE_SIZE = 25;

lazyModule('tavrin.organization.settings')
  .factory(
    'OrganizationGroupsDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) => (state) =>
        settings.createPage({
          titleId: 'GROUPS',
          templateUrl: '/lazy-modules/tavrin.organization.settings/groups-page',
          controller: inject(
            [
              '$dialog',
              '$scope',
              'CreateOrganizationGroupDialog',
              'ExportOrganizationGroupsDialog',
              'OrganizationGroupDialog',
              'TavrinOrganizationService',
            ],
            ($dialog, $scope, CreateOrganizationGroupDialog, ExportOrganizationGroupsDialog, OrganizationGroupDialog, organizations) => {
              // Kept whole as state as well, because the export, creation and group dialogs and
              // reloadResources take all of it.
              const { organization$, resources$ } = state;
              const { getGroupName, getGroupMembershipSummary } = organizations;
              // The input is bound to query$, while the filter below waits for settledQuery$.
              const { query$, settledQuery$ } = makeSearch($scope);
              // Gives an empty list until the resources have loaded. The search runs on the result
              // of getGroupName, the same function the template gets, so it matches the name that
              // is displayed.
              const groups$ = computed($scope, [resources$, settledQuery$], (resources, query) =>
                (resources?.groups ?? []).filter((group) => matchesQuery(query, [getGroupName(group)])),
              );
              // openGroup wraps the clicked record in a new observable that nothing here updates
              // afterwards. The group page therefore treats it as a starting value and looks up
              // the current record itself.
              expose($scope, {
                organization$,
                organizationId: organization$.getValue().id,
                resources$,
                query$,
                getGroupName,
                getGroupMembershipSummary,
                groups: paginate($scope, groups$, PAGE_SIZE),
                // not a dialog toggle, because a new name can remove the row from the search results, which would close its page
                openGroup: handled((group: OrganizationGroup) =>
                  OrganizationGroupDialog({ ...state, group$: ObservableValue(group) }).open({ containerKey: $dialog.containerKey }),
                ),
                getExportPage: () => ExportOrganizationGroupsDialog(state),
                getCreationDialog: () => CreateOrganizationGroupDialog(state),
                reloadResources: () => settings.reloadResources(state),
              });
            },
          ),
        }),
    ),
  )

  .factory(
    'OrganizationGroupDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ group$: givenGroup$, isOpenedAlone, ...state }) =>
          settings.createPage({
            title: givenGroup$.getValue().name,
            templateUrl: '/lazy-modules/tavrin.organization.settings/group-page',
            controller: inject(
              [
                '$dialog',
                '$injector',
                '$scope',
                '$translate',
                'AddOrganizationUserDialog',
                'SelectOrganizationGroupDialog',
                'SharedAppLogic',
                'TavrinStore',
                'TavrinUiSelectDialog',
                'TavrinOrganizationService',
              ],
              (
                $dialog,
                $injector,
                $scope,
                $translate,
                AddOrganizationUserDialog,
                SelectOrganizationGroupDialog,
                SharedAppLogic,
                TavrinStore,
                TavrinUiSelectDialog,
                organizations,
              ) => {
                // The remaining state is what the settings service needs to save and reload;
                // group$ and isOpenedAlone were split off because they concern just this page.
                const { organization$ } = state;
                const organizationId = organization$.getValue().id;
                // Replaces missing resources with noResources once, so the computed values below
                // need no check of their own.
                const resources$ = computed($scope, [state.resources$], (resources) => resources ?? noResources);
                const allGroups$ = computed($scope, [resources$], (resources) => resources.groups);
                // Everything below uses this group$ and not the given one, which may be a fixed
                // snapshot from the list. allGroups$ supplies the newer records after a save or
                // reload.
                const group$ = followRecord($scope, $dialog, givenGroup$.getValue(), allGroups$);
                // Read once, since the page stays with one group. Values that can change, such as
                // the name or the members, are taken from group$ instead.
                const { id, isAllUsers } = group$.getValue();
                const model = TavrinStore.organizationGroup({ organizationId, id });
                // Started just for a page opened on its own; otherwise resources$ is used as it
                // was given.
                if (isOpenedAlone) settings.followResources($scope, state);
                // Rights are checked against the organization, not the single group, so the answer
                // is the same for each group in it.
                const may = (permission: Permission) => followRight($scope, TavrinStore, { organizationId }, permission);
                const reloadResources = () => settings.reloadResources(state);
                // The request starts while the arguments are evaluated, and save receives its
                // promise along with the state.
                const update = (changes: { name?: string; description?: string }) => settings.save(state, model.update(changes));

                // A group's role is stored in an access record of the organization, not in the
                // group, so that record has to be found before it can be changed.
                async function setGroupRole(role: Role) {
                  const accesses = TavrinStore.organizationAccesses({ organizationId });
                  // Loaded afresh for each change, because the update needs the uuid of the record
                  // and the resources here are read by group id.
                  const access = (await accesses.load()).find(({ groupId }) => groupId === id);
                  // If no access belongs to the group, there is nothing to update and the role is
                  // not sent; the resources are reloaded instead, so the page shows the current
                  // state.
                  await (access ? settings.save(state, accesses.update({ uuid: access.uuid, roleId: role.id })) : reloadResources());
                }

                // Membership is stored as ids, so users are picked from the resources. An id
                // without a matching user is left out, and the order is that of users, not of
                // userIds.
                const members$ = computed($scope, [resources$, group$], ({ users }, { userIds }) =>
                  users.filter((user) => userIds.includes(user.id)),
                );
                // Lists direct subgroups; the groups inside them are not followed.
                const subgroups$ = computed($scope, [allGroups$, group$], (all, { subgroupIds }) =>
                  all.filter((group) => subgroupIds.includes(group.id)),
                );
                // Includes the group's own id, so it can't be chosen as its own subgroup, and the
                // ids already added. For group 7 with subgroups 8 and 9 this gives [7, 8, 9], and
                // it grows as soon as group$ shows a new one.
                const disabledGroupIds$ = computed($scope, [group$], ({ subgroupIds }) => [id, ...subgroupIds]);
                // Depends on the fixed id and the resources, so a change to the group shows here
                // once new resources arrive.
                const reachedSections = makeReachedSections(
                  $scope,
                  computed($scope, [resources$], (resources) => findReachedByGroup(resources, id)),
                  PAGE_SIZE,
                  settings,
                  SharedAppLogic,
                );
                // the server maintains the group of all members
                const ifEditable = (right$: ReadOnlyObservableValue<boolean>) =>
                  computed($scope, [right$], (hasRight) => hasRight && !isAllUsers);

                // Kept in a constant of its own, while the other rights are made in place.
                // canChangeRole$ below skips ifEditable, so the role of the group of all members
                // can still be changed by a user with that right.
                const canUpdate$ = ifEditable(may('updateOrganizationGroups'));

                expose($scope, {
                  group$,
                  reachedSections,
                  reloadResources,
                  update,
                  name: editName($scope, $injector, group$, update),
                  members: paginate($scope, members$, PAGE_SIZE),
                  subgroups: paginate($scope, subgroups$, PAGE_SIZE),
                  canUpdate$,
                  canChangeMembers$: ifEditable(may('updateOrganizationGroupMemberships')),
                  canDelete$: ifEditable(may('deleteOrganizationGroups')),
                  canChangeRole$: may('updateOrganizationAccesses'),
                  getGroupName: organizations.getGroupName,
                  getRoleTitle: settings.getRoleTitle,
                  // Built anew on each call, so the initial option is the role the group has at
                  // that moment.
                  getRoleDialog: () =>
                    TavrinUiSelectDialog<Role>({
                      titleTranslateId: 'ROLES_TITLE',
                      key: 'id',
                      options: rolesOfScope('organization', 'organizationOwner'),
                      initialOption: findRole(group$.getValue().roleId),
                      getTitleForOption: (role) => $translate.instant(role.translateId),
                      getSubTitleForOption: (role) => $translate.instant(role.descriptionTranslateId),
                    }),
                  setGroupRole: handled(setGroupRole),
                  // Passes the observable, not its value, so the dialog can follow members being
                  // added while it is open.
                  getUserChoice: () => AddOrganizationUserDialog({ organization$, group: group$ }),
                  removeUserFromGroup: handled((userId: number) => settings.save(state, model.removeUser({ userId }))),
                  // disabledGroupIds$ is live, while the title takes the group's name as it is at
                  // the time of the call.
                  getSubgroupChoice: () =>
                    SelectOrganizationGroupDialog({
                      organization$,
                      disabledGroupIds$,
                      includeAllUsersGroup: false,
                      title: $translate.instant('ADD_SUBGROUP_TO_GROUP_NAME', { group: group$.getValue().name }),
                    }),
                  addSubgroup: handled((subgroupId: number) => settings.save(state, model.addSubgroup({ subgroupId }))),
                  removeSubgroupFromGroup: handled((subgroupId: number) => settings.save(state, model.removeSubgroup({ subgroupId }))),
                  deleteGroup: handled(async () => {
                    // Must come first: model.delete() starts the request as soon as it is called,
                    // so the call has to wait until the confirmation has resolved.
                    await settings.confirm(['DELETE_ORGANIZATION_GROUP', 'DELETE_ORGANIZATION_GROUP_MESSAGE', 'BUTTONS.DELETE'], {
                      values: { group: group$.getValue().name },
                      isDanger: true,
                    });
                    // Goes through save like the other edits, so the shared state is handled the
                    // same way after a deletion.
                    await settings.save(state, model.delete());
                  }),
                });
              },
            ),
          }),
    ),
  );
