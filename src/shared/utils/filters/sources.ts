/*
 * Flattens workspaces into the lists that a filter allows or does not deny, whether they are named
 * directly or through their workspace or organization.
 */
import type { List, Workspace } from '../../records';

/** Selects the lists of a view over many lists. Missing ids select nothing. */
export interface SourceFilter {
  /**
   * Without a mode the ids have no effect.
   */
  mode?: 'denyList' | 'allowList';
  organizationIds?: readonly number[];
  workspaceIds?: readonly number[];
  listIds?: readonly number[];
}

type SourceWorkspace<SourceList> = Pick<Workspace, 'id' | 'organizationId'> & { lists?: readonly SourceList[] };

/** Lists that are still being imported are excluded. */
export function extractListsThatMatchSourceFilter<SourceList extends Pick<List, 'id' | 'isBuilding'>>({
  workspaces,
  sourceFilter: { mode, organizationIds, workspaceIds, listIds },
}: {
  workspaces: readonly SourceWorkspace<SourceList>[];
  sourceFilter: SourceFilter;
}): SourceList[] {
  return workspaces.flatMap(({ id, organizationId, lists }) => {
    // Naming a workspace or its organization covers all its lists, so `denyList` drops them even
    // if `listIds` is missing.
    const isWorkspaceNamed = Boolean(organizationIds?.includes(organizationId as number) || workspaceIds?.includes(id));
    return (lists ?? []).filter((list) => {
      if (list.isBuilding) return false;
      const isNamed = isWorkspaceNamed || Boolean(listIds?.includes(list.id));
      return mode === 'denyList' ? !isNamed : mode !== 'allowList' || isNamed;
    });
  });
}
