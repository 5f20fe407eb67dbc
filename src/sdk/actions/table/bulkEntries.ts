import { groupBy, intersection, omit, pick, pickBy, uniq } from 'lodash-es';
import { listEntryReorderConfig } from '../../../shared/constants/lists';
import type { ElementCategory, FilterTree, List, ListElement, ListEntry, UndoneStep, Uuid } from '../../../shared/records';
import { copyDependencies } from '../../../shared/utils/entries/dependencies';
import { entryValueKey, getEntryValue } from '../../../shared/utils/entries/entryValue';
import { compareInManualOrder } from '../../../shared/utils/entries/manualOrder';
import { pairFields } from '../../../shared/utils/entries/pairFields';
import { putParentsFirst } from '../../../shared/utils/entries/subentries';
import { getPrimaryKey } from '../../../shared/utils/filters/entryMatchers';
import { typed } from '../../../shared/utils/validateParameters';
import { getPlaceRange } from '../../runtime/state/entryIndex';
import type { ActionDefinition, ActionDefinitions, IdentifiersOf, StateTree } from '../../types';
import { action, type FamilyTools, stampParameter } from '../actionHandler';
import { MOST_REMOVED_AT_ONCE, waitIfMany } from '../entryRoutines/affectedEntries';
import type { Entry } from '../entryRoutines/derivedKeys';
import { entryNamesOf } from '../entryRoutines/entryNames';
import { movesBackBelowParents, undoOnServer } from '../entryRoutines/formerPlaces';
import { makeEntryRoutines } from '../entryRoutines/makeEntryRoutines';
import { warnOfKeptEntries } from '../warnings';

const uuids = typed<readonly Uuid[]>('array');
const flag = { type: 'boolean', default: false } as const;
const filter = typed<FilterTree | null | undefined>('object', 'null', 'undefined');
const idOfElement = { type: ['string', 'number'] } as const;

const bulkActions = ['set', 'add', 'remove', 'replace'];

interface Selection {
  listEntryUuids: readonly Uuid[];
  filter?: FilterTree | null;
}

interface Move extends Selection {
  targetListId: number;
  /** Maps the old uuids to the new ones. Null if the page does not know which entries are moved. */
  listEntryUuidMap: Record<Uuid, Uuid> | null;
  /** Maps the fields of the list to those of the target list. Values of fields with an empty target are not copied. */
  suggestionsMap: Record<Uuid, Uuid | '' | null>;
  deprecateSourceEntries: boolean;
  shouldMoveAll: boolean;
}

/** Actions that change many entries with one request. */
export default (tools: FamilyTools) => {
  const { resourceHandlers, tavrinFetch, connectionChecker, isListCached, areListElementsCached } = tools;
  const { LIST } = resourceHandlers;
  const { buildUrl } = tavrinFetch;
  const routines = makeEntryRoutines(tools);
  const { entriesOf, findEntry, listElementsOf } = routines;

  const urlOf = (listId: number, rest: string, values = {}) => buildUrl(`lists/:listAllId/${rest}`, { listAllId: listId, ...values });

  /**
   * Returns the listed entries or, with `invert`, all others. Of these, only entries that can change are included. Archived entries that were
   * moved to another list are only restored if they are listed.
   */
  const findAffected = (
    data: StateTree,
    listId: number,
    { listEntryUuids, filter: tree }: Selection,
    all: boolean,
    areDeprecated: boolean,
  ) =>
    routines.getAffectedListEntryUuids({
      data,
      listId,
      listEntryUuids,
      filter: tree,
      invert: all,
      preFilterListEntries: (entries) =>
        entries.filter(({ deprecated_at, isMoved }) => Boolean(deprecated_at) === areDeprecated && !(deprecated_at && all && isMoved)),
    });

  /**
   * Names the entries that an action for all of them concerns if it is made offline, because others may add more until the request is sent.
   * While online, the page may already show entries that the offline copy of the list lacks, and without a copy only the server knows them.
   * A move takes all entries along: a new subentry would be archived if its parent left the list without it.
   */
  const namesAll = (data: StateTree, listId: number, selection: Selection, all: boolean): { listEntryUuids?: Uuid[] } => {
    const listEntryUuids = all && !connectionChecker.isOnline() && findAffected(data, listId, selection, all, false);
    return listEntryUuids ? { listEntryUuids } : {};
  };

  const inOrder = (data: StateTree, listId: number, uuids: readonly Uuid[]): Entry[] =>
    putParentsFirst(
      uuids.flatMap((uuid) => findEntry(data, listId, uuid) ?? []),
      routines.getElementsOfCategory(data, listId, 'Subentries'),
    );

  const undoWith = (name: string, undone: string, listId: number, listEntryUuids: Uuid[] | null) => {
    if (!listEntryUuids) throw new Error(`${undone} cannot be undone in this context.`);
    return { action: name, identifiers: { listId }, payload: { listEntryUuids } };
  };

  const mergesEntries: Pick<ActionDefinition<IdentifiersOf<'LIST_ENTRIES'>, unknown, ListEntry[]>, 'updateInMemoryDb'> = {
    updateInMemoryDb: ({ inMemoryDb, resource }) => routines.updateEveryEntrySeperately({ listEntries: resource, inMemoryDb }),
  };

  /** For responses that contain more than the entries. */
  const mergesChange: Pick<
    ActionDefinition<IdentifiersOf<'LIST_ENTRIES'>, unknown, { entries: ListEntry[] }>,
    'updateInMemoryDb' | 'publishServerResponseAndReturnResource'
  > = {
    updateInMemoryDb: ({ inMemoryDb, resource }) => routines.updateEveryEntrySeperately({ listEntries: resource.entries, inMemoryDb }),
    publishServerResponseAndReturnResource({ data, serverResponse }) {
      for (const [listId, entries] of Object.entries(groupBy(serverResponse.entries, 'listId'))) {
        routines.publishEntriesAsShown(data, Number(listId), entries);
      }
      return serverResponse;
    },
  };

  const namesOf = (data: StateTree, listId: number) => entryNamesOf(LIST.get(data, { id: listId }));
  const messageWithNames = (translateId: string): Pick<ActionDefinition<IdentifiersOf<'LIST_ENTRIES'>>, 'getErrorMessage'> => ({
    getErrorMessage: (data, { listId }) => ({
      translateId: `LIST_ENTRIES.ERRORS.${translateId}`,
      translateValues: pick(namesOf(data, listId), 'entryNamePlural'),
    }),
  });
  const undoneByServer: Pick<ActionDefinition<IdentifiersOf<'LIST_ENTRIES'>>, 'getUndoAction'> = {
    getUndoAction: (_data, { listId }) => undoOnServer(listId),
  };
  const changeMessage = { getErrorMessage: () => ({ translateId: 'BULK_OPERATIONS.CHANGING_VALUES_FAILED' }) };

  /* -------------------------------------------------------------- other lists */

  /** Returns the target field for the values of each source field. */
  function matchElements(data: StateTree, sources: readonly ListElement[], targets: readonly ListElement[], given: Move['suggestionsMap']) {
    const chosen = pickBy(given, Boolean) as Record<Uuid, Uuid>;
    if (Object.keys(given).length) {
      const targetUuids = Object.values(chosen);
      if (uniq(targetUuids).length < targetUuids.length) {
        throw new Error('MOVE_LIST_ENTRIES_TO_LIST: duplicate targetUuid in suggestionsMap');
      }
      const isKnown = (elements: readonly ListElement[], uuids: Uuid[]) =>
        uuids.every((uuid) => elements.some((element) => element.uuid === uuid));
      if (!isKnown(sources, Object.keys(given)) || !isKnown(targets, targetUuids)) {
        throw new Error('MOVE_LIST_ENTRIES_TO_LIST: could not find elements referenced by suggestionsMap');
      }
      return chosen;
    }
    const pairs = pairFields(sources, targets, (element) => routines.getCategoryOfElement(data, element));
    return pickBy(pairs, Boolean) as Record<Uuid, Uuid>;
  }

  /** Returns the value of a field under the keys of another field of the same type. */
  function transferValue(entry: Entry, source: ListElement, target: ListElement, category: ElementCategory): Record<string, unknown> {
    const suffixes = category.name === 'Date' ? ['date', 'hasTime', 'endDate', 'duration'] : [getPrimaryKey(category)];
    return Object.fromEntries(
      suffixes
        .filter((suffix) => `${source.uuid}_${suffix}` in entry)
        .map((suffix) => [`${target.uuid}_${suffix}`, entry[`${source.uuid}_${suffix}`]]),
    );
  }

  const makeMovedEntry = (
    data: StateTree,
    source: Entry,
    list: List,
    { listId, uuid }: { listId: number; uuid: Uuid },
    move: Move,
    values: Readonly<Record<string, unknown>>,
  ) => {
    const { id, uuid: sourceUuid, shortId, listId: sourceListId, displayString } = source;
    return {
      ...routines.makeNewEntry(data, { listId, uuid }, values),
      ...pick(source, 'checklists'),
      ...(move.deprecateSourceEntries ? pick(source, 'comment_count') : {}),
      originData: {
        id,
        uuid: sourceUuid,
        shortId,
        listId: sourceListId,
        displayString,
        listShortId: list.shortId,
        listName: list.name,
        listEntryShortId: shortId,
        listEntryDisplayString: displayString,
        isListEntryDeprecated: move.deprecateSourceEntries,
      },
      originProvider: 'tavrin',
      origin_created_at: source.origin_created_at ?? source.created_at,
      origin_updated_at: source.updated_at,
    };
  };

  return {
    DEPRECATE_LIST_ENTRIES: action({
      resource: 'LIST_ENTRIES',
      publishType: 'REMOVED',
      payloadValidation: {
        listEntryUuids: uuids,
        shouldDeleteAll: flag,
        removeEntriesFromReferences: flag,
        filter,
        deprecatedAt: {
          ...stampParameter,
          // computed for each dispatch
          get default() {
            return new Date().toISOString();
          },
        },
      },
      isOptimisticUpdatePossible: (data, { listId }, { listEntryUuids, filter: tree, shouldDeleteAll }) =>
        routines.areAffectedListEntriesCached({ data, listId, listEntryUuids, filter: tree, invert: shouldDeleteAll }),
      getFormerValues: (data, { listId }, payload) => namesAll(data, listId, payload, payload.shouldDeleteAll),
      optimistic(data, { listId }, payload, markResourceAsUpdated, { formerValues }) {
        const { shouldDeleteAll, removeEntriesFromReferences, deprecatedAt } = payload;
        const present = findAffected(data, listId, payload, shouldDeleteAll, false) ?? [];
        const affected = formerValues ? intersection(present, formerValues.listEntryUuids as Uuid[]) : present;
        if (affected.length > MOST_REMOVED_AT_ONCE) {
          throw new Error(
            `DEPRECATE_LIST_ENTRIES: Skipping optimistic update due to too many entries being affected (${affected.length}).`,
          );
        }
        for (const { uuid: listEntryUuid } of inOrder(data, listId, affected)) {
          routines.optimisticallyDeprecateListEntry({
            data,
            listId,
            listEntryUuid,
            deprecatedAt: deprecatedAt as string,
            removeEntriesFromReferences,
            markResourceAsUpdated,
          });
        }
        return data;
      },
      save: (_data, { listId }, payload, _updatePayload, { formerValues }) =>
        tavrinFetch.post<ListEntry[]>(urlOf(listId, 'entries/delete/filter'), payload, { formerValues }),
      ...mergesEntries,
      /** The response also contains parents and other entries that still exist. */
      publishServerResponseAndReturnResource({ data, identifiers: { listId }, serverResponse }) {
        routines.publishEntriesAsShown(data, listId, serverResponse);
        return serverResponse;
      },
      getUndoAction(data, { listId }, payload) {
        if (payload.removeEntriesFromReferences) return undoOnServer(listId);
        const affected = findAffected(data, listId, payload, payload.shouldDeleteAll, false);
        return {
          ...undoWith('RESTORE_LIST_ENTRIES', 'DEPRECATE_LIST_ENTRIES', listId, affected),
          ...movesBackBelowParents(routines, data, listId, affected ?? []),
        };
      },
      getWarning: (data, { listId }, { listEntryUuids, shouldDeleteAll }, response) =>
        warnOfKeptEntries(LIST.get(data, { id: listId }), shouldDeleteAll ? [] : listEntryUuids, response),
      ...messageWithNames('DEPRECATING_MULTIPLE_ENTRIES_FAILED'),
    }),

    DELETE_LIST_ENTRIES: action({
      resource: 'LIST_ENTRIES',
      publishType: 'DELETED',
      payloadValidation: { listEntryUuids: uuids, shouldDeleteAll: flag, filter },
      save: async (_data, { listId }, payload) =>
        (await tavrinFetch.post<{ entries?: ListEntry[] }>(urlOf(listId, 'deprecated-entries/delete/filter'), payload))?.entries ?? null,
      updateInMemoryDb: ({ inMemoryDb, resource }) =>
        inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values: resource ?? [], remove: true }),
      ...messageWithNames('DELETING_MULTIPLE_ENTRIES_FAILED'),
    }),

    RESTORE_LIST_ENTRIES: action({
      resource: 'LIST_ENTRIES',
      publishType: 'ADDED',
      payloadValidation: { listEntryUuids: uuids, shouldRestoreAll: flag, filter },
      isOptimisticUpdatePossible: (data, { listId }, { listEntryUuids, filter: tree, shouldRestoreAll }) =>
        routines.areAffectedListEntriesCached({ data, listId, listEntryUuids, filter: tree, invert: shouldRestoreAll }),
      optimistic(data, { listId }, payload, markResourceAsUpdated) {
        const affected = findAffected(data, listId, payload, payload.shouldRestoreAll, true) ?? [];
        for (const { uuid: listEntryUuid } of inOrder(data, listId, affected)) {
          routines.optimisticallyRestoreListEntry({ data, listId, listEntryUuid, markResourceAsUpdated });
        }
        return data;
      },
      save: (_data, { listId }, payload) => tavrinFetch.post<ListEntry[]>(urlOf(listId, 'deprecated-entries/restore/filter'), payload),
      ...mergesEntries,
      getUndoAction(data, { listId }, payload) {
        const affected = findAffected(data, listId, payload, payload.shouldRestoreAll, true);
        return { ...undoWith('DEPRECATE_LIST_ENTRIES', 'RESTORE_LIST_ENTRIES', listId, affected), ...waitIfMany(affected ?? []) };
      },
      ...messageWithNames('RESTORING_MULTIPLE_ENTRIES_FAILED'),
    }),

    COPY_LIST_ENTRIES: action({
      resource: 'LIST_ENTRIES',
      publishType: 'ADDED',
      payloadValidation: { listEntryUuids: uuids, shouldCopyAll: flag, filter },
      ...undoneByServer,
      getFormerValues: (data, { listId }, payload) => namesAll(data, listId, payload, payload.shouldCopyAll),
      save: (_data, { listId }, payload, _updatePayload, { formerValues }) =>
        tavrinFetch.post<ListEntry[]>(urlOf(listId, 'entries/copy/filter'), payload, { formerValues }),
      ...mergesEntries,
      ...messageWithNames('COPYING_MULTIPLE_ENTRIES_FAILED'),
    }),

    MOVE_LIST_ENTRIES_TO_LIST: action({
      resource: 'LIST_ENTRIES',
      publishType: 'NONE',
      payloadValidation: {
        targetListId: { type: 'number' },
        listEntryUuidMap: typed<Move['listEntryUuidMap']>('object', 'null'),
        suggestionsMap: { ...typed<Move['suggestionsMap']>('object'), default: {} },
        confirmedElements: typed<readonly Uuid[] | null | undefined>('array', 'null', 'undefined'),
        deprecateSourceEntries: { type: 'boolean', default: true },
        shouldMoveAll: flag,
        filter: { ...typed<FilterTree | null>('object', 'null'), default: null },
        listEntryUuids: uuids,
      },
      ...undoneByServer,
      isOptimisticUpdatePossible: (data, { listId }, { targetListId, shouldMoveAll, listEntryUuidMap }) =>
        !shouldMoveAll &&
        listEntryUuidMap !== null &&
        [listId, targetListId].every((id) => isListCached(data, { id }) && areListElementsCached(data, { listId: id })),
      optimistic(data, { listId }, payload, markResourceAsUpdated) {
        const { targetListId, listEntryUuidMap, listEntryUuids, deprecateSourceEntries } = payload;
        const newUuids = listEntryUuidMap ?? {};
        const listed = new Set(listEntryUuids);
        // Include entries that another user has archived in the meantime: they were selected, and their copies may have been changed since.
        const moved = Object.values(entriesOf(data, listId))
          .filter(({ uuid }) => listed.has(uuid))
          .sort(compareInManualOrder);
        const list = LIST.get(data, { id: listId });
        if (!list || moved.length !== Object.keys(newUuids).length) return data;

        const [sources, targets] = [listElementsOf(data, listId), listElementsOf(data, targetListId)];
        const targetUuids = matchElements(data, sources, targets, payload.suggestionsMap);
        const pairs = sources.flatMap((source) => {
          const target = targets.find(({ uuid }) => uuid === targetUuids[source.uuid]);
          return target?.elementcategory === source.elementcategory ? [[source, target] as const] : [];
        });
        const { lowest, highest } = getPlaceRange(data, targetListId);
        const start = lowest === Infinity ? listEntryReorderConfig.defaultStart : highest + 1;

        const treesThere = routines.getElementsOfCategory(data, targetListId, 'Subentries');
        const trees = routines
          .getElementsOfCategory(data, listId, 'Subentries')
          .filter((tree) => moved.some((entry) => getEntryValue(entry, tree, 'references')?.some((child) => newUuids[child])));
        /** Returns the references to the entry's children, as far as these are moved too. */
        const childrenOf = (entry: Entry): Record<string, unknown> =>
          Object.fromEntries(
            trees.slice(0, treesThere.length).flatMap((tree, index) => {
              const children = (entry[entryValueKey(tree, 'references')] ?? []).flatMap((uuid: Uuid) => newUuids[uuid] ?? []);
              return children.length ? [[entryValueKey(treesThere[index], 'references'), children]] : [];
            }),
          );

        for (const [index, entry] of moved.entries()) {
          const values = pairs.map(([source, target]) => {
            const category = routines.getCategoryOfElement(data, source);
            return category.name === 'Dependencies'
              ? copyDependencies(entry, source, target, (uuid) => newUuids[uuid])
              : transferValue(entry, source, target, category);
          });
          const identifiers = { listId: targetListId, uuid: newUuids[entry.uuid] };
          const created: Entry = makeMovedEntry(data, entry, list, identifiers, payload, Object.assign(childrenOf(entry), ...values));
          created.sortOrder = start + index * listEntryReorderConfig.step;
          for (const [source, target] of pairs) {
            // the records of files are only stored in the entry
            if (entryValueKey(source, 'filesData') in entry)
              created[entryValueKey(target, 'filesData')] = entry[entryValueKey(source, 'filesData')];
          }
          routines._markListEntryAsUpdated(data, created, 'ADDED', markResourceAsUpdated);
          routines.updateMirrorReferencesForEntry({ data, listElements: targets, updatedListEntry: created, markResourceAsUpdated });
        }
        const left = deprecateSourceEntries ? moved.map(({ uuid }) => uuid) : [];
        for (const { uuid: listEntryUuid } of inOrder(data, listId, left)) {
          routines.optimisticallyDeprecateListEntry({
            data,
            listId,
            listEntryUuid,
            removeEntriesFromReferences: true,
            isMoved: true,
            markResourceAsUpdated,
          });
        }
        return routines.evaluateSubentryPathsForList({
          data,
          listId: targetListId,
          markResourceAsUpdated,
          topLevelOrderWasAffected: true,
        });
      },
      optimisticServerResponse: (data, _identifiers, { targetListId, listEntryUuidMap }) =>
        Object.values((listEntryUuidMap ?? {}) as Record<Uuid, Uuid>).flatMap((uuid) => findEntry(data, targetListId, uuid) ?? []),
      save(_data, { listId }, payload) {
        const { targetListId, ...body } = payload;
        const url = buildUrl('lists/:sourceListAllId/moveToList/:targetListAllId', {
          sourceListAllId: listId,
          targetListAllId: targetListId,
        });
        return tavrinFetch.put<ListEntry[]>(url, body);
      },
      updateInMemoryDb: ({ inMemoryDb, payload: { targetListId }, resource }) =>
        routines.updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths({
          listId: targetListId,
          listEntries: resource,
          inMemoryDb,
          topLevelOrderWasAffected: true,
        }),
      /** Until then, pages show the entries without their ids, and so without their reminders and notifications. */
      publishServerResponseAndReturnResource({ data, serverResponse }) {
        if (serverResponse.length) routines.publishEntriesAsShown(data, serverResponse[0].listId, serverResponse);
        return serverResponse;
      },
      getErrorMessage(data, { listId }, { listEntryUuids, shouldMoveAll, deprecateSourceEntries }) {
        const amount = shouldMoveAll || listEntryUuids.length > 1 ? 'MULTIPLE_ENTRIES' : 'ONE_ENTRY';
        return {
          translateId: `LIST_ENTRIES.ERRORS.${deprecateSourceEntries ? 'MOVING' : 'COPYING'}_${amount}_FAILED`,
          translateValues: { entryType: 'custom', ...namesOf(data, listId) },
        };
      },
    }),

    BULK_ACTION_LIST_ENTRIES: action({
      resource: 'LIST_ENTRIES',
      publishType: 'CHANGED',
      payloadValidation: {
        listElementId: idOfElement,
        bulkAction: { type: 'string', customCheck: (name: string) => bulkActions.includes(name) },
        value: { type: 'any' },
        replaceWith: { type: ['any', 'undefined'] },
        returnLimit: { type: 'number' },
        selectAll: flag,
        listEntryUuids: uuids,
        filter: typed<FilterTree>('object'),
      },
      ...undoneByServer,
      getFormerValues: (data, { listId }, payload) => namesAll(data, listId, payload, payload.selectAll),
      save(_data, { listId }, payload, _updatePayload, { formerValues }) {
        const { listElementId, bulkAction } = payload;
        const url = urlOf(listId, 'elements/:elementAllId/entries/filter/:bulkAction', { elementAllId: listElementId, bulkAction });
        return tavrinFetch.put(url, omit(payload, 'listElementId', 'bulkAction'), { query: { include: 'entries' }, formerValues });
      },
      ...mergesChange,
      ...changeMessage,
    }),

    /** Undoes a move or copy to another list, the duplication of several entries, or a change of many values. */
    UNDO_LIST_ENTRIES_STEP: action({
      resource: 'LIST_ENTRIES',
      publishType: 'CHANGED',
      save: (_data, { listId }) => tavrinFetch.put<UndoneStep>(urlOf(listId, 'entries/undo-step')),
      ...mergesChange,
      getWarning(_data, _identifiers, _payload, response) {
        const { kept } = response as UndoneStep;
        return kept ? { type: 'USED_ENTRIES_WERE_KEPT', displayString: kept.listName, uuids: kept.uuids } : null;
      },
      ...undoneByServer,
      ...changeMessage,
    }),

    ADJUST_DATES_FOR_DEPENDENCIES: action({
      resource: 'LIST_ENTRIES',
      publishType: 'CHANGED',
      payloadValidation: { dependencyElementAllId: idOfElement, dateElementAllId: idOfElement, strategy: { type: 'string' } },
      save(_data, { listId }, payload) {
        const url = urlOf(listId, 'dependencies/:dependencyElementAllId/dates/:dateElementAllId', payload);
        return tavrinFetch.put(url, omit(payload, 'dependencyElementAllId', 'dateElementAllId'));
      },
      ...undoneByServer,
      ...mergesEntries,
      ...changeMessage,
    }),
  } satisfies ActionDefinitions;
};
