import { isEqual, unionBy } from 'lodash-es';
import type { OrganizationGroup, User } from '../../shared/records';
import type { InMemoryDb } from '../types';

/** Adds the people and groups of a response to the stored ones. Many responses contain some, often at the same time. */
export async function mergePeople(inMemoryDb: InMemoryDb, { users, groups }: { users?: User[]; groups?: OrganizationGroup[] }) {
  const merge =
    <Item extends { id: number }>(arrived: Item[] = []) =>
    (held: Item[] | undefined) => {
      const known = new Map(held?.map((item) => [item.id, item]));
      const isNews = arrived.some((item) => !isEqual(item, known.get(item.id)));
      return isNews ? unionBy(arrived, held ?? [], 'id') : undefined;
    };
  await Promise.all([inMemoryDb.modify('USERS', {}, merge(users)), inMemoryDb.modify('GROUPS', {}, merge(groups))]);
}
