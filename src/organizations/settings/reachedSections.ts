import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { paginate } from '../../binding/paginate';
import { computed } from '../../binding/screen';
import type { SharedAppLogic } from '../../shell/contracts';
import type { ReachedResources } from './resourceRules';
import type { OrganizationSettingsService } from './types';

/** Makes a section with the workspaces to which a user or a group has access, and another one with the lists. */
export function makeReachedSections(
  scope: angular.IScope,
  reached$: ReadOnlyObservableValue<ReachedResources>,
  pageSize: number,
  { getRoleTitle, getEditions }: OrganizationSettingsService,
  { getListName, getWorkspaceName }: SharedAppLogic,
) {
  const toRow = (resource: ReachedResources['workspaces' | 'lists'][number], name: string) => ({
    id: resource.id,
    resource,
    name,
    info: [getRoleTitle(resource.roleId, resource), ...getEditions(resource).map((edition) => edition.name)].filter(Boolean).join(' · '),
    editions: getEditions(resource),
  });
  const workspaces$ = computed(scope, [reached$], ({ workspaces }) => workspaces.map((each) => toRow(each, getWorkspaceName(each))));
  const lists$ = computed(scope, [reached$], ({ lists }) => lists.map((each) => toRow(each, getListName(each))));
  return [
    { type: 'workspace', titleId: 'QUOTAS.WORKSPACES', rows: paginate(scope, workspaces$, pageSize) },
    { type: 'list', titleId: 'QUOTAS.LISTS', rows: paginate(scope, lists$, pageSize) },
  ] as const;
}
