import type { Injector } from '../../framework/injectables';
import type { User } from '../../shared/records';

export type NamedUser = Pick<User, 'id'> & Partial<User>;

/** Loads people who are named in entries, such as those who have left. Somebody whose name cannot be loaded is an unknown user. */
export async function loadNamedUsers($injector: Injector, ids: readonly number[]): Promise<NamedUser[]> {
  if (!ids.length) return [];
  const name = $injector.get('$translate').instant('UNKNOWN_USER');
  const users: User[] = await $injector
    .get('TavrinStore')
    .users()
    .loadByIds(ids)
    .catch(() => []);
  return ids.map((id) => users.find((user) => user.id === id) ?? { id, fullname: name, displayname: name, initials: '?' });
}
