import { copyList } from '../copies';
import { found } from '../errors';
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
];
