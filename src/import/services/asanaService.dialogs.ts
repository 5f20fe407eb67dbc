/*
 * Connects the current user to Asana, reads the workspaces with their projects, and starts the
 * import through ListModelService. The token is stored with the user's connectors. Before the
 * workspaces are read, it is tried with a small request and replaced through a pop-up if that
 * fails.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { AsanaProject, AsanaService, AsanaWorkspace } from '../contracts';
import { getFromOutside, popupSize, requireToken } from './outsideRequests';
import { importSettings } from './settings';

lazyModule('tavrin.dialogs').factory(
  'AsanaService',
  inject(
    [
      '$q',
      '$translate',
      'AuthenticationService',
      'globals',
      'ImportLogic',
      'ListModelService',
      'showSpinnerForListImport',
      'TavrinUrlService',
      'utils',
    ],
    (
      $q,
      $translate,
      AuthenticationService,
      globals,
      logic,
      ListModelService,
      showSpinnerForListImport,
      TavrinUrlService,
      utils,
    ): AsanaService => {
      // Gives undefined without a user or a stored token, and get leaves it to requireToken to
      // deal with that.
      const getToken = async () => (await AuthenticationService.requestCurrentUser())?.tokens?.asana_token;

      // The answers wrap their content in a data property, which is removed here so that callers
      // get the bare result.
      async function get<Result>(endpoint: string, token: string | null | undefined) {
        const headers = { Authorization: `Bearer ${requireToken(token, 'The passed token was empty')}` };
        return (await $q.when(getFromOutside<{ data: Result }>(`${importSettings.asanaRoot}/api/1.0/${endpoint}`, headers))).data;
      }

      // request a new token, whatever the reason of the failure
      const checkAsanaToken = async () =>
        get('users/me', await getToken()).then(
          () => true,
          () => false,
        );

      async function openAsanaPopup() {
        const url = TavrinUrlService.getAbsolutePath('/api/v1/users/me/oauth/asana');
        const token = requireToken(await utils.openPostMessagePopup({ ...popupSize, url, popupName: 'Asana', origin: globals.serverUrl }));
        // Stored before it is returned, because importAsana later reads the token from the user
        // again.
        await AuthenticationService.changeConnectors({ asana_token: token });
        return token;
      }

      return {
        checkAsanaToken,
        openAsanaPopup,

        async getAsanaWorkspaces() {
          logic.clearError();
          try {
            // A new token is used straight from the pop-up and not read back from the user.
            const token = (await checkAsanaToken()) ? await getToken() : await openAsanaPopup();
            const { workspaces } = await get<{ workspaces: Omit<AsanaWorkspace, 'projects'>[] }>('users/me', token);
            // Requests the projects of all workspaces in parallel. If one request fails, the whole
            // call fails.
            const withProjects = await Promise.all(
              workspaces.map(async (workspace) => ({
                ...workspace,
                projects: await get<AsanaProject[]>(
                  `projects?${new URLSearchParams({ workspace: workspace.gid, archived: 'false' })}`,
                  token,
                ),
              })),
            );
            // Archived projects were not requested, so a workspace that has nothing else is
            // dropped as well.
            return withProjects.filter(({ projects }) => projects.length > 0);
          } catch (error) {
            // The error is shown and also passed on, so that the caller does not go on without
            // workspaces.
            logic.showConnectionError(error, $translate.instant('ASANA_IMPORT.CONNECTING_FAILED'));
            throw error;
          }
        },

        async importAsana({ asanaProjects, workspaceShortId }) {
          const response = await ListModelService.importAsana(workspaceShortId || 'default', {
            asanaToken: await getToken(),
            asanaProjects: asanaProjects.map(({ gid, uuid }) => ({ gid, uuid })),
          });
          // Starts only after the import request has succeeded. It waits for the same uuids that
          // were sent with the projects.
          showSpinnerForListImport({ title: 'Asana', uuidsToWaitFor: asanaProjects.map(({ uuid }) => uuid) });
          return response;
        },
      };
    },
  ),
);
