import { omit } from 'lodash-es';
import type { List, WorkspaceWithLists } from '../../../shared/records';
import { moveObjectInArrayInFrontOfAnchor } from '../../../shared/utils/arrays';
import { now } from '../../../shared/utils/now';
import { shorten } from '../../../shared/utils/text';
import type { ActionDefinitions, IdentifiersOf } from '../../types';
import { action, type FamilyTools, heldRecord } from '../actionHandler';
import { appearanceValidation, presentValuesAndSettingsOf, withChangedSettings } from '../changes';
import { warnsOfDeletedRecord } from '../warnings';

const number = { type: 'number' } as const;

/** Actions on workspaces, and on the order of their lists. */
export default ({ resourceHandlers, tavrinFetch, isWorkspaceCached }: FamilyTools) => {
  const { LIST, WORKSPACE, WORKSPACES_WITH_LISTS } = resourceHandlers;

  const urlOf = (path: string, { id }: Partial<IdentifiersOf<'WORKSPACE'>>, further = {}) =>
    tavrinFetch.buildUrl(path, { workspaceAllId: id, workspaceId: id, ...further });

  return {
    REORDER_LISTS_OF_WORKSPACE: action({
      resource: 'WORKSPACE',
      publishType: 'CHANGED',
      payloadValidation: { toSortId: number, beforeAnchorId: number },
      optimistic(data, identifiers, { toSortId, beforeAnchorId }) {
        const workspace = heldRecord(WORKSPACE, data, identifiers);
        const lists = [...workspace.lists];
        moveObjectInArrayInFrontOfAnchor(lists, toSortId, beforeAnchorId);
        return WORKSPACE.set(data, identifiers, { ...workspace, lists: lists.map((list, index) => ({ ...list, sortOrder: index + 1 })) });
      },
      save: (_data, identifiers, payload) => tavrinFetch.put<List[]>(urlOf('workspaces/:workspaceAllId/lists/sort', identifiers), payload),
      // the response contains the lists of the workspace
      updateInMemoryDb: ({ inMemoryDb, identifiers, resource: lists }) =>
        inMemoryDb.modify('WORKSPACE', identifiers, (workspace) => workspace && { ...workspace, lists }),
      publishServerResponseAndReturnResource({ data, identifiers, publishType }) {
        const resource = WORKSPACE.get(data, identifiers);
        if (resource) WORKSPACE.publish({ identifiers, publishType, resource });
        return resource;
      },
      getErrorMessage: (data, _identifiers, { toSortId }) => ({
        message: `Reordering the collection ${shorten(LIST.get(data, { id: toSortId })?.name, 50)} did not work as expected.`,
      }),
    }),

    CREATE_WORKSPACE: action({
      resource: 'WORKSPACE',
      publishType: 'ADDED',
      identifierValidation: {},
      payloadValidation: {
        name: { type: 'string' },
        organizationId: { type: ['number', 'undefined'] },
        resourceTags: { type: ['array', 'undefined'] },
      },
      save: (_data, _identifiers, payload, _updatePayload, { uuid }) => tavrinFetch.post('workspaces', { ...payload, uuid }),
      getErrorMessage: (_data, _identifiers, { name }) => ({
        translateId: 'STORE.ERROR_MESSAGES.CREATE_RESOURCE_FAILED',
        translateValues: { name },
      }),
    }),

    UPDATE_WORKSPACE: action({
      resource: 'WORKSPACE',
      publishType: 'CHANGED',
      payloadValidation: { ...appearanceValidation, settings: { type: ['object', 'undefined'] } },
      isOptimisticUpdatePossible: isWorkspaceCached,
      optimistic(data, identifiers, payload) {
        const changed = heldRecord(WORKSPACE, data, identifiers);
        const workspaces = WORKSPACES_WITH_LISTS.get(data, {}) ?? [];
        const settings = withChangedSettings(changed, payload);
        // keep the order of the workspaces
        return WORKSPACES_WITH_LISTS.set(
          data,
          {},
          workspaces.map((workspace) =>
            workspace === changed ? ({ ...workspace, ...payload, settings } as WorkspaceWithLists) : workspace,
          ),
        );
      },
      save: (_data, identifiers, payload, _updatePayload, { formerValues }) =>
        tavrinFetch.put(urlOf('workspaces/:workspaceAllId', identifiers), payload, { formerValues }),
      ...warnsOfDeletedRecord,
      getUndoAction: (data, identifiers, payload) => ({
        action: 'UPDATE_WORKSPACE',
        identifiers,
        payload: presentValuesAndSettingsOf(WORKSPACE.get(data, identifiers), payload),
      }),
      getOverwritingValues: (_data, _identifiers, payload) => omit(payload, 'settings'),
    }),

    DEPRECATE_WORKSPACE: action({
      resource: 'WORKSPACE',
      publishType: 'REMOVED',
      save: (_data, identifiers, payload) => tavrinFetch.delete(urlOf('workspaces/:workspaceAllId', identifiers), payload),
    }),

    CLONE_WORKSPACE: action({
      resource: 'WORKSPACE',
      publishType: 'ADDED',
      payloadValidation: { name: { type: ['string', 'undefined'] } },
      save: (_data, identifiers, { name }, _updatePayload, { uuid }) =>
        tavrinFetch.post<WorkspaceWithLists>(urlOf('clone/workspace/:workspaceId', identifiers), { name, uuid }),
      // the action identifies the original workspace
      updateInMemoryDb: ({ inMemoryDb, resource }) => inMemoryDb.update('WORKSPACE', { id: resource.id }, resource),
    }),

    RESTORE_WORKSPACE: action({
      resource: 'WORKSPACE',
      publishType: 'ADDED',
      save: (_data, identifiers) => tavrinFetch.put(urlOf('workspaces/:workspaceAllId/restore', identifiers)),
      getUndoAction: (_data, identifiers) => ({ action: 'DEPRECATE_WORKSPACE', identifiers, payload: {} }),
      getErrorMessage: () => ({ translateId: 'WORKSPACE_RESTORATION_FAILED' }),
    }),

    TRANSFER_WORKSPACE_OWNERSHIP: action({
      resource: 'WORKSPACE',
      publishType: 'CHANGED',
      payloadValidation: { userId: number },
      optimistic: (data, identifiers, { userId }) =>
        WORKSPACE.set(data, identifiers, { ...heldRecord(WORKSPACE, data, identifiers), created_by: userId, updated_at: now() }),
      save: (_data, identifiers, { userId }) =>
        tavrinFetch.put(urlOf('workspaces/:workspaceAllId/owner/:userAllId', identifiers, { userAllId: userId })),
      getErrorMessage: () => ({ translateId: 'TRANSFER_OWNERSHIP_DIALOG.ERROR_MESSAGES.TRANSFER_FAILED' }),
    }),

    TRANSFER_WORKSPACE_TO_ORGANIZATION: action({
      resource: 'WORKSPACE',
      publishType: 'CHANGED',
      payloadValidation: { organizationId: number },
      save: (_data, identifiers, { organizationId }) =>
        tavrinFetch.put(urlOf('workspaces/:workspaceAllId/organizations/:organizationId', identifiers, { organizationId })),
    }),
  } satisfies ActionDefinitions;
};
