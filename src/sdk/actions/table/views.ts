import { isEmpty, omit, pick, sortBy } from 'lodash-es';
import type { ListElement, Uuid, View } from '../../../shared/records';
import type { ActionName } from '../../../shared/sdkConstants';
import { moveObjectInArrayInFrontOfAnchor } from '../../../shared/utils/arrays';
import { reduceSettings } from '../../../shared/utils/entries/mergeChanges';
import { now } from '../../../shared/utils/now';
import type { UncheckedPayloads } from '../../contracts/actionPayloads';
import type { ActionDefinition, ActionDefinitions, Identifiers, ResourceHandler } from '../../types';
import { action, actionWith, type FamilyTools, heldRecord, isOverwrittenByLaterAction } from '../actionHandler';
import { presentValuesOf } from '../changes';
import { warnsOfDeletedRecord } from '../warnings';

const text = { type: 'string' } as const;
const optionalText = { type: ['string', 'undefined'] } as const;
const optionalObject = { type: ['object', 'undefined'] } as const;
const number = { type: 'number' } as const;

const change = {
  name: optionalText,
  description: { type: ['string', 'null', 'undefined'] },
  settings: optionalObject,
  isPublic: { type: ['boolean', 'undefined'] },
  /** Null restores a removed view. */
  deprecated_at: { type: ['null', 'undefined'] },
} as const;

/** `beforeAnchorUuid` is the view before the new position. Null moves the view to the start. */
const move = { toSortUuid: text, beforeAnchorUuid: { type: ['string', 'null'] } } as const;
type ViewChange = Partial<Pick<View, 'name' | 'description' | 'settings' | 'isPublic'>> & { deprecated_at?: null };
type ViewKind = 'VIEW' | 'WORKSPACE_VIEW' | 'USER_VIEW';
type Move = { toSortUuid: Uuid; beforeAnchorUuid: Uuid | null };

const inOrder = (views?: Record<Uuid, View>) => sortBy(Object.values(views ?? {}), ['sortOrder', 'uuid']);

function afterMove(views: Record<Uuid, View> | undefined, { toSortUuid, beforeAnchorUuid }: Move): View[] {
  const sorted = inOrder(views);
  moveObjectInArrayInFrontOfAnchor(sorted, toSortUuid, beforeAnchorUuid, 'uuid');
  return sorted.map((view, sortOrder) => ({ ...view, sortOrder }));
}

const moveBack = (views: Record<Uuid, View> | undefined, { toSortUuid }: Move): Move => {
  const sorted = inOrder(views);
  const index = sorted.findIndex(({ uuid }) => uuid === toSortUuid);
  return { toSortUuid, beforeAnchorUuid: sorted[index - 1]?.uuid ?? null };
};

/** Actions on the views of lists, workspaces and users, and on the saved filters of a list. */
export default ({ resourceHandlers, tavrinFetch, ...tools }: FamilyTools) => {
  const { VIEW, VIEWS, WORKSPACE_VIEWS, USER_VIEW, USER_VIEWS, LIST_FILTER, LIST_ELEMENT } = resourceHandlers;
  const { isListViewCached, isWorkspaceViewCached, isUserViewCached } = tools;
  const { buildUrl } = tavrinFetch;

  const urlOfList = (path: string, { listId, uuid }: Identifiers) =>
    buildUrl(`lists/:listAllId/${path}`, { listAllId: listId, viewAllId: uuid, filterAllId: uuid });
  const urlOfWorkspace = (path: string, { workspaceId, uuid }: Identifiers) =>
    buildUrl(`workspaces/:workspaceAllId/${path}`, { workspaceAllId: workspaceId, viewAllId: uuid });
  const urlOfUserView = ({ uuid }: Identifiers) => buildUrl('users/me/views/:viewAllId/', { viewAllId: uuid });
  const asSort = ({ toSortUuid, beforeAnchorUuid }: Move) => ({ toSortAllId: toSortUuid, beforeAnchorAllId: beforeAnchorUuid });

  const viewsOf = (kind: ViewKind): ResourceHandler<Identifiers, View> => resourceHandlers[kind];

  const failedToCreate = (_data: unknown, _identifiers: unknown, payload: { name?: string }) => ({
    translateId: 'STORE.ERROR_MESSAGES.CREATE_LIST_VIEW_FAILED',
    translateValues: { name: payload.name },
  });

  /** Builds the common part of the actions that update a view of a list, a workspace or a user. */
  const changesView = <Kind extends ViewKind>(name: ActionName, kind: Kind) => {
    const views = viewsOf(kind);
    return {
      resource: kind,
      publishType: 'CHANGED',
      optimistic: (data, identifiers, payload) => views.set(data, identifiers, { ...heldRecord(views, data, identifiers), ...payload }),
      getUndoAction(data, identifiers, payload) {
        if (payload.deprecated_at === null) return { action: name.replace('UPDATE', 'DEPRECATE') as ActionName, identifiers };
        const view = views.get(data, identifiers);
        if (!view) return null;
        const formerValues = payload.settings && kind !== 'USER_VIEW' && { formerValues: { settings: payload.settings } };
        return { action: name, identifiers, payload: presentValuesOf(view, payload), ...formerValues };
      },
      getOverwritingValues: (_data, _identifiers, payload) => omit(payload, 'settings'),
      getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.UPDATE_LIST_VIEW_FAILED' }),
    } satisfies Partial<ActionDefinition<Identifiers, ViewChange>>;
  };

  /** Several users can change a shared view, so the server keeps settings that others have changed in the meantime. */
  const savesSharedView = (kind: ViewKind, urlOf: (identifiers: Identifiers) => string) =>
    ({
      getFormerValues: (data, identifiers, payload) => (payload.settings ? pick(viewsOf(kind).get(data, identifiers), 'settings') : {}),
      save(_data, identifiers, payload, _updatePayload, { formerValues }) {
        const [former, mine] = [formerValues?.settings, payload.settings] as (Record<string, unknown> | undefined)[];
        const reduced = former && mine && reduceSettings(former, mine);
        if (!reduced) return tavrinFetch.put(urlOf(identifiers), payload);
        const change = { ...payload, settings: reduced.mine };
        return tavrinFetch.put(urlOf(identifiers), change, { formerValues: { settings: reduced.former } });
      },
      ...warnsOfDeletedRecord,
    }) satisfies Partial<ActionDefinition<Identifiers, ViewChange>>;

  const removesView = <Kind extends ViewKind>(kind: Kind, restoring: ActionName) => {
    const views = viewsOf(kind);
    return {
      resource: kind,
      publishType: 'REMOVED',
      getUndoAction: (_data, identifiers) => ({ action: restoring, identifiers, payload: { deprecated_at: null } }),
      optimistic: (data, identifiers) => views.set(data, identifiers, { ...heldRecord(views, data, identifiers), deprecated_at: now() }),
    } satisfies Partial<ActionDefinition>;
  };
  const failedToRemove =
    (kind: ViewKind): ActionDefinition['getErrorMessage'] =>
    (data, identifiers) => ({
      translateId: 'STORE.ERROR_MESSAGES.DEPRECATE_LIST_VIEW_FAILED',
      translateValues: { name: viewsOf(kind).get(data, identifiers)?.name },
    });
  const failedToMove =
    (kind: 'VIEWS' | 'WORKSPACE_VIEWS'): ActionDefinition<Identifiers, Move>['getErrorMessage'] =>
    (data, identifiers, { toSortUuid }) => ({
      translateId: 'STORE.ERROR_MESSAGES.REORDER_LIST_VIEW_FAILED',
      translateValues: {
        name: (resourceHandlers[kind] as ResourceHandler<Identifiers, Record<Uuid, View>>).get(data, identifiers)?.[toSortUuid]?.name,
      },
    });

  return {
    CREATE_LIST_VIEW: action({
      resource: 'VIEW',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      payloadValidation: { name: text, type: number },
      save(_data, { listId, uuid }, payload) {
        const url = buildUrl('users/me/lists/:listAllId/views', { listAllId: listId });
        return tavrinFetch.post(url, { ...payload, uuid });
      },
      getErrorMessage: failedToCreate,
    }),

    COPY_LIST_VIEW: action({
      resource: 'VIEW',
      publishType: 'ADDED',
      payloadValidation: { name: optionalText },
      save: (_data, identifiers, payload, _updatePayload, { uuid }) =>
        tavrinFetch.post<View>(urlOfList('views/:viewAllId/copy', identifiers), { ...payload, uuid }),
      // the action identifies the original view
      updateInMemoryDb: ({ inMemoryDb, identifiers: { listId }, resource }) =>
        inMemoryDb.update('VIEW', { listId, uuid: resource.uuid }, resource),
      getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.COPY_LIST_VIEW_FAILED' }),
    }),

    MIGRATE_MINDMAP_VIEW: action({
      resource: 'VIEW',
      publishType: 'ADDED',
      save: (_data, identifiers) =>
        tavrinFetch.post<{ mindmapView: View; subentriesElement: ListElement }>(urlOfList('bravinet/:viewAllId/migrate', identifiers)),
      updateInMemoryDb: ({ inMemoryDb, identifiers: { listId }, resource: { mindmapView, subentriesElement } }) =>
        Promise.all([
          // the old view is kept
          inMemoryDb.update('VIEW', { listId, uuid: mindmapView.uuid }, mindmapView),
          inMemoryDb.update('LIST_ELEMENT', { listId: subentriesElement.listId, uuid: subentriesElement.uuid }, subentriesElement),
        ]),
      publishServerResponseAndReturnResource({ identifiers, publishType, serverResponse: { mindmapView, subentriesElement } }) {
        VIEW.publish({ identifiers, publishType, resource: mindmapView });
        LIST_ELEMENT.publish({
          identifiers: { listId: subentriesElement.listId, uuid: subentriesElement.uuid },
          publishType,
          resource: subentriesElement,
        });
        return mindmapView;
      },
    }),

    UPDATE_LIST_VIEW: action({
      ...changesView('UPDATE_LIST_VIEW', 'VIEW'),
      payloadValidation: change,
      isOptimisticUpdatePossible: isListViewCached,
      ...savesSharedView('VIEW', (identifiers) => urlOfList('views/:viewAllId', identifiers)),
    }),

    REORDER_LIST_VIEW: action({
      resource: 'VIEWS',
      publishType: 'CHANGED',
      payloadValidation: move,
      isOptimisticUpdatePossible: (data, identifiers) => !isEmpty(VIEWS.get(data, identifiers)),
      optimistic: (data, identifiers, payload) => VIEWS.set(data, identifiers, afterMove(VIEWS.get(data, identifiers), payload)),
      save: (_data, identifiers, payload) => tavrinFetch.put(urlOfList('views/sort', identifiers), asSort(payload)),
      getErrorMessage: failedToMove('VIEWS'),
    }),

    DEPRECATE_LIST_VIEW: action({
      ...removesView('VIEW', 'UPDATE_LIST_VIEW'),
      isOptimisticUpdatePossible: isListViewCached,
      save: (_data, identifiers) => tavrinFetch.delete(urlOfList('views/:viewAllId', identifiers)),
      getErrorMessage: failedToRemove('VIEW'),
    }),

    CREATE_WORKSPACE_VIEW: action({
      resource: 'WORKSPACE_VIEW',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      payloadValidation: { name: text, type: number, settings: optionalObject },
      save: (_data, identifiers, payload) => tavrinFetch.post(urlOfWorkspace('views', identifiers), { ...payload, uuid: identifiers.uuid }),
      getErrorMessage: failedToCreate,
    }),

    UPDATE_WORKSPACE_VIEW: action({
      ...changesView('UPDATE_WORKSPACE_VIEW', 'WORKSPACE_VIEW'),
      payloadValidation: change,
      isOptimisticUpdatePossible: isWorkspaceViewCached,
      ...savesSharedView('WORKSPACE_VIEW', (identifiers) => urlOfWorkspace('views/:viewAllId', identifiers)),
    }),

    REORDER_WORKSPACE_VIEW: action({
      resource: 'WORKSPACE_VIEWS',
      publishType: 'CHANGED',
      payloadValidation: move,
      isOptimisticUpdatePossible: (data, identifiers) => !isEmpty(WORKSPACE_VIEWS.get(data, identifiers)),
      optimistic: (data, identifiers, payload) =>
        WORKSPACE_VIEWS.set(data, identifiers, afterMove(WORKSPACE_VIEWS.get(data, identifiers), payload)),
      save: (_data, identifiers, payload) => tavrinFetch.put(urlOfWorkspace('views/sort', identifiers), asSort(payload)),
      getUndoAction(data, identifiers, payload) {
        const views = WORKSPACE_VIEWS.get(data, identifiers);
        return isEmpty(views) ? null : { action: 'REORDER_WORKSPACE_VIEW', identifiers, payload: moveBack(views, payload) };
      },
      getErrorMessage: failedToMove('WORKSPACE_VIEWS'),
    }),

    DEPRECATE_WORKSPACE_VIEW: action({
      ...removesView('WORKSPACE_VIEW', 'UPDATE_WORKSPACE_VIEW'),
      isOptimisticUpdatePossible: isWorkspaceViewCached,
      save: (_data, identifiers) => tavrinFetch.delete(urlOfWorkspace('views/:viewAllId', identifiers)),
      getErrorMessage: failedToRemove('WORKSPACE_VIEW'),
    }),

    CREATE_USER_VIEW: action({
      resource: 'USER_VIEW',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      payloadValidation: { type: number, name: optionalText, settings: optionalObject },
      save: (_data, { uuid }, payload) => tavrinFetch.post('users/me/views', { ...payload, uuid }),
    }),

    UPDATE_USER_VIEW: action({
      ...changesView('UPDATE_USER_VIEW', 'USER_VIEW'),
      payloadValidation: change,
      isOptimisticUpdatePossible: isUserViewCached,
      isActionObsolete: isOverwrittenByLaterAction,
      save: (_data, identifiers, payload) => tavrinFetch.put(urlOfUserView(identifiers), payload),
    }),

    REORDER_USER_VIEW: action({
      resource: 'USER_VIEWS',
      publishType: 'CHANGED',
      payloadValidation: move,
      isOptimisticUpdatePossible: (data, _identifiers, { toSortUuid, beforeAnchorUuid }) =>
        [toSortUuid, beforeAnchorUuid].every((uuid) => uuid === null || USER_VIEW.get(data, { uuid })),
      optimistic(data, identifiers, payload) {
        const updated_at = now();
        const views = afterMove(USER_VIEWS.get(data, identifiers), payload);
        return USER_VIEWS.set(
          data,
          identifiers,
          views.map((view) => ({ ...view, updated_at })),
        );
      },
      save: (_data, _identifiers, payload) => tavrinFetch.put('users/me/views/sort', asSort(payload)),
      getUndoAction(data, identifiers, payload) {
        const views = USER_VIEWS.get(data, identifiers);
        return isEmpty(views) ? null : { action: 'REORDER_USER_VIEW', identifiers, payload: moveBack(views, payload) };
      },
    }),

    DEPRECATE_USER_VIEW: actionWith<object | undefined>()({
      ...removesView('USER_VIEW', 'UPDATE_USER_VIEW'),
      isOptimisticUpdatePossible: isUserViewCached,
      save: (_data, identifiers, payload = {}) => tavrinFetch.delete(urlOfUserView(identifiers), payload),
    }),

    CREATE_LIST_FILTER: actionWith<UncheckedPayloads['CREATE_LIST_FILTER']>()({
      resource: 'LIST_FILTER',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      save(_data, { listId, uuid }, payload) {
        const url = buildUrl('users/me/lists/:listAllId/filters', { listAllId: listId });
        return tavrinFetch.post(url, { ...payload, uuid });
      },
      getErrorMessage: (_data, _identifiers, payload) => ({
        translateId: 'STORE.ERROR_MESSAGES.CREATE_LIST_FILTER_FAILED',
        translateValues: { name: payload?.name },
      }),
    }),

    UPDATE_LIST_FILTER: actionWith<UncheckedPayloads['UPDATE_LIST_FILTER']>()({
      resource: 'LIST_FILTER',
      publishType: 'CHANGED',
      isOptimisticUpdatePossible: (data, identifiers) => Boolean(LIST_FILTER.get(data, identifiers)),
      optimistic: (data, identifiers, payload) =>
        LIST_FILTER.set(data, identifiers, { ...heldRecord(LIST_FILTER, data, identifiers), ...payload }),
      save: (_data, identifiers, payload, _updatePayload, { formerValues }) =>
        tavrinFetch.put(urlOfList('filters/:filterAllId', identifiers), payload, { formerValues }),
      ...warnsOfDeletedRecord,
      getErrorMessage: (data, identifiers, payload) => ({
        translateId: 'STORE.ERROR_MESSAGES.UPDATE_LIST_FILTER_FAILED',
        translateValues: { name: payload?.name ?? LIST_FILTER.get(data, identifiers)?.name },
      }),
    }),

    DEPRECATE_LIST_FILTER: actionWith<{ name?: string } | undefined>()({
      resource: 'LIST_FILTER',
      publishType: 'REMOVED',
      save: (_data, identifiers) => tavrinFetch.delete(urlOfList('filters/:filterAllId', identifiers)),
      getErrorMessage: (_data, _identifiers, payload) => ({
        translateId: 'STORE.ERROR_MESSAGES.DEPRECATE_LIST_FILTER_FAILED',
        translateValues: { name: payload?.name },
      }),
    }),
  } satisfies ActionDefinitions;
};
