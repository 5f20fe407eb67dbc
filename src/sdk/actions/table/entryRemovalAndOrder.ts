import { pick } from 'lodash-es';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { EntryChange, ListElement, ListEntry, OrderTerm, Uuid } from '../../../shared/records';
import { entryValueKey } from '../../../shared/utils/entries/entryValue';
import { compareInManualOrder, planMove } from '../../../shared/utils/entries/manualOrder';
import { getListEntrySortingHandler, sortListEntries } from '../../../shared/utils/entries/sorting';
import { errorOf } from '../../../shared/utils/errorOf';
import { shorten } from '../../../shared/utils/text';
import { typed } from '../../../shared/utils/validateParameters';
import { entriesById } from '../../runtime/state/entryIndex';
import type { ActionDefinition, ActionDefinitions, EntryIdentifiers, StateTree } from '../../types';
import { action, type FamilyTools, stampParameter } from '../actionHandler';
import type { Entry } from '../entryRoutines/derivedKeys';
import { entryNamesOf } from '../entryRoutines/entryNames';
import { movesBackBelowParents, undoOnServer } from '../entryRoutines/formerPlaces';
import { makeEntryRoutines } from '../entryRoutines/makeEntryRoutines';
import { warnOfDeletedPlace, warnOfDroppedMove, warnOfKeptEntries } from '../warnings';

const idOfElement = { type: ['string', 'number', 'null'], default: null } as const;
const ids = { ...typed<number[]>('array'), default: [] };

interface Cell {
  elementIdX: string | number | null;
  elementIdY: string | number | null;
  valuesX: number[];
  valuesY: number[];
}

/** Returns the live entry directly before this one in the manual order. */
function findPredecessor(entries: readonly ListEntry[], moved: Entry | undefined): Uuid | null {
  if (!moved) return null;
  let found: ListEntry | undefined;
  for (const entry of entries) {
    if (entry.deprecated_at || compareInManualOrder(entry, moved) >= 0) continue;
    if (!found || compareInManualOrder(found, entry) < 0) found = entry;
  }
  return found?.uuid ?? null;
}

const isNotFound = (error: unknown) => errorOf(error)?.code === TavrinErrorCodes.NOT_FOUND.code;

/** Actions that archive, restore, delete and reorder entries. */
export default (tools: FamilyTools) => {
  const { resourceHandlers, tavrinFetch, areListElementsCached, isListEntryCached } = tools;
  const { LIST, ELEMENTCATEGORIES } = resourceHandlers;
  const { buildUrl } = tavrinFetch;
  const routines = makeEntryRoutines(tools);
  const { entriesOf, findEntry, storeEntry, listElementsOf } = routines;

  const urlOf = ({ listId, uuid }: EntryIdentifiers, rest = '') =>
    buildUrl(`lists/:listAllId/entries/:entryAllId${rest}`, { listAllId: listId, entryAllId: uuid });
  const withOthers = { query: { include: 'entries' } };
  const entriesIn = ({ entry, entries }: EntryChange) => [entry, ...(entries ?? [])];

  const mergesTree: Pick<
    ActionDefinition<EntryIdentifiers, unknown, EntryChange>,
    'updateInMemoryDb' | 'publishesAsShown' | 'publishServerResponseAndReturnResource'
  > = {
    updateInMemoryDb: ({ inMemoryDb, identifiers: { listId }, resource }) =>
      routines.updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths({
        listId,
        listEntries: entriesIn(resource),
        inMemoryDb,
        topLevelOrderWasAffected: true,
      }),
    publishesAsShown: true,
    publishServerResponseAndReturnResource: routines.publishEveryEntryInResponseAndReturnMainEntry,
  };

  const messageWithTitle =
    (translateId: string): ActionDefinition<EntryIdentifiers>['getErrorMessage'] =>
    (data, { listId, uuid }) => {
      const entry = findEntry(data, listId, uuid);
      return {
        translateId: `STORE.ERROR_MESSAGES.${translateId}${entry ? '' : '_GENERIC'}`,
        translateValues: { displayString: shorten(entry?.displayString, 100) },
      };
    };

  /** Returns the value that assigns an entry to a column or section of a board. Undefined if the board has no such field. */
  function boardKeyOf(data: StateTree, listId: number, elementId: string | number | null): string | null {
    const element = elementId && listElementsOf(data, listId).find(({ id }) => id === elementId);
    if (!element) return null;
    const { name } = routines.getCategoryOfElement(data, element as ListElement);
    if (name !== 'Categories' && name !== 'Persons') throw new Error(`Field type not supported. ${element.elementcategory}`);
    return entryValueKey(element, name === 'Categories' ? 'categories' : 'persons');
  }

  /** Returns the values that an entry gets from the board cell that it is moved to. */
  function valuesOfCell(data: StateTree, listId: number, { elementIdX, elementIdY, valuesX, valuesY }: Cell): Record<string, unknown> {
    const [keyX, keyY] = [elementIdX, elementIdY].map((elementId) => boardKeyOf(data, listId, elementId));
    return { ...(keyX && { [keyX]: valuesX }), ...(keyY && { [keyY]: valuesY }) };
  }

  return {
    DEPRECATE_LIST_ENTRY: action({
      resource: 'LIST_ENTRY',
      publishType: 'REMOVED',
      payloadValidation: { deprecated_at: stampParameter, removeEntriesFromReferences: { type: 'boolean', default: false } },
      isOptimisticUpdatePossible: isListEntryCached,
      optimistic: (data, { listId, uuid }, { deprecated_at, removeEntriesFromReferences }, markResourceAsUpdated) =>
        routines.optimisticallyDeprecateListEntry({
          data,
          listId,
          listEntryUuid: uuid,
          deprecatedAt: deprecated_at as string,
          removeEntriesFromReferences,
          markResourceAsUpdated,
        }),
      save: (_data, identifiers, payload) => tavrinFetch.delete<EntryChange>(urlOf(identifiers), payload, withOthers),
      ...mergesTree,
      getUndoAction: (data, identifiers, { removeEntriesFromReferences }) =>
        removeEntriesFromReferences
          ? undoOnServer(identifiers.listId)
          : {
              action: 'RESTORE_LIST_ENTRY',
              identifiers,
              payload: {},
              ...movesBackBelowParents(routines, data, identifiers.listId, [identifiers.uuid]),
            },
      getWarning: (data, identifiers, _payload, response) =>
        warnOfKeptEntries(LIST.get(data, { id: identifiers.listId }), [identifiers.uuid], response),
      isAlreadyDone: (identifiers, error) => isNotFound(error) && tavrinFetch.get(urlOf(identifiers)).then(() => false, isNotFound),
      /** Somebody else has deleted the entry for good. If its text was joined with another, that change offers the text. */
      getWarningOfRefusal: (_data, _identifiers, _payload, error) => warnOfDeletedPlace(error, ''),
      getErrorMessage: messageWithTitle('DEPRECATE_ENTRY_FAILED'),
    }),

    DELETE_LIST_ENTRY: action({
      resource: 'LIST_ENTRY',
      publishType: 'DELETED',
      optimistic: (data, identifiers) => storeEntry(data, identifiers, null),
      async save(_data, { listId, uuid }) {
        const url = buildUrl('lists/:listAllId/deprecated-entries/:entryAllId', { listAllId: listId, entryAllId: uuid });
        return (await tavrinFetch.delete<EntryChange | null>(url))?.entry;
      },
      updateInMemoryDb: ({ inMemoryDb, identifiers }) => inMemoryDb.update('LIST_ENTRY', identifiers, null),
      getErrorMessage: messageWithTitle('DELETE_ENTRY_FAILED'),
    }),

    RESTORE_LIST_ENTRY: action({
      resource: 'LIST_ENTRY',
      publishType: 'ADDED',
      isOptimisticUpdatePossible: isListEntryCached,
      optimistic: (data, { listId, uuid }, _payload, markResourceAsUpdated) =>
        routines.optimisticallyRestoreListEntry({ data, listId, listEntryUuid: uuid, markResourceAsUpdated }),
      save: (_data, identifiers) => tavrinFetch.put<EntryChange>(urlOf(identifiers, '/restore'), {}, withOthers),
      ...mergesTree,
      getUndoAction: (_data, identifiers) => ({
        action: 'DEPRECATE_LIST_ENTRY',
        identifiers,
        payload: { deprecated_at: new Date().toISOString() },
      }),
      getErrorMessage: (data, { listId }) => ({
        translateId: 'LIST_ENTRIES.ERRORS.RESTORING_ONE_ENTRY_FAILED',
        translateValues: pick(entryNamesOf(LIST.get(data, { id: listId })), 'entryName'),
      }),
    }),

    REORDER_LIST_ENTRY: action({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      payloadValidation: {
        elementIdX: idOfElement,
        elementIdY: idOfElement,
        beforeAnchorUuid: { type: ['string', 'null'], default: null },
        valuesX: ids,
        valuesY: ids,
        shouldBeLastInGroup: { type: 'boolean', default: false },
      },
      isOptimisticUpdatePossible: (data, identifiers, { beforeAnchorUuid }) =>
        (!beforeAnchorUuid || isListEntryCached(data, { listId: identifiers.listId, uuid: beforeAnchorUuid })) &&
        isListEntryCached(data, identifiers) &&
        areListElementsCached(data, identifiers),
      optimistic(data, identifiers, payload, markResourceAsUpdated, { undone }) {
        const { listId, uuid } = identifiers;
        const oldListEntry = findEntry(data, listId, uuid);
        if (!oldListEntry) return data;
        const { beforeAnchorUuid, shouldBeLastInGroup } = payload;
        const move = planMove(entriesById(data, listId), uuid, { beforeAnchorUuid, shouldBeLastInGroup });
        if (!move) throw new Error(`Item not found. ${beforeAnchorUuid}`);
        for (const [entry, sortOrder] of move.shifted) {
          routines._markListEntryAsUpdated(data, { ...entry, sortOrder }, 'CHANGED', markResourceAsUpdated);
        }
        const values = valuesOfCell(data, listId, payload);
        const updatedListEntry: Entry = {
          ...oldListEntry,
          ...routines.writtenBy(data),
          ...routines.computeListEntryPropertiesForOptimisticUpdate(data, identifiers, values),
          sortOrder: move.sortOrder,
        };
        routines._markListEntryAsUpdated(data, updatedListEntry, 'CHANGED', markResourceAsUpdated);

        const taskData = routines.getTaskDataOfList(data, listId);
        if (!taskData) return data;
        for (const subentriesElement of routines.getElementsOfCategory(data, listId, 'Subentries')) {
          routines.handleSubtasksAfterCategoryValueChanged({
            data,
            taskData,
            oldListEntry,
            updatedListEntry,
            subentriesElement,
            markResourceAsUpdated,
            undone,
          });
        }
        return data;
      },
      save: (_data, identifiers, payload) => tavrinFetch.put<EntryChange>(urlOf(identifiers, '/reorder'), payload, withOthers),
      updateInMemoryDb: ({ inMemoryDb, resource }) => routines.updateEveryEntrySeperately({ listEntries: entriesIn(resource), inMemoryDb }),
      publishesAsShown: true,
      publishServerResponseAndReturnResource: routines.publishEveryEntryInResponseAndReturnMainEntry,
      getUndoAction(data, identifiers, payload, { undone }) {
        const { elementIdX, elementIdY } = payload;
        const { listId, uuid } = identifiers;
        const entry = findEntry(data, listId, uuid);
        const valueOf = (elementId: string | number | null) => {
          const key = boardKeyOf(data, listId, elementId);
          return (key && entry?.[key]) || undefined;
        };
        const followUps = routines.restoreOtherTasks(data, identifiers, valuesOfCell(data, listId, payload), undone);
        return {
          action: 'REORDER_LIST_ENTRY',
          identifiers,
          payload: {
            elementIdX,
            elementIdY,
            valuesX: valueOf(elementIdX),
            valuesY: valueOf(elementIdY),
            beforeAnchorUuid: findPredecessor(entriesById(data, listId), entry),
          },
          ...(followUps.length > 0 && { followUps }),
        };
      },
      getOverwritingValues: (data, { listId }, payload) => valuesOfCell(data, listId, payload),
      getWarningOfRefusal: (data, { listId, uuid }, _payload, error) => warnOfDroppedMove(findEntry(data, listId, uuid), error),
      getErrorMessage: messageWithTitle('REORDER_ENTRIES_FAILED'),
    }),

    SAVE_VOLATILE_LIST_SORT_ORDER: action({
      resource: 'LIST_ENTRIES',
      publishType: 'CHANGED',
      payloadValidation: { orderBy: typed<OrderTerm | readonly OrderTerm[]>('array', 'object') },
      isOptimisticUpdatePossible: areListElementsCached,
      optimistic(data, { listId }, { orderBy }, markResourceAsUpdated) {
        const handler = getListEntrySortingHandler({
          orderBy: orderBy as OrderTerm | OrderTerm[],
          listElements: listElementsOf(data, listId),
          elementcategories: ELEMENTCATEGORIES.get(data, {}) ?? [],
        });
        const updated_at = new Date().toISOString();
        const sorted = sortListEntries(Object.values(entriesOf(data, listId)) as ListEntry[], handler).map((entry, index) =>
          entry.deprecated_at ? entry : { ...entry, sortOrder: String(index + 1), updated_at },
        );
        markResourceAsUpdated({ resource: 'LIST_ENTRIES', identifiers: { listId }, publishType: 'CHANGED' });
        return routines.replaceEntries(data, listId, sorted);
      },
      save: (_data, { listId }, payload) =>
        tavrinFetch.put(buildUrl('lists/:listAllId/entries/save-volatile-sort-order', { listAllId: listId }), payload),
      getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.REORDER_ENTRIES_FAILED_GENERIC' }),
    }),
  } satisfies ActionDefinitions;
};
