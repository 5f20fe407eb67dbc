import type { List } from '../../shared/records';
import { isFoundBy } from '../../shared/utils/foldText';
import type { ListsOfWorkspace } from '../contracts';

export interface ListGroup {
  id: number | 'recent-lists';
  iconClassNames: string;
  title: string;
  lists: readonly List[];
}

/** Returns the sections of the list picker: recent lists, then each workspace. Leaves out sections without a matching list. */
export function groupLists(
  recent: Pick<ListGroup, 'title' | 'lists'>,
  workspaces: readonly ListsOfWorkspace[],
  query: string,
): ListGroup[] {
  const groups: ListGroup[] = [
    { id: 'recent-lists', iconClassNames: 'tvi tvi-folder-open-recent', ...recent },
    ...workspaces.map(({ id, name, lists }) => ({ id, iconClassNames: 'tvi tvi-folder-open', title: name, lists })),
  ];
  return groups
    .map((group) => ({ ...group, lists: group.lists.filter(({ name }) => isFoundBy(query, name)) }))
    .filter(({ lists }) => lists.length > 0);
}
