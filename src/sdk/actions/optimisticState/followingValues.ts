import { omit, sortBy, takeWhile } from 'lodash-es';
import type { ActionObject } from '../../types';

/** Whether a change only assigns people. */
const isAssignment = ({ payload }: ActionObject) =>
  Object.keys(payload ?? {}).every((key) => key === 'updated_at' || key.endsWith('_persons'));

/**
 * Returns the queued changes that can be joined to an earlier one of the same entry, or to its creation. Assignments come last: the server
 * assigns new entries to members who see only their own, unless they are created for somebody else.
 */
export function findFollowingValues(queue: readonly ActionObject[], { uuid, action, identifiers }: ActionObject): ActionObject[] {
  if (action !== 'CREATE_LIST_ENTRY' && action !== 'UPDATE_LIST_ENTRY') return [];
  const added = new Set<unknown>(queue.filter((other) => other.action === 'CREATE_LIST_ENTRY').map((other) => other.identifiers.uuid));
  /** Later changes must not overtake one that may overwrite their values, or that refers to an entry which is also new. */
  const isBarrier = ({ resource, transactionId, ownValues, payload }: ActionObject) =>
    resource === 'LIST_ENTRIES' ||
    transactionId ||
    ownValues ||
    Object.values(payload ?? {}).some((value) => Array.isArray(value) && value.some((item) => added.has(item)));
  const free = takeWhile(
    queue.filter((other) => other.identifiers.listId === identifiers.listId),
    (other) => !isBarrier(other),
  );
  return sortBy(
    free.filter((other) => other.action === 'UPDATE_LIST_ENTRY' && other.identifiers.uuid === identifiers.uuid && other.uuid !== uuid),
    isAssignment,
  );
}

/** Returns the queue with one change instead of two. */
export const joinChanges = (queue: readonly ActionObject[], first: ActionObject, next: ActionObject | undefined): ActionObject[] =>
  queue.flatMap((action) => {
    if (action.uuid === next?.uuid) return [];
    if (action.uuid !== first.uuid) return action;
    const payload = Object.assign({}, action.payload, next?.payload);
    const formerValues = { ...omit(next?.formerValues, Object.keys(action.payload ?? {})), ...action.formerValues };
    return { ...action, payload, formerValues, status: 'stored', attemptCount: 0, retryCount: 0 };
  });
