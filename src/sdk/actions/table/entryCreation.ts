import { uniq, uniqBy } from 'lodash-es';
import { listEntryReorderConfig } from '../../../shared/constants/lists';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { ListElement, ListEntry, Uuid } from '../../../shared/records';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { errorOf } from '../../../shared/utils/errorOf';
import { textsIn } from '../../../shared/utils/texts/textsIn';
import { typed } from '../../../shared/utils/validateParameters';
import { getPlaceRange } from '../../runtime/state/entryIndex';
import type { ActionDefinition, ActionDefinitions, EntryIdentifiers, MarkResourceAsUpdated, StateTree } from '../../types';
import { action, actionWith, type FamilyTools } from '../actionHandler';
import { waitIfMany } from '../entryRoutines/affectedEntries';
import {
  type Entry,
  getMinimalEntryForReferencesSort,
  reduceListEntryCreateOptionsToDatabaseRelevantData,
  withValues,
} from '../entryRoutines/derivedKeys';
import { makeEntryRoutines } from '../entryRoutines/makeEntryRoutines';
import { treeKeysOf } from '../entryRoutines/subentryPaths';
import { isUnknownKey } from '../idempotency';
import { warnOfDeletedPlace } from '../warnings';

const { defaultStart, step } = listEntryReorderConfig;
const { RESOURCE_ALREADY_EXISTS } = TavrinErrorCodes;

/** A new entry as a page passes it. */
type GivenEntry = Readonly<Record<string, unknown>> & { readonly uuid: Uuid; readonly displayString?: string };

interface SubentryWrapper {
  entry: GivenEntry;
  /** 1 is the level below a top-level entry. If absent, the entry becomes a direct child. */
  targetDepth?: number;
}

/** The response contains the new entries and their parent. */
interface WithSubentry {
  parentEntry: ListEntry;
  subentry: ListEntry;
}
interface WithSubentries {
  parentEntry: ListEntry;
  subentries: ListEntry[];
}

const anchor = { type: ['string', 'null', 'undefined'] } as const;
const place = { listElementUuid: { type: 'string' }, beforeAnchorUuid: anchor } as const;

/** Null means "at the start", which a URL parameter cannot express. */
const placeQuery = (beforeAnchorUuid: Uuid | null | undefined) => ({
  beforeAnchorUuid: beforeAnchorUuid === null ? 'null' : beforeAnchorUuid,
});

/** Creates entries. The page chooses their uuids, so that the server's records replace those shown until then. */
export default (tools: FamilyTools) => {
  const { resourceHandlers, tavrinFetch, areListElementsCached } = tools;
  const { ELEMENTCATEGORIES, LIST_ELEMENT } = resourceHandlers;
  const { buildUrl } = tavrinFetch;
  const routines = makeEntryRoutines(tools);
  const { findEntry, listElementsOf, _markListEntryAsUpdated, makeNewEntry, updateMirrorReferencesForEntry } = routines;
  const { evaluateSubentryPathsForElement, evaluateSubentryPathsForList, updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths } =
    routines;

  /* ----------------------------------------------------------------- requests */

  /** Returns a function that reduces new entries to the values that the server accepts. */
  async function makeReducer(
    data: StateTree,
    listId: number,
  ): Promise<(entry: Readonly<Record<string, unknown>>) => Record<string, unknown>> {
    const cached = listElementsOf(data, listId);
    // without the fields, all values would be left out
    const listElements: readonly ListElement[] = cached.length
      ? cached
      : await tavrinFetch.get<ListElement[]>(buildUrl('lists/:listAllId/elements', { listAllId: listId }));
    const elementcategories = ELEMENTCATEGORIES.get(data, {}) ?? [];
    return (listEntryPrototype) =>
      reduceListEntryCreateOptionsToDatabaseRelevantData({ listEntryPrototype, listElements, elementcategories });
  }

  const readEntry = (listId: number, uuid: Uuid) =>
    tavrinFetch.get<ListEntry>(buildUrl('lists/:listAllId/entries/:entryAllId', { listAllId: listId, entryAllId: uuid }));

  async function create(data: StateTree, { listId, uuid }: EntryIdentifiers, url: string, prototype: Readonly<Record<string, unknown>>) {
    const reduce = await makeReducer(data, listId);
    try {
      return await tavrinFetch.post<ListEntry>(url, reduce({ ...prototype, listId, uuid }));
    } catch (error) {
      if (errorOf(error)?.code !== RESOURCE_ALREADY_EXISTS.code) throw error;
      // A server that ignores idempotency keys responds like this if an earlier attempt has created the entry.
      return readEntry(listId, uuid).catch((refusal) => {
        // visitors who have submitted a form may not read the entry
        if (!refusal?.code) throw refusal;
        return null;
      });
    }
  }

  const subentriesUrl = (name: 'subentries' | 'subentries-bulk', { listId, uuid }: EntryIdentifiers, listElementUuid: Uuid) =>
    buildUrl(`lists/:listAllId/entries/:parentEntryAllId/elements/:elementAllId/${name}`, {
      listAllId: listId,
      parentEntryAllId: uuid,
      elementAllId: listElementUuid,
    });

  /* ------------------------------------------------------------------ messages */

  const creationMessage = (error: unknown, displayString: string | undefined) => ({
    translateId: `STORE.ERROR_MESSAGES.CREATE_ENTRY_${errorOf(error)?.code === RESOURCE_ALREADY_EXISTS.code ? 'EXISTS' : 'FAILED'}`,
    translateValues: { displayString },
  });
  const titleOf = (data: StateTree, listId: number, entry: Readonly<Record<string, unknown>>): string => {
    const primary = listElementsOf(data, listId).find(({ isPrimary }) => isPrimary);
    if (primary) return getEntryValue(entry, primary, 'text') ?? '';
    // The fields are not available if the list is not on this device, or the user has lost access. Most new entries only have a title.
    const texts = Object.keys(entry).filter((key) => key.endsWith('_text'));
    return String(entry.displayString ?? ((texts.length === 1 && entry[texts[0]]) || ''));
  };

  const undoByRemoving = (listId: number, uuid: Uuid) => ({
    action: 'DEPRECATE_LIST_ENTRY',
    identifiers: { listId, uuid },
    payload: { deprecated_at: new Date().toISOString() },
  });
  const undoByRemovingAll = (listId: number, entries: readonly { uuid: Uuid }[]) => ({
    action: 'DEPRECATE_LIST_ENTRIES',
    identifiers: { listId },
    payload: { listEntryUuids: entries.map(({ uuid }) => uuid) },
    ...waitIfMany(entries),
  });

  /* --------------------------------------------------------------- subentries */

  const add = (data: StateTree, entry: Entry, markResourceAsUpdated: MarkResourceAsUpdated) => {
    _markListEntryAsUpdated(data, entry, 'ADDED', markResourceAsUpdated);
    const listElements = listElementsOf(data, entry.listId);
    updateMirrorReferencesForEntry({ data, listElements, updatedListEntry: entry, markResourceAsUpdated });
  };

  /** Adds new children to their parent, after the anchor. `records` contains the data that is stored with the uuids. */
  function adopt(
    data: StateTree,
    { listId, uuid }: EntryIdentifiers,
    { listElementUuid, beforeAnchorUuid }: { listElementUuid: Uuid; beforeAnchorUuid?: Uuid | null },
    records: readonly { uuid: Uuid }[],
    markResourceAsUpdated: MarkResourceAsUpdated,
  ): StateTree {
    const listElement: ListElement | undefined = LIST_ELEMENT.get(data, { listId, uuid: listElementUuid });
    const parent = findEntry(data, listId, uuid);
    if (!parent || !listElement) throw new Error(`There is nothing to put subentries into: ${uuid}, ${listElementUuid}.`);

    const keys = treeKeysOf(listElement);
    const children: Uuid[] = parent[keys.children] ?? [];
    const position =
      beforeAnchorUuid === undefined ? children.length : beforeAnchorUuid === null ? 0 : children.indexOf(beforeAnchorUuid) + 1;
    const insert = <Item>(held: readonly Item[], added: readonly Item[]) => [...held.slice(0, position), ...added, ...held.slice(position)];
    const changed = withValues(parent, {
      [keys.children]: uniq(
        insert(
          children,
          records.map((record) => record.uuid),
        ),
      ),
      [keys.childrenSort]: uniqBy(insert(parent[keys.childrenSort] ?? [], records), 'uuid'),
    });
    _markListEntryAsUpdated(data, changed, 'CHANGED', markResourceAsUpdated);
    return evaluateSubentryPathsForElement({ data, listElement, markResourceAsUpdated, topLevelOrderWasAffected: false });
  }

  /** Set the path immediately, because a later change may need it before the paths are computed. */
  const placeBelow = (data: StateTree, parent: Entry | undefined, listElementUuid: Uuid, entry: Entry): Entry => {
    const { parents } = treeKeysOf({ uuid: listElementUuid });
    return parent ? withValues(entry, { [parents]: [...(parent[parents] ?? []), parent.uuid] }) : entry;
  };

  /** Adds missing depths, relative to the parent, and the missing list id. */
  function completeWrappers(
    data: StateTree,
    { listId, uuid }: EntryIdentifiers,
    { subentryWrappers, listElementUuid }: { subentryWrappers: SubentryWrapper[]; listElementUuid: Uuid },
  ) {
    const parent = findEntry(data, listId, uuid);
    const minimalDepth = parent ? (parent[treeKeysOf({ uuid: listElementUuid }).parents] ?? []).length + 1 : undefined;
    const wrappers = subentryWrappers.map((wrapper, index) => ({
      ...wrapper,
      targetDepth: (index === 0 ? minimalDepth : undefined) ?? wrapper.targetDepth ?? minimalDepth,
      entry: { ...wrapper.entry, listId },
    }));
    return { wrappers, minimalDepth: minimalDepth ?? 1 };
  }

  /** Returns the wrapper below which each one is placed. Undefined for direct children of the parent. */
  const findParents = (wrappers: readonly SubentryWrapper[], minimalDepth: number): (SubentryWrapper | undefined)[] =>
    wrappers.map(({ targetDepth = minimalDepth }, index) =>
      targetDepth <= minimalDepth
        ? undefined
        : wrappers.slice(0, index).findLast((earlier) => (earlier.targetDepth ?? minimalDepth) < targetDepth),
    );

  /** The user may have edited a new entry before the response to it. */
  const asShown = (data: StateTree, entry: ListEntry) => (findEntry(data, entry.listId, entry.uuid) ?? entry) as ListEntry;

  const publishesFamily = <Response extends { parentEntry: ListEntry }>(
    findCreated: (response: Response) => ListEntry[],
  ): Pick<ActionDefinition<EntryIdentifiers, unknown, Response>, 'publishServerResponseAndReturnResource'> => ({
    publishServerResponseAndReturnResource({ data, identifiers, publishType, serverResponse }) {
      const { LIST_ENTRY } = resourceHandlers;
      LIST_ENTRY.publish({ identifiers, publishType, resource: asShown(data, serverResponse.parentEntry) });
      for (const entry of findCreated(serverResponse)) {
        LIST_ENTRY.publish({
          identifiers: { listId: entry.listId, uuid: entry.uuid },
          publishType: 'ADDED',
          resource: asShown(data, entry),
        });
      }
      return serverResponse;
    },
  });

  const storeNewEntries: NonNullable<ActionDefinition<{ listId: number }, unknown, ListEntry | ListEntry[] | null>['updateInMemoryDb']> = ({
    inMemoryDb,
    identifiers: { listId },
    resource,
    isFollowed,
  }) =>
    updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths({
      listId,
      listEntries: [resource].flat(),
      inMemoryDb,
      topLevelOrderWasAffected: true,
      isPushedBack: true,
      isFollowed,
    });

  return {
    CREATE_LIST_ENTRY: actionWith<Readonly<Record<string, unknown>>>()({
      resource: 'LIST_ENTRY',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      isSentWithOthers: true,
      isOptimisticUpdatePossible: areListElementsCached,
      optimistic: (data, identifiers, entryPrototype, markResourceAsUpdated) =>
        routines.optimisticallyCreateListEntry({ data, identifiers, entryPrototype, markResourceAsUpdated }),
      save: (data, identifiers, payload) =>
        create(data, identifiers, buildUrl('lists/:listAllId/entries', { listAllId: identifiers.listId }), payload).catch((error) => {
          // The server may have stored it under the key of a request that created several entries.
          if (isUnknownKey(error)) return readEntry(identifiers.listId, identifiers.uuid);
          throw error;
        }),
      updateInMemoryDb: storeNewEntries,
      getUndoAction: (_data, { listId, uuid }) => undoByRemoving(listId, uuid),
      getErrorMessage: (data, { listId }, payload, error) => creationMessage(error, titleOf(data, listId, payload)),
    }),

    SUBMIT_LIST_ENTRY_FORM: action({
      resource: 'LIST_ENTRY',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      payloadValidation: { entry: typed<Readonly<Record<string, unknown>>>('object'), formViewId: { type: 'number' } },
      isOptimisticUpdatePossible: areListElementsCached,
      optimistic: (data, identifiers, { entry }, markResourceAsUpdated) =>
        routines.optimisticallyCreateListEntry({ data, identifiers, entryPrototype: entry, markResourceAsUpdated }),
      save: (data, identifiers, { entry, formViewId }) =>
        create(
          data,
          identifiers,
          buildUrl('lists/:listAllId/forms/:viewAllId/entries', { listAllId: identifiers.listId, viewAllId: formViewId }),
          entry,
        ),
      updateInMemoryDb: storeNewEntries,
      getUndoAction: (_data, { listId, uuid }) => undoByRemoving(listId, uuid),
      getErrorMessage: (data, { listId }, { entry }, error) => creationMessage(error, titleOf(data, listId, entry)),
    }),

    CREATE_LIST_ENTRIES_BULK: action({
      resource: 'LIST_ENTRIES',
      publishType: 'ADDED',
      payloadValidation: { entries: typed<GivenEntry[]>('array') },
      isOptimisticUpdatePossible: areListElementsCached,
      optimistic(data, { listId }, { entries }, markResourceAsUpdated) {
        const { highest } = getPlaceRange(data, listId);
        const first = highest === -Infinity ? defaultStart : highest + 1;
        const created = entries.map((entry, index) => ({
          ...makeNewEntry(data, { listId, uuid: entry.uuid }, entry),
          sortOrder: first + index * step,
        }));
        for (const entry of created) add(data, entry, markResourceAsUpdated);
        return evaluateSubentryPathsForList({ data, listId, markResourceAsUpdated, topLevelOrderWasAffected: true });
      },
      async save(data, { listId }, { entries }) {
        const reduce = await makeReducer(data, listId);
        return tavrinFetch.post<ListEntry[]>(buildUrl('lists/:listAllId/entries-bulk', { listAllId: listId }), entries.map(reduce));
      },
      updateInMemoryDb: storeNewEntries,
      publishServerResponseAndReturnResource({ data, identifiers, publishType, serverResponse }) {
        const resource = [serverResponse ?? []].flat().map((entry) => asShown(data, entry));
        resourceHandlers.LIST_ENTRIES.publish({ identifiers, publishType, resource });
        return serverResponse;
      },
      getUndoAction: (_data, { listId }, { entries }) => undoByRemovingAll(listId, entries),
    }),

    CREATE_SUBENTRY: action({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      payloadValidation: { subentry: typed<GivenEntry>('object'), ...place },
      isOptimisticUpdatePossible: areListElementsCached,
      optimistic(data, identifiers, payload, markResourceAsUpdated) {
        const { subentry, listElementUuid } = payload;
        for (const key of ['uuid', 'listId']) {
          if (!subentry[key]) throw new Error(`CREATE_SUBENTRY: subentry.${key} is required for the optimistic update.`);
        }
        const { listId } = identifiers;
        const parent = findEntry(data, listId, identifiers.uuid);
        const entry = placeBelow(data, parent, listElementUuid, makeNewEntry(data, { listId, uuid: subentry.uuid }, subentry));
        add(data, entry, markResourceAsUpdated);
        return adopt(data, identifiers, payload, [entry as Entry & { uuid: Uuid }], markResourceAsUpdated);
      },
      optimisticServerResponse: (data, { listId, uuid }, { subentry }) => ({
        parentEntry: findEntry(data, listId, uuid),
        subentry: findEntry(data, listId, subentry.uuid),
      }),
      async save(data, identifiers, { subentry, listElementUuid, beforeAnchorUuid }) {
        const reduce = await makeReducer(data, identifiers.listId);
        const url = subentriesUrl('subentries', identifiers, listElementUuid);
        return tavrinFetch.post<WithSubentry>(url, reduce(subentry), { query: placeQuery(beforeAnchorUuid) });
      },
      updateInMemoryDb: ({ inMemoryDb, identifiers: { listId }, resource: { subentry, parentEntry } }) =>
        updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths({
          listId,
          listEntries: [subentry, parentEntry],
          inMemoryDb,
          topLevelOrderWasAffected: false,
        }),
      ...publishesFamily<WithSubentry>(({ subentry }) => [subentry]),
      getUndoAction: (_data, { listId }, { subentry }) => undoByRemoving(listId, subentry.uuid),
      getWarningOfRefusal: (_data, _identifiers, { subentry }, error) => warnOfDeletedPlace(error, textsIn(subentry).join('\n')),
      getErrorMessage: (_data, _identifiers, { subentry }, error) => creationMessage(error, subentry.displayString),
    }),

    CREATE_SUBENTRIES_BULK: action({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      payloadValidation: { subentryWrappers: typed<SubentryWrapper[]>('array'), ...place },
      isOptimisticUpdatePossible: areListElementsCached,
      optimistic(data, identifiers, payload, markResourceAsUpdated) {
        const { listId } = identifiers;
        const { wrappers, minimalDepth } = completeWrappers(data, identifiers, payload);
        if (wrappers.some(({ entry }) => !(entry as Entry).uuid)) {
          throw new Error('CREATE_SUBENTRIES_BULK: entry.uuid is required for the optimistic update.');
        }
        const parents = findParents(wrappers, minimalDepth);
        const { children, childrenSort } = treeKeysOf({ uuid: payload.listElementUuid });
        const created = new Map<SubentryWrapper, Entry>();
        for (const [index, wrapper] of wrappers.entries()) {
          const { uuid } = wrapper.entry as Entry;
          const above = parents[index];
          const parent = above ? created.get(above) : findEntry(data, listId, identifiers.uuid);
          created.set(wrapper, placeBelow(data, parent, payload.listElementUuid, makeNewEntry(data, { listId, uuid }, wrapper.entry)));
        }
        const childrenOf = (parent: SubentryWrapper | undefined) =>
          wrappers
            .filter((_wrapper, index) => parents[index] === parent)
            .map((wrapper) => getMinimalEntryForReferencesSort(created.get(wrapper) as Entry));
        for (const [wrapper, entry] of created) {
          const below = childrenOf(wrapper);
          const family = below.length ? { [children]: below.map(({ uuid }) => uuid), [childrenSort]: below } : {};
          add(data, withValues(entry, family), markResourceAsUpdated);
        }
        return adopt(data, identifiers, payload, childrenOf(undefined), markResourceAsUpdated);
      },
      completePayload: (data, identifiers, payload) => ({
        ...payload,
        subentryWrappers: completeWrappers(data, identifiers, payload).wrappers,
      }),
      optimisticServerResponse: (data, { listId, uuid }, { subentryWrappers }) => ({
        parentEntry: findEntry(data, listId, uuid),
        subentries: subentryWrappers.map(({ entry }) => findEntry(data, listId, entry.uuid)),
      }),
      async save(data, identifiers, payload) {
        const reduce = await makeReducer(data, identifiers.listId);
        const { wrappers } = completeWrappers(data, identifiers, payload);
        const url = subentriesUrl('subentries-bulk', identifiers, payload.listElementUuid);
        const body = wrappers.map((wrapper) => ({ ...wrapper, entry: reduce(wrapper.entry) }));
        return tavrinFetch.post<WithSubentries>(url, body, { query: placeQuery(payload.beforeAnchorUuid) });
      },
      updateInMemoryDb: ({ inMemoryDb, identifiers: { listId }, resource: { parentEntry, subentries } }) =>
        updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths({
          listId,
          listEntries: [parentEntry, ...subentries],
          inMemoryDb,
          topLevelOrderWasAffected: false,
        }),
      ...publishesFamily<WithSubentries>(({ subentries }) => subentries),
      getUndoAction: (_data, { listId }, { subentryWrappers }) =>
        undoByRemovingAll(
          listId,
          subentryWrappers.map(({ entry }) => entry),
        ),
      getWarningOfRefusal: (_data, _identifiers, { subentryWrappers }, error) =>
        warnOfDeletedPlace(error, textsIn(subentryWrappers).join('\n')),
    }),
  } satisfies ActionDefinitions;
};
