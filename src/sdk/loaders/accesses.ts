/*
 * Loads the accesses of lists, workspaces and organizations, and joins those of lists and
 * workspaces with the people they belong to. Each load gives the shared rules two ways to get the
 * data: reading what is stored and asking the server. Requests go through askServer, which stores
 * the accesses along with the people and groups of the response. The resolveUsers methods await
 * load first and then look up users and groups in memory, so that they can use what has just been
 * stored.
 */
import { listVisibilityTypes } from '../../shared/constants/lists';
import type { Access, AccessesResponse } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { IdentifiersOf, Loaders, LoaderTools } from '../types';
import { resolveUsersForAccesses, type UserWithAccess } from './accessesUtils';
import { makeLoaderRules } from './loaderRules';
import { mergePeople } from './mergePeople';

type Kind = 'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE' | 'ACCESSES_PER_ORGANIZATION';

/** Loads the members of lists, workspaces and organizations, and their rights. */
export default (tools: LoaderTools): Loaders => {
  const { loaders, inMemoryDb, optimisticState, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  /** Responses contain the people and groups, which are stored for later requests. */
  async function askServer<Name extends Kind>(
    kind: Name,
    identifiers: IdentifiersOf<Name>,
    path: string,
    ensureStateIsLoaded: () => Promise<void>,
  ): Promise<Access[]> {
    const { response } = await rules.askAndStore<AccessesResponse>(
      () => tavrinFetch.get(path),
      async (arrived) => {
        // load the stored data first, so that it cannot replace the response later
        await ensureStateIsLoaded();
        // The people are stored along with the accesses, because resolve can only return users and
        // follow groups that it finds in memory.
        await Promise.all([mergePeople(inMemoryDb, arrived), inMemoryDb.update(kind, identifiers, arrived.accesses)]);
      },
    );
    // Returns the response itself instead of reading it back, so callers get the accesses even if
    // they were not stored.
    return response.accesses;
  }

  // Reads users and groups at the time of the call, so call it only after the loads have finished.
  // Accesses of users who are not in memory are left out of the result.
  const resolve = (accesses: Access[]): UserWithAccess[] =>
    resolveUsersForAccesses({ accesses, availableUsers: rules.peek('USERS') ?? [], availableGroups: rules.peek('GROUPS') ?? [] });

  return {
    ACCESSES_PER_LIST: {
      load: ({ listId }) =>
        rules.offlineOrServerThenCache<Access[]>(
          { listId },
          {
            offline: () => rules.readFromList('ACCESSES_PER_LIST', { listId }),
            server: () =>
              askServer('ACCESSES_PER_LIST', { listId }, tavrinFetch.buildUrl('lists/:listAllId/accesses', { listAllId: listId }), () =>
                inMemoryDb.ensureListStateIsLoaded({ listId, withEntries: false }),
              ),
          },
        ),

      async resolveUsers({ listId }, params) {
        const { includeWorkspaceUsers } = validateParameters(params, { includeWorkspaceUsers: { type: 'boolean', default: false } });
        // Before the initial load, the list might not be in memory yet. It would then count as not
        // open to the workspace, and the workspace users would be missing.
        await optimisticState.initialLoad;
        const list = rules.peek('LIST', { id: listId });
        const isOpenToWorkspace = list?.visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS;
        if (includeWorkspaceUsers && !isOpenToWorkspace) {
          console.warn(
            'accessesPerListLoader.resolveUsers: includeWorkspaceUsers was set but the list is not visible within the workspace.',
          );
        }

        async function loadOfWorkspace(): Promise<Access[]> {
          // An open list is also a known one, so list.workspaceId can be read below.
          if (!includeWorkspaceUsers || !isOpenToWorkspace) return [];
          try {
            // The await is needed: without it, a rejection would leave the function without
            // reaching the catch block.
            return await loaders.ACCESSES_PER_WORKSPACE.load({ workspaceId: list.workspaceId });
          } catch (error) {
            // Without the workspace accesses, the members of the list are still returned. A
            // failure to load the list's own accesses does reject.
            console.error('Workspace accesses could not be loaded.', error);
            return [];
          }
        }
        // The order of the two results matters, as resolveUsersForAccesses keeps the last access
        // for each user id and each group id.
        const [ofWorkspace, ofList] = await Promise.all([loadOfWorkspace(), loaders.ACCESSES_PER_LIST.load({ listId })]);
        // if a user has both, the access to the list takes precedence
        return resolve([...ofWorkspace, ...ofList]);
      },
    },

    ACCESSES_PER_WORKSPACE: {
      load: ({ workspaceId }) =>
        rules.offlineOrServerThenCache<Access[]>(
          { workspaceId },
          {
            offline: () => rules.readFromWorkspace('ACCESSES_PER_WORKSPACE', { workspaceId }),
            server: () =>
              askServer(
                'ACCESSES_PER_WORKSPACE',
                { workspaceId },
                tavrinFetch.buildUrl('workspaces/:workspaceAllId/accesses', { workspaceAllId: workspaceId }),
                () => inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId }),
              ),
          },
        ),
      resolveUsers: async ({ workspaceId }) => resolve(await loaders.ACCESSES_PER_WORKSPACE.load({ workspaceId })),
    },

    ACCESSES_PER_ORGANIZATION: {
      load: ({ organizationId }) =>
        rules.serverThenCache<Access[]>({
          // Loads the stored state into memory itself before reading, since read is used here
          // instead of a helper for lists or workspaces.
          async offline() {
            await inMemoryDb.ensureOrganizationStateIsLoaded({ organizationId });
            return rules.read('ACCESSES_PER_ORGANIZATION', { organizationId });
          },
          server: () =>
            askServer(
              'ACCESSES_PER_ORGANIZATION',
              { organizationId },
              tavrinFetch.buildUrl('organizations/:organizationId/accesses', { organizationId }),
              () => inMemoryDb.ensureOrganizationStateIsLoaded({ organizationId }),
            ),
        }),
    },
  };
};
