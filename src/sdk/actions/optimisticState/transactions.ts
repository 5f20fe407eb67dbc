import { groupBy, keyBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { ListEntry, TransactionResponse } from '../../../shared/records';
import { errorOf } from '../../../shared/utils/errorOf';
import type { ActionHandler, ActionObject, GeneralHandler, MergeHandlers, OptimisticStateTools, ResourceUpdate } from '../../types';
import { withIdempotencyKey } from '../idempotency';
import type { ActionQueue } from './actionQueue';
import type { OptimisticData } from './optimisticData';
import { publishResourceUpdates } from './resourceUpdates';
import { printable } from './secrets';

interface Dependencies extends Pick<OptimisticStateTools, 'inMemoryDb' | 'resourceHandlers' | 'tavrinFetch'> {
  queue: ActionQueue;
  mergeHandlers: Pick<MergeHandlers, 'onListEntriesArrived' | 'onListsArrived'>;
  optimisticData: OptimisticData;
  getActionHandler(actionName: string): ActionHandler;
  /** Removes the actions from the queue permanently. */
  discard(actions: ActionObject[], error: unknown): Promise<void>;
  flushInTheBackground(): void;
}

/** Includes members and dependents. */
const belongsToTransaction = ({ transactionId, dependentOnTransactionId }: ActionObject, id: string) =>
  transactionId === id || dependentOnTransactionId === id;

/** Returns the actions that must leave the queue together: a committed transaction with its dependents, or the action alone. */
export function goesWith(action: ActionObject, queue: readonly ActionObject[]): ActionObject[] {
  const { transactionId, committed } = action;
  return transactionId && committed ? queue.filter((other) => belongsToTransaction(other, transactionId)) : [action];
}

/** Groups changes that the server applies together or not at all. Until the commit they are shown, but neither stored nor sent. */
export function makeTransactions(dependencies: Dependencies) {
  const {
    queue,
    mergeHandlers,
    inMemoryDb,
    resourceHandlers,
    tavrinFetch,
    optimisticData,
    getActionHandler,
    discard,
    flushInTheBackground,
  } = dependencies;
  const LIST_ENTRY: GeneralHandler<'LIST_ENTRY'> = resourceHandlers.LIST_ENTRY;
  const open = new Set<string>();

  function assertIsOpen(transactionId: string) {
    if (!open.has(transactionId)) throw new Error(`Transaction not in progress ${transactionId}.`);
  }

  /** The response contains everything that the members changed, also in other lists. */
  async function handleTransactionResponse(response: TransactionResponse | null | undefined) {
    const { entriesPerList, lists, currentUser } = response ?? {};
    const storeCurrentUser = async () => {
      await inMemoryDb.update('CURRENT_USER', {}, currentUser ?? null);
      resourceHandlers.CURRENT_USER.publish({ identifiers: {}, publishType: 'CHANGED', resource: currentUser });
    };
    await Promise.all([
      ...Object.entries(entriesPerList ?? {}).map(
        ([listId, listEntries]) =>
          listEntries && mergeHandlers.onListEntriesArrived({ listId: Number(listId), listEntries, evenIfNotStored: true }),
      ),
      lists?.length && mergeHandlers.onListsArrived({ lists }),
      currentUser && storeCurrentUser(),
    ]);
  }

  /**
   * For servers that ignore idempotency keys and refuse a record that already exists. The server applies all members or none. So if
   * it has one of our entries, an earlier attempt was successful and only its response was lost.
   */
  async function findLostResponse(members: ActionObject[]) {
    const isCreation = ({ action }: ActionObject) => getActionHandler(action).createsIdentifiedResource;
    const ofEntries = members.filter(({ resource, identifiers }) => resource === 'LIST_ENTRY' && identifiers.uuid);
    const results = await Promise.allSettled(
      ofEntries.map(({ identifiers: { listId, uuid } }) =>
        tavrinFetch.get<ListEntry>(tavrinFetch.buildUrl('lists/:listAllId/entries/:entryAllId', { listAllId: listId, entryAllId: uuid })),
      ),
    );
    const entries = results.flatMap((result) => (result.status === 'fulfilled' && result.value ? [result.value] : []));
    const isOurs = ofEntries.some((member) => isCreation(member) && entries.some(({ uuid }) => uuid === member.identifiers.uuid));
    // visitors may not read what they have sent, and they only send new entries
    return isOurs || members.every(isCreation) ? { entriesPerList: groupBy(entries, 'listId') } : null;
  }

  const toMembers = (actions: readonly ActionObject[]) =>
    actions.map(({ action, identifiers, payload, formerValues, unchangedSince, list }) => ({
      action,
      identifiers,
      payload: getActionHandler(action).completePayload(optimisticData.getData(), identifiers, payload),
      ...(formerValues ? { formerValues } : {}),
      ...(unchangedSince ? { unchangedSince } : {}),
      ...(list ? { listUuid: list.uuid } : {}),
    }));

  /** Sends several changes of a list in one request, without a transaction. Returns the record of each change. */
  async function sendTogether(actions: readonly ActionObject[]): Promise<unknown[]> {
    const client = withIdempotencyKey(tavrinFetch, { key: createUuid() });
    // Other changed entries arrive by push: adding an entry at the top can change the whole list.
    const result = await client.post<TransactionResponse | null>(
      'actions',
      { actions: toMembers(actions).map((member, index) => ({ ...member, uuid: actions[index].uuid })) },
      { query: { include: 'made' } },
    );
    const entries = keyBy(result?.entriesPerList?.[actions[0].identifiers.listId ?? 0], 'uuid');
    return actions.map(({ identifiers }) => entries[identifiers.uuid ?? '']);
  }

  async function send(members: ActionObject[], { isLookUp }: { isLookUp: boolean }) {
    const withCaptcha = members.filter(({ captcha }) => captcha);
    if (withCaptcha.length > 1) {
      console.warn('Found more actions with a captcha solution than expected.', withCaptcha.map(printable));
    }
    const captcha = withCaptcha[0]?.captcha;
    const headers = captcha ? { 'Tavrin-Captcha-Key': captcha.key, 'Tavrin-Captcha-Solution': captcha.solution } : undefined;
    try {
      const { transactionId, undone, timestamp } = members[0];
      const client = withIdempotencyKey(tavrinFetch, { key: transactionId as string, undone, timestamp, isLookUp });
      return await client.post('actions', { actions: toMembers(members) }, { headers });
    } catch (error) {
      const isRepeat = members[0].status === 'inDoubt' && errorOf(error)?.code === TavrinErrorCodes.RESOURCE_ALREADY_EXISTS.code;
      const lost = isRepeat && (await findLostResponse(members));
      if (!lost) throw error;
      return lost;
    }
  }

  return {
    isTransactionInProgress: (transactionId: string) => open.has(transactionId),

    beginTransaction(transactionId: string = createUuid()) {
      open.add(transactionId);
      return { transactionId };
    },

    async commitTransaction({ transactionId, waitForServerResponse }: { transactionId: string; waitForServerResponse?: boolean }) {
      assertIsOpen(transactionId);
      // from here on, no action can join the transaction
      open.delete(transactionId);
      const change = queue.accept((held) =>
        held.map((action) => (belongsToTransaction(action, transactionId) ? { ...action, committed: true } : action)),
      );
      await change.catch((error) => {
        open.add(transactionId);
        throw error;
      });
      const first = queue.getQueue().find((action) => action.transactionId === transactionId);
      const result = first && (waitForServerResponse ? queue.waitForActionResponse(first.uuid) : queue.whenSafe(first.uuid));
      flushInTheBackground();
      await result;
      return null;
    },

    async rollbackTransaction({ transactionId }: { transactionId: string }) {
      assertIsOpen(transactionId);
      open.delete(transactionId);
      // Actions that were dispatched by now are in the queue after this, and later ones are refused.
      await queue.whenSettled();
      const members = queue.getQueue().filter((action) => belongsToTransaction(action, transactionId));
      await discard(members, new Error('Rollback'));
    },

    send,
    sendTogether,

    /** The server has saved the changes, so they must not be sent again even if this fails. */
    async mergeResponse(members: ActionObject[], response: unknown) {
      await handleTransactionResponse(response as TransactionResponse | null).catch((error) =>
        console.error('The answer to a transaction could not be merged.', error),
      );
      const sent = new Set(members.map(({ uuid }) => uuid));
      const changedEntries = [...sent]
        .flatMap((uuid) => optimisticData.getUpdates(uuid))
        .filter(({ resource, publishType, renumbered }) => (resource === 'LIST_ENTRY' && publishType !== 'ADDED') || renumbered)
        // the server may have kept an entry that an undo has removed
        .map((update) => (update.publishType === 'REMOVED' ? { ...update, publishType: 'CHANGED' as const } : update));
      await queue.modifyQueue((held) => held.filter(({ uuid }) => !sent.has(uuid)), { evenIfNotStored: true });
      // Until now, the members were applied on top of their own results, so that a comment was counted twice, for example.
      const data = optimisticData.getData();
      const isLive = ({ identifiers, renumbered }: ResourceUpdate) => renumbered || !LIST_ENTRY.get(data, identifiers)?.deprecated_at;
      publishResourceUpdates(data, changedEntries.filter(isLive), resourceHandlers);
    },
  };
}

export type Transactions = ReturnType<typeof makeTransactions>;
