import { groupBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { Uuid } from '../../../shared/records';
import type { ActionHandler, ActionObject, MergeHandlers, OptimisticStateTools, StateTree } from '../../types';
import type { ActionQueue } from './actionQueue';
import { increaseAttemptCounter, keepError } from './flush';
import { assertHasItsPassword, printable } from './secrets';

interface Dependencies extends Pick<OptimisticStateTools, 'inMemoryDb' | 'resourceHandlers' | 'tavrinFetch'> {
  queue: ActionQueue;
  mergeHandlers: Pick<MergeHandlers, 'onListEntriesArrived' | 'onListsArrived'>;
  /** The tree as the user sees it. */
  getData(): StateTree;
  getActionHandler(actionName: string): ActionHandler;
  dropAndRevert(uuid: Uuid, error: unknown): Promise<void>;
  flushInTheBackground(): void;
}

/** Members and dependents alike. */
export const belongsToTransaction = ({ transactionId, dependentOnTransactionId }: ActionObject, id: string) =>
  transactionId === id || dependentOnTransactionId === id;

/**
 * Changes that the service applies together or not at all. Until the commit they are shown, but neither stored nor sent.
 */
export function makeTransactions(dependencies: Dependencies) {
  const {
    queue,
    mergeHandlers,
    inMemoryDb,
    resourceHandlers,
    tavrinFetch,
    getData,
    getActionHandler,
    dropAndRevert,
    flushInTheBackground,
  } = dependencies;
  const open = new Set<string>();

  function assertIsOpen(transactionId: string) {
    if (!open.has(transactionId)) throw new Error(`Transaction not in progress ${transactionId}.`);
  }

  /** The answer holds what the members changed, also in other lists. */
  async function handleTransactionResponse(answer: any) {
    const { entriesPerList, lists, currentUser } = answer ?? {};
    const storeCurrentUser = async () => {
      await inMemoryDb.update('CURRENT_USER', {}, currentUser);
      resourceHandlers.CURRENT_USER.publish({ identifiers: {}, publishType: 'CHANGED', resource: currentUser });
    };
    await Promise.all([
      ...Object.entries(entriesPerList ?? {}).map(
        ([listId, listEntries]: [string, any]) =>
          listEntries && mergeHandlers.onListEntriesArrived({ listId: Number(listId), listEntries }),
      ),
      lists?.length && mergeHandlers.onListsArrived({ lists }),
      currentUser && storeCurrentUser(),
    ]);
  }

  /**
   * The service knows a record that the transaction makes. It applies all members or none, so when that is an entry of
   * ours, an earlier attempt has done everything and only its answer was lost.
   */
  async function findLostAnswer(members: ActionObject[]) {
    const isCreation = ({ action }: ActionObject) => getActionHandler(action).createsIdentifiedResource;
    const ofEntries = members.filter(({ resource, identifiers }) => resource === 'LIST_ENTRY' && identifiers.uuid);
    const answers = await Promise.allSettled(
      ofEntries.map(({ identifiers: { listId, uuid } }) =>
        tavrinFetch.get(tavrinFetch.buildUrl('lists/:listAllId/entries/:entryAllId', { listAllId: listId, entryAllId: uuid })),
      ),
    );
    const entries = answers.flatMap((answer) => (answer.status === 'fulfilled' && answer.value ? [answer.value] : []));
    const isOurs = ofEntries.some((member) => isCreation(member) && entries.some(({ uuid }) => uuid === member.identifiers.uuid));
    // visitors may not read what they have sent, and send nothing else
    return isOurs || members.every(isCreation) ? { entriesPerList: groupBy(entries, 'listId') } : null;
  }

  async function send(members: ActionObject[]) {
    const withCaptcha = members.filter(({ captcha }) => captcha);
    if (withCaptcha.length > 1) {
      console.warn('Found more actions with a captcha solution than expected.', withCaptcha.map(printable));
    }
    const captcha = withCaptcha[0]?.captcha;
    const actions = members.map(({ action, identifiers, payload, formerValues }) => ({
      action,
      identifiers,
      payload: getActionHandler(action).completePayload(getData(), identifiers, payload),
      ...(formerValues ? { formerValues } : {}),
    }));
    const headers = captcha ? { 'Tavrin-Captcha-Key': captcha.key, 'Tavrin-Captcha-Solution': captcha.solution } : undefined;
    try {
      return await tavrinFetch.post('actions', { actions }, { headers });
    } catch (error: any) {
      const lost = error?.code === TavrinErrorCodes.RESOURCE_ALREADY_EXISTS.code && (await findLostAnswer(members));
      if (!lost) throw error;
      return lost;
    }
  }

  return {
    isTransactionInProgress: (transactionId: string) => open.has(transactionId),

    beginTransaction() {
      const transactionId = createUuid();
      open.add(transactionId);
      return { transactionId };
    },

    async commitTransaction({ transactionId, waitForServerResponse }: { transactionId: string; waitForServerResponse?: boolean }) {
      assertIsOpen(transactionId);
      const change = queue.modifyQueue((held) => {
        // from here on nothing can join
        open.delete(transactionId);
        return held.map((action) => (belongsToTransaction(action, transactionId) ? { ...action, committed: true } : action));
      });
      await change.catch((error) => {
        open.add(transactionId);
        throw error;
      });
      const first = queue.getQueue().find((action) => action.transactionId === transactionId);
      const answer = waitForServerResponse && first ? queue.waitForActionResponse(first.uuid) : null;
      flushInTheBackground();
      return answer;
    },

    async rollbackTransaction({ transactionId }: { transactionId: string }) {
      assertIsOpen(transactionId);
      open.delete(transactionId);
      // members whose dispatch has come this far are in the queue by then, and later ones are refused
      await queue.whenSettled();
      const members = queue.getQueue().filter((action) => belongsToTransaction(action, transactionId));
      for (const { uuid } of members.reverse()) await dropAndRevert(uuid, new Error('Rollback'));
      flushInTheBackground();
    },

    async saveTransaction(transactionId: string) {
      const members = queue.getQueue().filter((action) => action.transactionId === transactionId);
      const timesCleared = queue.getTimesCleared();
      const wasCleared = () => queue.getTimesCleared() !== timesCleared;
      for (const member of members) queue.addToRunning(member);
      try {
        members.forEach(assertHasItsPassword);
        await increaseAttemptCounter(queue, members[0]);
        const answer = await send(members);
        if (wasCleared()) return;
        // the service has the changes: whatever fails from here on, they must not be sent again
        await handleTransactionResponse(answer).catch((error) => {
          console.error('The answer to a transaction could not be merged.', error);
        });
        await queue.modifyQueue((held) => held.filter((action) => action.transactionId !== transactionId), { evenIfNotStored: true });
      } catch (error) {
        if (wasCleared()) return;
        console.error('Actions of transaction could not be saved', error);
        await keepError(queue, members[0], error);
        throw error;
      } finally {
        for (const { uuid } of members) queue.removeFromRunning(uuid);
      }
      for (const { uuid } of members) queue.fulfil(uuid, null);
    },
  };
}

export type Transactions = ReturnType<typeof makeTransactions>;
