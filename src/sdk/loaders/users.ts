import { sortBy, uniqBy } from 'lodash-es';
import { listVisibilityTypes } from '../../shared/constants/lists';
import type { Access, List, OrganizationGroup, User, WorkspaceWithLists } from '../../shared/records';
import { extractListsThatMatchSourceFilter, type SourceFilter } from '../../shared/utils/filters/sources';
import { isFoundBy } from '../../shared/utils/foldText';
import { typed, validateParameters } from '../../shared/utils/validateParameters';
import type { Loaders, LoaderTools } from '../types';
import { resolveUserIdsForGroups } from './accessesUtils';
import { makeLoaderRules } from './loaderRules';
import { mergePeople } from './mergePeople';

/** The user filter of a view over many lists. It selects the given users, or everybody else. */
interface UserFilter {
  mode?: 'denyList' | 'allowList';
  userIds?: number[];
  groupIds?: number[];
}

interface People {
  users: User[];
  groups: OrganizationGroup[];
}

export const filterParameters = {
  userFilter: typed<UserFilter>('object'),
  sourceFilter: typed<SourceFilter | null | undefined>('object', 'null', 'undefined'),
};

const COLLABORATORS_PER_PAGE = 500;

const lowerCaseName = ({ fullname }: User) => (fullname ?? '').toLowerCase();

/** Loads the people whom the user works with. Other people in responses of the server are stored too. */
export default (tools: LoaderTools): Loaders => {
  const { loaders, inMemoryDb, optimisticState, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  const getUsers = (): User[] => rules.peek('USERS') ?? [];

  /** Requests users, and returns them without waiting for the store. */
  const askForUsers = async (ask: () => Promise<User[]>): Promise<User[]> =>
    rules.askAndKeep(ask, (users) => mergePeople(inMemoryDb, { users }));

  /** Reduces the people to those with access to the lists, or to the workspaces of lists that are open to workspace members. */
  async function narrowToSources(all: People, sourceFilter: SourceFilter): Promise<People> {
    const workspaces: WorkspaceWithLists[] = rules.peek('WORKSPACES_WITH_LISTS') ?? [];
    const lists: List[] = extractListsThatMatchSourceFilter({ workspaces, sourceFilter });
    if (!lists.length) return { users: [], groups: [] };
    if (lists.length === workspaces.flatMap((workspace) => workspace.lists ?? []).length) return all;

    const listIds = lists.map(({ id }) => id);
    const open = lists.filter(({ visibility }) => visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS);
    const workspaceIds = [...new Set(open.map(({ workspaceId }) => workspaceId))];
    await optimisticState.ensureStatesAreLoaded({ listIds, workspaceIds, withEntries: false });
    const accesses: Access[] = [
      ...listIds.flatMap((listId) => rules.peek('ACCESSES_PER_LIST', { listId }) ?? []),
      ...workspaceIds.flatMap((workspaceId) => rules.peek('ACCESSES_PER_WORKSPACE', { workspaceId }) ?? []),
    ];
    const groupIds = new Set(accesses.map(({ groupId }) => groupId));
    const userIds = new Set(accesses.map(({ groupId, userId }) => (groupId ? null : userId)));
    return { users: all.users.filter(({ id }) => userIds.has(id)), groups: all.groups.filter(({ id }) => groupIds.has(id)) };
  }

  return {
    USERS: {
      load: () => rules.cacheOnly(getUsers),
      count: () => rules.cacheOnly(() => getUsers().length),

      async filter(_identifiers, params) {
        const { userFilter, sourceFilter } = validateParameters(params, filterParameters);
        const { mode, userIds = [], groupIds = [] } = userFilter;
        await optimisticState.initialLoad;
        const all: People = { users: getUsers(), groups: rules.peek('GROUPS') ?? [] };
        const { users, groups } = sourceFilter ? await narrowToSources(all, sourceFilter) : all;
        const selected = new Set([...userIds, ...resolveUserIdsForGroups({ groupIds, availableGroups: groups })]);
        return users.filter(({ id }) => selected.has(id) === (mode !== 'denyList'));
      },

      search: (_identifiers, params = {}) =>
        rules.byConnection<User[]>({
          offline() {
            const hidden = params.includeSelf === false ? rules.peek('CURRENT_USER')?.id : undefined;
            return getUsers().filter((user) => user.id !== hidden && isFoundBy(params.query, user.fullname));
          },
          server: () => askForUsers(async () => (await tavrinFetch.get<People>('users', { query: { ...params } })).users),
        }),

      async loadSuggestionsForAssignmentsView(_identifiers, params = {}) {
        function suggestOffline() {
          const { skip = 0, limit = Number.POSITIVE_INFINITY } = params;
          const ownId = rules.peek('CURRENT_USER')?.id;
          const others = getUsers().filter(({ id }) => id !== ownId);
          return sortBy(others, [lowerCaseName, 'id']).slice(skip, skip + limit);
        }
        return rules.byConnection<User[]>({
          offline: suggestOffline,
          server: () =>
            askForUsers(() => tavrinFetch.get('users/me/views/user-assignments/suggested-users', { query: { ...params } })).catch(
              suggestOffline,
            ),
        });
      },

      async loadAllCollaborators() {
        const found: User[] = [];
        for (let skip = 0; ; skip += COLLABORATORS_PER_PAGE) {
          const page: User[] = await loaders.USERS.loadSuggestionsForAssignmentsView({}, { limit: COLLABORATORS_PER_PAGE, skip });
          found.push(...page);
          if (page.length !== COLLABORATORS_PER_PAGE) return uniqBy(found, 'id');
        }
      },
    },

    USER: {
      load: ({ id }) =>
        rules.cacheThenServer<User>({
          offline: () => rules.read('USER', { id }),
          server: () => tavrinFetch.get(tavrinFetch.buildUrl('users/:userAllId/public', { userAllId: id })),
        }),
    },
  };
};
