import { type AccessesResponse, CODES, type List } from '../../src/shared/records';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { activities } from '../activity/activities';
import { readable } from '../activity/activityResponses';
import { accesses, lists, type StoredUser } from '../db/tables';
import { visibleOf } from '../entries/responses';
import { entriesOf } from '../entries/store';
import { caller } from '../http/caller';
import { elementsOf, isOfCategory, isVisible } from '../lists/elements';
import { userIdsOf, withPeople } from './accesses';
import { isAcquainted } from './acquaintances';
import { listIdsOf } from './renamedPeople';
import { type Grant, grantOf, holderIdsOf } from './rights';

/** Whether the caller sees the person in a list: as a member, as the author of an entry, or in a field. */
function appearsIn(listId: number, personId: number): boolean {
  const grant = grantOf(caller().holder, 'list', listId);
  if (!grant?.permissions.includes('getListEntries')) return false;
  if (!grant.isPublic && userIdsOf({ listId }).includes(personId)) return true;
  const fields = elementsOf(listId).filter((element) => isOfCategory('Persons')(element) && isVisible(element, grant));
  const naming = [...entriesOf(listId).values()].filter(
    (entry) =>
      [entry.created_by, entry.updated_by, entry.deprecated_by].includes(personId) ||
      fields.some((field) => getEntryValue(entry, field, 'persons')?.includes(personId)),
  );
  return visibleOf(listId, naming).length > 0;
}

/**
 * Returns the people of a published list for its visitors: those named in its entries, or all whom visitors can assign. Only members
 * are told who has which restrictions, and who holds a link with a password.
 */
export function accessesForVisitors(list: List, grant: Grant): AccessesResponse {
  const members = userIdsOf({ listId: list.id });
  const fields = elementsOf(list.id).filter((element) => isOfCategory('Persons')(element) && isVisible(element, grant));
  const named = () =>
    visibleOf(list.id, [...entriesOf(list.id).values()]).flatMap((entry) =>
      fields.flatMap((field) => getEntryValue(entry, field, 'persons') ?? []),
    );
  const shown = new Set(grant.permissions.includes('updateListEntries') ? members : named());
  const held = accesses
    .where({ listId: list.id })
    .filter((access) => access.provider === CODES.accessProviders.PUBLIC || holderIdsOf([access]).some((id) => shown.has(id)))
    .map((access) => ({ ...access, elementRestrictions: null, entryRestrictions: null }));
  const people = withPeople(held, { withEmail: false });
  return {
    ...people,
    users: people.users.filter(({ id }) => shown.has(id)),
    groups: people.groups.map((group) => ({ ...group, userIds: group.userIds.filter((id) => shown.has(id)) })),
  };
}

/** User ids are sequential, so names are revealed only to users who come across that person anyway. */
export function mayKnowName(user: StoredUser, personId: number): boolean {
  const opened = accesses.get(caller().holder.accessId)?.listId;
  const listIds = [...listIdsOf(user.id), ...(opened ? [opened] : []), ...lists.where({ isPublic: true }).map(({ id }) => id)];
  return (
    isAcquainted(user, personId) ||
    listIds.some((listId) => appearsIn(listId, personId)) ||
    activities.select("data ->> 'userId' = ?", personId).some(readable)
  );
}
