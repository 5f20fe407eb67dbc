import type { Stamp } from '../../src/shared/records';
import { now, table } from '../db/database';
import { users } from '../db/tables';
import { accountDeleted } from '../events';

/** When each user last sent a request. In a table of its own, since a change of a user makes all cached rights and rows outdated. */
const visits = table<{ id: number; userId: number; seen_at: Stamp }>('visits', { columns: ['userId'] });

const PRECISION = 5 * 60 * 1000;

export function rememberVisit(userId: number): void {
  const visit = visits.first({ userId });
  if (!visit) {
    // the request may have deleted the account
    if (!users.get(userId)?.deprecated_at) visits.insert({ userId, seen_at: now() });
  } else if (Date.parse(now()) - Date.parse(visit.seen_at) > PRECISION) visits.update(visit.id, { seen_at: now() });
}

export const lastSeen = (userId: number): Stamp | null => visits.first({ userId })?.seen_at ?? null;

accountDeleted.listen((userId) => {
  for (const { id } of visits.where({ userId })) visits.remove(id);
});
