import { CODES, type List } from '../../src/shared/records';
import { demand, isPartlyHidden } from '../access/rights';
import { workspaces } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { boolean, optional, text, uuid } from '../http/parameters';
import { route } from '../http/route';
import { copyLists, copyWorkspace } from '../lists/copies';
import { findTemplateList, findTemplateWorkspace, readGallery, seedTemplates } from '../lists/templates';
import { visibleLists } from '../lists/workspaces';

export const seed = seedTemplates;

/** Drops the template's tags: the copy belongs to the edition in which it is made. */
const withoutTags = (list: List): List => ({ ...list, resourceTags: [] });
const noTemplate = () => failure('FORBIDDEN', 'This is no template.');

export default [
  route('POST /api/v1/clone/list/:listId/workspace/:workspaceId', 'list: getListEntries', {
    body: { uuid: optional(uuid), name: optional(text), cloneEntries: optional(boolean) },
    handle({ list, params, body }) {
      const workspace = found(workspaces.find(params.workspaceId));
      demand('createListsInWorkspace', 'workspace', workspace.id);
      // the members of the workspace could read in the copy what is hidden from them in the list
      const isForMaker = body.cloneEntries !== false && isPartlyHidden(list);
      return copyLists([isForMaker ? { ...list, visibility: CODES.listVisibilityTypes.LIST_MEMBERS } : list], workspace, body)[0];
    },
  }),
  route('POST /api/v1/clone/workspace/:workspaceId', 'workspace: getWorkspace', {
    body: { uuid: optional(uuid), name: optional(text) },
    handle({ workspace, user, body }) {
      if (!user) throw failure('UNAUTHENTICATED');
      return copyWorkspace(workspace, user, body);
    },
  }),

  route('GET /api/v1/templates', 'public', { handle: readGallery }),
  route('POST /api/v1/clone/template/list/:listAllId/workspace/:workspaceAllId', 'workspace: createListsInWorkspace', {
    body: { uuid: optional(uuid), name: optional(text), cloneEntries: optional(boolean) },
    handle({ workspace, params, body }) {
      const list = findTemplateList(params.listAllId);
      if (!list) throw noTemplate();
      return copyLists([withoutTags(list)], workspace, body)[0];
    },
  }),
  route('POST /api/v1/clone/template/source-workspace/:sourceWorkspaceAllId/target-workspace/:targetWorkspaceAllId', 'user', {
    body: { cloneEntries: optional(boolean) },
    handle({ params, body }) {
      const target = found(workspaces.find(params.targetWorkspaceAllId));
      demand('createListsInWorkspace', 'workspace', target.id);
      const source = findTemplateWorkspace(params.sourceWorkspaceAllId);
      if (!source) throw noTemplate();
      return copyLists(visibleLists(caller().holder, source.id).map(withoutTags), target, body);
    },
  }),
];
