import { groupBy, takeWhile, union } from 'lodash-es';
import type { ActionObject } from '../../types';

const isCreation = ({ action, status }: ActionObject) => action === 'CREATE_LIST_ENTRY' && status === 'stored';

/** Returns the queued changes of values in entries of the list that were not sent yet. */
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
  ).filter(({ action, identifiers }) => action === 'UPDATE_LIST_ENTRY' && added.has(identifiers.uuid));
}

/**
 * Returns the queue without these changes. The new entries are created with their values instead. The server assigns new entries to members
 * who see only their own. From the former values it knows that people were added, and do not take the member's place.
 */
export function createWithValues(queue: readonly ActionObject[], changes: readonly ActionObject[]): ActionObject[] {
  const taken = new Set(changes.map(({ uuid }) => uuid));
  const perEntry = groupBy(changes, ({ identifiers }) => identifiers.uuid);
  return queue
    .filter(({ uuid }) => !taken.has(uuid))
    .map((action) => {
      const values = isCreation(action) ? (perEntry[action.identifiers.uuid ?? ''] ?? []) : [];
      if (!values.length) return action;
      const people = { ...action.formerValues } as Record<string, unknown[]>;
      for (const { payload, formerValues } of values)
        for (const key in formerValues) if (key.endsWith('_persons')) people[key] = union(people[key], (payload as typeof people)[key]);
      return { ...action, payload: Object.assign({}, action.payload, ...values.map(({ payload }) => payload)), formerValues: people };
    });
}
