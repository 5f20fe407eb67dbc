import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { WorkspacesAndListsLiveCache } from '../contracts';

/** Whether a workspace is still there for the user. Somebody else may archive it, or end the user's access to it. */
export function followWorkspace(
  scope: angular.IScope,
  { allWorkspacesById$ }: Pick<WorkspacesAndListsLiveCache, 'allWorkspacesById$'>,
  workspaceId: number,
) {
  const isThere$ = ObservableValue(true);
  onScopeEnd(
    scope,
    allWorkspacesById$.onChange((byId, former) => {
      if (former?.[workspaceId] && !byId[workspaceId]) isThere$.setValue(false);
    }),
  );
  return isThere$.readOnly();
}
