import type { Access } from '../../shared/records';
import type { ActionDefinition, InMemoryDb, ResourceHandlers } from '../types';
import { changedFirst } from './changes';

type Merge = NonNullable<ActionDefinition['updateInMemoryDb']>;

/**
 * The service answers a change of accesses with the one access and the people whom it concerns, while the pages hold all
 * accesses of a list, workspace or organization.
 */
export function makeAccessAnswers({ USERS, GROUPS, ...resourceHandlers }: ResourceHandlers, kind: string) {
  const accesses = resourceHandlers[kind];
  const heldIn = (inMemoryDb: InMemoryDb, identifiers: object): Access[] => accesses.get(inMemoryDb.getData(), identifiers) ?? [];

  const storeAccess: Merge = async ({ inMemoryDb, identifiers, resource: { access } }) => {
    if (access) await inMemoryDb.update(kind, identifiers, changedFirst([access], heldIn(inMemoryDb, identifiers), 'uuid'));
  };
  const storePeople: Merge = ({ inMemoryDb, resource: { users = [], groups = [] } }) => {
    const data = inMemoryDb.getData();
    return Promise.all([
      inMemoryDb.update('USERS', {}, changedFirst<any>(users, USERS.get(data, {}), 'id')),
      inMemoryDb.update('GROUPS', {}, changedFirst<any>(groups, GROUPS.get(data, {}), 'id')),
    ]);
  };
  const removeAccess: Merge = async ({ inMemoryDb, identifiers, resource: { access } }) => {
    if (!access) return;
    const remaining = heldIn(inMemoryDb, identifiers).filter(({ uuid }) => uuid !== access.uuid);
    await inMemoryDb.update(kind, identifiers, remaining);
  };

  const publishServerResponseAndReturnResource: ActionDefinition['publishServerResponseAndReturnResource'] = ({
    data,
    identifiers,
    publishType,
  }) => {
    const resource = accesses.get(data, identifiers);
    if (resource) accesses.publish({ identifiers, publishType, resource });
    return resource;
  };

  return {
    ofCreation: {
      updateInMemoryDb: (answer) => Promise.all([storePeople(answer), storeAccess(answer)]),
      publishServerResponseAndReturnResource,
    },
    ofChange: { updateInMemoryDb: storeAccess, publishServerResponseAndReturnResource },
    ofRemoval: { updateInMemoryDb: removeAccess, publishServerResponseAndReturnResource },
  } satisfies Record<string, Pick<ActionDefinition, 'updateInMemoryDb' | 'publishServerResponseAndReturnResource'>>;
}
