import { expect, test } from 'vitest';
import type { List, WorkspaceWithLists } from '../../shared/records';
import { groupLists } from './listGroups';

test('the list picker searches inside names in any case and drops groups without a match', () => {
  const [reports, errands] = ['Reports', 'Errands'].map((name) => ({ name }) as List);
  const workspaces = [
    { id: 1, name: 'Work', lists: [reports, errands] },
    { id: 2, name: 'Empty', lists: [] },
  ] as WorkspaceWithLists[];
  const find = (query: string) =>
    groupLists({ title: 'Recent', lists: [errands] }, workspaces, query).map(({ title, lists }) => [
      title,
      ...lists.map(({ name }) => name),
    ]);
  expect(find('')).toEqual([
    ['Recent', 'Errands'],
    ['Work', 'Reports', 'Errands'],
  ]);
  expect(find('PORT')).toEqual([['Work', 'Reports']]);
  expect(find(' port')).toEqual([]);
});
