/*
 * Provides two dialogs, one to pick a group of an organization and one to create a group. The
 * first loads the groups, filters them through the paged search and resolves with the clicked
 * group; it also gives its template a way to open the second. Both settle their promise in a close
 * handler, which sees why the dialog is closing. Selection therefore takes two steps: the group is
 * stored, and then the dialog is submitted with a reason that the handler recognizes.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationGroup } from '../../shared/records';
import { alreadyReported } from '../sharing/memberRows';
import { makePagedSearch } from './pagedSearch';

/**
 * The close handler compares against this reason, so it must be the same value that select
 * submits. A close for another reason counts as no selection.
 */
const groupSelected = 'select-organization-group';

lazyModule('tavrin.dialogs')
  .factory(
    'SelectOrganizationGroupDialog',
    inject(
      ['$translate', 'CreateOrganizationGroupDialog', 'TavrinOrganizationService', 'TavrinStore', 'TavrinUiDialogService'],
      ($translate, CreateOrganizationGroupDialog, TavrinOrganizationService, TavrinStore, TavrinUiDialogService) =>
        ({ organization$, disabledGroupIds$ = ObservableValue<readonly number[]>([]), includeAllUsersGroup = true, title }) =>
          TavrinUiDialogService.createDialog<OrganizationGroup>({
            title: title || $translate.instant('GROUPS'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.dialogs/select-organization-group-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const { getGroupName, getGroupMembershipSummary, getOrganizationGroupDialog } = TavrinOrganizationService;
              const organizationId = organization$.getValue().id;
              // Changes of organization$ are passed on as the signal to load again. The id was
              // read when the dialog opened, so a later load still asks for the groups of that
              // same organization.
              const {
                value$: groups$,
                hasFailed$,
                reload,
              } = loadResource($scope, { subscribe: organization$.onChange }, async () => {
                const groups = await TavrinStore.organizationGroups({ organizationId }).load();
                // The group of all users is dropped only if the caller set includeAllUsersGroup to
                // false; other groups always stay.
                return groups.filter(({ isAllUsers }) => includeAllUsersGroup || !isAllUsers);
              });
              // Carries the clicked group from select to the close handler, since the submit
              // itself passes just the reason.
              let chosen: OrganizationGroup | undefined;

              expose($scope, {
                organization$,
                organizationId,
                disabledGroupIds$,
                groups$,
                hasFailed$,
                reload,
                ...makePagedSearch($scope, groups$, (group) => [getGroupName(group)]),
                getGroupName,
                getGroupMembershipSummary,
                getGroupDialog: ({ id }: OrganizationGroup) => getOrganizationGroupDialog({ organizationId, groupId: id }),
                getCreationDialog: () => CreateOrganizationGroupDialog({ organization$ }),
                // A row can contain a button, such as one for the summary, and a click inside it
                // must not select the group as well. The event is optional; without it this check
                // is skipped. Disabled groups are ignored here too, whatever the template lets
                // through.
                select(group: OrganizationGroup, event?: JQuery.TriggeredEvent) {
                  const isOnSummary = event && (event.target as Element).closest('button');
                  if (isOnSummary || disabledGroupIds$.getValue().includes(group.id)) return;
                  // Must be set before the submit, because the close handler resolves with this
                  // variable.
                  chosen = group;
                  $dialog.submit(groupSelected);
                },
              });
              $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) =>
                reasonToClose === groupSelected ? resolve(chosen) : reject(),
              );
            }),
          }),
    ),
  )

  .factory(
    'CreateOrganizationGroupDialog',
    inject(
      ['$translate', 'TavrinStore', 'TavrinUiDialogService'],
      ($translate, TavrinStore, TavrinUiDialogService) =>
        ({ organization$ }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('CREATE_GROUP'),
            isForm: true,
            isAction: true,
            submitOnEnter: true,
            templateUrl: '/templates/organizations/settings/tavrin-organization-create-group-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              const { name$ } = expose($scope, { name$: ObservableValue('') });
              // Cancelling is handled first, so that the dialog can be left with an empty name.
              $dialog.setCloseHandler(({ isCancel, resolve, reject }) => {
                if (isCancel) return reject();
                const name = name$.getValue();
                // An empty name neither resolves nor rejects, and no group is created.
                if (!name) return undefined;
                const action = TavrinStore.organizationGroups({ organizationId: organization$.getValue().id }).createGroup({ name });
                // The caller gets the result of the dispatch, which is asked to wait for the
                // server. A failure goes to alreadyReported instead of rejecting the dialog.
                return TavrinStore.dispatch(action, { waitForServerResponse: true }).then(resolve, alreadyReported);
              });
            }),
          }),
    ),
  );
