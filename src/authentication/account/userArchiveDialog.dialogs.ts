/*
 * Creates the archive dialog, with one tab for each kind of archived item that the caller and the
 * app configuration allow. The module `tavrin.user.profile` is loaded through `resolve`, and the
 * controller exposes the search text, the visible tabs and the selected tab.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.dialogs').factory(
  'UserArchiveDialog',
  inject(
    ['$translate', 'appConfig', 'tavrinLazyLoad', 'TavrinUiDialogService'],
    ($translate, appConfig, tavrinLazyLoad, { createDialog }) =>
      ({ hideEntriesTab, hideListsTab, hideWorkspacesTab, hideDashboardsTab } = {}) =>
        createDialog({
          title: $translate.instant('GLOBAL_SEARCH.ARCHIVE'),
          isForm: false,
          templateUrl: '/templates/authentication/profile/user-archive-dialog',
          resolve: { profile: () => tavrinLazyLoad.load('tavrin.user.profile') },
          controller: inject(['$scope'], ($scope) => {
            // An omitted option leaves its tab visible, and so does calling the factory without an
            // argument. The dashboards tab also needs `supportsDashboards`.
            const tabs = [
              { id: 'entry-archive', title: $translate.instant('QUOTAS.ENTRIES'), isHidden: hideEntriesTab },
              { id: 'list-archive', title: $translate.instant('QUOTAS.LISTS'), isHidden: hideListsTab },
              {
                id: 'workspace-archive',
                title: $translate.instant('WORKSPACES.WORKSPACES', { workspaceType: 'workspace' }),
                isHidden: hideWorkspacesTab,
              },
              {
                id: 'dashboard-archive',
                title: $translate.instant('WORKSPACES.WORKSPACES', { workspaceType: 'dashboard' }),
                isHidden: hideDashboardsTab || !appConfig.get('supportsDashboards'),
              },
            ].filter(({ isHidden }) => !isHidden);
            // The first remaining tab is selected: with `hideEntriesTab` set, that is
            // 'list-archive'. If every tab is hidden, `tab$` starts as undefined.
            expose($scope, { query$: ObservableValue(''), tabs$: ObservableValue(tabs), tab$: ObservableValue(tabs[0]) });
          }),
        }),
  ),
);
