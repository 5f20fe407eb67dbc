import { differenceBy, isEqual, omitBy, sortBy, unionBy } from 'lodash-es';
import type { List, User, Workspace, WorkspaceWithLists } from '../shared/records';
import type { ById, FindParameters, SharedList, SharedListsWorkspace, WorkspaceOrSharedLists } from './contracts';

// Functions that apply events to the cached workspaces. They mutate nothing, and keep records that an event does not change.

/** If the changed workspace has no lists, keeps the cached ones. Removes its lists from all other workspaces. */
export function putWorkspace(workspaces: readonly WorkspaceWithLists[], changed: Workspace): WorkspaceWithLists[] {
  const index = workspaces.findIndex(({ id }) => id === changed.id);
  const complete = { ...changed, lists: changed.lists ?? workspaces[index]?.lists ?? [] };
  const others = workspaces.map((workspace) => {
    const lists = differenceBy(workspace.lists, complete.lists, 'uuid');
    return lists.length === workspace.lists.length ? workspace : { ...workspace, lists };
  });
  return index < 0 ? [...others, complete] : others.with(index, complete);
}

export const removeWorkspace = (workspaces: readonly WorkspaceWithLists[], removed: Pick<Workspace, 'id'>) =>
  workspaces.filter(({ id }) => id !== removed.id);

/** Adds the list to its workspace, and removes it from all others. */
export function putList(workspaces: readonly WorkspaceWithLists[], list: List): WorkspaceWithLists[] {
  return workspaces.map((workspace) => {
    const { lists } = workspace;
    const changed =
      workspace.id === list.workspaceId
        ? // first, so that it replaces the cached record and precedes others with the same sort order
          sortBy(unionBy([list], lists, 'uuid'), 'sortOrder')
        : lists.filter(({ uuid }) => uuid !== list.uuid);
    return isEqual(changed, lists) ? workspace : { ...workspace, lists: changed };
  });
}

export const removeList = (workspaces: readonly WorkspaceWithLists[], list: Pick<List, 'uuid'>): WorkspaceWithLists[] =>
  workspaces.map((workspace) =>
    workspace.lists.some(({ uuid }) => uuid === list.uuid)
      ? { ...workspace, lists: workspace.lists.filter(({ uuid }) => uuid !== list.uuid) }
      : workspace,
  );

/** Returns the first record that matches all given keys. Undefined if no key has a value. */
export function findRecord<Item extends FindParameters>(items: readonly Item[], find: FindParameters): Item | undefined {
  const wanted = Object.entries(omitBy(find, (value) => value == null)) as [keyof FindParameters, unknown][];
  return wanted.length ? items.find((item) => wanted.every(([key, value]) => item[key] === value)) : undefined;
}

/**
 * Moves lists from workspaces in which the user has no role into a separate workspace. That is where the user has put it (-1 in their
 * order), or else first.
 */
export function gatherSharedLists({
  workspaces,
  roles,
  owners,
  sortedWorkspaceIds,
  name,
}: {
  workspaces: readonly WorkspaceWithLists[];
  /** The user's roles by workspace. Null until they are known. Users who were invited to single lists have none. */
  roles: ById<string> | null;
  owners: ById<User>;
  sortedWorkspaceIds: readonly number[] | null | undefined;
  name: string;
}): WorkspaceOrSharedLists[] {
  if (!roles) return [...workspaces];

  const kept: WorkspaceOrSharedLists[] = workspaces.filter(({ id }) => roles[id]);
  const lists = workspaces
    .filter(({ id }) => !roles[id])
    .flatMap((workspace): SharedList[] => {
      const owner = owners[workspace.id];
      const workspaceName = owner ? `${workspace.name} - ${owner.fullname}` : workspace.name;
      return workspace.lists.map((list) => ({ ...list, workspaceName }));
    });
  if (!lists.length) return kept;

  const sharedLists: SharedListsWorkspace = { id: -1, isSharedListsWorkspace: true, name, lists };
  return kept.toSpliced(Math.max(0, sortedWorkspaceIds?.indexOf(-1) ?? 0), 0, sharedLists);
}
