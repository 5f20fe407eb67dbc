/*
 * Builds the table of action definitions for organizations, from identifiers and payloads to
 * requests and local changes. Where the outcome can be predicted, a definition changes the held
 * state first, guarded by isOptimisticUpdatePossible; the others wait for the server's answer.
 * Actions on an existing group share changesGroup, except for deletion, and actions on accesses
 * share the handlers from makeAccessResponseHandlers. Both are spread into the definitions, so the
 * position of a spread decides which member wins. Answers that carry more than one kind of record
 * need their own steps to store and publish them.
 */
import { pick, without } from 'lodash-es';
import type { Access, OrganizationGroup, RoleId, User, Uuid } from '../../../shared/records';
import type { UncheckedPayloads } from '../../contracts/actionPayloads';
import type { ActionDefinition, ActionDefinitions, IdentifiersOf, StateTree } from '../../types';
import { makeAccessResponseHandlers } from '../accessResponses';
import { action, actionWith, type FamilyTools, heldRecord } from '../actionHandler';
import { appearanceValidation, changedFirst, clearableText } from '../changes';

/**
 * The const assertion keeps the literal type 'number'; without it the type would widen to string.
 */
const number = { type: 'number' } as const;
const text = { type: 'string' } as const;

type OfOrganization = IdentifiersOf<'ACCESSES_PER_ORGANIZATION'>;

/** Actions on an organization: its members, their groups and their roles. */
export default ({ resourceHandlers, tavrinFetch, tavrinFetchPreventSockets }: FamilyTools) => {
  const { GROUP, ACCESSES_PER_ORGANIZATION } = resourceHandlers;
  const { buildUrl } = tavrinFetch;

  // Payload fields can fill further placeholders: '/users/:userId' with { userId: 7 } on group 3
  // gives organizations/1/groups/3/users/7. The ids from the identifiers are spread last, so a
  // payload cannot redirect the request to another group or organization.
  const urlOfGroup = (path: string, { id, organizationId }: IdentifiersOf<'GROUP'>, payload = {}) =>
    buildUrl(`organizations/:organizationId/groups/:groupId${path}`, { ...payload, organizationId, groupId: id });
  // The uuid fills :accessAllId in paths that name a single access. For creation the path has no
  // such placeholder and no payload is given.
  const urlOfAccesses = (path: string, { organizationId }: OfOrganization, payload?: { uuid: Uuid }) =>
    buildUrl(`organizations/:organizationId/accesses${path}`, { organizationId, accessAllId: payload?.uuid });

  /** Throws for the group of all users, which only the server can change. */
  const changeableGroup = (data: StateTree, identifiers: IdentifiersOf<'GROUP'>): OrganizationGroup | undefined => {
    // A group that is not held and the group of all users both end as undefined, so callers need a
    // single truth test before they show a change early.
    const group = GROUP.get(data, identifiers);
    return group?.isAllUsers ? undefined : group;
  };
  // Makes the common part of a group action from a function that returns just the changed fields.
  // Spread it first in a definition: ADD_GROUP_USER and ADD_GROUP_SUBGROUP replace its
  // isOptimisticUpdatePossible with a stricter one, which works because theirs comes later.
  const changesGroup = <Payload>(change: (group: OrganizationGroup, payload: Payload) => Partial<OrganizationGroup>) =>
    ({
      resource: 'GROUP',
      publishType: 'CHANGED',
      identifierValidation: { id: number, organizationId: number },
      isOptimisticUpdatePossible: (data, identifiers) => Boolean(changeableGroup(data, identifiers)),
      optimistic(data, identifiers, payload) {
        // Relies on isOptimisticUpdatePossible having found the group. The result is a new object
        // with the changed fields over the old ones, so the held group itself is not mutated.
        const group = heldRecord(GROUP, data, identifiers);
        return GROUP.set(data, identifiers, { ...group, ...change(group, payload) });
      },
    }) satisfies Partial<ActionDefinition<IdentifiersOf<'GROUP'>, Payload>>;

  // Yields ofCreation, ofChange and ofRemoval, which the three access actions below spread in to
  // deal with the server's answer.
  const responseHandlers = makeAccessResponseHandlers(resourceHandlers, 'ACCESSES_PER_ORGANIZATION');
  // An organization whose accesses are not held counts as having none, so the callers can use
  // some, map and filter without a check.
  const heldAccesses = (data: StateTree, identifiers: OfOrganization): Access[] => ACCESSES_PER_ORGANIZATION.get(data, identifiers) ?? [];

  return {
    UPDATE_ORGANIZATION_USER: actionWith<UncheckedPayloads['UPDATE_ORGANIZATION_USER']>()({
      resource: 'USER',
      publishType: 'CHANGED',
      // The identifiers hold just the user's id, so the organization comes from the payload. It is
      // used for the URL and left out of the body by pick: { organizationId: 1, fullname: 'Bea' }
      // for user 7 sends {"fullname":"Bea"} to organizations/1/users/7.
      async save(_data, { id }, payload) {
        const url = buildUrl('organizations/:organizationId/users/:userId', { organizationId: payload.organizationId, userId: id });
        const response = await tavrinFetchPreventSockets.put<{ user: User } | null>(url, pick(payload, 'fullname', 'username', 'initials'));
        // Unwraps the user from the answer; a null answer gives undefined instead of an exception.
        return response?.user;
      },
      getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.USER_UPDATE_FAILED' }),
    }),

    ADD_GROUP_USER: action({
      ...changesGroup<{ userId: number }>(({ userIds }, { userId }) => ({ userIds: [...userIds, userId] })),
      payloadValidation: { userId: number },
      // Replaces the check from changesGroup. The optimistic change appends without looking, so
      // adding user 7 to [7] would show [7, 7]; such a case waits for the server.
      isOptimisticUpdatePossible(data, identifiers, { userId }) {
        const group = changeableGroup(data, identifiers);
        return Boolean(group && !group.userIds.includes(userId));
      },
      save: (_data, identifiers, payload) => tavrinFetch.post(urlOfGroup('/users', identifiers), payload),
    }),

    REMOVE_GROUP_USER: action({
      ...changesGroup<{ userId: number }>(({ userIds }, { userId }) => ({ userIds: without(userIds, userId) })),
      payloadValidation: { userId: number },
      // The payload goes into the path here, not into a body.
      save: (_data, identifiers, payload) => tavrinFetch.delete(urlOfGroup('/users/:userId', identifiers, payload)),
    }),

    ADD_GROUP_SUBGROUP: action({
      ...changesGroup<{ subgroupId: number }>(({ subgroupIds }, { subgroupId }) => ({ subgroupIds: [...subgroupIds, subgroupId] })),
      payloadValidation: { subgroupId: number },
      // Besides duplicates, this excludes a group as its own subgroup: group 3 with subgroupId 3
      // is not shown early.
      isOptimisticUpdatePossible(data, identifiers, { subgroupId }) {
        const group = changeableGroup(data, identifiers);
        return Boolean(group && group.id !== subgroupId && !group.subgroupIds.includes(subgroupId));
      },
      save: (_data, identifiers, payload) => tavrinFetch.post(urlOfGroup('/subgroups', identifiers), payload),
    }),

    REMOVE_GROUP_SUBGROUP: action({
      ...changesGroup<{ subgroupId: number }>(({ subgroupIds }, { subgroupId }) => ({ subgroupIds: without(subgroupIds, subgroupId) })),
      payloadValidation: { subgroupId: number },
      save: (_data, identifiers, payload) => tavrinFetch.delete(urlOfGroup('/subgroups/:subgroupId', identifiers, payload)),
    }),

    CREATE_GROUP: action({
      resource: 'GROUPS',
      publishType: 'ADDED',
      identifierValidation: { organizationId: number },
      payloadValidation: { name: text },
      save: (_data, { organizationId }, payload) =>
        tavrinFetch.post<{ group: OrganizationGroup; access: Access }>(
          buildUrl('organizations/:organizationId/groups', { organizationId }),
          payload,
        ),
      // One answer brings two records, so two stores change, and Promise.all waits for both. The
      // new access goes to the front and is matched by uuid: c with held a and b gives c, a, b.
      updateInMemoryDb: ({ inMemoryDb, identifiers: { organizationId }, resource: { group, access } }) =>
        Promise.all([
          inMemoryDb.update('GROUP', { id: group.id }, group),
          inMemoryDb.modify('ACCESSES_PER_ORGANIZATION', { organizationId }, (held) => changedFirst([access], held, 'uuid')),
        ]),
      // Publishes the group, then the organization's whole access list. That list is read from
      // data, not from the answer, so the new access must already be stored at this point. The
      // caller receives the group alone, not the pair that the server sent.
      publishServerResponseAndReturnResource({ data, identifiers: { organizationId }, serverResponse: { group } }) {
        GROUP.publish({ identifiers: { id: group.id }, publishType: 'ADDED', resource: group });
        const resource = heldAccesses(data, { organizationId });
        ACCESSES_PER_ORGANIZATION.publish({ identifiers: { organizationId }, publishType: 'CHANGED', resource });
        return group;
      },
    }),

    UPDATE_GROUP: action({
      ...changesGroup<Partial<Pick<OrganizationGroup, 'name' | 'description'>>>((group, { name, description = group.description }) => ({
        name: name || group.name,
        description,
      })),
      payloadValidation: { name: { type: ['string', 'undefined'] }, description: clearableText },
      // The empty path addresses the group itself.
      save: (_data, identifiers, payload) => tavrinFetch.put(urlOfGroup('', identifiers), payload),
    }),

    DELETE_GROUP: action({
      resource: 'GROUP',
      publishType: 'REMOVED',
      identifierValidation: { id: number, organizationId: number },
      save: (_data, identifiers) => tavrinFetch.delete(urlOfGroup('', identifiers)),
      // Storing null under the group's identifiers removes it. With no optimistic part, the group
      // stays visible until the server has answered.
      updateInMemoryDb: ({ inMemoryDb, identifiers }) => inMemoryDb.update('GROUP', identifiers, null),
    }),

    CREATE_ORGANIZATION_ACCESS: action({
      resource: 'ACCESSES_PER_ORGANIZATION',
      publishType: 'CHANGED',
      payloadValidation: { uuid: text, userId: number, roleId: text },
      // The caller chooses the uuid of the new access and sends it in the body.
      save: (_data, identifiers, payload) => tavrinFetch.post(urlOfAccesses('', identifiers), payload),
      ...responseHandlers.ofCreation,
    }),

    UPDATE_ORGANIZATION_ACCESS: action({
      resource: 'ACCESSES_PER_ORGANIZATION',
      publishType: 'CHANGED',
      payloadValidation: { uuid: text, roleId: text },
      // Without this check, an unknown uuid would lead to an optimistic change that alters
      // nothing.
      isOptimisticUpdatePossible: (data, identifiers, { uuid }) => heldAccesses(data, identifiers).some((access) => access.uuid === uuid),
      // Map keeps the order of the list while the request runs: changing b in a, b leaves it
      // second. The cast is needed because validation only establishes that roleId is a string.
      optimistic: (data, identifiers, { uuid, roleId }) =>
        ACCESSES_PER_ORGANIZATION.set(
          data,
          identifiers,
          heldAccesses(data, identifiers).map((access) => (access.uuid === uuid ? { ...access, roleId: roleId as RoleId } : access)),
        ),
      // The uuid belongs in the URL, so just the role is sent as the body.
      save: (_data, identifiers, { uuid, roleId }) => tavrinFetch.put(urlOfAccesses('/:accessAllId', identifiers, { uuid }), { roleId }),
      ...responseHandlers.ofChange,
    }),

    DELETE_ORGANIZATION_ACCESS: action({
      resource: 'ACCESSES_PER_ORGANIZATION',
      publishType: 'CHANGED',
      payloadValidation: { uuid: text },
      // The access must also have a userId. One that belongs to a group, such as { uuid: 'b',
      // groupId: 3 }, stays visible until the server answers.
      isOptimisticUpdatePossible: (data, identifiers, { uuid }) =>
        heldAccesses(data, identifiers).some((access) => access.uuid === uuid && access.userId),
      optimistic: (data, identifiers, { uuid }) =>
        ACCESSES_PER_ORGANIZATION.set(
          data,
          identifiers,
          heldAccesses(data, identifiers).filter((access) => access.uuid !== uuid),
        ),
      save: (_data, identifiers, payload) => tavrinFetch.delete(urlOfAccesses('/:accessAllId', identifiers, payload)),
      ...responseHandlers.ofRemoval,
    }),

    UPDATE_ORGANIZATION: action({
      resource: 'ORGANIZATION',
      publishType: 'CHANGED',
      payloadValidation: appearanceValidation,
      // Goes through the same silent fetch as the update of a user. The identifier is called id
      // here, but the path expects organizationId.
      save: (_data, { id }, payload) =>
        tavrinFetchPreventSockets.put(buildUrl('organizations/:organizationId', { organizationId: id }), payload),
    }),
  } satisfies ActionDefinitions;
};
