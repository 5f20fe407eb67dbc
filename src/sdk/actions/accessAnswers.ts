import { reject } from 'lodash-es';
import type { Access } from '../../shared/records';
import type { ResourceKind } from '../../shared/sdkConstants';
import { mergePeople } from '../loaders/mergePeople';
import type { ActionDefinition, ResourceHandlers } from '../types';
import { changedFirst } from './changes';

type Merge = NonNullable<ActionDefinition['updateInMemoryDb']>;

/**
 * The response to a change of access contains only that access and the people it concerns, while the pages hold all accesses of
 * a list, workspace or organization.
 */
export function makeAccessAnswers(resourceHandlers: ResourceHandlers, kind: ResourceKind) {
  const accesses = resourceHandlers[kind];

  // pushes and synchronization change the same accesses at any time: each step starts from what is held when it is made
  const storeAccess: Merge = async ({ inMemoryDb, identifiers, resource: { access } }) => {
    if (access) await inMemoryDb.modify(kind, identifiers, (held: Access[] | undefined) => changedFirst([access], held, 'uuid'));
  };
  const storePeople: Merge = ({ inMemoryDb, resource: { users, groups } }) => mergePeople(inMemoryDb, { users, groups });
  const removeAccess: Merge = async ({ inMemoryDb, identifiers, resource: { access } }) => {
    if (access) await inMemoryDb.modify(kind, identifiers, (held: Access[] | undefined) => reject(held, { uuid: access.uuid }));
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
