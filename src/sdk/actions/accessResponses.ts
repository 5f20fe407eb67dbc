import { reject } from 'lodash-es';
import type { Access, OrganizationGroup, User } from '../../shared/records';
import { mergePeople } from '../loaders/mergePeople';
import type { ActionDefinition, Identifiers, InMemoryDb, ResourceHandler, ResourceHandlers } from '../types';
import { changedFirst } from './changes';

/** The changed access, and whom it concerns. */
export interface AccessResponse {
  access?: Access;
  users?: User[];
  groups?: OrganizationGroup[];
}
type Answers = ActionDefinition<Identifiers, unknown, AccessResponse>;
type Merge = NonNullable<Answers['updateInMemoryDb']>;
export type AccessKind = `ACCESSES_PER_${'LIST' | 'WORKSPACE' | 'ORGANIZATION'}`;

/**
 * The response to a change of access contains only that access and the people it concerns, while the pages hold all accesses of
 * a list, workspace or organization.
 */
export function makeAccessResponseHandlers(resourceHandlers: ResourceHandlers, kind: AccessKind) {
  const accesses: ResourceHandler<Identifiers, Access[]> = resourceHandlers[kind];
  /** The actions have already validated the identifiers for this kind. */
  const modify = (inMemoryDb: InMemoryDb, identifiers: Identifiers, change: (held: Access[] | undefined) => Access[]) =>
    inMemoryDb.modify(kind, identifiers as Required<Identifiers>, change);

  // Pushes and synchronization can change the same accesses at any time, so each step starts from the current state.
  const storeAccess: Merge = async ({ inMemoryDb, identifiers, resource: { access } }) => {
    if (access) await modify(inMemoryDb, identifiers, (held) => changedFirst([access], held, 'uuid'));
  };
  const storePeople: Merge = ({ inMemoryDb, resource: { users, groups } }) => mergePeople(inMemoryDb, { users, groups });
  const removeAccess: Merge = async ({ inMemoryDb, identifiers, resource: { access } }) => {
    if (access) await modify(inMemoryDb, identifiers, (held) => reject(held, { uuid: access.uuid }));
  };

  const publishServerResponseAndReturnResource: Answers['publishServerResponseAndReturnResource'] = ({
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
      updateInMemoryDb: (response) => Promise.all([storePeople(response), storeAccess(response)]),
      publishServerResponseAndReturnResource,
    },
    ofChange: { updateInMemoryDb: storeAccess, publishServerResponseAndReturnResource },
    ofRemoval: { updateInMemoryDb: removeAccess, publishServerResponseAndReturnResource },
  } satisfies Record<string, Pick<Answers, 'updateInMemoryDb' | 'publishServerResponseAndReturnResource'>>;
}
