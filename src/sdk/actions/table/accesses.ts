import { pick } from 'lodash-es';
import { accessProviders } from '../../../shared/constants/access';
import type { Access, ListRoleId, OrganizationGroup, RoleId, User, Uuid } from '../../../shared/records';
import type { ValidatedParameters } from '../../../shared/utils/validateParameters';
import type { ActionDefinition, ActionDefinitions, Identifiers, ResourceHandler, StateTree } from '../../types';
import { type AccessResponse, makeAccessResponseHandlers } from '../accessResponses';
import { action, type FamilyTools } from '../actionHandler';

const number = { type: 'number' } as const;
const text = { type: 'string' } as const;
const optionalText = { type: ['string', 'undefined'] } as const;
const optionalObject = { type: ['object', 'undefined'] } as const;
const clearableObject = { type: ['object', 'null', 'undefined'] } as const;
const textOrNull = { type: ['string', 'null'], default: null } as const;

const holder = { uuid: text, roleId: optionalText, userUUID: textOrNull, groupUUID: textOrNull } as const;
const keysOfChange = ['roleId', 'elementRestrictions', 'entryRestrictions'];

/** Members of lists and workspaces, and their rights. */
export default ({ resourceHandlers, tavrinFetch }: FamilyTools) => {
  const { USERS, GROUPS } = resourceHandlers;

  const findUser = (data: StateTree, where: Partial<User>): User | undefined =>
    USERS.get(data, {})?.find((user) => (where.uuid ? user.uuid === where.uuid : user.id === where.id));
  const findGroup = (data: StateTree, uuid: string | null): OrganizationGroup | undefined =>
    GROUPS.get(data, {})?.find((group) => group.uuid === uuid);

  /** Builds the actions that exist for both lists and workspaces. */
  function makeAccessActions(
    kind: 'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE',
    defaultRoleId: RoleId,
    urlOf: (path: string, identifiers: Identifiers, payload?: { uuid: Uuid }) => string,
  ) {
    const accesses: ResourceHandler<Identifiers, Access[]> = resourceHandlers[kind];
    const responseHandlers = makeAccessResponseHandlers(resourceHandlers, kind);
    const heldIn = (data: StateTree, identifiers: Identifiers): Access[] => accesses.get(data, identifiers) ?? [];
    const isOneOfThem = { resource: kind, publishType: 'CHANGED' } as const;

    return {
      create: {
        ...isOneOfThem,
        ...responseHandlers.ofCreation,
        isOptimisticUpdatePossible(data, _identifiers, { userUUID, groupUUID }) {
          if (userUUID) return Boolean(findUser(data, { uuid: userUUID }));
          return Boolean(groupUUID && findGroup(data, groupUUID));
        },
        optimistic(data, identifiers, { uuid, roleId, userUUID, groupUUID }) {
          const held = heldIn(data, identifiers);
          const whose = userUUID ? { userId: findUser(data, { uuid: userUUID })?.id } : { groupId: findGroup(data, groupUUID)?.id };
          const created = { uuid, ...identifiers, roleId: roleId || defaultRoleId, ...whose };
          return accesses.set(data, identifiers, held.some((access) => access.uuid === uuid) ? held : [...held, created]);
        },
        save: (_data, identifiers, payload) => tavrinFetch.post<AccessResponse>(urlOf('accesses', identifiers), payload),
        getErrorMessage: () => ({ translateId: 'SHARE_DIALOG.ERROR_MESSAGES.ADD_MEMBER_FAILED' }),
      },

      update: {
        ...isOneOfThem,
        ...responseHandlers.ofChange,
        isOptimisticUpdatePossible: (data, identifiers, { uuid }) => heldIn(data, identifiers).some((access) => access.uuid === uuid),
        optimistic: (data, identifiers, payload) =>
          accesses.set(
            data,
            identifiers,
            heldIn(data, identifiers).map((access) =>
              access.uuid === payload.uuid ? { ...access, ...pick(payload, keysOfChange) } : access,
            ),
          ),
        save: (_data, identifiers, payload, _updatePayload, { formerValues }) =>
          tavrinFetch.put<AccessResponse>(urlOf('accesses/:accessAllId', identifiers, payload), pick(payload, keysOfChange), {
            formerValues,
          }),
        getErrorMessage(data, identifiers, { uuid }) {
          const userId = heldIn(data, identifiers).find((access) => access.uuid === uuid)?.userId;
          const user = userId ? findUser(data, { id: userId }) : undefined;
          return user ? { translateId: 'STORE.ERROR_MESSAGES.ASSIGN_ROLE_FAILED', translateValues: { user: user.fullname } } : null;
        },
      },

      remove: {
        ...isOneOfThem,
        ...responseHandlers.ofRemoval,
        payloadValidation: { uuid: text },
        optimistic: (data, identifiers, { uuid }) =>
          accesses.set(
            data,
            identifiers,
            heldIn(data, identifiers).filter((access) => access.uuid !== uuid),
          ),
        save: (_data, identifiers, { uuid, ...query }) =>
          tavrinFetch.delete<AccessResponse>(urlOf('accesses/:accessAllId', identifiers, { uuid }), undefined, { query }),
      },
    } satisfies {
      create: ActionDefinition<Identifiers, ValidatedParameters<typeof holder>, AccessResponse>;
      update: ActionDefinition<Identifiers, { uuid: Uuid }, AccessResponse>;
      remove: ActionDefinition<Identifiers, { uuid: Uuid }, AccessResponse>;
    };
  }

  const ofLists = makeAccessActions('ACCESSES_PER_LIST', 'listAdmin', (path, { listId }, payload) =>
    tavrinFetch.buildUrl(`lists/:listAllId/${path}`, { listAllId: listId, accessAllId: payload?.uuid }),
  );
  const ofWorkspaces = makeAccessActions('ACCESSES_PER_WORKSPACE', 'workspaceAdmin', (path, { workspaceId }, payload) =>
    tavrinFetch.buildUrl(`workspaces/:workspaceAllId/${path}`, { workspaceAllId: workspaceId, accessAllId: payload?.uuid }),
  );

  return {
    CREATE_LIST_ACCESS: action({
      ...ofLists.create,
      payloadValidation: {
        ...holder,
        provider: optionalText,
        providerData: optionalObject,
        elementRestrictions: optionalObject,
        entryRestrictions: optionalObject,
      },
    }),
    UPDATE_LIST_ACCESS: action({
      ...ofLists.update,
      async updateInMemoryDb(response) {
        await ofLists.update.updateInMemoryDb(response);
        const { access } = response.resource;
        if (access?.provider !== accessProviders.PUBLIC) return;
        // The list also has the role of its visitors, with which an undo publishes it again. Its push can be late.
        const publicAccess = { provider: access.provider, roleId: access.roleId as ListRoleId };
        await response.inMemoryDb.modify('LIST', { id: access.listId! }, (list) =>
          list?.isPublic ? { ...list, publicAccess } : undefined,
        );
      },
      payloadValidation: {
        uuid: text,
        roleId: optionalText,
        elementRestrictions: clearableObject,
        entryRestrictions: clearableObject,
      },
    }),
    DELETE_LIST_ACCESS: ofLists.remove,

    REPLACE_LIST_USER: action({
      resource: 'ACCESSES_PER_LIST',
      publishType: 'CHANGED',
      payloadValidation: { userId: number, replacementUserId: number },
      async save(_data, { listId }, { userId, replacementUserId }) {
        // the resulting accesses arrive as pushes
        await tavrinFetch.put(tavrinFetch.buildUrl('lists/:listId/users/:userId/replace', { listId, userId }), { replacementUserId });
      },
      getErrorMessage: () => ({ translateId: 'SHARE_DIALOG.ERROR_MESSAGES.REPLACE_MEMBER_FAILED' }),
    }),

    CREATE_WORKSPACE_ACCESS: action({ ...ofWorkspaces.create, payloadValidation: holder }),
    UPDATE_WORKSPACE_ACCESS: action({ ...ofWorkspaces.update, payloadValidation: { uuid: text, roleId: text } }),
    DELETE_WORKSPACE_ACCESS: action({
      ...ofWorkspaces.remove,
      payloadValidation: { uuid: text, alsoFromLists: { type: ['array', 'undefined'] } },
    }),

    INVITE_UNREGISTERED_USER: action({
      resource: 'USER',
      publishType: 'CHANGED',
      payloadValidation: { email: text, name: text },
      save: (_data, { id }, payload) => tavrinFetch.post(tavrinFetch.buildUrl('users/:userId/invite', { userId: id }), payload),
      getErrorMessage: () => ({ translateId: 'SHARE_DIALOG.ERROR_MESSAGES.ADD_MEMBER_FAILED' }),
    }),
  } satisfies ActionDefinitions;
};
