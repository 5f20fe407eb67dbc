/** Queued changes, and the definitions of the actions that make them. */
import type { DescriptionValues, Uuid } from '../../shared/records';
import type { Renumbering } from '../../shared/utils/entries/renumbering';
import type { ParameterDescriptions } from '../../shared/utils/validateParameters';
import type { Identifiers } from './common';
import type { ConnectionChecker, TavrinFetch } from './connection';
import type { WorkerError } from './events';
import type { InMemoryDb } from './inMemoryDb';
import type { BuildConstants, SerializedError } from './messages';
import type { HeldKind } from './resources';
import type { PublishType, ResourceHandlers, StateTree } from './state';

/** A change as it is dispatched by the page. */
export interface NewAction {
  action: string;
  identifiers: Identifiers;
  payload?: unknown;
  uuid?: Uuid;
  /** If the action fails, it is dropped and its change is reverted without asking the user. */
  failSilently?: boolean;
  /** The page that dispatches the action shows the error itself. */
  manualErrorHandling?: boolean;
  /**
   * Respond only after the server has responded. With "whileOnline", the change is shown at once, and without a connection the response does
   * not wait either, if the change can be queued.
   */
  waitForServerResponse?: boolean | 'whileOnline';
  /** Actions with a higher priority are sent first. The default is 0. */
  priority?: number;
  transactionId?: string;
  dependentOnTransactionId?: string;
  captcha?: { key: string; solution: string } | null;
  committed?: boolean;
  error?: SerializedError | null;
  /**
   * The original values, if the user has edited a copy for some time, or from an undo, so that it only reverts one change. The server then
   * keeps changes that others have made since. Other actions use the result of `getFormerValues`.
   */
  formerValues?: Record<string, unknown>;
  /** Set by an undo. If it is sent later, values that others have changed since are left out. */
  ownValues?: OwnValues;
  /** Set by an undo and a redo: the action, transaction or activity that they revert. The server then keeps what was changed since. */
  undone?: Uuid;
  /** The change belongs to an earlier one, which is undone without it, such as the file of a new entry. */
  isPart?: boolean;
  /** Set by an undo, but not by a redo: its texts are former ones, which the user has not typed. */
  isUndo?: boolean;
  /** For a follow-up of an undo, if reverting the first action reverts it as well. */
  needsNoUndo?: boolean;
}

/** The values that the original change has left in the fields that an undo overwrites. */
export interface OwnValues {
  /** As the server returned them. Empty if the response was lost. */
  saved: Record<string, unknown>;
  /** As the user wrote them. */
  written: Record<string, unknown>;
}

/** A change in the queue. It is immutable. */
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
  /** Set while it is sent, if other changes of the entry wait. The server refuses it if it hides the entry from the user. */
  isFollowed?: boolean;
  /** The list that the change names by number. After a backup was restored, another list can have this number. */
  list?: { id: number; uuid: Uuid };
  /** In a transaction, the first member has it. */
  status: StoredStatus;
}

/**
 * How far a queued change is. While an SDK works on it, `WorkStatus` takes precedence. If it also has an `error`, the user is asked what
 * to do. The transitions are in docs/architecture.md.
 */
export type StoredStatus =
  /** It was not sent yet. */
  | 'stored'
  /** The server does not have it. It is sent again on its own. */
  | 'refused'
  /** It was sent, but the response is missing. The server may have saved it. */
  | 'inDoubt';

export type WorkStatus =
  /** It is already shown, and being stored. */
  | 'arriving'
  | 'sending'
  /** The user has undone or discarded it. */
  | 'leaving'
  /** The server has saved it, and its response is being merged into the state. Until then, it is shown on top of the state. */
  | 'merging'
  /** The state contains the response, but the store does not yet. */
  | 'merged';

/** Identifies the request of a queued change. With `isLookUp`, only its response is requested, if the server has already applied it. */
export interface IdempotentRequest extends Pick<ActionObject, 'unchangedSince' | 'isFollowed' | 'undone' | 'isPart' | 'list'> {
  key: string;
  /** When the user made the change. */
  timestamp?: Date;
  isLookUp?: boolean;
}

/** Whether the server has saved a change that the user discarded. */
export type DropOutcome = 'notSaved' | 'saved' | 'unknown';

export type UndoAction = Pick<NewAction, 'action' | 'identifiers' | 'payload' | 'uuid' | 'formerValues' | 'waitForServerResponse'> & {
  /** Further actions that the undo needs; all of them are then sent as one transaction. */
  followUps?: NewAction[];
};

export interface ResourceUpdate {
  resource: HeldKind;
  identifiers: Identifiers;
  publishType: PublishType;
  /** For `LIST_ENTRIES`: the entries in which only the path is new, and the topmost of them, from which those below get their paths. */
  renumbered?: { keys: Renumbering['keys']; uuids: ReadonlySet<Uuid>; highest: readonly Uuid[] };
  /** For a new `LIST_ENTRY`: it already has its position in the tree, and many other entries get new paths. */
  isPlaced?: boolean;
}
export type MarkResourceAsUpdated = (update: ResourceUpdate) => void;

export interface ErrorMessage {
  translateId?: string;
  translateValues?: Record<string, unknown>;
  message?: string;
}

/** The definition of an action. `normalizeActionHandler` adds the defaults for missing properties. */
export interface ActionDefinition<Ids = Identifiers, Payload = unknown, Response = unknown> {
  resource: HeldKind;
  publishType: PublishType;
  /**
   * Sends the change. `data` is the tree as the user sees it. `updatePayload` stores the progress for a repeated attempt. The `uuid`
   * of the action is the same in every attempt, so it can identify a new record if neither the identifiers nor the payload do.
   */
  save(
    data: StateTree,
    identifiers: Ids,
    payload: Payload,
    updatePayload: (payload: unknown) => Promise<unknown>,
    action: Pick<ActionObject, 'uuid' | 'formerValues' | 'unchangedSince' | 'isFollowed' | 'list' | 'undone' | 'isPart'>,
  ): Promise<Response>;
  /** Like `save`, but does not write anything. Rejects with NOT_FOUND unless an earlier attempt was successful. Derived from `save`. */
  lookUpResponse?: ActionDefinition<Ids, Payload, Response>['save'];
  /**
   * Returns the former values of fields that the request replaces as a whole. They are sent with the request, so that the server can
   * find out which items were added and removed, and keep the changes of others.
   */
  getFormerValues?(data: StateTree, identifiers: Ids, payload: Payload): Record<string, unknown>;
  payloadValidation?: ParameterDescriptions;
  /** Adds missing values to the payload before it is sent in a transaction, which does not call `save`. */
  completePayload?(data: StateTree, identifiers: Ids, payload: Payload): Payload;
  /** By default, the identifiers of the resource kind. */
  identifierValidation?: ParameterDescriptions;
  /**
   * Changes the working copy of the tree through the resource handlers. Always pass new records to them, because the current ones
   * also belong to other trees. Check everything before you change anything.
   */
  optimistic?(
    data: StateTree,
    identifiers: Ids,
    payload: Payload,
    markResourceAsUpdated: MarkResourceAsUpdated,
    action: Pick<NewAction, 'undone' | 'formerValues'>,
  ): StateTree;
  optimisticServerResponse?(data: StateTree, identifiers: Ids, payload: Payload): unknown;
  isOptimisticUpdatePossible?(data: StateTree, identifiers: Ids, payload: Payload): boolean;
  /** The fifth parameter is the tree without the queued changes, in which removed records still have their names. */
  getErrorMessage?(data: StateTree, identifiers: Ids, payload: Payload, error: unknown, inMemoryData: StateTree): ErrorMessage | null;
  getUndoAction?(data: StateTree, identifiers: Ids, payload: Payload, action: Pick<NewAction, 'undone'>): UndoAction | null;
  /** Returns the values of the record that the action overwrites. Lists that are merged with the changes of others are not included. */
  getOverwritingValues?(data: StateTree, identifiers: Ids, payload: Payload, formerValues?: Record<string, unknown>): object;
  /**
   * Returns a warning if a change was saved, but with a different result than the user has seen. `data` is the tree without the queue. The
   * response may be that of a whole transaction.
   */
  getWarning?(
    data: StateTree,
    identifiers: Ids,
    payload: Payload,
    response: unknown,
    formerValues?: Record<string, unknown>,
  ): WorkerError | null;
  /**
   * Returns the warning that is shown if the server refuses the change and it is reverted immediately. If absent or null, the change
   * stays queued and the user is asked what to do, while all later changes wait.
   */
  getWarningOfRefusal?(
    data: StateTree,
    identifiers: Ids,
    payload: Payload,
    error: unknown,
    formerValues?: Record<string, unknown>,
  ): WorkerError | null;
  /**
   * Whether the server has refused the change because somebody else has done the same already. The others of its transaction are then sent
   * without it.
   */
  isAlreadyDone?(identifiers: Ids, error: unknown): boolean | Promise<boolean>;
  isActionObsolete?(params: { actionObject: ActionObject; queue: readonly ActionObject[] }): boolean;
  /**
   * Set if the identifiers are those of the record that the action creates. If the server then reports that it already exists, an
   * earlier attempt has created it.
   */
  createsIdentifiedResource?: boolean;
  /** Sends consecutive queued actions for the same list as one request. `updateInMemoryDb` then receives all their records. */
  isSentWithOthers?: boolean;
  /** Publishes the optimistic record, so it can run while more changes are queued. */
  publishesAsShown?: boolean;
  /** `isFollowed` is set if another change of this kind is queued for the same list. */
  updateInMemoryDb?(params: {
    inMemoryDb: InMemoryDb;
    identifiers: Ids;
    payload: Payload;
    resource: Response;
    isFollowed?: boolean;
  }): Promise<unknown>;
  updateInMemoryDbIfValueIsNil?: boolean;
  publishServerResponseAndReturnResource?(params: {
    data: StateTree;
    identifiers: Ids;
    publishType: PublishType;
    serverResponse: Response;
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
  /** The server excludes this client from the pushes that are caused by these requests. */
  tavrinFetchPreventSockets: TavrinFetch;
  connectionChecker: Pick<ConnectionChecker, 'isOnline'>;
}

/** Details of a queued action that failed. */
export interface ActionErrorDetails extends ErrorMessage {
  code?: string;
  serverSideErrorMessage?: string;
  /** The id of the text that translates the server's message. */
  descriptionId?: string;
  descriptionValues?: DescriptionValues;
  actionIsAvailableOffline?: boolean;
  /** The texts in the change. The message does not contain them if the record no longer exists. */
  typedText?: string;
}
