import { groupBy, takeWhile } from 'lodash-es';
import type { ActionObject } from '../../types';

const isCreation = ({ action, status }: ActionObject) => action === 'CREATE_LIST_ENTRY' && status === 'stored';

/** Whether a change only assigns people. */
const isAssignment = ({ payload }: ActionObject) =>
  Object.keys(payload ?? {}).every((key) => key === 'updated_at' || key.endsWith('_persons'));

/**
 * Returns the queued changes of values in entries of the list that were not sent yet. Assignments are not among them: the server assigns new
 * entries to members who see only their own, and adds the people who are sent afterwards. Created with these, an entry would be only theirs.
 */
export function findValuesOfNewEntries(queue: readonly ActionObject[], listId: number | undefined): ActionObject[] {
  const added = new Set<unknown>(queue.filter(isCreation).map(({ identifiers }) => identifiers.uuid));
  /** Later changes must not overtake one that may overwrite their values, or that refers to an entry which is also new. */
  const isBarrier = ({ resource, transactionId, ownValues, payload }: ActionObject) =>
    resource === 'LIST_ENTRIES' ||
    transactionId ||
    ownValues ||
    Object.values(payload ?? {}).some((value) => Array.isArray(value) && value.some((item) => added.has(item)));
  return takeWhile(
    queue.filter(({ identifiers }) => identifiers.listId === listId),
    (action) => !isBarrier(action),
  ).filter((change) => change.action === 'UPDATE_LIST_ENTRY' && added.has(change.identifiers.uuid) && !isAssignment(change));
}

/** Returns the queue without these changes. The new entries are created with their values instead. */
export function createWithValues(queue: readonly ActionObject[], changes: readonly ActionObject[]): ActionObject[] {
  const taken = new Set(changes.map(({ uuid }) => uuid));
  const perEntry = groupBy(changes, ({ identifiers }) => identifiers.uuid);
  return queue
    .filter(({ uuid }) => !taken.has(uuid))
    .map((action) => {
      const values = isCreation(action) ? (perEntry[action.identifiers.uuid ?? ''] ?? []) : [];
      return values.length ? { ...action, payload: Object.assign({}, action.payload, ...values.map(({ payload }) => payload)) } : action;
    });
}
