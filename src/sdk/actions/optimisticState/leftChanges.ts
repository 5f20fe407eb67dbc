import { groupBy } from 'lodash-es';
import type { Uuid } from '../../../shared/records';
import type { NewAction, OptimisticState, OptimisticStateTools } from '../../types';
import type { ActionQueue } from './actionQueue';
import type { QueuePersistence } from './queuePersistence';
import { printable } from './secrets';

interface Dependencies extends Pick<OptimisticStateTools, 'inMemoryDb'> {
  queue: ActionQueue;
  persistence: QueuePersistence;
  /** The changes that are being added to the queue. */
  arriving: ReadonlySet<Uuid>;
  dispatch(action: NewAction): Promise<unknown>;
  inTransaction(dispatchMembers: (transactionId: string) => Promise<void>, id?: string): Promise<unknown>;
}

/** Takes over the changes of pages that were closed before they could pass them on. */
export function makeLeftChanges({
  inMemoryDb,
  queue,
  persistence,
  arriving,
  dispatch,
  inTransaction,
}: Dependencies): OptimisticState['takeLeftChanges'] {
  /** Dispatches a change, or a transaction with its dependents, that was made in a closed page. Nobody waits for its response. */
  async function dispatchLeftChanges(group: NewAction[]) {
    const id = group.find(({ transactionId }) => transactionId)?.transactionId;
    const dispatchAll = async () => {
      for (const { dependentOnTransactionId, ...action } of group) {
        await dispatch({ ...action, ...(id && dependentOnTransactionId && { dependentOnTransactionId }), waitForServerResponse: false });
      }
    };
    // keep the former id, so that the server recognizes the transaction if it has already received it
    await (id ? inTransaction(dispatchAll, id) : dispatchAll());
  }

  return async ({ userId, actions }) => {
    await Promise.all([inMemoryDb.initialLoad, queue.initialLoad]);
    if ((inMemoryDb.getData().currentUser?.id ?? null) !== userId) return false;
    const candidates = actions.filter(({ uuid }) => uuid && !arriving.has(uuid));
    await persistence.withUnknown(
      candidates.map(({ uuid }) => uuid as Uuid),
      async (unknown) => {
        // another page may already have passed them on
        const isLost = ({ uuid }: NewAction) => uuid && unknown.has(uuid) && !arriving.has(uuid) && !queue.find(uuid);
        const lost = candidates.filter(isLost);
        const groupOf = ({ uuid, transactionId, dependentOnTransactionId }: NewAction) => transactionId ?? dependentOnTransactionId ?? uuid;
        for (const group of Object.values(groupBy(lost, groupOf))) {
          try {
            await dispatchLeftChanges(group);
          } catch (error) {
            console.error('A change of a page that was left is lost.', group.map(printable), error);
          }
        }
      },
    );
    return true;
  };
}
