import { difference, differenceBy, isEqual, isNil, maxBy, omit, takeWhile } from 'lodash-es';
import { isIpAddressRefused, TavrinErrorCodes } from '../../../shared/errorCodes';
import type { EntryChange, ListEntry, Uuid } from '../../../shared/records';
import { passwordWasNotKept, revertErrors, waitsForOtherTab } from '../../../shared/sdkConstants';
import { errorOf } from '../../../shared/utils/errorOf';
import { shorten } from '../../../shared/utils/text';
import { wait } from '../../../shared/utils/wait';
import { serializeError } from '../../runtime/ports';
import { seesAllEntries } from '../../seesAllEntries';
import type {
  ActionHandler,
  ActionObject,
  ConnectionReport,
  DropOutcome,
  Identifiers,
  OptimisticStateTools,
  ResourceHandler,
  StoredStatus,
  WorkerError,
} from '../../types';
import { isHeldByOpenTransaction } from '../actionHandler';
import { isDefiniteRefusal, isUnknownKey } from '../idempotency';
import type { ActionQueue } from './actionQueue';
import { findFollowingValues, joinChanges } from './followingValues';
import { withoutOvertakenRecords } from './lateResponses';
import { completeIdentifiers } from './mergeIdentifiers';
import type { OptimisticData } from './optimisticData';
import { consolidateResourceUpdates, publishResourceUpdates } from './resourceUpdates';
import { assertHasItsPassword, printable } from './secrets';
import type { Transactions } from './transactions';

const { NOT_AVAILABLE_OFFLINE, NOT_ELIGIBLE, RESOURCE_ALREADY_EXISTS, UNKNOWN_ERROR } = TavrinErrorCodes;

const errorCodesForWhichAutomaticRetryMakesNoSense = [
  TavrinErrorCodes.API_LIMIT_EXCEEDED,
  TavrinErrorCodes.LIST_ELEMENT_DESCRIPTION_TOO_LONG,
  RESOURCE_ALREADY_EXISTS,
  TavrinErrorCodes.DEPENDENCIES_CYCLE,
  passwordWasNotKept,
].map(({ code }) => code);

/** The interval in ms at which an action checks whether the other tab has sent the one that it waits for. */
const OTHER_TAB_POLL_INTERVAL = 500;
const FAILURE_POLL_INTERVAL = 2000;
/** The pause in ms before a request is repeated that got no response, or an error of the server. */
const RETRY_PAUSE = 1000;

/** The server handles them in one transaction, during which all other requests wait. */
const MOST_SENT_TOGETHER = 100;

interface Dependencies extends Pick<OptimisticStateTools, 'inMemoryDb' | 'resourceHandlers' | 'connectionChecker' | 'tavrinFetch'> {
  queue: ActionQueue;
  optimisticData: OptimisticData;
  transactions: Pick<Transactions, 'send' | 'sendTogether' | 'mergeResponse'>;
  getActionHandler(actionName: string): ActionHandler;
  warn(warning: NonNullable<ReturnType<ActionHandler['getWarning']>>): void;
  /** `isRepeated` is set if the server may have saved the action at an earlier attempt. */
  onSaved(uuid: Uuid, response: unknown, isRepeated: boolean): void;
  /** Called if the user cannot see the entry after the change. */
  onWithheld(uuid: Uuid): void;
  /** Returns the actions of a request that still have to be sent, without values that others have changed since. */
  withoutNewerValues(members: ActionObject[]): Promise<ActionObject[]>;
  /** Adds the version of the record that an undo was compared with. */
  withVersion(action: ActionObject): ActionObject;
  /** Removes some actions of a transaction from the queue. */
  leaveOut(members: ActionObject[], error: unknown): Promise<void>;
  /** Removes the action and its transaction from the queue. */
  discard(action: ActionObject, error: unknown): Promise<void>;
}

/**
 * Returns the actions that are sent as one request: those of a transaction, or a single one. The first carries the attempts and
 * the error.
 */
export const requestOf = (action: ActionObject, queue: readonly ActionObject[]): ActionObject[] =>
  action.transactionId ? queue.filter(({ transactionId }) => transactionId === action.transactionId) : [action];

const hasTextsOfBoth = (response: unknown): response is Pick<EntryChange, 'textsOfBoth'> =>
  Boolean((response as Partial<EntryChange> | null)?.textsOfBoth);

/** Sends the queued actions to the server, ordered by priority and then by time. */
export function makeFlush(dependencies: Dependencies) {
  const { queue, optimisticData, transactions, inMemoryDb, resourceHandlers, connectionChecker, getActionHandler, warn } = dependencies;
  const { onSaved, onWithheld, withoutNewerValues, withVersion, leaveOut, discard, tavrinFetch } = dependencies;

  /** Updates an action in this SDK even if the store rejects the write: otherwise the queue would stall. */
  const note = (uuid: Uuid, changes: Partial<ActionObject>, { triggerChange = true } = {}) =>
    queue.modifyAction(uuid, changes, { triggerChange, evenIfNotStored: true });

  /** After a sign-out, late responses must not be written to the state. */
  const makeClearedTest = () => {
    const before = queue.getTimesCleared();
    return () => queue.getTimesCleared() !== before;
  };

  async function isOnlineNow(): Promise<boolean> {
    const { onLine } = await new Promise<ConnectionReport>((resolve) => {
      const end = connectionChecker.onConnectionChanged((report) => {
        end();
        resolve(report);
      });
      connectionChecker.checkConnection();
    });
    return onLine;
  }

  /** A failed request often reveals a lost connection before the connection checker notices it. */
  async function isOnlineAfter(error: unknown): Promise<boolean> {
    return errorOf(error)?.code || !connectionChecker.isOnline() ? connectionChecker.isOnline() : isOnlineNow();
  }

  /**
   * Attempts made while offline do not count towards the limit. The device may end the SDK before such a request fails, so the counter is
   * reset as soon as the connection is lost.
   */
  function forgetAttemptIfOffline(members: readonly ActionObject[]) {
    if (!members.every(({ availableOffline }) => availableOffline)) return () => {};
    const end = connectionChecker.onConnectionChanged(({ onLine }) => {
      if (onLine) return;
      end();
      void note(members[0].uuid, { attemptCount: 0 }, { triggerChange: false });
    });
    return end;
  }

  /** Gives the server time to recover. After a refusal, the user should learn of it soon. */
  async function pauseAfter(error: unknown, members: readonly ActionObject[]): Promise<void> {
    if (isDefiniteRefusal(error) || !connectionChecker.isOnline()) return;
    const end = forgetAttemptIfOffline(members);
    await wait(RETRY_PAUSE);
    end();
  }

  /**
   * Must be called while the action is still queued. The returned function notifies the pages if the response differs from what
   * they show.
   */
  function preparePublication(action: ActionObject, response: unknown) {
    const actionHandler = getActionHandler(action.action);
    const kind: ResourceHandler = resourceHandlers[actionHandler.resource];
    const identifiers = completeIdentifiers(action.identifiers, response, kind);
    let displayed: unknown;
    try {
      displayed = kind.get(optimisticData.getData(), identifiers);
    } catch (error) {
      console.error('Could not get currently displayed resource', error);
    }

    function publish() {
      const { resource, publishType, publishesAsShown } = actionHandler;
      // A change by another user may have arrived while the action was leaving the queue. It was not published because of the action.
      const isShown = () => isEqual(response, displayed) && isEqual(kind.get(optimisticData.getData(), identifiers), displayed);
      // A permanent deletion looks the same before and after the response, so it is published in any case.
      if (isNil(response) || (publishType !== 'REMOVED' && isShown())) return;
      // When a record is copied, the action identifies the original and the response identifies the copy.
      const returnedIdentifiers = completeIdentifiers({}, response, kind);
      const isAffected = optimisticData.isResourceAffectedByOptimisticUpdates({
        resource,
        identifiers: { ...identifiers, ...returnedIdentifiers },
      });
      if (isAffected && !publishesAsShown) return;
      try {
        const data = optimisticData.getData();
        actionHandler.publishServerResponseAndReturnResource({ data, identifiers, publishType, serverResponse: response });
      } catch (error) {
        console.error('The answer to a change could not be published.', printable(action), error);
      }
    }
    return { identifiers, publish };
  }

  /** Merges the responses to one action, or to several that were sent together. */
  async function mergeResponses(actions: readonly ActionObject[], responses: readonly unknown[], wasCleared: () => boolean) {
    const [action] = actions;
    const actionHandler = getActionHandler(action.action);
    const { payload } = queue.find(action.uuid) ?? action;
    const uuids = new Set(actions.map(({ uuid }) => uuid));
    // The server has saved the changes, so they must not be sent again even if the following steps fail.
    const drop = (options: Parameters<typeof queue.modifyQueue>[1]) =>
      queue.modifyQueue((held) => held.filter(({ uuid }) => !uuids.has(uuid)), { evenIfNotStored: true, ...options });
    if (responses.every(isNil) && !actionHandler.updateInMemoryDbIfValueIsNil) return drop({});

    const publications = actions.map((saved, index) => preparePublication(saved, responses[index]));
    const [{ identifiers }] = publications;
    // Until the state contains the responses, the changes stay on screen.
    await drop({ triggerChange: false, merging: actions.map((saved) => queue.find(saved.uuid) ?? saved) });
    try {
      if (wasCleared()) return;
      const isFollowed = queue
        .getShownQueue()
        .some((next) => !uuids.has(next.uuid) && next.action === action.action && next.identifiers.listId === identifiers.listId);
      const resource = actions.length > 1 ? responses : responses[0];
      const dbForResponses = withoutOvertakenRecords(inMemoryDb, resourceHandlers, { onHeld: () => queue.noteMerged(uuids) });
      await actionHandler.updateInMemoryDb({ inMemoryDb: dbForResponses, identifiers, payload, resource, isFollowed });
    } catch (error) {
      console.error('A saved change could not be merged.', printable(action), error);
      return;
    } finally {
      queue.finishMerging(uuids);
    }
    for (const { publish } of publications) publish();
    await hideWithheld(actions, responses);
  }

  async function updatePayload(uuid: Uuid, payload: unknown) {
    await note(uuid, { payload });
    publishResourceUpdates(optimisticData.getData(), consolidateResourceUpdates(optimisticData.getUpdates(uuid)), resourceHandlers);
  }

  /** Returns a lost text to the user, but not a former one that an undo would have restored. */
  function warnOf({ isUndo }: ActionObject, warning: WorkerError) {
    if (!isUndo || !warning.text) warn(warning);
  }

  function warnIfDifferent(change: ActionObject, response: unknown) {
    const { action, identifiers, payload, formerValues } = change;
    const warning = getActionHandler(action).getWarning(inMemoryDb.getData(), identifiers, payload, response, formerValues);
    if (warning) warnOf(change, warning);
  }

  /** The server keeps both versions of a paragraph that somebody else has changed in the meantime. */
  function warnOfTextsOfBoth([{ action, identifiers }]: ActionObject[], response: unknown) {
    if (!hasTextsOfBoth(response)) return;
    const { listId = 0, uuid = '' } = identifiers;
    const data = optimisticData.getData();
    const entry = resourceHandlers.LIST_ENTRY.get(data, { listId, uuid });
    const { resource } = getActionHandler(action);
    const handler: ResourceHandler = resourceHandlers[resource];
    const isNamed = Boolean(identifiers.id) || resource === 'VIEW';
    const place = isNamed ? (handler.get(data, identifiers) as { name?: string } | undefined) : undefined;
    warn({ type: 'TEXTS_OF_BOTH_WERE_KEPT', displayString: entry?.displayString ?? place?.name });
  }

  /** Members with restricted access may add entries that they cannot see. These vanish once they are saved. */
  async function hideWithheld(actions: readonly ActionObject[], responses: readonly unknown[]) {
    type Created = (ListEntry & { subentry?: ListEntry }) | null;
    const withheld = actions.flatMap(({ uuid }, index) => {
      const entries = ([responses[index]].flat() as Created[]).map((response) => response?.subentry ?? response);
      const hidden = entries.flatMap((entry) => (entry?.isWithheld ? [entry] : []));
      if (hidden.length) onWithheld(uuid);
      return hidden;
    });
    if (!withheld.length) return;
    const [{ listId, displayString }] = withheld;
    // The synchronization may have looked for hidden entries before the response was merged. The changes are saved, so they must not fail
    // if the store rejects this.
    await inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values: withheld, remove: true, evenIfNotStored: true });
    resourceHandlers.LIST_ENTRIES.publish({ identifiers: { listId }, publishType: 'REMOVED', resource: withheld });
    warn({ type: 'ADDED_ENTRIES_ARE_WITHHELD', displayString, count: withheld.length });
  }

  /** Returns the warning for changes after which the user can no longer see the entries. Call it while these are still there. */
  function findWithheldByChange(members: readonly ActionObject[], response: unknown) {
    const { withheldUuids = [] } = (response as Partial<EntryChange> | null) ?? {};
    const changes = members.filter((member) => withheldUuids.includes(member.identifiers.uuid ?? ''));
    for (const { uuid } of changes) onWithheld(uuid);
    const [uuid] = withheldUuids;
    // one action can change many entries without naming them
    const { listId } = (changes[0] ?? members[0]).identifiers;
    if (!uuid || !listId) return null;
    const entry = resourceHandlers.LIST_ENTRY.get(optimisticData.getData(), { listId, uuid });
    return { type: 'CHANGED_ENTRIES_ARE_WITHHELD', displayString: entry?.displayString, count: withheldUuids.length } as const;
  }

  /** Sends the request, or with `isLookUp` only fetches the response that the server has for it, and merges that response. */
  async function exchange(members: ActionObject[], { isLookUp = false } = {}): Promise<void> {
    const [action] = members;
    const wasCleared = makeClearedTest();
    const isRepeated = isLookUp || action.status === 'inDoubt';
    if (action.transactionId) {
      const response = await transactions.send(members, { isLookUp });
      if (!wasCleared()) {
        for (const { uuid } of members) onSaved(uuid, response, isRepeated);
        const withheld = findWithheldByChange(members, response);
        await transactions.mergeResponse(members, response);
        if (withheld) warn(withheld);
        for (const member of members) warnIfDifferent(member, response);
        warnOfTextsOfBoth(members, response);
      }
      for (const { uuid } of members) queue.fulfil(uuid, null);
      return;
    }
    const save = getActionHandler(action.action)[isLookUp ? 'lookUpResponse' : 'save'];
    const keepPayload = (payload: unknown) => updatePayload(action.uuid, payload);
    const response = await save(optimisticData.getData(), action.identifiers, action.payload, keepPayload, action);
    if (wasCleared()) return;
    onSaved(action.uuid, response, isRepeated);
    const withheld = findWithheldByChange(members, response);
    // the response to a change of a list or workspace is its record, to which the texts do not belong
    await mergeResponses([action], [hasTextsOfBoth(response) ? omit(response, 'textsOfBoth') : response], wasCleared);
    if (withheld) warn(withheld);
    warnIfDifferent(action, response);
    warnOfTextsOfBoth(members, response);
    queue.fulfil(action.uuid, response);
  }

  /** Checks whether the server has applied a request whose response was lost. If so, the request leaves the queue. */
  async function resolveDoubt(action: ActionObject): Promise<DropOutcome> {
    const members = requestOf(queue.find(action.uuid) ?? action, queue.getQueue());
    if (members[0]?.status !== 'inDoubt') return 'notSaved';
    try {
      await exchange(members, { isLookUp: true });
      return 'saved';
    } catch (error) {
      return isUnknownKey(error) ? 'notSaved' : 'unknown';
    }
  }

  /**
   * Returns the actions that still have to be sent, or null if the server has them already: an undo whose response was lost
   * would mistake its own values for newer ones by others.
   */
  async function findWhatIsLeft(members: ActionObject[]): Promise<ActionObject[] | null> {
    if (!members.some(({ ownValues }) => ownValues)) return members;
    const outcome = await resolveDoubt(members[0]);
    if (outcome === 'saved') return null;
    return outcome === 'unknown' ? members : withoutNewerValues(members);
  }

  async function attempt(members: ActionObject[]): Promise<void> {
    const [action] = members;
    const { uuid, transactionId, attemptCount } = action;
    if (!transactionId && getActionHandler(action.action).isActionObsolete({ actionObject: action, queue: queue.getQueue() })) {
      await queue.dropAction(uuid, { evenIfNotStored: true });
      queue.fulfil(uuid, null);
      return;
    }

    // Older changes wait until the SDK notices the connection. An action that cannot wait must not overtake them if the connection has
    // already returned, or returns shortly after the check. Nothing is sent without a connection, because a request that fails could have
    // reached the server.
    if (!connectionChecker.isOnline()) {
      const isOnline = await isOnlineNow();
      if (!isOnline && !members.every(({ availableOffline }) => availableOffline)) await fail(action, NOT_AVAILABLE_OFFLINE);
      if (!isOnline || queue.getQueue()[0]?.uuid !== uuid) return;
    }

    const wasCleared = makeClearedTest();
    let sent = members;
    let isConditional = false;
    let isFollowed = false;
    try {
      members.forEach(assertHasItsPassword);
      const free = await findWhatIsLeft(members);
      if (wasCleared() || !free) return;
      if (free.length === 0) return await discard(action, new Error(revertErrors.isOvertaken));
      const overtaken = differenceBy(members, free, 'uuid');
      if (overtaken.length > 0) await leaveOut(overtaken, new Error(revertErrors.isOvertaken));
      for (const changed of difference(free, members)) await updatePayload(changed.uuid, changed.payload);
      sent = free;
      await note(free[0].uuid, { attemptCount: (attemptCount ?? 0) + 1, status: 'inDoubt' }, { triggerChange: false });
      isFollowed = findFollowing(action).length > 0;
      const versioned = free.map((change) => ({ ...withVersion(change), isFollowed }));
      isConditional = versioned.some(({ unchangedSince }) => unchangedSince);
      const end = forgetAttemptIfOffline(free);
      await exchange(versioned).finally(end);
    } catch (error) {
      if (wasCleared()) return;
      if (isIpAddressRefused(error) && !action.waitForServerResponse) return holdBack(sent);
      if (isFollowed && errorOf(error)?.code === NOT_ELIGIBLE.code) return joinNext(action);
      // Another user was faster. Compare the undo with the current version on the server, and send it again without the condition.
      if (isConditional && isDefiniteRefusal(error)) return void (await note(sent[0].uuid, { attemptCount: 0, status: 'refused' }));
      await recover(sent, error);
    }
  }

  /**
   * The lists that an organization closes to the present IP address. Their changes wait, in their order, until the user is at an allowed
   * one, while those to other lists are sent.
   */
  const closed = new Set<number | Uuid>();
  const placeOf = ({ list, uuid }: ActionObject) => list?.id ?? uuid;
  let isUserTold = false;

  async function holdBack(actions: readonly ActionObject[]): Promise<void> {
    for (const action of actions) closed.add(placeOf(action));
    const uuids = new Set(actions.map(({ uuid }) => uuid));
    await queue.modifyQueue(
      (held) => held.map((action) => (uuids.has(action.uuid) ? { ...action, status: 'stored', attemptCount: 0 } : action)),
      { triggerChange: false, evenIfNotStored: true },
    );
    if (!isUserTold) warn({ type: 'CHANGES_WAIT_FOR_IP_ADDRESS' });
    isUserTold = true;
  }

  /** Returns the values that wait for a change of the same entry after which the user might not see it. */
  const findFollowing = (action: ActionObject): ActionObject[] =>
    seesAllEntries(inMemoryDb.getData(), action.identifiers.listId ?? 0)
      ? []
      : findFollowingValues(queue.getQueue(), action).filter(({ uuid }) => !queue.getWorkOn(uuid));

  /** After a change that hides the entry from the user, the server would refuse the next one. So both are sent as one. */
  async function joinNext(action: ActionObject): Promise<void> {
    const [next] = findFollowing(action);
    await queue.whileAtWork(next ? [next] : [], 'sending', () =>
      queue.modifyQueue((held) => joinChanges(held, action, next), { evenIfNotStored: true }),
    );
    if (next) queue.fulfil(next.uuid, null);
  }

  /** Returns the action and the following ones that can be sent in the same request. None of them was sent before. */
  function withFollowing(first: ActionObject): ActionObject[] {
    const canJoin = (action: ActionObject) =>
      action.action === first.action &&
      action.identifiers.listId === first.identifiers.listId &&
      action.priority === first.priority &&
      action.status === 'stored' &&
      !(action.transactionId || action.dependentOnTransactionId || action.captcha || action.error) &&
      findFollowing(action).length === 0;
    // Visitors may only use this request to submit a form.
    if (!getActionHandler(first.action).isSentWithOthers || !canJoin(first) || !inMemoryDb.getData().currentUser) return [first];
    const start = queue.getQueue().indexOf(first);
    return takeWhile(queue.getQueue().slice(start, start + MOST_SENT_TOGETHER), canJoin);
  }

  /**
   * The server applies all actions or none. If it refuses them, each is sent separately, and only those that are refused again have
   * failed.
   */
  async function attemptTogether(actions: ActionObject[]): Promise<void> {
    const wasCleared = makeClearedTest();
    const uuids = new Set(actions.map(({ uuid }) => uuid));
    const noteAll = (status: StoredStatus) =>
      queue.modifyQueue((held) => held.map((action) => (uuids.has(action.uuid) ? { ...action, status } : action)), {
        triggerChange: false,
        evenIfNotStored: true,
      });
    await noteAll('inDoubt');
    let responses: unknown[];
    try {
      responses = await transactions.sendTogether(actions);
    } catch (error) {
      if (!wasCleared() && isIpAddressRefused(error)) return holdBack(actions);
      if (!wasCleared() && isDefiniteRefusal(error)) await noteAll('refused');
      return pauseAfter(error, actions);
    }
    if (wasCleared()) return;
    await mergeResponses(actions, responses, wasCleared);
    for (const [index, { uuid }] of actions.entries()) queue.fulfil(uuid, responses[index]);
  }

  /** `members` are the actions before the failed attempt. */
  async function recover(members: ActionObject[], error: unknown): Promise<void> {
    const [action] = members;
    const { uuid, transactionId, retryCount = 0 } = action;
    const { createsIdentifiedResource, resource } = getActionHandler(action.action);
    // A server that ignores idempotency keys responds like this if an earlier attempt has created the record.
    if (
      errorOf(error)?.code === RESOURCE_ALREADY_EXISTS.code &&
      action.status === 'inDoubt' &&
      createsIdentifiedResource &&
      !transactionId
    ) {
      await queue.dropAction(uuid, { evenIfNotStored: true });
      const handler: ResourceHandler = resourceHandlers[resource];
      queue.fulfil(uuid, handler.get(inMemoryDb.getData(), action.identifiers) ?? null);
      return;
    }
    if (isDefiniteRefusal(error)) await note(uuid, { status: 'refused' }, { triggerChange: false });

    let reported = error ?? UNKNOWN_ERROR;
    const isOnline = await isOnlineAfter(error);
    if (!isOnline && members.every(({ availableOffline }) => availableOffline)) {
      // Attempts made while offline do not count towards the retry limit, and the user is not asked.
      await note(uuid, { attemptCount: 0 }, { triggerChange: false });
      return;
    }
    if (!isOnline) reported = NOT_AVAILABLE_OFFLINE;

    const makesSense = !errorCodesForWhichAutomaticRetryMakesNoSense.includes(errorOf(error)?.code ?? '');
    // Callers that handle errors deal with refusals, not with a lost request or a server that is just restarting.
    const isLeftToCaller = action.manualErrorHandling && isDefiniteRefusal(error);
    if (!transactionId && !isLeftToCaller && retryCount < 1 && makesSense) {
      await note(uuid, { retryCount: retryCount + 1 });
      await pauseAfter(error, members);
      const held = queue.find(uuid);
      if (held) await attempt([held]);
      return;
    }
    if (transactionId) console.error('Actions of transaction could not be saved', error);
    await fail(action, reported);
  }

  /** The titles of entries with queued changes. A synchronization may remove an entry before its changes are refused. */
  const titles = new Map<Uuid | undefined, string | undefined>();
  const entryOf = ({ identifiers }: ActionObject) => identifiers.listEntryUuid ?? identifiers.uuid;

  function noteTitles() {
    if (queue.isQueueEmpty()) titles.clear();
    for (const action of queue.getQueue()) {
      const [{ listId }, uuid] = [action.identifiers, entryOf(action)];
      const entry =
        listId && uuid && !titles.has(uuid) ? resourceHandlers.LIST_ENTRY.get(optimisticData.getData(), { listId, uuid }) : null;
      if (entry) titles.set(uuid, shorten(entry.displayString, 100));
    }
  }

  /** If the whole list is gone, its page offers the texts itself, and the user may get it back. */
  const hasList = ({ listId }: Identifiers): Promise<boolean> =>
    tavrinFetch.get(tavrinFetch.buildUrl('lists/:listAllId', { listAllId: listId })).then(
      () => true,
      () => false,
    );

  /**
   * A block that was joined with another one may have been deleted by somebody else. Returns true if the transaction can be sent again,
   * without such removals.
   */
  async function leaveOutWhatIsDone(members: ActionObject[], error: unknown): Promise<boolean> {
    if (members.length < 2) return false;
    const wasCleared = makeClearedTest();
    const areDone = await Promise.all(members.map(({ action, identifiers }) => getActionHandler(action).isAlreadyDone(identifiers, error)));
    const done = members.filter((_member, index) => areDone[index]);
    if (wasCleared() || done.length === 0 || done.length === members.length) return false;
    await leaveOut(done, error);
    return true;
  }

  /** Tells the user that a change has failed, but only if the server does not have it. */
  async function fail(action: ActionObject, error: unknown): Promise<void> {
    if (connectionChecker.isOnline() && (await resolveDoubt(action)) === 'saved') return;
    const held = queue.find(action.uuid);
    if (!held) return;
    const wasCleared = makeClearedTest();
    const members = requestOf(held, queue.getQueue());
    if (await leaveOutWhatIsDone(members, error)) return;
    const warnings = members.flatMap(
      ({ action: name, identifiers, payload, formerValues }) =>
        getActionHandler(name).getWarningOfRefusal(inMemoryDb.getData(), identifiers, payload, error, formerValues) ?? [],
    );
    const canWarn = warnings.length === members.length && (await hasList(held.identifiers));
    if (wasCleared()) return;
    if (canWarn) {
      const named = warnings.map((warning, index) => ({
        ...warning,
        displayString: warning.displayString ?? titles.get(entryOf(members[index])),
      }));
      // if this empties the queue, the titles are cleared
      await discard(action, error);
      for (const [index, warning] of named.entries()) warnOf(members[index], warning);
    } else if (action.failSilently && !action.transactionId) await discard(action, error);
    else await note(action.uuid, { error: serializeError(error) });
  }

  function pickNext(): ActionObject[] | undefined {
    const all = queue.getQueue();
    const isOffline = !connectionChecker.isOnline();
    const carriers = new Map<string | undefined, ActionObject>();
    const candidates = all.filter((action) => {
      const { transactionId } = action;
      if (transactionId && !carriers.has(transactionId)) carriers.set(transactionId, action);
      const { error, manualErrorHandling } = carriers.get(transactionId) ?? action;
      const isWaiting = (isOffline && action.availableOffline) || closed.has(placeOf(action)) || isHeldByOpenTransaction(action);
      return !isWaiting && !(error && manualErrorHandling);
    });
    // `maxBy` returns the first of several equal ones
    const next = maxBy(candidates, 'priority');
    // If an action is already running, the flush that runs it continues with the next one.
    if (!next || queue.isBeingSent(next.uuid) || queue.isAnySentWithPriority(next.priority)) return undefined;
    return requestOf(next, all);
  }

  /** The user has to decide in the other tab. After that, this change can be sent. */
  async function goOnWhenOtherTabHas(uuid: Uuid): Promise<void> {
    for (;;) {
      await wait(FAILURE_POLL_INTERVAL);
      const held = queue.find(uuid);
      if (held?.error?.code !== waitsForOtherTab.code) return;
      await queue.takeOver();
      if (queue.findEarlierOfOtherTab(requestOf(held, queue.getQueue()))?.error) continue;
      await note(uuid, { error: null });
      return tryToFlushQueue();
    }
  }

  /** With one SDK per tab, an older change of the same record must be sent first. Otherwise it would overwrite this one. */
  async function waitForOtherTab(members: ActionObject[]): Promise<void> {
    await queue.takeOver();
    const earlier = queue.findEarlierOfOtherTab(members);
    if (!earlier) return;
    // the other tab waits for its user, who may never return to it
    if (!earlier.error) return wait(OTHER_TAB_POLL_INTERVAL);
    await note(members[0].uuid, { error: waitsForOtherTab });
    goOnWhenOtherTabHas(members[0].uuid).catch((error) => console.error('A change still waits for another tab.', error));
  }

  let isWaitingForOtherTab = false;

  async function tryToFlushQueue(): Promise<void> {
    closed.clear();
    noteTitles();
    if (queue.isQueueEmpty()) isUserTold = false;
    for (let members = pickNext(); members && !members[0].error; members = pickNext()) {
      const request = members.length === 1 ? withFollowing(members[0]) : members;
      if (queue.findEarlierOfOtherTab(request)) {
        if (isWaitingForOtherTab) return;
        isWaitingForOtherTab = true;
        await waitForOtherTab(request).finally(() => {
          isWaitingForOtherTab = false;
        });
        continue;
      }
      await queue.whileAtWork(request, 'sending', () => {
        if (request.length > members!.length) return attemptTogether(request);
        return request[0].attemptCount > 1 ? fail(request[0], new Error('Too many attempts without manual retry.')) : attempt(request);
      });
    }
  }

  return {
    resolveDoubt,
    tryToFlushQueueInTheBackground() {
      tryToFlushQueue().catch((error) => console.error('The queue could not be sent.', error));
    },

    /**
     * Retries actions that failed because there was no connection. If their callers handle errors, such as uploads, also those that failed
     * because of the server. A dialog asks about the others.
     */
    async clearOfflineErrors() {
      const hasFailedOffline = ({ error, manualErrorHandling, status }: ActionObject) =>
        error && (error.code === NOT_AVAILABLE_OFFLINE.code || (manualErrorHandling && status === 'inDoubt'));
      if (queue.isQueueEmpty()) return;
      await queue.modifyQueue(
        (held) => held.map((action) => (hasFailedOffline(action) ? { ...action, error: null, attemptCount: 0 } : action)),
        { evenIfNotStored: true },
      );
    },
  };
}
export type Flush = ReturnType<typeof makeFlush>;
