import { groupBy } from 'lodash-es';
import type { List, ResourceTag } from '../../shared/records';
import { isFoundBy } from '../../shared/utils/foldText';
import type { WorkspaceOrSharedLists } from '../../workspaces/contracts';

type Tagged = { resourceTags?: readonly ResourceTag[] };

/** Returns the edition in which a list or workspace was created. */
const ownersOf = ({ resourceTags = [] }: Tagged) => resourceTags.filter(({ isOwner }) => isOwner).map(({ appType }) => appType);

/**
 * Returns the workspaces with the lists that belong to the edition. Workspaces without such lists are only included if they belong to
 * it themselves.
 */
export const getOwnContent = (workspaces: readonly WorkspaceOrSharedLists[], appType: string): WorkspaceOrSharedLists[] => {
  const isOwn = (resource: Tagged) => ownersOf(resource).some((owner) => owner === appType);
  return workspaces
    .map((workspace) => ({ ...workspace, lists: workspace.lists.filter(isOwn) }) as WorkspaceOrSharedLists)
    .filter((workspace) => workspace.lists.length > 0 || isOwn(workspace as Tagged));
};

/** Returns the lists of other editions, by edition. */
export const getForeignLists = (lists: readonly List[], appType: string): Record<string, List[]> =>
  groupBy(
    lists.filter((list) => ![undefined, appType].includes(ownersOf(list)[0])),
    (list) => ownersOf(list)[0],
  );

/** Filters by name. A matching workspace keeps all its lists, and any other workspace only the matching ones. */
export function findByName(workspaces: readonly WorkspaceOrSharedLists[], text: string): readonly WorkspaceOrSharedLists[] {
  if (!text.trim()) return workspaces;
  const matches = ({ name }: { name: string }) => isFoundBy(text.trim(), name);
  return workspaces
    .map((workspace) =>
      matches(workspace) ? workspace : ({ ...workspace, lists: workspace.lists.filter(matches) } as WorkspaceOrSharedLists),
    )
    .filter((workspace) => workspace.lists.length > 0 || matches(workspace));
}

/** Merges the new order of the visible items with the saved order of all others. */
export const mergeOrder = (shown: readonly number[], saved: readonly number[] = []): number[] => [
  ...shown,
  ...saved.filter((id) => !shown.includes(id)),
];
