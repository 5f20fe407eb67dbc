import { type AccessesAnswer, CODES, type List } from '../../src/shared/records';
import { activities, readable } from '../activity/activities';
import { accesses, lists, type StoredUser } from '../db/tables';
import { visibleOf } from '../entries/answers';
import { entriesOf } from '../entries/store';
import { caller } from '../http/caller';
import { elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { holderIdsOf, userIdsOf, withPeople } from './accesses';
import { isAcquainted } from './acquaintances';
import { accessesOf, type Grant, grantOf } from './rights';

/** The lists that a user reaches by an access, through a workspace, by a password, or like everybody else. */
function reachableListIds(userId: number): Set<number> {
  const held = [...accessesOf(userId), ...accesses.where({ id: caller().holder.accessId ?? 0 })];
  const others = [
    ...lists.where({ workspaceId: held.flatMap(({ workspaceId }) => workspaceId ?? []) }),
    ...lists.where({ isPublic: true }),
  ];
  return new Set([...held.flatMap(({ listId }) => listId ?? []), ...others.map(({ id }) => id)]);
}

/** Whether the caller sees the person in a list: as a member, as the author of an entry, or in a field. */
function appearsIn(listId: number, personId: number): boolean {
  const grant = grantOf(caller().holder, 'list', listId);
  if (!grant?.permissions.includes('getListEntries')) return false;
  if (!grant.isPublic && userIdsOf({ listId }).includes(personId)) return true;
  const fields = elementsOf(listId).filter((element) => isOfCategory('Persons')(element) && isVisible(element, grant));
  const naming = [...entriesOf(listId).values()].filter(
    (entry) =>
      [entry.created_by, entry.updated_by, entry.deprecated_by].includes(personId) ||
      fields.some(({ uuid }) => entry[`${uuid}_persons`]?.includes(personId)),
  );
  return visibleOf(listId, naming).length > 0;
}

/**
 * The people of a published list for its visitors: those whom its entries name, or all whom they can assign. Who has which
 * restrictions, and who holds a link with a password, is told to members only.
 */
export function accessesForVisitors(list: List, grant: Grant): AccessesAnswer {
  const members = userIdsOf({ listId: list.id });
  const fields = elementsOf(list.id).filter(isOfCategory('Persons'));
  const named = () =>
    visibleOf(list.id, [...entriesOf(list.id).values()]).flatMap((entry) =>
      fields.flatMap(({ uuid }) => (entry[`${uuid}_persons`] ?? []) as number[]),
    );
  const shown = new Set(grant.permissions.includes('updateListEntries') ? members : named());
  const held = accesses
    .where({ listId: list.id })
    .filter((access) => access.provider === CODES.accessProviders.PUBLIC || holderIdsOf(access).some((id) => shown.has(id)))
    .map((access) => ({ ...access, elementRestrictions: null, entryRestrictions: null }));
  const people = withPeople(held, { withEmail: false });
  return {
    ...people,
    users: people.users.filter(({ id }) => shown.has(id)),
    groups: people.groups.map((group) => ({ ...group, userIds: group.userIds.filter((id) => shown.has(id)) })),
  };
}

/** User ids can be counted up, so a name is told only to those who come across that person anyway. */
export const mayKnowName = (user: StoredUser, personId: number): boolean =>
  isAcquainted(user, personId) ||
  [...reachableListIds(user.id)].some((listId) => appearsIn(listId, personId)) ||
  activities.select("data ->> 'userId' = ?", personId).some(readable);
