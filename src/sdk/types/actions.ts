/** Queued changes, and the definitions of the actions that make them. */
import type { Uuid } from '../../shared/records';
import type { WorkerErrorType } from '../../shared/sdkConstants';
import type { Renumbering } from '../../shared/utils/entries/renumbering';
import type { ParameterDescriptions } from '../../shared/utils/validateParameters';
import type { Identifiers } from './common';
import type { TavrinFetch } from './connection';
import type { InMemoryDb } from './inMemoryDb';
import type { BuildConstants, SerializedError } from './messages';
import type { HeldKind } from './resources';
import type { PublishType, ResourceHandlers, StateTree } from './state';

/** A change as the page asks for it. */
export interface NewAction {
  action: string;
  identifiers: Identifiers;
  payload?: unknown;
  uuid?: Uuid;
  failSilently?: boolean;
  manualErrorHandling?: boolean;
  waitForServerResponse?: boolean;
  /** Higher ones are sent first. */
  priority?: number;
  transactionId?: string;
  dependentOnTransactionId?: string;
  captcha?: { key: string; solution: string } | null;
  committed?: boolean;
  error?: SerializedError | null;
  /** Set by an undo, so that it reverts one change and keeps later changes by others. Other actions use the result of `getFormerValues`. */
  formerValues?: Record<string, unknown>;
  /** Set by an undo: if it is sent later, values that others have changed since are left out. */
  ownValues?: OwnValues;
}

/** The values that the user's original change left in the fields that an undo overwrites. */
export interface OwnValues {
  saved: Record<string, unknown>;
  written: Record<string, unknown>;
}

/** A change in the queue. Never changed in place. */
export interface ActionObject extends NewAction {
  uuid: Uuid;
  failSilently: boolean;
  manualErrorHandling: boolean;
  priority: number;
  captcha: { key: string; solution: string } | null;
  error: SerializedError | null;
  timestamp: Date;
  retryCount: number;
  attemptCount: number;
  resource: HeldKind;
  availableOffline: boolean;
  /** Set while an undo is sent: the `updated_at` of the record that it was compared with. The server refuses the undo if it has another. */
  unchangedSince?: string;
  /** Set once the action was sent, unless a response showed that the server does not have it. In a transaction, the first member has it. */
  mayBeSaved?: boolean;
}

/** Names the request of a queued change. With `isLookUp` only its response is fetched, if the server has carried it out. */
export interface IdempotentRequest {
  key: string;
  unchangedSince?: string;
  isLookUp?: boolean;
}

/** Whether the server has saved a change that the user discarded. */
export type DropOutcome = 'notSaved' | 'saved' | 'unknown';

export type UndoAction = Pick<NewAction, 'action' | 'identifiers' | 'payload' | 'uuid' | 'formerValues'> & {
  /** Further actions that the undo needs; all of them are then sent as one transaction. */
  followUps?: NewAction[];
  /** The server chooses what changes: only the records that its response holds are taken back. */
  isLimitedToResponse?: boolean;
};

export interface ResourceUpdate {
  resource: HeldKind;
  identifiers: Identifiers;
  publishType: PublishType;
  /** For `LIST_ENTRIES`: the entries in which only the path is new, and the topmost of them, from which those below get their paths. */
  renumbered?: { keys: Renumbering['keys']; uuids: ReadonlySet<Uuid>; highest: readonly Uuid[] };
  /** For a new `LIST_ENTRY`: it already has its place in the tree, and many other entries get new paths. */
  isPlaced?: boolean;
}
export type MarkResourceAsUpdated = (update: ResourceUpdate) => void;

export interface ErrorMessage {
  translateId?: string;
  translateValues?: Record<string, unknown>;
  message?: string;
}

/** One action of the table, as it is written: what is absent gets its default when the table is put together. */
export interface ActionDefinition<Ids = Identifiers, Payload = unknown> {
  resource: HeldKind;
  publishType: PublishType;
  /**
   * Sends the change. `data` is the tree as the user sees it; `updatePayload` keeps what a repeated attempt need not do again.
   * The `uuid` of the action is the same in every attempt: it names a new record that neither identifiers nor payload name.
   */
  save(
    data: StateTree,
    identifiers: Ids,
    payload: Payload,
    updatePayload: (payload: unknown) => Promise<unknown>,
    action: Pick<ActionObject, 'uuid' | 'formerValues' | 'unchangedSince'>,
  ): Promise<unknown>;
  /** Like `save`, but nothing is written: NOT_FOUND unless an earlier attempt has taken effect. Derived from `save`. */
  lookUpResponse?: ActionDefinition<Ids, Payload>['save'];
  /**
   * The values before the change, for fields that the request writes as a whole list. They are sent along, so that the server
   * can tell what was added and removed here, and keep what others have changed meanwhile.
   */
  getFormerValues?(data: StateTree, identifiers: Ids, payload: Payload): Record<string, unknown>;
  payloadValidation?: ParameterDescriptions;
  /** Fills in what the page left out, before the payload is sent in a transaction, which does not use `save`. */
  completePayload?(data: StateTree, identifiers: Ids, payload: Payload): Payload;
  /** Absent: that of the resource kind. */
  identifierValidation?: ParameterDescriptions;
  /**
   * Changes the working copy of the tree through the resource handlers, which take new records: those that are held belong
   * to other trees too. Checks everything before it changes anything.
   */
  optimistic?(data: StateTree, identifiers: Ids, payload: Payload, markResourceAsUpdated: MarkResourceAsUpdated): StateTree;
  optimisticServerResponse?(data: StateTree, identifiers: Ids, payload: Payload): any;
  isOptimisticUpdatePossible?(data: StateTree, identifiers: Ids, payload: Payload): boolean;
  /** The fifth value is the tree without the changes of the queue: there a removed thing still has its name. */
  getErrorMessage?(data: StateTree, identifiers: Ids, payload: Payload, error: unknown, inMemoryData: StateTree): ErrorMessage | null;
  getUndoAction?(data: StateTree, identifiers: Ids, payload: Payload, formerValues?: Record<string, unknown>): UndoAction | null;
  /** The values of its record that the action sets, whatever stands there. Lists that are merged with the changes of others are none. */
  getOverwrittenKeys?(data: StateTree, identifiers: Ids, payload: Payload, formerValues?: Record<string, unknown>): string[];
  /** The warning shown when a change was saved, but with a different result than the user saw. `data` is the tree without the queue. */
  getWarning?(data: StateTree, identifiers: Ids, payload: Payload): { type: WorkerErrorType; displayString?: string } | null;
  /**
   * The warning shown when the server refuses a change and it is reverted at once. If absent or null, the change stays queued
   * and the user is asked what to do, while all later changes wait.
   */
  getWarningOfRefusal?(
    data: StateTree,
    identifiers: Ids,
    payload: Payload,
    error: unknown,
  ): { type: WorkerErrorType; displayString?: string } | null;
  isActionObsolete?(params: { actionObject: ActionObject; queue: readonly ActionObject[] }): boolean;
  /**
   * True if the identifiers name the very record that the action creates. If the server then reports that it already exists, an
   * earlier attempt has created it.
   */
  createsIdentifiedResource?: boolean;
  /** Sends consecutive queued actions for the same list as one request. `updateInMemoryDb` then gets all their records. */
  isSentWithOthers?: boolean;
  /** Publishes the optimistic record, so it can run while more changes are queued. */
  publishesAsShown?: boolean;
  /** `isFollowed`: another change of this kind waits for the same list. */
  updateInMemoryDb?(params: {
    inMemoryDb: InMemoryDb;
    identifiers: Ids;
    payload?: any;
    resource: any;
    isFollowed?: boolean;
  }): Promise<unknown>;
  updateInMemoryDbIfValueIsNil?: boolean;
  publishServerResponseAndReturnResource?(params: {
    data: StateTree;
    identifiers: Ids;
    publishType: PublishType;
    serverResponse?: any;
  }): unknown;
}
/** By action name. */
export type ActionDefinitions = Record<string, ActionDefinition>;

export type ActionHandler = Required<Omit<ActionDefinition, 'payloadValidation' | 'optimistic'>> &
  Pick<ActionDefinition, 'payloadValidation' | 'optimistic'>;
/** By action name. */
export type ActionHandlers = Record<string, ActionHandler>;

/** The dependencies of the action definitions in `actions/table`. */
export interface ActionTools {
  globals: BuildConstants;
  resourceHandlers: ResourceHandlers;
  tavrinFetch: TavrinFetch;
  /** The server excludes this client from the pushes that the request causes. */
  tavrinFetchPreventSockets: TavrinFetch;
}

export interface ActionErrorDetails extends ErrorMessage {
  code: string;
  serverSideErrorMessage?: string;
  actionIsAvailableOffline: boolean;
}
