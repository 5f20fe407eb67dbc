import { isEqual, isPlainObject } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Stamp } from '../../shared/records';
import { errorOf } from '../../shared/utils/errorOf';
import { replaceValuesThatMatchRecursively } from '../../shared/utils/replaceValues';
import {
  type ParameterDescriptions,
  type ParametersFor,
  typed,
  type ValidatedParameters,
  validateParameters,
} from '../../shared/utils/validateParameters';
import { keepNewer } from '../isOutdated';
import type {
  ActionDefinition,
  ActionHandler,
  ActionObject,
  ActionTools,
  FetchOptions,
  HeldKind,
  Identifiers,
  IdentifiersOf,
  InMemoryDb,
  ResourceHandler,
  StateTree,
} from '../types';

/** An action without a `payloadValidation` takes no payload, unless it is defined with `actionWith`. */
type ValuesOf<Descriptions> = string extends keyof Descriptions ? void : ValidatedParameters<Descriptions>;
type IdsOf<Kind extends HeldKind, Descriptions> = string extends keyof Descriptions
  ? IdentifiersOf<Kind>
  : ValidatedParameters<Descriptions>;

/** Carries the type of a validated payload to `contracts/actionPayloads.ts`. The member does not exist at run time. */
export interface Validates<Descriptions> {
  readonly validatedPayload?: string extends keyof Descriptions ? unknown : ParametersFor<Descriptions>;
}

type Definition<Kind extends HeldKind, Ids, Payload, Response> = Omit<
  ActionDefinition<IdsOf<Kind, Ids>, Payload, Response>,
  'resource' | 'identifierValidation' | 'payloadValidation'
> & { resource: Kind; identifierValidation?: Ids };

/** Defines an action. The types of identifiers and payload in its functions are derived from its validation. */
export const action = <
  Kind extends HeldKind,
  const Ids extends ParameterDescriptions,
  const Payload extends ParameterDescriptions,
  Response = unknown,
>(
  definition: Definition<Kind, Ids, ValuesOf<Payload>, Response> & { payloadValidation?: Payload },
) => definition as ActionDefinition & Validates<Payload>;

/** Defines an action that does not validate its payload, and needs its type here: `actionWith<Payload>()({ … })`. */
export const actionWith =
  <Payload>() =>
  <Kind extends HeldKind, const Ids extends ParameterDescriptions, Response = unknown>(
    definition: Definition<Kind, Ids, Payload, Response>,
  ) =>
    definition as ActionDefinition;

/**
 * Converts a payload to the form in which the queue stores it. Timestamps become ISO strings, even if a page passes a date. Keys with
 * an undefined value are dropped: they are not sent, so they must not clear what is shown either.
 */
export const toQueuedPayload = <Payload>(payload: Payload): Payload =>
  replaceValuesThatMatchRecursively({
    input: isPlainObject(payload)
      ? (Object.fromEntries(Object.entries(payload as object).filter(([, value]) => value !== undefined)) as Payload)
      : payload,
    condition: (value) => value instanceof Date,
    replace: (date: Date) => date.toJSON(),
  });

/** A timestamp set by the page, so that all clients show the same one. */
export const stampParameter = {
  type: ['string', 'object'],
  customCheck: (value: string | Date) => !Number.isNaN(new Date(value).getTime()),
} as const;

/** The parameters of the default `updateInMemoryDb`. */
interface Merge {
  inMemoryDb: InMemoryDb;
  identifiers: Identifiers;
  payload?: object | string | null;
  resource: object | null;
}

const aFunction = (byDefault: unknown) => ({ type: 'function', default: byDefault }) as const;

/** Returns the record that an action changes. Throws if it is not loaded: the action is then sent without being shown. */
export function heldRecord<Ids, Held>(handler: ResourceHandler<Ids, Held, never>, data: StateTree, identifiers: Ids): NonNullable<Held> {
  const record = handler.get(data, identifiers);
  if (!record) throw new Error('The record to change is not there.');
  return record;
}

/** Returns the record of an action, unless the action creates it and the server has not named it yet. */
export const findNamedRecord = (kind: ResourceHandler, data: StateTree, identifiers: Identifiers): unknown =>
  Object.keys(kind.identifierValidation).every((key) => key in identifiers) ? kind.get(data, identifiers) : undefined;

/** Returns the records of a response, each replaced by the version that the user sees if that one is newer. */
export const asShown = <Response>(kind: ResourceHandler, data: StateTree, identifiers: Identifiers, response: Response): Response =>
  keepNewer(response, findNamedRecord(kind, data, identifiers));

/** Users cannot open these kinds after their removal, so a change that returns a removed record has met the removal by another user. */
const hasNoArchive = (kind: HeldKind) => kind.endsWith('VIEW') || kind === 'LIST_FILTER';

/** Completes the definition of an action with its defaults. */
export function normalizeActionHandler(definition: ActionDefinition, resourceHandler: ResourceHandler): ActionHandler {
  const { resource: kind, optimistic } = definition;
  return validateParameters(definition, {
    resource: { type: 'string' },
    publishType: { type: 'string' },
    save: { type: 'function' },
    lookUpResponse: aFunction(() => Promise.reject(TavrinErrorCodes.NOT_FOUND)),
    payloadValidation: { type: ['object', 'undefined'] },
    completePayload: aFunction((_data: StateTree, _identifiers: Identifiers, payload: unknown) => payload),
    identifierValidation: { type: 'object', default: resourceHandler.identifierValidation },
    optimistic: { type: ['function', 'undefined'] },
    optimisticServerResponse: aFunction((data: StateTree, identifiers: Identifiers) => resourceHandler.get(data, identifiers)),
    isOptimisticUpdatePossible: aFunction(() => Boolean(optimistic)),
    getErrorMessage: aFunction(() => ({ message: TavrinErrorCodes.UNKNOWN_ERROR.description })),
    getUndoAction: aFunction(() => null),
    getOverwritingValues: aFunction(() => ({})),
    getWarning: aFunction(() => null),
    getWarningOfRefusal: aFunction(() => null),
    getFormerValues: aFunction(() => ({})),
    isAlreadyDone: aFunction(() => false),
    isActionObsolete: aFunction(() => false),
    createsIdentifiedResource: { type: 'boolean', default: false },
    isSentWithOthers: { type: 'boolean', default: false },
    publishesAsShown: { type: 'boolean', default: false },
    updateInMemoryDb: aFunction(((params) => {
      const { inMemoryDb, identifiers, resource } = validateParameters(params as Merge, {
        inMemoryDb: typed<InMemoryDb>('object'),
        identifiers: typed<Identifiers>('object'),
        // many actions have no payload, and that of one is a timestamp
        payload: { type: ['object', 'string', 'null'], default: null },
        resource: { type: ['object', 'null'] },
        isFollowed: { type: ['boolean', 'undefined'] },
      });
      return inMemoryDb.update(kind, identifiers, resource);
    }) satisfies ActionHandler['updateInMemoryDb']),
    updateInMemoryDbIfValueIsNil: { type: 'boolean', default: false },
    publishServerResponseAndReturnResource: aFunction(((params) => {
      const { data, identifiers, publishType, serverResponse } = validateParameters(params, {
        data: { type: 'object' },
        identifiers: { type: 'object' },
        publishType: { type: 'string' },
        serverResponse: { default: null },
      });
      if (serverResponse === null) return null;
      const response = serverResponse as { deprecated_at?: Stamp | null };
      const resource = asShown(resourceHandler, data as StateTree, identifiers, response);
      const isRestored = response.deprecated_at && !resource.deprecated_at;
      const isRemoved = resource.deprecated_at && (!response.deprecated_at || hasNoArchive(kind));
      const type = (isRestored && 'CHANGED') || (isRemoved && 'REMOVED') || (publishType as ActionHandler['publishType']);
      resourceHandler.publish({ identifiers, publishType: type, resource });
      return resource;
    }) satisfies ActionHandler['publishServerResponseAndReturnResource']),
  }) as ActionHandler;
}

/** Returns the payload of an action that takes a record. */
export const payloadValues = ({ payload }: Pick<ActionObject, 'payload'>) => (payload ?? {}) as Record<string, unknown>;

type InQueue = Parameters<ActionHandler['isActionObsolete']>[0];

function findLaterTwins({ actionObject, queue }: InQueue): ActionObject[] | undefined {
  const position = queue.findIndex(({ uuid }) => uuid === actionObject.uuid);
  if (position < 0) return undefined;
  return queue
    .slice(position + 1)
    .filter((later) => later.action === actionObject.action && isEqual(later.identifiers, actionObject.identifiers));
}

/** Sends only the last of several changes to the same resource. For actions whose payload always contains all values. */
export function isThereAnotherActionOfTheSameTypeWithTheSameIdentifiers(params: InQueue): boolean {
  const twins = findLaterTwins(params);
  if (!twins) console.error('isThereAnotherActionOfTheSameTypeWithTheSameIdentifiers: Action not found');
  return Boolean(twins?.length);
}

/** A change in an open transaction may still be rolled back, so it does not replace earlier changes. */
export const isHeldByOpenTransaction = ({ transactionId, dependentOnTransactionId, committed }: ActionObject): boolean =>
  Boolean(transactionId || dependentOnTransactionId) && committed !== true;

/**
 * Like the function above, for payloads that contain only the changed keys: the later action must write every key that the earlier
 * one writes.
 */
export function isOverwrittenByLaterAction(params: InQueue): boolean {
  const written = Object.keys(payloadValues(params.actionObject));
  // If former values are sent, the server applies only the difference of the later action.
  const overwrites = (later: ActionObject) => !later.formerValues && written.every((key) => key in payloadValues(later));
  return Boolean(findLaterTwins(params)?.some((later) => !isHeldByOpenTransaction(later) && overwrites(later)));
}

/** The error message of every action that uploads the `file` of its payload. */
export const getErrorMessageForFileUpload = (_data: StateTree, _identifiers: Identifiers, payload: { file?: File } | undefined) => ({
  translateId: 'STORE.ERROR_MESSAGES.UPLOAD_FILE_FAILED',
  translateValues: { file: payload?.file?.name },
});

/**
 * Helpers shared by the actions. The predicates tell whether the tree holds the data needed to show an action before the server
 * responds.
 */
export function makeActionRoutines({ resourceHandlers, tavrinFetch }: ActionTools) {
  const isHeld =
    <Kind extends HeldKind>(kind: Kind) =>
    (data: StateTree, identifiers: IdentifiersOf<Kind>) =>
      Boolean(resourceHandlers[kind].get(data, identifiers));
  const isListCommentCached = isHeld('LIST_ACTIVITY');
  const isWorkspaceCommentCached = isHeld('WORKSPACE_ACTIVITY');

  return {
    isCurrentUserCached: (data: StateTree) => Boolean(resourceHandlers.CURRENT_USER.get(data, {})),
    areListElementsCached(data: StateTree, { listId }: { listId: number }) {
      for (const _uuid in resourceHandlers.LIST_ELEMENTS.get(data, { listId })) return true;
      return false;
    },
    isListElementCached: isHeld('LIST_ELEMENT'),
    isListEntryCached: isHeld('LIST_ENTRY'),
    isListCached: isHeld('LIST'),
    isListAvailableOffline: (data: StateTree, { id }: { id: number }) =>
      Boolean(data.listSynchronizations?.[id]?.wasSynchronizedAtLeastOnce),
    isListCommentCached,
    isWorkspaceCached: isHeld('WORKSPACE'),
    isWorkspaceCommentCached,
    isCommentCached(data: StateTree, { listId, workspaceId, uuid = '' }: Identifiers) {
      if (listId) return isListCommentCached(data, { listId, uuid });
      if (workspaceId) return isWorkspaceCommentCached(data, { workspaceId, uuid });
      return false;
    },
    isListViewCached: isHeld('VIEW'),
    isWorkspaceViewCached: isHeld('WORKSPACE_VIEW'),
    isUserViewCached: isHeld('USER_VIEW'),

    /**
     * Uploads one file. `uuid` is chosen by the client, so that the server recognises a repeated attempt. The response to a
     * repetition is the record of the file; pass `readStored` for uploads that return something else.
     */
    async uploadFile<Result = unknown>(
      url: string,
      { file, uuid, readStored }: { file: File; uuid?: string; readStored?: () => Promise<Result> },
      options?: FetchOptions,
    ): Promise<Result> {
      const body = new FormData();
      if (uuid) body.append('uuid', uuid);
      body.append('file', file, file.name);
      try {
        return await tavrinFetch(url, { ...options, method: 'post', body });
      } catch (error) {
        if (!uuid || errorOf(error)?.code !== TavrinErrorCodes.RESOURCE_ALREADY_EXISTS.code) throw error;
        if (readStored) return readStored();
        return tavrinFetch.get(tavrinFetch.buildUrl('/files/:fileAllId/model', { fileAllId: uuid }));
      }
    },
  };
}

/** The dependencies of the files in `actions/table`. */
export type FamilyTools = ActionTools & ReturnType<typeof makeActionRoutines>;
