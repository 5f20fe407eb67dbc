import { isPlainObject } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { revertErrors, tavrinSDKConstants } from '../../shared/sdkConstants';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { errorOf } from '../../shared/utils/errorOf';
import { wait } from '../../shared/utils/wait';
import type { LocalChange, RevertedChange, SentAction, TavrinStore, Transaction, WorkerError } from '../contracts';
import { type Channel, withoutSecrets } from './channel';
import type { UnconfirmedChanges } from './unconfirmedChanges';

interface UndoContext {
  restore: () => void;
}

interface UndoStackEntry {
  uuid: string;
  /** The screen on which the change was made. */
  context: UndoContext | null;
  change?: RevertedChange;
  transactionId?: string;
  step?: string;
  local?: LocalChange;
}

/**
 * Result of a revert in the SDK: the actions to remove from one stack, and those to add to the other one so that it can be reverted
 * again.
 */
interface Reverted {
  removeFromSourceStack: string[];
  addToTargetStack: string[];
  hasWaited?: boolean;
}

const undoLimit = 1000;
/** The time in ms after which users press the keys again, because they see no effect. */
const SLOW = 1000;

/**
 * The time in ms that an undo waits until the SDK has stored the latest changes. After that it reverts an older change, which the user does
 * not mean.
 */
const PATIENCE = 10_000;
/** The same for uploads, which may take minutes. */
const PATIENCE_FOR_UPLOADS = 1000;

/** Whether the error means that a change can never be undone, so that it leaves the stack. */
const hasNoWayBack = (error: unknown) =>
  errorOf(error)?.code === TavrinErrorCodes.NOT_FOUND.code ||
  [revertErrors.hasNoUndo, revertErrors.isUnknown, revertErrors.isOvertaken].some(
    (message) => message === (error as Error | undefined)?.message,
  );

/** Copies the value and all files in it, because the SDK may read the files long after the page has released them. */
async function withOwnFiles(value: unknown): Promise<unknown> {
  if (value instanceof File) {
    return new File([await value.arrayBuffer()], value.name, { type: value.type, lastModified: value.lastModified });
  }
  if (Array.isArray(value)) return Promise.all(value.map(withOwnFiles));
  if (!isPlainObject(value)) return value;
  const entries = Object.entries(value as object).map(async ([key, inner]) => [key, await withOwnFiles(inner)] as const);
  return Object.fromEntries(await Promise.all(entries));
}

interface Options {
  $q: angular.IQService;
  ask: Channel['ask'];
  isMobileApp: boolean;
  commands: Pick<TavrinStore, 'revertAction' | 'beginTransaction' | 'commitTransaction' | 'rollbackTransaction'>;
  reportWorkerError: (error: WorkerError) => void;
  unconfirmed: Omit<UnconfirmedChanges, 'handOverLeft' | 'withOwnChanges'>;
  hasSessionEnded(): boolean;
}

type DispatchMembers = Pick<
  TavrinStore,
  | 'dispatch'
  | 'undo'
  | 'onRevert'
  | 'prepareUndo'
  | 'redo'
  | 'addRedo'
  | 'addUndo'
  | 'setUndoContext'
  | 'debugActions'
  | 'runInTransaction'
  | 'useOrCreateTransaction'
>;

/** Sends all changes to the SDK, and handles undo and redo. */
export function makeDispatch({
  $q,
  ask,
  isMobileApp,
  commands,
  reportWorkerError,
  unconfirmed,
  hasSessionEnded,
}: Options): DispatchMembers {
  const stacks: Record<'undo' | 'redo', UndoStackEntry[]> = { undo: [], redo: [] };
  let currentContext: UndoContext | null = null;
  /** The latest undo or redo. The next one waits for it, because it decides what the next one reverts. */
  let latestRevert: angular.IPromise<unknown> = $q.resolve();
  let revertsInProgress = 0;
  /** Whether the user has waited for the server during the latest revert. */
  let wasSlow = false;
  /** Counts the changes of the user, with each transaction as one. */
  let changeCount = 0;
  /** Whether a redo is repeating a change, which is then no new change of the user. */
  let isRepeating = false;
  /** Changes that are already visible, but not yet stored by the SDK. */
  const onTheWay = new Set<angular.IPromise<unknown>>();
  const reverts = ChangeCallbackMixin<RevertedChange>();

  function holdUndoUntil(change: angular.IPromise<unknown>) {
    const settled: angular.IPromise<unknown> = change.catch(() => {}).finally(() => onTheWay.delete(settled));
    onTheWay.add(settled);
  }

  /** Sends synchronously if possible, because a page that is being closed cannot send later. */
  function send(action: SentAction): angular.IPromise<never> {
    const post = (params: SentAction) => ask({ type: 'dispatchRequest', params });
    if (isMobileApp || !(action.action in tavrinSDKConstants.actionPayloadMayContainFiles)) return post(action);
    return $q.resolve(withOwnFiles(action.payload)).then((payload) => post({ ...action, payload }));
  }

  function restore(context: UndoContext | null) {
    if (!context || context === currentContext) return;
    context.restore();
    currentContext = context;
  }

  /** Returns the next change that is undone together with this one. */
  const findNextOfStep = (source: 'undo' | 'redo', entry: UndoStackEntry) =>
    entry.step && !stacks[source].includes(entry) ? stacks[source].findLast(({ step }) => step === entry.step) : undefined;

  function revertEntry(source: 'undo' | 'redo', target: 'undo' | 'redo', entry = stacks[source].at(-1)): angular.IPromise<null> {
    if (!entry) return $q.reject(new Error(source === 'undo' ? revertErrors.nothingToUndo : revertErrors.nothingToRedo));
    const { local } = entry;
    if (local) {
      stacks[source] = stacks[source].filter((other) => other !== entry);
      if (source === 'undo' && !local.undo?.()) return revertEntry(source, target);
      restore(entry.context);
      isRepeating = true;
      return $q
        .resolve()
        .then(() => source === 'redo' && local.redo())
        .finally(() => {
          isRepeating = false;
        })
        .then(() => {
          if (entry.change) reverts.triggerChange(entry.change);
          if (local.undo) stacks[target] = [...stacks[target], entry];
          return null;
        });
    }
    if (entry.change) reverts.triggerChange(entry.change);
    const startedAt = Date.now();
    return (commands.revertAction({ uuid: entry.uuid }) as angular.IPromise<Reverted>).then(
      ({ removeFromSourceStack, addToTargetStack, hasWaited = false }) => {
        wasSlow = hasWaited && Date.now() - startedAt > SLOW;
        stacks[source] = stacks[source].filter(({ uuid }) => !removeFromSourceStack.includes(uuid));
        const { context, change, step } = entry;
        stacks[target] = [...stacks[target], ...addToTargetStack.map((uuid) => ({ uuid, context, change, step }))];
        restore(context);
        const next = findNextOfStep(source, entry);
        return next ? revertEntry(source, target, next) : null;
      },
      (error) => {
        if (hasNoWayBack(error)) {
          // the user is notified once, and the next undo reverts an older change
          const { uuid, transactionId } = entry;
          stacks[source] = stacks[source].filter(
            (other) => other.uuid !== uuid && !(transactionId && other.transactionId === transactionId),
          );
          const next = findNextOfStep(source, entry);
          if (next) return revertEntry(source, target, next).finally(() => $q.reject(error));
        } else console.error(error);
        return $q.reject(error);
      },
    ) as angular.IPromise<null>;
  }

  const pendingStored = () => (onTheWay.size ? $q.race<unknown>([$q.all([...onTheWay]), wait(PATIENCE)]) : $q.resolve<unknown>(null));

  function revert(source: 'undo' | 'redo', target: 'undo' | 'redo', entry?: UndoStackEntry): angular.IPromise<null> {
    const changesBefore = changeCount;
    const hasToWait = revertsInProgress > 0;
    revertsInProgress += 1;
    const reverted = latestRevert
      .then(() => {
        // the user has not seen the result of the previous undo yet, and does not mean a change made since
        if (hasToWait && changeCount !== changesBefore) return $q.reject(new Error(revertErrors.isBusy));
        if (hasToWait && wasSlow && !entry) return $q.reject(new Error(revertErrors.isRepeated));
        wasSlow = false;
        return pendingStored();
      })
      // the previous undo may have reverted the same change
      .then(() => (entry && !stacks[source].includes(entry) ? null : revertEntry(source, target, entry)))
      .finally(() => {
        revertsInProgress -= 1;
      }) as angular.IPromise<null>;
    latestRevert = reverted.catch(() => {});
    return reverted;
  }

  function pushUndo(entry: Omit<UndoStackEntry, 'context'>) {
    stacks.undo = [...stacks.undo, { ...entry, context: currentContext }].slice(-undoLimit);
    stacks.redo = [];
  }

  const members: DispatchMembers = {
    dispatch(actionParams, options = {}) {
      if (!actionParams) {
        const error = new Error('Dispatch: actionParams is required.');
        console.error(error);
        return $q.reject(error);
      }
      const { addToUndoStack = true, undoStep, ...actionOptions } = options ?? {};
      const { action, identifiers, payload } = actionParams;
      const part = addToUndoStack ? {} : { isPart: true };
      const actionObject: SentAction = { ...actionOptions, ...part, action, identifiers, payload, uuid: createUuid() };

      if (addToUndoStack && !actionObject.transactionId && !isRepeating) changeCount += 1;
      unconfirmed.add(actionObject);
      // the page is about to be left, and the user's next page passes the change to the SDK
      if (hasSessionEnded()) return $q(() => {});
      const response = send(actionObject)
        .finally(() => unconfirmed.onResponse(actionObject))
        .then(
          (result) => {
            if (addToUndoStack) {
              const { uuid, transactionId } = actionObject;
              // the values may be large
              const change = { action, identifiers, keys: Object.keys(payload ?? {}) };
              pushUndo({ uuid, transactionId, step: undoStep, change });
            }
            return result;
          },
          (error) => {
            console.error('Could not dispatch the following action:', withoutSecrets(actionObject));
            if (error?.stack) console.error(error.stack);
            if (error?.name === 'InvalidStateError') {
              reportWorkerError({ ...error, type: tavrinSDKConstants.workerErrors.INDEXED_DB_INVALID_STATE });
            }
            // the dialog for failed changes tells the user, so callers need not handle it
            if (error?.code && !actionOptions.failSilently && !actionOptions.manualErrorHandling) error.isReported = true;
            return $q.reject(error);
          },
        );
      if (addToUndoStack && !actionObject.waitForServerResponse) {
        const mayUpload = action in tavrinSDKConstants.actionPayloadMayContainFiles;
        holdUndoUntil(mayUpload ? $q.race<unknown>([response, wait(PATIENCE_FOR_UPLOADS)]) : response);
      }
      return response;
    },

    undo: () => revert('undo', 'redo'),
    onRevert: reverts.onChange,
    prepareUndo() {
      const newest = stacks.undo.at(-1);
      // the user may already have undone this change by keyboard
      return () => (newest ? revert('undo', 'redo', newest) : ($q.resolve(null) as angular.IPromise<null>));
    },
    redo: () => revert('redo', 'undo'),
    addRedo(repeat) {
      stacks.redo = [{ uuid: createUuid(), context: currentContext, local: { redo: repeat } }];
    },
    addUndo(change, local) {
      changeCount += 1;
      // earlier changes are only on the stack once the SDK has stored them
      holdUndoUntil(pendingStored().then(() => pushUndo({ uuid: createUuid(), change, local })));
    },
    setUndoContext(restoreScreen) {
      currentContext = { restore: restoreScreen };
    },
    debugActions: () => console.log({ undoStack: stacks.undo, redoStack: stacks.redo, revertsInProgress }),

    runInTransaction(body) {
      changeCount += 1;
      const running = commands.beginTransaction().then(({ transactionId }: Transaction) =>
        $q
          .resolve()
          .then(() => body({ transactionId }))
          .then((result) => {
            unconfirmed.onCommit(transactionId);
            return commands.commitTransaction({ transactionId }).then(() => result);
          })
          .finally(() => unconfirmed.onTransactionEnd(transactionId))
          .catch((error) => {
            // A commit can fail after the transaction has ended. The caller needs this error, not that of the rollback.
            const rethrow = () => $q.reject(error);
            return commands.rollbackTransaction({ transactionId }).then(rethrow, rethrow);
          }),
      ) as angular.IPromise<never>;
      // Until the commit, undo would only revert the last action of the transaction.
      holdUndoUntil(running);
      return running;
    },

    useOrCreateTransaction: (transactionId, body) =>
      transactionId ? ($q.resolve().then(() => body({ transactionId })) as angular.IPromise<never>) : members.runInTransaction(body),
  };
  return members;
}
