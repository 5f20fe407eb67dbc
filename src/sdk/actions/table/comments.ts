import { omit, pick } from 'lodash-es';
import { activityTypes, enrichmentTypes } from '../../../shared/constants/activities';
import type { Activity, Enrichment, FileRecord, ListElement, ListEntry, User } from '../../../shared/records';
import { entryValueKey } from '../../../shared/utils/entries/entryValue';
import { parseMentionUsernames } from '../../../shared/utils/names';
import { now } from '../../../shared/utils/now';
import { typed } from '../../../shared/utils/validateParameters';
import type { UncheckedPayloads } from '../../contracts/actionPayloads';
import type {
  ActionDefinition,
  ActionDefinitions,
  Identifiers,
  MarkResourceAsUpdated,
  PublishType,
  ResourceHandler,
  StateTree,
} from '../../types';
import { action, actionWith, asShown, type FamilyTools, stampParameter } from '../actionHandler';
import type { Values } from '../entryRoutines/derivedKeys';
import { makeEntryRoutines } from '../entryRoutines/makeEntryRoutines';
import { findRecord } from '../responses';
import { warnOfArchivedPlace } from '../warnings';

type CommentKind = 'LIST_ACTIVITY' | 'LIST_ENTRY_ACTIVITY' | 'WORKSPACE_ACTIVITY';

/** A comment, or what names one. */
type Owner = Pick<Identifiers, 'uuid'> & { listId?: number | null; workspaceId?: number | null };

/** An attachment that may not have been uploaded yet. The file stays with it, because the user needs it if the comment is refused. */
type NewEnrichment = Enrichment & { fileBlob?: File; fileUUID?: string };

const { TYPE, CREATED_IN } = activityTypes;
const string = { type: 'string' } as const;
const idsOfComment = typed<Identifiers>('object');

/** Temporary uuids for records that have none from the server yet. They change whenever the queue changes, so never store them. */
let lastLocalUuid = 0;
const makeLocalUuid = () => `optimistic-uuid-${++lastLocalUuid}`;

/** Returns the part of an attachment that is sent to the server. */
const toSent = (enrichment: NewEnrichment) => {
  if (enrichment.type === enrichmentTypes.FILE) return omit(enrichment, 'file', 'fileBlob');
  if (enrichment.type === enrichmentTypes.LINK) return { ...enrichment, data: pick(enrichment.data, 'url') };
  return enrichment;
};

/** Comments on lists, entries and workspaces, with their attachments and reactions. */
export default (tools: FamilyTools) => {
  const { resourceHandlers, tavrinFetch, tavrinFetchPreventSockets, uploadFile } = tools;
  const { isCurrentUserCached, isListCached, isWorkspaceCached, isCommentCached, areListElementsCached } = tools;
  const { CURRENT_USER, LIST, WORKSPACE, USERS } = resourceHandlers;
  const { buildUrl } = tavrinFetch;
  const routines = makeEntryRoutines(tools);
  const { findEntry, _markListEntryAsUpdated, listElementsOf, getElementsOfCategory } = routines;

  const kindOf = ({ listId }: Owner) => (listId ? 'LIST_ACTIVITY' : 'WORKSPACE_ACTIVITY');
  const idsOf = ({ listId, workspaceId, uuid }: Owner): Identifiers =>
    listId ? { listId, uuid } : { workspaceId: workspaceId ?? undefined, uuid };
  const handlerOf = (kind: CommentKind): ResourceHandler<Identifiers, Activity> => resourceHandlers[kind];
  const findComment = (data: StateTree, identifiers: Identifiers): Activity | undefined =>
    handlerOf(kindOf(identifiers)).get(data, idsOf(identifiers));

  const isPlaceCached = (data: StateTree, { listId, workspaceId }: Identifiers) =>
    isCurrentUserCached(data) && (listId ? isListCached(data, { id: listId }) : isWorkspaceCached(data, { id: workspaceId ?? 0 }));

  /** The author and location of a comment. */
  function makeFixedFields(data: StateTree, kind: CommentKind, { listId, listEntryUuid, workspaceId, uuid }: Identifiers) {
    const user = CURRENT_USER.get(data, {});
    const list = listId ? LIST.get(data, { id: listId }) : undefined;
    const place = list ?? WORKSPACE.get(data, { id: workspaceId ?? 0 });
    if (!user || !place) throw new Error('A comment needs its author and its place.');
    return {
      uuid,
      type: TYPE.COMMENT,
      isBulk: false,
      userId: user.id,
      userInitials: user.initials,
      userUsername: user.username,
      userFullname: user.fullname,
      userDisplayname: user.displayname,
      userImagelink: user.imageLink,
      userIsImagePreferred: user.isImagePreferred,
      ...(kind === 'WORKSPACE_ACTIVITY'
        ? { workspaceId, workspaceShortId: place.shortId, workspaceName: place.name, created_in: CREATED_IN.WORKSPACE }
        : {
            listId,
            workspaceId: list?.workspaceId,
            listShortId: place.shortId,
            listName: place.name,
            listEntryUUID: listEntryUuid,
            created_in: kind === 'LIST_ENTRY_ACTIVITY' ? CREATED_IN.LIST_ENTRY : CREATED_IN.LIST,
          }),
    };
  }

  function addComment(data: StateTree, kind: CommentKind, identifiers: Identifiers, content: object, mark: MarkResourceAsUpdated) {
    const comment = { created_at: now(), updated_at: now(), ...content, ...makeFixedFields(data, kind, identifiers) };
    const { listId, listEntryUuid } = identifiers;
    const entry = listId && listEntryUuid ? findEntry(data, listId, listEntryUuid) : undefined;
    if (entry) _markListEntryAsUpdated(data, { ...entry, comment_count: (entry.comment_count ?? 0) + 1 }, 'CHANGED', mark);
    return handlerOf(kind).set(data, identifiers, comment as Activity);
  }

  /* ----------------------------------------------------------------- creation */

  // without the parameter, the list itself would have the file, for everybody who can open it
  const filesOfList = 'lists/:listAllId/files?isForComment=true';
  const paths: Record<CommentKind, { comments: string; files: string }> = {
    LIST_ACTIVITY: { comments: 'users/me/lists/:listAllId/activities', files: filesOfList },
    LIST_ENTRY_ACTIVITY: { comments: 'users/me/lists/:listAllId/entries/:entryAllId/activities', files: filesOfList },
    WORKSPACE_ACTIVITY: { comments: 'users/me/workspaces/:workspaceAllId/activities', files: 'workspaces/:workspaceAllId/files' },
  };

  async function upload(url: string, key: string, { uuid, type, created_at, fileBlob, fileUUID }: NewEnrichment): Promise<NewEnrichment> {
    if (!fileBlob) throw new Error('Invalid file enrichment, either a fileId or fileBlob must be passed.');
    const [file] = [
      await uploadFile<FileRecord | FileRecord[]>(url, { file: fileBlob, uuid: fileUUID }, { headers: { 'idempotency-key': key } }),
    ].flat();
    return { uuid, type, created_at, fileId: file.id, file, fileBlob };
  }

  const makeCreateCommentAction = (kind: CommentKind) =>
    action({
      resource: kind,
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      payloadValidation: {
        message: string,
        created_at: stampParameter,
        parentUUID: { type: ['string', 'null', 'undefined'] },
        enrichments: typed<NewEnrichment[] | undefined>('array', 'undefined'),
      },
      isOptimisticUpdatePossible: isPlaceCached,
      optimistic: (data, identifiers, payload, mark) => addComment(data, kind, identifiers, payload, mark),
      async save(_data, identifiers, payload, updatePayload, { uuid: actionUuid }) {
        const { listId, workspaceId, listEntryUuid, uuid }: Identifiers = identifiers;
        const values = { listAllId: listId, workspaceAllId: workspaceId, entryAllId: listEntryUuid };
        let current: typeof payload = payload;
        for (const [index, enrichment] of (payload.enrichments ?? []).entries()) {
          if (enrichment.type !== enrichmentTypes.FILE || enrichment.fileId) continue;
          const uploaded = await upload(buildUrl(paths[kind].files, values), `${actionUuid}.${index}`, enrichment);
          current = { ...current, enrichments: current.enrichments?.with(index, uploaded) };
          // save the progress before the next upload, so that a later attempt only uploads the rest
          await updatePayload(current);
        }
        const body = { ...current, uuid, enrichments: (current.enrichments ?? []).map(toSent) };
        return tavrinFetch.post(buildUrl(paths[kind].comments, values), body);
      },
      getFormerValues: (data, { listId = 0, listEntryUuid = '' }: Identifiers) =>
        pick(findEntry(data, listId, listEntryUuid), 'deprecated_at'),
      getWarning(data, { listId, listEntryUuid }: Identifiers, { message }, response, formerValues) {
        const entry = findRecord<ListEntry>(response, { listId, uuid: listEntryUuid });
        // People also comment on what they have seen in the archive. Nobody reads that if the entry was moved to a list that they can't open.
        if (formerValues?.deprecated_at !== null && (!entry?.isMoved || entry.changedIn)) return null;
        // a photo or voice message may have no text
        const names = ((response as Partial<Activity> | null)?.enrichments ?? []).flatMap(({ file }) => file?.fileName ?? []);
        const text = message || names.join('\n');
        return warnOfArchivedPlace(CURRENT_USER.get(data, {})?.id, entry, text);
      },
      getErrorMessage: (_data, _identifiers, { message }) => ({
        translateId: 'STORE.ERROR_MESSAGES.CREATE_LIST_COMMENT_FAILED',
        translateValues: { message },
      }),
    });

  const makeCopy = (kind: CommentKind, path: string) =>
    action({
      resource: kind,
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      payloadValidation: { sourceActivityIdentifiers: idsOfComment },
      isOptimisticUpdatePossible: (data, identifiers, { sourceActivityIdentifiers }) =>
        isCommentCached(data, sourceActivityIdentifiers) && isPlaceCached(data, identifiers),
      optimistic(data, identifiers, { sourceActivityIdentifiers }, mark) {
        const source = findComment(data, sourceActivityIdentifiers);
        const enrichments = (source?.enrichments ?? []).map((enrichment) => ({ ...enrichment, uuid: makeLocalUuid() }));
        return addComment(data, kind, identifiers, { message: source?.message, enrichments }, mark);
      },
      save(_data, identifiers, { sourceActivityIdentifiers }) {
        const { listId, workspaceId, listEntryUuid }: Identifiers = identifiers;
        const url = buildUrl(`activities/:activityAllId/copy/${path}`, {
          activityAllId: sourceActivityIdentifiers.uuid,
          listAllId: listId,
          workspaceAllId: workspaceId,
          entryAllId: listEntryUuid,
        });
        return tavrinFetch.post(url, { uuid: identifiers.uuid });
      },
    });

  /* ------------------------------------------------------------------ changes */

  const messageAbout = (translateId: string): Pick<ActionDefinition, 'getErrorMessage'> => ({
    getErrorMessage: (data, identifiers) => ({
      translateId: `STORE.ERROR_MESSAGES.${translateId}`,
      translateValues: { message: findComment(data, identifiers)?.message },
    }),
  });

  const change = (data: StateTree, identifiers: Identifiers, make: (comment: Activity) => object): StateTree => {
    const comment = findComment(data, identifiers);
    if (!comment) throw new Error(`The comment ${identifiers.uuid} is not cached.`);
    return handlerOf(kindOf(identifiers)).set(data, identifiers, { ...comment, ...make(comment) });
  };

  /** Builds the actions that change comments, for lists or for workspaces. */
  function makeChanges(kind: 'LIST' | 'WORKSPACE') {
    const base = { resource: `${kind}_ACTIVITY`, publishType: 'CHANGED', isOptimisticUpdatePossible: isCommentCached } as const;
    const urlOf = ({ listId, workspaceId, uuid }: Identifiers) =>
      buildUrl(`${kind === 'LIST' ? 'lists' : 'workspaces'}/:ownerAllId/activities/:activityAllId`, {
        ownerAllId: kind === 'LIST' ? listId : workspaceId,
        activityAllId: uuid,
      });

    return {
      [`UPDATE_${kind}_COMMENT`]: actionWith<UncheckedPayloads['UPDATE_LIST_COMMENT']>()({
        ...base,
        optimistic: (data, identifiers, payload) => change(data, identifiers, () => ({ updated_at: now(), ...payload })),
        save: (_data, identifiers, payload) => tavrinFetchPreventSockets.put(urlOf(identifiers), payload),
        getUndoAction: (data, identifiers, payload) => ({
          action: `UPDATE_${kind}_COMMENT`,
          identifiers,
          payload: pick(findComment(data, identifiers), Object.keys(payload)),
        }),
        ...messageAbout('UPDATE_LIST_COMMENT_FAILED'),
      }),

      [`ADD_${kind}_COMMENT_REACTION`]: action({
        ...base,
        payloadValidation: { uuid: string, emoji: string },
        optimistic(data, identifiers, { uuid, emoji }) {
          const userId = CURRENT_USER.get(data, {})?.id;
          if (!userId) throw new Error('A reaction needs its user.');
          const isThere = findComment(data, identifiers)?.reactions?.some((held) => held.userId === userId && held.emoji === emoji);
          if (isThere) return data;
          return change(data, identifiers, ({ reactions }) => ({
            updated_at: now(),
            reactions: [...(reactions ?? []), { uuid, emoji, userId }],
          }));
        },
        save: (_data, { uuid }, payload) =>
          tavrinFetchPreventSockets.post(buildUrl('activities/:activityAllId/reactions', { activityAllId: uuid }), payload),
        ...messageAbout('UPDATE_LIST_COMMENT_FAILED'),
      }),

      [`DEPRECATE_${kind}_COMMENT_REACTION`]: action({
        ...base,
        payloadValidation: { uuid: string },
        optimistic: (data, identifiers, payload) =>
          change(data, identifiers, ({ reactions }) => ({
            updated_at: now(),
            reactions: (reactions ?? []).filter(({ uuid }) => uuid !== payload.uuid),
          })),
        save: (_data, { uuid }, payload) =>
          tavrinFetchPreventSockets.delete(
            buildUrl('activities/:activityAllId/reactions/:reactionUUID', { activityAllId: uuid, reactionUUID: payload.uuid }),
          ),
        ...messageAbout('UPDATE_LIST_COMMENT_FAILED'),
      }),

      [`DEPRECATE_${kind}_COMMENT`]: action({
        ...base,
        optimistic(data, identifiers, _payload, mark) {
          const { listEntryUUID, deprecated_at } = findComment(data, identifiers) ?? {};
          const { listId } = identifiers as Identifiers;
          const entry = listId && listEntryUUID && !deprecated_at ? findEntry(data, listId, listEntryUUID) : undefined;
          if (entry)
            _markListEntryAsUpdated(data, { ...entry, comment_count: Math.max(0, (entry.comment_count ?? 0) - 1) }, 'CHANGED', mark);
          return change(data, identifiers, () => ({ message: null, enrichments: [], deprecated_at: now() }));
        },
        save: (_data, identifiers) => tavrinFetch.delete(urlOf(identifiers)),
        ...messageAbout('DEPRECATE_LIST_COMMENT_FAILED'),
      }),
    };
  }

  /* --------------------------------------------------------------- conversion */

  /** Converts a comment into the values of an entry, and selects the attachments to copy. */
  function makeEntryValues(data: StateTree, listId: number, { message, enrichments }: Activity) {
    const values: Values = {};
    const primary = listElementsOf(data, listId).find(({ isPrimary }) => isPrimary);
    if (message && primary) {
      Object.assign(values, {
        displayString: message,
        [entryValueKey(primary, 'text')]: message,
        [entryValueKey(primary, 'searchText')]: message,
      });
    }

    const [filesElement]: (ListElement | undefined)[] = getElementsOfCategory(data, listId, 'Files');
    const files = filesElement ? (enrichments ?? []).filter(({ type }) => type === enrichmentTypes.FILE) : [];
    if (filesElement && files.length) {
      values[entryValueKey(filesElement, 'files')] = files.flatMap(({ fileId }) => fileId ?? []);
      values[entryValueKey(filesElement, 'filesData')] = files.flatMap(({ file }) => file ?? []);
    }

    const [personsElement]: (ListElement | undefined)[] = getElementsOfCategory(data, listId, 'Persons');
    const names = parseMentionUsernames(message);
    if (personsElement && names.length) {
      const users: User[] = USERS.get(data, {}) ?? [];
      const named = names.flatMap((name) => users.find(({ username }) => username === name) ?? []);
      values[entryValueKey(personsElement, 'persons')] = named.map(({ id }) => id);
      values[entryValueKey(personsElement, 'persons_sort')] = named;
    }
    return { values, files };
  }

  return {
    CREATE_LIST_COMMENT: makeCreateCommentAction('LIST_ACTIVITY'),
    CREATE_LIST_ENTRY_COMMENT: makeCreateCommentAction('LIST_ENTRY_ACTIVITY'),
    CREATE_WORKSPACE_COMMENT: makeCreateCommentAction('WORKSPACE_ACTIVITY'),
    COPY_LIST_COMMENT_FROM_ACTIVITY: makeCopy('LIST_ACTIVITY', 'lists/:listAllId'),
    COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY: makeCopy('LIST_ENTRY_ACTIVITY', 'lists/:listAllId/entries/:entryAllId'),
    COPY_WORKSPACE_COMMENT_FROM_ACTIVITY: makeCopy('WORKSPACE_ACTIVITY', 'workspaces/:workspaceAllId'),
    ...makeChanges('LIST'),
    ...makeChanges('WORKSPACE'),

    CONVERT_COMMENT_TO_ENTRY: action({
      resource: 'LIST_ENTRY',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      payloadValidation: { activityIdentifiers: idsOfComment },
      isOptimisticUpdatePossible: (data, { listId }, { activityIdentifiers }) =>
        isCommentCached(data, activityIdentifiers) && areListElementsCached(data, { listId }),
      optimistic(data, { listId, uuid }, { activityIdentifiers }, markResourceAsUpdated) {
        const comment = findComment(data, activityIdentifiers);
        if (!comment) throw new Error('The comment is not cached.');
        const { values, files } = makeEntryValues(data, listId, comment);
        const entry = { ...routines.makeNewEntry(data, { listId, uuid }, {}), ...values };
        _markListEntryAsUpdated(data, entry, 'ADDED', markResourceAsUpdated);

        const reference = { uuid: makeLocalUuid(), type: enrichmentTypes.LIST_ENTRY, listId, listEntryUUID: uuid, created_at: now() };
        const remaining = (comment.enrichments ?? []).filter((enrichment) => !files.includes(enrichment));
        markResourceAsUpdated({ resource: kindOf(activityIdentifiers), identifiers: idsOf(activityIdentifiers), publishType: 'CHANGED' });
        return change(data, idsOf(activityIdentifiers), () => ({ message: '', enrichments: [...remaining, reference] }));
      },
      save: (_data, { listId, uuid }, { activityIdentifiers }) =>
        tavrinFetchPreventSockets.post<{ entry: ListEntry; activity: Activity }>(
          buildUrl('activities/:activityAllId/convert/lists/:listAllId/entries', {
            activityAllId: activityIdentifiers.uuid,
            listAllId: listId,
          }),
          { entryPrototype: { uuid } },
        ),
      updateInMemoryDb: ({ inMemoryDb, resource: { entry, activity } }) =>
        Promise.all([
          inMemoryDb.update('LIST_ENTRY', { listId: entry.listId, uuid: entry.uuid }, entry),
          inMemoryDb.update(kindOf(activity), idsOf(activity) as Required<Identifiers>, activity),
        ]),
      publishServerResponseAndReturnResource({ data, serverResponse: { entry, activity } }) {
        const publish = (kind: ResourceHandler, identifiers: Identifiers, publishType: PublishType, record: object) =>
          kind.publish({ identifiers, publishType, resource: asShown(kind, data, identifiers, record) });
        publish(resourceHandlers.LIST_ENTRY, { listId: entry.listId, uuid: entry.uuid }, 'ADDED', entry);
        publish(handlerOf(kindOf(activity)), idsOf(activity), 'CHANGED', activity);
        return entry;
      },
    }),
  } satisfies ActionDefinitions;
};
