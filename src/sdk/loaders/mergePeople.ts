import { isEqual, unionBy } from 'lodash-es';
import type { OrganizationGroup, User } from '../../shared/records';
import type { InMemoryDb } from '../types';

/**
 * Many answers bring the people and groups that they name, often at the same time, and all go into the one list of people
 * whom the user knows.
 */
export async function mergePeople(inMemoryDb: InMemoryDb, { users, groups }: { users?: User[]; groups?: OrganizationGroup[] }) {
  const merge = <Item extends { id: number }>(kind: 'USERS' | 'GROUPS', arrived: Item[] = []) =>
    inMemoryDb.modify(kind, {}, (held: Item[] | undefined) => {
      const known = new Map(held?.map((item) => [item.id, item]));
      const isNews = arrived.some((item) => !isEqual(item, known.get(item.id)));
      return isNews ? unionBy(arrived, held ?? [], 'id') : undefined;
    });
  await Promise.all([merge('USERS', users), merge('GROUPS', groups)]);
}
