/*
 * Maps operations on workspaces and their lists to requests of `TavrinRest`, and returns its
 * promises. Ids are put into addresses with `path`. The two methods that take an object of named
 * parameters pass it through `validateParameters` first, and build the request from the result.
 */
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { path } from '../shared/urls';
import { validateParameters } from '../shared/utils/validateParameters';

/**
 * Accepts both forms of an id, numeric and textual. `as const` keeps the type names literal
 * instead of widening them to `string`.
 */
const allId = { type: ['number', 'string'] } as const;

module('kelbro.models').factory(
  'WorkspaceModelService',
  inject(['TavrinRest'], (TavrinRest) => ({
    getWorkspacesWithListsForMe: () => TavrinRest.get('users/me/workspacesWithLists'),
    getWorkspace: (workspaceAllId) => TavrinRest.get(path`workspaces/${workspaceAllId}`),
    getListsForWorkspace: (workspaceAllId) => TavrinRest.get(path`workspaces/${workspaceAllId}/lists`),
    createInviteForWorkspace: (workspaceAllId, invite) => TavrinRest.post(path`workspaces/${workspaceAllId}/invites`, invite),
    removeUserFromWorkspace: (workspaceAllId, userAllId) => TavrinRest.delete(path`workspaces/${workspaceAllId}/users/${userAllId}`),
    createWorkspaceForMe: (workspace) => TavrinRest.post('workspaces', workspace),

    cloneAllListsOfWorkspaceToExistingWorkspace(parameters) {
      // `cloneEntries` may be left out, because `undefined` is among its types; both ids are
      // required.
      const { sourceWorkspaceAllId, targetWorkspaceAllId, cloneEntries } = validateParameters(parameters, {
        sourceWorkspaceAllId: allId,
        targetWorkspaceAllId: allId,
        cloneEntries: { type: ['boolean', 'undefined'] },
      });
      // The source comes before the target in the address. Swapping them would copy in the wrong
      // direction.
      return TavrinRest.post(path`clone/template/source-workspace/${sourceWorkspaceAllId}/target-workspace/${targetWorkspaceAllId}`, {
        cloneEntries,
      });
    },

    getDeprecatedListsForWorkspace: (workspaceAllId) => TavrinRest.get(path`workspaces/${workspaceAllId}/deprecated-lists`),

    exportWorkspace(parameters) {
      // All parameters except the id become the query, including those without a rule. For id 3
      // with format `json` and `includeFiles: true`, it contains these two plus `includeComments:
      // true` and `includeDeprecatedEntries: false`.
      const { workspaceId, ...query } = validateParameters(parameters, {
        workspaceId: allId,
        includeDeprecatedEntries: { type: 'boolean', default: false },
        exportFormat: { type: 'string' },
        includeComments: { type: 'boolean', default: true },
      });
      return TavrinRest.get(path`workspaces/${workspaceId}/export`, query);
    },
  })),
);
