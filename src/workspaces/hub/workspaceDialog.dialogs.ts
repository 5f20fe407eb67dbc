/*
 * Creates the master dialog of a workspace, from which the settings, members, activities, lists
 * and apps dialogs open. One live workspace value feeds the name and the sub-dialogs that follow
 * changes. The user's right to see accesses drives their loading, and the loaded accesses are
 * summed up in a subtitle. The tab to open first is settled once, before the open states are
 * created from it.
 */
import { followMissingRight, followRight } from '../../binding/followRight';
import '/templates/workspaces/hub.css';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource, onScopeEnd } from '../../binding/screen';
import { editRecordText } from '../../binding/texts/recordText';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Access, Workspace } from '../../shared/records';

lazyModule('tavrin.dialogs').factory(
  'WorkspaceDialog',
  inject(
    [
      '$injector',
      '$translate',
      'AccessService',
      'appConfig',
      'SharedAppLogic',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinWorkspaceDialogTabs',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $injector,
      $translate,
      AccessService,
      appConfig,
      SharedAppLogic,
      { makeDialog },
      TavrinStore,
      TavrinUiDialogService,
      tabs,
      liveCache,
    ) =>
      ({ workspace: initialWorkspace, initialTab }) =>
        TavrinUiDialogService.createDialog({
          // Not visible, but read by screen readers as the name of the dialog.
          title: initialWorkspace.name || $translate.instant('WORKSPACE'),
          about: { workspaceId: initialWorkspace.id },
          isForm: false,
          useAsMaster: true,
          dialogClassNames: ['tavrin-hub'],
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-workspace-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const workspaceId = initialWorkspace.id;
            // If the workspace drops out of the cache, the value the dialog was opened with takes
            // over, so readers of workspace$ still get a workspace.
            const workspace$ = computed($scope, [liveCache.workspacesById$], (byId): Workspace => byId[workspaceId] ?? initialWorkspace);
            const rename = (name: string) => TavrinStore.dispatch(TavrinStore.workspace({ id: workspaceId }).update({ name }));
            const canUpdate$ = followRight($scope, TavrinStore, { workspaceId }, 'updateWorkspace');

            const maySeeAccesses$ = followRight($scope, TavrinStore, { workspaceId }, 'getWorkspaceAccesses');
            // Followed next to maySeeAccesses$ because the subtitle must tell a refused right from
            // accesses that are merely not loaded.
            const lacksAccesses$ = followMissingRight($scope, TavrinStore, { workspaceId }, 'getWorkspaceAccesses');
            const model = TavrinStore.workspaceAccesses({ workspaceId });
            // Without the right no request is sent and the result is undefined. The right is read
            // inside the loader, so a reload picks up the new answer.
            const accesses = loadResource<Access[] | undefined>($scope, model, async () =>
              maySeeAccesses$.getValue() ? model.load() : undefined,
            );
            // The first load may run before the right is known; reloading on a change fetches the
            // accesses once the right is granted.
            onScopeEnd($scope, maySeeAccesses$.onChange(accesses.reload));
            const accessSubtitle$ = computed($scope, [lacksAccesses$, accesses.value$], (isRefused, all) => {
              if (isRefused) return $translate.instant('ERRORS.MISSING_PERMISSIONS.NAME');
              if (!all) return '';
              // An access with a groupId counts as a group, the others as users: 5 accesses, 2 of
              // them with a groupId, give 3 users and 2 groups.
              const groups = all.filter(({ groupId }) => groupId).length;
              return AccessService.getSummaryForAccessCounts({ users: all.length - groups, groups });
            });

            const AppsDialog = appConfig.getInContext('WorkspaceAppsDialog');
            // The apps tab cannot open without an AppsDialog, so that wish is dropped and the
            // default below applies.
            const wantedTab = initialTab?.id === tabs.apps.id && !AppsDialog ? undefined : initialTab;
            // A wanted tab opens whatever the space. Without one, settings opens only if there is
            // room for master and details; otherwise the open states below start as false.
            const openTab = wantedTab ?? (TavrinUiDialogService.isThereEnoughSpaceForMasterAndDetails() ? tabs.settings : undefined);
            // Members and activities get the workspace as it is when their dialog is made; the
            // other three receive workspace$ and can follow later changes.
            const current = () => ({ workspace: workspace$.getValue() });

            expose($scope, {
              workspace$,
              workspaceInterpolateParams: SharedAppLogic.getWorkspaceInterpolateParams(initialWorkspace),
              canUpdate$,
              name: editRecordText($scope, $injector, workspace$, 'name', rename),
              accessSubtitle$,
              lacksAccesses$,
              showActivities: appConfig.get('showActivitiesInWorkspaceDialog'),
              showLists: appConfig.get('WorkspaceDialog.showLists') && appConfig.get('isWorkspaceFolder')(initialWorkspace),
              showApps: Boolean(AppsDialog),

              settingsDialogIsOpen$: ObservableValue(openTab?.id === tabs.settings.id),
              membersDialogIsOpen$: ObservableValue(openTab?.id === tabs.members.id),
              activitiesDialogIsOpen$: ObservableValue(openTab?.id === tabs.activities.id),
              listsDialogIsOpen$: ObservableValue(openTab?.id === tabs.lists.id),
              appsDialogIsOpen$: ObservableValue(openTab?.id === tabs.apps.id),

              getSettingsDialog: () => makeDialog('tavrin.dialogs', 'WorkspaceSettingsDialog')({ workspace$ }),
              getMembersDialog: () => makeDialog('tavrin.dialogs', 'WorkspaceAccessDialog')(current()),
              getActivitiesDialog: () => makeDialog('tavrin.dialogs', 'WorkspaceActivitiesDialog')(current()),
              getListsDialog: () => makeDialog('tavrin.dialogs', 'WorkspaceSettingsListsDialog')({ workspace$ }),
              getAppsDialog: () => AppsDialog?.({ workspace$ }) ?? null,
            });
          }),
        }),
  ),
);
