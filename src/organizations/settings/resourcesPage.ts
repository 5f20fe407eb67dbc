import { ObservableValue } from '../../binding/observableValue';
import { paginate } from '../../binding/paginate';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { apps } from '../../shared/editions';
import type { OrganizationResources, Workspace } from '../../shared/records';
import { makeSearch } from './pageHelpers';
import { accessesOfWorkspace, matchesQuery } from './resourceRules';
import type { Edition } from './types';

lazyModule('tavrin.organization.settings').factory(
  'OrganizationResourcesDialog',
  inject(
    ['OrganizationSettingsService'],
    (settings) => (state) =>
      settings.createPage({
        titleId: 'RESOURCES',
        templateUrl: '/lazy-modules/tavrin.organization.settings/resources-page',
        controller: inject(
          [
            '$scope',
            '$translate',
            'OrganizationWorkspaceResourceDialog',
            'SharedAppLogic',
            'TavrinUiSelectDialog',
            'TavrinOrganizationService',
          ],
          ($scope, $translate, OrganizationWorkspaceResourceDialog, SharedAppLogic, TavrinUiSelectDialog, organizations) => {
            const { query$, settledQuery$ } = makeSearch($scope);
            const edition$ = ObservableValue<Edition | null>(null);
            const editions$ = computed($scope, [state.organization$], (organization) =>
              Object.values(apps)
                .filter(({ type }) => organization.apps?.[type])
                .map(({ type }) => settings.toEdition(type)),
            );

            function toRow(resources: OrganizationResources, workspace: Workspace) {
              const lists = resources.lists.filter(({ workspaceId }) => workspaceId === workspace.id);
              const info = [
                [...resources.users, ...resources.externalUsers].find(({ id }) => id === workspace.created_by)?.fullname,
                $translate.instant('LIST_COUNT', { count: lists.length }),
                organizations.getResourceAccessSummary(accessesOfWorkspace(resources, workspace.id)),
              ];
              return {
                id: workspace.id,
                resource: workspace,
                name: SharedAppLogic.getWorkspaceName(workspace),
                info: info.filter(Boolean).join(' · '),
                editions: settings.getEditions(workspace, ...lists),
              };
            }
            const rows$ = computed(
              $scope,
              [state.resources$],
              (resources) => resources?.workspaces.map((each) => toRow(resources, each)) ?? [],
            );
            const matches$ = computed($scope, [rows$, settledQuery$, edition$], (rows, query, edition) =>
              rows.filter(
                ({ name, editions }) => matchesQuery(query, [name]) && (!edition || editions.some(({ type }) => type === edition.type)),
              ),
            );

            expose($scope, {
              resources$: state.resources$,
              query$,
              edition$,
              editions$,
              term$: computed($scope, [settledQuery$], (query) => query.trim()),
              workspaces: paginate($scope, matches$, 25),
              getEditionDialog: () =>
                TavrinUiSelectDialog<Edition>({
                  options: editions$.getValue(),
                  initialOption: edition$.getValue(),
                  key: 'type',
                  displayKey: 'name',
                  getIconClassNamesForOption: ({ iconClassNames }) => iconClassNames,
                  nullable: true,
                  nullOptionTitle: $translate.instant('ALL_APPS'),
                }),
              getWorkspacePage: (workspaceId: number) => OrganizationWorkspaceResourceDialog({ ...state, workspaceId }),
            });
          },
        ),
      }),
  ),
);
