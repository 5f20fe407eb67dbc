import { differenceBy, isEmpty, matches, pick, sortBy } from 'lodash-es';
import type { MinimalNotification, TagAssignment, UserTag } from '../../../shared/records';
import { typed } from '../../../shared/utils/validateParameters';
import type { UncheckedPayloads } from '../../contracts/actionPayloads';
import type { ActionDefinition, ActionDefinitions, Identifiers, StateTree } from '../../types';
import { action, actionWith, type FamilyTools, heldRecord } from '../actionHandler';
import { changedFirst } from '../changes';

const number = { type: 'number' } as const;
const entryAndTag = { listId: number, listEntryId: number, tagId: number };

/** The notifications that a change applies to. */
const where = typed<Partial<Record<'notificationId' | 'workspaceId' | 'listId' | 'listEntryId' | 'activityType', number>>>('object');

/** Actions on the user's own tags, which can be added to entries of any list, and on new notifications. */
export default ({ resourceHandlers, tavrinFetch }: FamilyTools) => {
  const { CURRENT_USER, USER_TAGS, USER_TAG_ASSIGNMENTS, MINIMAL_NEW_NOTIFICATIONS } = resourceHandlers;
  const { buildUrl } = tavrinFetch;

  const assignmentsIn = (data: StateTree): TagAssignment[] => USER_TAG_ASSIGNMENTS.get(data, {}) ?? [];
  const newNotificationsIn = (data: StateTree): MinimalNotification[] => MINIMAL_NEW_NOTIFICATIONS.get(data, {}) ?? [];

  const urlOfTag = ({ listId, listEntryId, tagId }: Record<'listId' | 'listEntryId' | 'tagId', number>) =>
    buildUrl('/users/me/lists/:listAllId/entries/:listEntryAllId/tags/:tagAllId', {
      listAllId: listId,
      listEntryAllId: listEntryId,
      tagAllId: tagId,
    });

  const changeAssignment = (
    data: StateTree,
    { listId, listEntryId }: Pick<TagAssignment, 'listId' | 'listEntryId'>,
    change: (held?: TagAssignment) => TagAssignment,
  ) => {
    const assignments = assignmentsIn(data);
    const index = assignments.findIndex((assignment) => assignment.listId === listId && assignment.listEntryId === listEntryId);
    const changed = change(assignments[index]);
    return USER_TAG_ASSIGNMENTS.set(data, {}, index < 0 ? [...assignments, changed] : assignments.with(index, changed));
  };

  /** The response contains only the changed assignments, while the pages expect the whole list. */
  const mergesAssignments: Pick<
    ActionDefinition<Identifiers, unknown, TagAssignment | TagAssignment[]>,
    'updateInMemoryDb' | 'publishServerResponseAndReturnResource'
  > = {
    updateInMemoryDb: ({ inMemoryDb, resource }) => {
      const changed = [resource].flat();
      return inMemoryDb.modify('USER_TAG_ASSIGNMENTS', {}, (held: TagAssignment[] | undefined) => changedFirst(changed, held, 'uuid'));
    },
    publishServerResponseAndReturnResource({ data, identifiers, publishType }) {
      const resource = assignmentsIn(data);
      USER_TAG_ASSIGNMENTS.publish({ identifiers, publishType, resource });
      return resource;
    },
  };

  /**
   * The response contains the changed notifications. They are merged into the current state, because pushes may have added new ones.
   * If the server does not return them, all new notifications are loaded.
   */
  const marksNotifications = (
    update: Pick<MinimalNotification, 'isNew' | 'isRead'>,
    merge: (held: MinimalNotification[], changed: MinimalNotification[]) => MinimalNotification[],
  ): Pick<
    ActionDefinition<Identifiers, { where?: unknown }, { all?: MinimalNotification[]; changed?: MinimalNotification[] }>,
    'save' | 'updateInMemoryDb' | 'publishServerResponseAndReturnResource'
  > => ({
    async save(_data, _identifiers, { where }) {
      const changed = await tavrinFetch.put<MinimalNotification[]>('users/me/notifications', { update, where });
      return isEmpty(changed) ? { all: await tavrinFetch.get('users/me/new-notifications-in-minimal-format') } : { changed };
    },
    updateInMemoryDb: ({ inMemoryDb, resource: { all, changed = [] } }) =>
      inMemoryDb.modify('MINIMAL_NEW_NOTIFICATIONS', {}, (held: MinimalNotification[] | undefined) => all ?? merge(held ?? [], changed)),
    publishServerResponseAndReturnResource({ data, identifiers, publishType }) {
      const resource = newNotificationsIn(data);
      MINIMAL_NEW_NOTIFICATIONS.publish({ identifiers, publishType, resource });
      return resource;
    },
  });

  return {
    CREATE_USER_TAG: action({
      resource: 'USER_TAGS',
      publishType: 'CHANGED',
      payloadValidation: { name: { type: 'string', customCheck: Boolean }, colorHex: { type: 'string' } },
      save: (_data, _identifiers, payload, _updatePayload, { uuid }) => tavrinFetch.post<UserTag>('/users/me/tags', { ...payload, uuid }),
      updateInMemoryDb: ({ inMemoryDb, resource }) =>
        inMemoryDb.modify('USER_TAGS', {}, (held: UserTag[] | undefined) => sortBy(changedFirst([resource], held, 'uuid'), 'sortOrder')),
      publishServerResponseAndReturnResource({ data, identifiers, publishType, serverResponse }) {
        USER_TAGS.publish({ identifiers, publishType, resource: USER_TAGS.get(data, {}) });
        return serverResponse;
      },
      getErrorMessage: () => ({ translateId: 'USER_ADD_ONS.USER_TAGS.FAILED.CREATE' }),
    }),

    UPDATE_USER_TAGS: actionWith<UncheckedPayloads['UPDATE_USER_TAGS']>()({
      resource: 'USER_TAGS',
      publishType: 'CHANGED',
      getFormerValues: (data) => ({ tags: USER_TAGS.get(data, {}) ?? [] }),
      save: (_data, _identifiers, tags, _updatePayload, { formerValues }) => tavrinFetch.put('/users/me/tags', { tags }, { formerValues }),
    }),

    ASSIGN_USER_TAG: action({
      resource: 'USER_TAG_ASSIGNMENTS',
      publishType: 'CHANGED',
      payloadValidation: entryAndTag,
      optimistic: (data, _identifiers, { tagId, listId, listEntryId }) =>
        changeAssignment(data, { listId, listEntryId }, (held) =>
          held
            ? { ...held, tagIds: [...new Set([...held.tagIds, tagId])] }
            : // the service names it
              ({ listId, listEntryId, tagIds: [tagId], userId: heldRecord(CURRENT_USER, data, {}).id } as TagAssignment),
        ),
      save: (_data, _identifiers, payload) => tavrinFetch.post(urlOfTag(payload)),
      ...mergesAssignments,
      getErrorMessage: () => ({ translateId: 'USER_ADD_ONS.USER_TAGS.FAILED.ASSIGN' }),
    }),

    REMOVE_USER_TAG: action({
      resource: 'USER_TAG_ASSIGNMENTS',
      publishType: 'CHANGED',
      payloadValidation: entryAndTag,
      optimistic: (data, _identifiers, payload) =>
        changeAssignment(data, payload, (held) => {
          if (!held) throw new Error('The entry has no tags.');
          return { ...held, tagIds: held.tagIds.filter((tagId) => tagId !== payload.tagId) };
        }),
      save: (_data, _identifiers, payload) => tavrinFetch.delete(urlOfTag(payload)),
      ...mergesAssignments,
      getErrorMessage: () => ({ translateId: 'USER_ADD_ONS.USER_TAGS.FAILED.REMOVE' }),
    }),

    REMOVE_ALL_USER_TAGS_FROM_LIST: action({
      resource: 'USER_TAG_ASSIGNMENTS',
      publishType: 'CHANGED',
      payloadValidation: { listId: number },
      save: (_data, _identifiers, { listId }) => tavrinFetch.delete(buildUrl('/users/me/lists/:listAllId/tags/', { listAllId: listId })),
      ...mergesAssignments,
    }),

    MARK_NOTIFICATIONS_AS_READ: action({
      resource: 'MINIMAL_NEW_NOTIFICATIONS',
      publishType: 'CHANGED',
      payloadValidation: { where },
      optimistic(data, _identifiers, { where }) {
        const isMeant = matches({
          ...pick(where, 'listId', 'listEntryId', 'workspaceId', 'activityType'),
          ...(where.notificationId && { id: where.notificationId }),
        });
        return MINIMAL_NEW_NOTIFICATIONS.set(
          data,
          {},
          newNotificationsIn(data).filter((notification) => !isMeant(notification)),
        );
      },
      ...marksNotifications({ isNew: false, isRead: true }, (held, read) => differenceBy(held, read, 'uuid')),
    }),

    MARK_NOTIFICATIONS_AS_NEW: action({
      resource: 'MINIMAL_NEW_NOTIFICATIONS',
      publishType: 'CHANGED',
      payloadValidation: { where, minimalNewNotifications: typed<readonly MinimalNotification[] | undefined>('array', 'undefined') },
      isOptimisticUpdatePossible: (_data, _identifiers, { minimalNewNotifications }) => Boolean(minimalNewNotifications),
      optimistic(data, _identifiers, { minimalNewNotifications = [] }) {
        const held = newNotificationsIn(data);
        return MINIMAL_NEW_NOTIFICATIONS.set(data, {}, [...held, ...differenceBy(minimalNewNotifications, held, 'uuid')]);
      },
      ...marksNotifications({ isNew: true, isRead: false }, (held, renewed) => [...held, ...differenceBy(renewed, held, 'uuid')]),
    }),
  } satisfies ActionDefinitions;
};
