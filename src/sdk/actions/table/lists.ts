import { differenceBy, isEmpty, mapValues, omit, pick } from 'lodash-es';
import { changeableKeysOfLists } from '../../../shared/changes';
import { accessProviders } from '../../../shared/constants/access';
import { listVisibilityTypes } from '../../../shared/constants/lists';
import type { List, ListRoleId, ListVisibility } from '../../../shared/records';
import { moveObjectInArrayInFrontOfAnchor } from '../../../shared/utils/arrays';
import { now } from '../../../shared/utils/now';
import { typed } from '../../../shared/utils/validateParameters';
import type { UncheckedPayloads } from '../../contracts/actionPayloads';
import type { ActionDefinitions, IdentifiersOf } from '../../types';
import { action, actionWith, type FamilyTools, heldRecord } from '../actionHandler';
import { presentValuesAndSettingsOf, withChangedSettings } from '../changes';
import { warnsOfDeletedRecord } from '../warnings';

const number = { type: 'number' } as const;
const text = { type: 'string' } as const;
const optionalText = { type: ['string', 'undefined'] } as const;
const optionalNumber = { type: ['number', 'undefined'] } as const;

/** Inserts the list after the anchor and renumbers the whole workspace. Without an anchor it comes last, with -1 first. */
function listsWith(list: List, others: List[], beforeAnchorId: number | undefined): List[] {
  if (others.some(({ id }) => id === list.id)) return others;
  if (beforeAnchorId === undefined) {
    const last = Math.max(0, ...others.map(({ sortOrder }) => Math.trunc(sortOrder)));
    return [...others, { ...list, sortOrder: last + 1 }];
  }
  const lists = [...others, list];
  moveObjectInArrayInFrontOfAnchor(lists, list.id, beforeAnchorId);
  return lists.map((other, index) => ({ ...other, sortOrder: index + 1 }));
}

/** Actions on lists: names and appearance, their order, and who can see and owns them. */
export default ({ resourceHandlers, tavrinFetch, isListCached }: FamilyTools) => {
  const { LIST, WORKSPACE, WORKSPACES_WITH_LISTS, ACTIVITIES, BACKGROUND } = resourceHandlers;
  const { buildUrl } = tavrinFetch;

  const urlOf = (path: string, { id }: Partial<IdentifiersOf<'LIST'>>, further = {}) =>
    buildUrl(path, { listAllId: id, listId: id, ...further });

  return {
    UPDATE_LIST: actionWith<UncheckedPayloads['UPDATE_LIST']>()({
      resource: 'LIST',
      publishType: 'CHANGED',
      isOptimisticUpdatePossible: isListCached,
      optimistic(data, identifiers, payload) {
        const list = heldRecord(LIST, data, identifiers);
        const settings = payload.settings ? { settings: withChangedSettings(list, payload) } : {};
        return LIST.set(data, identifiers, { ...list, ...payload, ...settings });
      },
      save: (_data, identifiers, payload, _updatePayload, { formerValues }) =>
        tavrinFetch.put(urlOf('lists/:listAllId', identifiers), pick(payload, changeableKeysOfLists), {
          formerValues,
        }),
      ...warnsOfDeletedRecord,
      getUndoAction: (data, identifiers, payload) => ({
        action: 'UPDATE_LIST',
        identifiers,
        payload: presentValuesAndSettingsOf(LIST.get(data, identifiers), payload),
      }),
      getOverwritingValues: (_data, _identifiers, payload) => omit(payload, 'settings'),
      getErrorMessage(data, identifiers, payload) {
        // the name makes sure that errors of two lists are shown as two questions
        const translateValues = { name: LIST.get(data, identifiers)?.name ?? payload.name ?? '' };
        if (typeof payload.name === 'string') return { translateId: 'LISTS.ERRORS.RENAMING_FAILED', translateValues };
        if (typeof payload.iconClassNames === 'string') return { translateId: 'LIST_SETTINGS_DIALOG.ERROR_MESSAGES.UPDATE_ICON_FAILED' };
        if ('defaultViewModus' in payload) return { translateId: 'LIST_SETTINGS_DIALOG.ERROR_MESSAGES.UPDATE_DEFAULT_VIEW_MODUS_FAILED' };
        return { translateId: 'LISTS.ERRORS.UPDATING_FAILED', translateValues };
      },
    }),

    UPDATE_LIST_VISIBILITY: action({
      resource: 'LIST',
      publishType: 'CHANGED',
      payloadValidation: {
        visibility: { type: 'number', customCheck: (value: ListVisibility) => Object.values(listVisibilityTypes).includes(value) },
      },
      optimistic: (data, identifiers, payload) =>
        LIST.set(data, identifiers, { ...heldRecord(LIST, data, identifiers), visibility: payload.visibility as ListVisibility }),
      save: (_data, identifiers, payload) => tavrinFetch.put(urlOf('lists/:listAllId/visibility', identifiers), payload),
      getUndoAction: (data, identifiers) => ({
        action: 'UPDATE_LIST_VISIBILITY',
        identifiers,
        payload: { visibility: heldRecord(LIST, data, identifiers).visibility },
      }),
      getErrorMessage: (_data, _identifiers, { visibility }) => ({
        translateId:
          visibility === listVisibilityTypes.LIST_MEMBERS ? 'LISTS.ERRORS.MAKE_PRIVATE_FAILED' : 'LISTS.ERRORS.MAKE_PUBLIC_FAILED',
      }),
    }),

    UPDATE_LIST_BACKGROUND: action({
      resource: 'LIST',
      publishType: 'CHANGED',
      payloadValidation: { backgroundId: { type: ['number', 'null'] } },
      isOptimisticUpdatePossible: (data, _identifiers, { backgroundId }) =>
        backgroundId === null || Boolean(BACKGROUND.get(data, { id: backgroundId })),
      optimistic: (data, identifiers, { backgroundId }) =>
        LIST.set(data, identifiers, { ...heldRecord(LIST, data, identifiers), backgroundId }),
      save: (_data, identifiers, payload) => tavrinFetch.put(urlOf('lists/:listId/background', identifiers), payload),
    }),

    PUBLISH_LIST: actionWith<UncheckedPayloads['PUBLISH_LIST']>()({
      resource: 'LIST',
      publishType: 'CHANGED',
      isOptimisticUpdatePossible: isListCached,
      optimistic: (data, identifiers, payload) =>
        LIST.set(data, identifiers, {
          ...heldRecord(LIST, data, identifiers),
          isPublic: true,
          publicAccess: { provider: accessProviders.PUBLIC, roleId: (payload?.roleId as ListRoleId | undefined) || 'readOnlyListUser' },
          updated_at: now(),
        }),
      save: (_data, identifiers, payload) => tavrinFetch.put(urlOf('lists/:listId/publish', identifiers), payload),
      getUndoAction: (_data, identifiers) => ({ action: 'UNPUBLISH_LIST', identifiers, payload: {} }),
    }),

    UNPUBLISH_LIST: action({
      resource: 'LIST',
      publishType: 'CHANGED',
      isOptimisticUpdatePossible: isListCached,
      optimistic: (data, identifiers) =>
        LIST.set(data, identifiers, { ...heldRecord(LIST, data, identifiers), isPublic: false, publicAccess: null, updated_at: now() }),
      save: (_data, identifiers, payload) => tavrinFetch.put(urlOf('lists/:listId/unpublish', identifiers), payload),
      getUndoAction: (data, identifiers) => ({
        action: 'PUBLISH_LIST',
        identifiers,
        payload: { roleId: heldRecord(LIST, data, identifiers).publicAccess?.roleId },
      }),
    }),

    MOVE_LIST_TO_WORKSPACE: action({
      resource: 'WORKSPACES_WITH_LISTS',
      publishType: 'CHANGED',
      payloadValidation: { listId: number, workspaceId: number, beforeAnchorId: optionalNumber },
      optimistic(data, _identifiers, { listId, workspaceId, beforeAnchorId }) {
        const list = heldRecord(LIST, data, { id: listId });
        const workspaces = WORKSPACES_WITH_LISTS.get(data, {}) ?? [];
        const activities = ACTIVITIES.get(data, { listId });

        const moved = workspaces.map((workspace) => {
          if (workspace.id !== list.workspaceId && workspace.id !== workspaceId) return workspace;
          const remaining = workspace.id === list.workspaceId ? differenceBy(workspace.lists, [list], 'id') : workspace.lists;
          const lists = workspace.id === workspaceId ? listsWith({ ...list, workspaceId }, remaining, beforeAnchorId) : remaining;
          return { ...workspace, lists };
        });
        if (!isEmpty(activities) && moved.some(({ id }) => id === workspaceId)) {
          ACTIVITIES.set(
            data,
            { listId },
            mapValues(activities, (activity) => ({ ...activity, workspaceId })),
          );
        }
        // Workspaces are published one by one. The target comes first, so that the list is always in at least one of them.
        const targetFirst = moved.toSorted((a, b) => Number(b.id === workspaceId) - Number(a.id === workspaceId));
        return WORKSPACES_WITH_LISTS.set(data, {}, targetFirst);
      },
      async save(_data, _identifiers, { listId, workspaceId, beforeAnchorId }) {
        const url = buildUrl('lists/:listAllId/move/:workspaceAllId', { listAllId: listId, workspaceAllId: workspaceId });
        // the pushes that arrive before the response contain both workspaces
        await tavrinFetch.put(url, { beforeAnchorId });
      },
      getErrorMessage(data, _identifiers, { listId, workspaceId }) {
        const [list, workspace] = [LIST.get(data, { id: listId }), WORKSPACE.get(data, { id: workspaceId })];
        if (!list || !workspace) return null;
        return {
          translateId: 'STORE.ERROR_MESSAGES.MOVE_LIST_TO_WORKSPACE_FAILED',
          translateValues: { list: list.name, workspace: workspace.name },
        };
      },
    }),

    DEPRECATE_LIST: action({
      resource: 'LIST',
      publishType: 'REMOVED',
      save: (_data, identifiers) => tavrinFetch.delete(urlOf('lists/:listAllId', identifiers)),
      updateInMemoryDb: ({ inMemoryDb, identifiers }) => inMemoryDb.update('LIST', identifiers, null),
      getUndoAction: (_data, identifiers) => ({ action: 'RESTORE_LIST', identifiers, payload: {} }),
      getErrorMessage: () => ({ translateId: 'LISTS.ERRORS.DEPRECATION_FAILED' }),
    }),

    RESTORE_LIST: action({
      resource: 'LIST',
      publishType: 'ADDED',
      save: (_data, identifiers) => tavrinFetch.put(urlOf('deprecated-lists/:listAllId/restore', identifiers)),
      getUndoAction: (_data, identifiers) => ({ action: 'DEPRECATE_LIST', identifiers, payload: {} }),
      getErrorMessage: () => ({ translateId: 'LISTS.ERRORS.RESTORATION_FAILED' }),
    }),

    DELETE_LIST: action({
      resource: 'LIST',
      publishType: 'REMOVED',
      save: (_data, identifiers) => tavrinFetch.delete(urlOf('deprecated-lists/:listAllId', identifiers)),
      updateInMemoryDb: ({ inMemoryDb, identifiers }) => inMemoryDb.update('LIST', identifiers, null),
      getErrorMessage: () => ({ translateId: 'LISTS.ERRORS.DELETION_FAILED' }),
    }),

    CLONE_LIST: action({
      resource: 'LIST',
      publishType: 'NONE',
      payloadValidation: {
        workspaceId: number,
        uuid: optionalText,
        name: optionalText,
        cloneEntries: { type: ['boolean', 'undefined'] },
      },
      save(_data, identifiers, { workspaceId, uuid, ...payload }, _updatePayload, { uuid: actionUuid }) {
        const list = { uuid: uuid ?? actionUuid, ...pick(payload, 'name', 'cloneEntries') };
        return tavrinFetch.post<List>(urlOf('clone/list/:listId/workspace/:workspaceId', identifiers, { workspaceId }), list);
      },
      // the action identifies the original list
      updateInMemoryDb: ({ inMemoryDb, resource }) => inMemoryDb.update('LIST', { id: resource.id }, resource),
      publishServerResponseAndReturnResource({ serverResponse }) {
        LIST.publish({ identifiers: { id: serverResponse.id }, publishType: 'ADDED', resource: serverResponse });
        return serverResponse;
      },
      getErrorMessage: () => ({ translateId: 'CLONE_LIST_DIALOG.ERROR_MESSAGES.CLONE_LIST_FAILED' }),
    }),

    TRANSFER_LIST_RESOURCE_TAGS_OWNERSHIP: action({
      resource: 'LIST',
      publishType: 'CHANGED',
      payloadValidation: { targetAppType: text },
      save: (_data, identifiers, { targetAppType }) =>
        tavrinFetch.put(urlOf('lists/:listAllId/apps/:targetAppType/owner', identifiers, { targetAppType })),
    }),

    TRANSFER_LIST_OWNERSHIP: action({
      resource: 'LIST',
      publishType: 'CHANGED',
      payloadValidation: { userId: number },
      optimistic: (data, identifiers, { userId }) =>
        LIST.set(data, identifiers, { ...heldRecord(LIST, data, identifiers), created_by: userId, updated_at: now() }),
      save: (_data, identifiers, { userId }) =>
        tavrinFetch.put(urlOf('lists/:listAllId/owner/:userAllId', identifiers, { userAllId: userId })),
      getErrorMessage: () => ({ translateId: 'TRANSFER_OWNERSHIP_DIALOG.ERROR_MESSAGES.TRANSFER_FAILED' }),
    }),

    CREATE_LIST: action({
      resource: 'LIST',
      publishType: 'ADDED',
      identifierValidation: {},
      payloadValidation: { name: text, workspaceId: number, uuid: optionalText, defaultViewModus: optionalNumber },
      save(_data, _identifiers, { workspaceId, ...payload }, _updatePayload, { uuid: actionUuid }) {
        const list = { ...payload, uuid: payload.uuid ?? actionUuid };
        return tavrinFetch.post(buildUrl('workspaces/:workspaceAllId/lists', { workspaceAllId: workspaceId }), list);
      },
      getErrorMessage: (_data, _identifiers, { name }) => ({
        translateId: 'STORE.ERROR_MESSAGES.CREATE_LIST_FAILED',
        translateValues: { list: name },
      }),
    }),

    CREATE_LIST_WITH_ELEMENTS: action({
      resource: 'LIST',
      publishType: 'ADDED',
      identifierValidation: { workspaceId: number },
      payloadValidation: { list: typed<Partial<List>>('object'), elements: typed<readonly object[]>('array') },
      save(_data, { workspaceId }, { list, elements }, _updatePayload, { uuid: actionUuid }) {
        const uuid = list.uuid ?? actionUuid;
        const url = buildUrl('workspaces/:workspaceAllId/lists-with-elements', { workspaceAllId: workspaceId });
        return tavrinFetch.post(url, { list: { ...list, uuid }, elements });
      },
      getErrorMessage: (_data, _identifiers, { list }) => ({
        translateId: 'STORE.ERROR_MESSAGES.CREATE_LIST_FAILED',
        translateValues: { list: list.name },
      }),
    }),
  } satisfies ActionDefinitions;
};
