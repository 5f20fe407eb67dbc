import { copyList, copyWorkspace } from '../copies';
import { failure, found } from '../errors';
import { boolean, optional, text, uuid } from '../parameters';
import { demand } from '../rights';
import { route } from '../route';
import { workspaces } from '../tables';

export default [
  route('POST /api/v1/clone/list/:listId/workspace/:workspaceId', 'list: getListEntries', {
    body: { uuid: optional(uuid), name: optional(text), cloneEntries: optional(boolean) },
    handle({ list, params, body }) {
      const workspace = found(workspaces.find(params.workspaceId));
      demand('createListsInWorkspace', 'workspace', workspace.id);
      return copyList(list, workspace, body);
    },
  }),
  route('POST /api/v1/clone/workspace/:workspaceId', 'workspace: getWorkspace', {
    body: { uuid: optional(uuid), name: optional(text) },
    handle({ workspace, user, body }) {
      if (!user) throw failure('UNAUTHENTICATED');
      return copyWorkspace(workspace, user, body);
    },
  }),
];
