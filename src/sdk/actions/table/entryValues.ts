import { difference, groupBy, isEmpty, isPlainObject, mapValues, pick, pickBy } from 'lodash-es';
import { textTypes } from '../../../shared/constants/texts';
import { moment } from '../../../shared/dateTime';
import type { EntryChange, ListElement, ListEntry, Uuid } from '../../../shared/records';
import { shorten } from '../../../shared/utils/text';
import { htmlToLines } from '../../../shared/utils/texts/htmlToLines';
import { textsIn } from '../../../shared/utils/texts/textsIn';
import type { UncheckedPayloads } from '../../contracts/actionPayloads';
import type { ActionDefinitions, EntryIdentifiers, ErrorMessage, MarkResourceAsUpdated, NewAction, StateTree } from '../../types';
import { actionWith, type FamilyTools } from '../actionHandler';
import { type Entry, getMinimalEntryForReferencesSort, splitValueKey, type Values, withValues } from '../entryRoutines/derivedKeys';
import { makeEntryRoutines } from '../entryRoutines/makeEntryRoutines';
import { withoutReference } from '../entryRoutines/mirrorReferences';
import { treeKeysOf } from '../entryRoutines/subentryPaths';
import { findRecord } from '../responses';
import { newTextsIn, warnOfArchivedPlace, warnOfLostChange, warnOfMissingField } from '../warnings';

const isoDate = /^\d{4}-\d\d-\d\d/;

/** If the user has both removed and added items, the new value replaces the whole list. */
const isChosenAnew = (former: unknown, chosen: unknown) =>
  Array.isArray(former) && Array.isArray(chosen) && difference(former, chosen).length > 0 && difference(chosen, former).length > 0;

const emptyValueLike = (value: unknown) => (Array.isArray(value) ? [] : null);

/** Actions on the values of one entry. */
export default (tools: FamilyTools) => {
  const { resourceHandlers, tavrinFetch, areListElementsCached, isListEntryCached, isListAvailableOffline } = tools;
  const { LIST_ELEMENTS, CURRENT_USER } = resourceHandlers;
  const { buildUrl } = tavrinFetch;
  const routines = makeEntryRoutines(tools);
  const { findEntry, storeEntry, _markListEntryAsUpdated, listElementsOf, getElementsOfCategory } = routines;

  const urlOf = ({ listId, uuid }: EntryIdentifiers, rest = '', further = {}) =>
    buildUrl(`lists/:listAllId/entries/:entryAllId${rest}`, { listAllId: listId, entryAllId: uuid, ...further });

  /** Returns the fields whose values the payload changes. */
  const elementsIn = (data: StateTree, listId: number, payload: object): ListElement[] => {
    const elements: Record<Uuid, ListElement> = LIST_ELEMENTS.get(data, { listId }) ?? {};
    return Object.keys(payload ?? {}).flatMap((key) => elements[key.slice(0, Math.max(0, key.indexOf('_')))] ?? []);
  };

  /**
   * Children that are added to an entry are removed from their former parent. Removed children move to the top level and become
   * unconnected.
   */
  function moveChildren(data: StateTree, before: Entry, after: Entry, listElement: { uuid: Uuid }, mark: MarkResourceAsUpdated): boolean {
    const keys = treeKeysOf(listElement);
    const [former, present]: Uuid[][] = [before[keys.children] ?? [], after[keys.children] ?? []];
    const [added, removed] = [difference(present, former), difference(former, present)];
    const missing = added.find((uuid) => !findEntry(data, after.listId, uuid));
    if (missing) throw new Error(`Not all added children are cached. (${missing})`);

    for (const uuid of removed) {
      const child = findEntry(data, after.listId, uuid);
      if (child) _markListEntryAsUpdated(data, withValues(child, { [keys.connected]: false }), 'CHANGED', mark);
    }
    for (const uuid of added) {
      const parentUuid: Uuid | undefined = findEntry(data, after.listId, uuid)?.[keys.parents]?.at(-1);
      const parent = parentUuid && findEntry(data, after.listId, parentUuid);
      if (parent) _markListEntryAsUpdated(data, withoutReference(parent, listElement.uuid, uuid), 'CHANGED', mark);
    }
    return removed.length > 0;
  }

  /**
   * If the user undoes adding children to an entry, they return to their former parent, instead of staying unconnected at the top
   * level.
   */
  function movesOfChildrenBack(data: StateTree, { listId, uuid }: EntryIdentifiers, payload: Values): NewAction[] {
    return getElementsOfCategory(data, listId, 'Subentries').flatMap((listElement) => {
      const keys = treeKeysOf(listElement);
      const added: Uuid[] = difference(payload[keys.children] ?? [], findEntry(data, listId, uuid)?.[keys.children] ?? []);
      const byParent = groupBy(added, (child) => findEntry(data, listId, child)?.[keys.parents]?.at(-1) ?? '');
      return Object.entries(byParent).flatMap(([parentUuid, children]) => {
        const update = (entryUuid: Uuid, values: Record<string, unknown>, formerValues?: Record<string, unknown>): NewAction => ({
          action: 'UPDATE_LIST_ENTRY',
          identifiers: { listId, uuid: entryUuid },
          payload: values,
          ...(formerValues && { formerValues }),
        });
        const siblings = parentUuid ? findEntry(data, listId, parentUuid)?.[keys.children] : undefined;
        if (siblings) return update(parentUuid, { [keys.children]: siblings }, { [keys.children]: difference(siblings, children) });
        const connected = children.filter((child) => findEntry(data, listId, child)?.[keys.connected]);
        return connected.map((child) => update(child, { [keys.connected]: true }));
      });
    });
  }

  const titleMessage = (data: StateTree, { listId, uuid }: EntryIdentifiers): ErrorMessage | null => {
    const entry = findEntry(data, listId, uuid);
    if (!entry) return null;
    const displayString = shorten(entry.displayString, 100);
    return { translateId: 'STORE.ERROR_MESSAGES.UPDATE_ENTRY_FAILED', translateValues: { displayString } };
  };

  /** Returns the value as a text for the user. */
  function readable(data: StateTree, value: unknown): unknown {
    const { dateFormat, timeFormat } = CURRENT_USER.get(data, {})?.settings ?? {};
    if (typeof value !== 'string' || !isoDate.test(value) || !moment(value, moment.ISO_8601, true).isValid()) return value;
    if (!dateFormat || !timeFormat) return value;
    const isWholeDay = !value.includes('T');
    return moment(value).format(isWholeDay ? dateFormat : `${dateFormat} ${timeFormat}`);
  }

  const withValue = (message: ErrorMessage | null, value: string): ErrorMessage | null =>
    message && message.translateValues?.displayString !== shorten(value, 100)
      ? { translateId: `${message.translateId}_WITH_VALUE`, translateValues: { ...message.translateValues, value } }
      : null;

  /** Returns a message with the entry and the value that was not saved. */
  function valueMessage(
    data: StateTree,
    identifiers: EntryIdentifiers,
    payload: Values,
    _error: unknown,
    confirmed?: StateTree,
  ): ErrorMessage | null {
    const message = titleMessage(data, identifiers);
    if (!message) return null;
    const changed = Object.entries(payload ?? {}).find(([key, candidate]) => splitValueKey(key) && !key.endsWith('_textType') && candidate);
    const isFormatted = changed && payload[`${changed[0]}Type`] === textTypes.HTML;
    const value = isFormatted ? htmlToLines(changed[1] as string) : readable(data, changed?.[1]);
    // the entry is already called by the refused title
    const isTitle = typeof value === 'string' && shorten(value, 100) === message.translateValues?.displayString;
    if (isTitle) return (confirmed && withValue(titleMessage(confirmed, identifiers), value)) ?? message;
    const isShown = typeof value === 'string' || typeof value === 'number';
    return {
      translateId: `${message.translateId}${isShown ? '_WITH_VALUE' : ''}`,
      translateValues: { ...message.translateValues, value },
    };
  }

  /** Contains the changed or new item, so that its text is not lost. */
  function checklistMessage(
    data: StateTree,
    identifiers: EntryIdentifiers,
    checklists: NonNullable<ListEntry['checklists']>,
    _error: unknown,
    confirmed: StateTree,
  ): ErrorMessage | null {
    const textsOf = (lists: ListEntry['checklists'] | undefined) => (lists ?? []).flatMap(({ items }) => items.map(({ text }) => text));
    const stored = new Set(textsOf(findEntry(confirmed, identifiers.listId, identifiers.uuid)?.checklists));
    const message = titleMessage(data, identifiers);
    const changed = textsOf(checklists).find((text) => text && !stored.has(text));
    return (changed && withValue(message, changed)) || message;
  }

  function findFormerValues(data: StateTree, { listId, uuid }: EntryIdentifiers, payload: Values): Record<string, unknown> {
    const entry = findEntry(data, listId, uuid);
    const keys = entry ? Object.keys(payload).filter((key) => isPlainObject(payload[key]) || Array.isArray(payload[key])) : [];
    // a task has exactly one stage, even if the field allows several values
    const stageKey = keys.length && routines.getTaskDataOfList(data, listId)?.listElementKey;
    const isAdjusted = (key: string) =>
      key !== stageKey &&
      elementsIn(data, listId, { [key]: true }).every(({ elementData }) => elementData?.multiple !== false) &&
      !isChosenAnew(entry?.[key], payload[key]);
    return Object.fromEntries(keys.filter(isAdjusted).map((key) => [key, entry?.[key] ?? null]));
  }

  return {
    UPDATE_LIST_ENTRY: actionWith<Values>()({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      isOptimisticUpdatePossible: (data, { listId }, payload) =>
        areListElementsCached(data, { listId }) &&
        elementsIn(data, listId, payload).every(
          ({ elementData }) => !elementData?.childList || isListAvailableOffline(data, { id: elementData.childList.id }),
        ),
      optimistic(data, identifiers, payload, markResourceAsUpdated, { undone }) {
        const { listId, uuid } = identifiers;
        const oldListEntry = findEntry(data, listId, uuid);
        if (!oldListEntry) return data;
        const updatedListEntry: Entry = {
          ...oldListEntry,
          ...routines.writtenBy(data),
          ...routines.computeListEntryPropertiesForOptimisticUpdate(data, identifiers, payload),
        };
        routines._markNewVersionAsUpdated(data, updatedListEntry, 'CHANGED', markResourceAsUpdated);
        const listElements = listElementsOf(data, listId);
        routines.updateMirrorReferencesForEntry({ data, listElements, oldListEntry, updatedListEntry, markResourceAsUpdated });

        const trees = getElementsOfCategory(data, listId, 'Subentries');
        if (!trees.length) return data;
        const taskData = routines.getTaskDataOfList(data, listId);
        const titleKey = `${listElements.find(({ isPrimary }) => isPrimary)?.uuid}_text`;
        const isShownInParent = titleKey in payload || Boolean(taskData && taskData.listElementKey in payload);

        for (const listElement of trees) {
          const keys = treeKeysOf(listElement);
          const parentUuid: Uuid | undefined = updatedListEntry[keys.parents]?.at(-1);
          const parent = isShownInParent && parentUuid ? findEntry(data, listId, parentUuid) : undefined;
          if (parent) {
            const record = {
              ...getMinimalEntryForReferencesSort(updatedListEntry),
              ...(taskData && pick(updatedListEntry, taskData.listElementKey)),
            };
            const records = (parent[keys.childrenSort] ?? []).map((other) => (other.uuid === uuid ? record : other));
            _markListEntryAsUpdated(data, withValues(parent, { [keys.childrenSort]: records }), 'CHANGED', markResourceAsUpdated);
          }
          if (taskData) {
            routines.handleSubtasksAfterCategoryValueChanged({
              data,
              taskData,
              oldListEntry,
              updatedListEntry,
              subentriesElement: listElement,
              markResourceAsUpdated,
              undone,
            });
          }
          // All entries of a branch have the connected state of its top-level entry.
          if (keys.children in payload || keys.connected in payload) {
            const hasLostChildren = moveChildren(data, oldListEntry, updatedListEntry, listElement, markResourceAsUpdated);
            routines.evaluateSubentryPathsForElement({
              data,
              listElement,
              markResourceAsUpdated,
              topLevelOrderWasAffected: hasLostChildren || keys.connected in payload,
              atOnce: true,
            });
          }
        }
        return data;
      },
      getFormerValues: findFormerValues,
      save: (_data, identifiers, payload, _updatePayload, { formerValues }) =>
        tavrinFetch.put<EntryChange>(urlOf(identifiers), payload, { query: { include: 'entries' }, formerValues }),
      updateInMemoryDb({ inMemoryDb, identifiers: { listId }, payload, resource: { entry, entries } }) {
        const listEntries = [entry, ...(entries ?? [])];
        const data = inMemoryDb.getData();
        const trees = getElementsOfCategory(data, listId, 'Subentries');
        return elementsIn(data, listId, payload).some((element) => trees.includes(element))
          ? routines.updateInMemoryDbWithMultipleEntriesAndEvaluateSubentryPaths({
              listId,
              listEntries,
              inMemoryDb,
              topLevelOrderWasAffected: true,
            })
          : routines.updateEveryEntrySeperately({ listEntries, inMemoryDb });
      },
      publishesAsShown: true,
      publishServerResponseAndReturnResource: routines.publishEveryEntryInResponseAndReturnMainEntry,
      getUndoAction(data, identifiers, payload, { undone: revertedAction }) {
        const entry = findEntry(data, identifiers.listId, identifiers.uuid);
        if (!entry) return null;
        const adjusted = pick(payload, Object.keys(findFormerValues(data, identifiers, payload)));
        const undone = pickBy(payload, (_value, key) => key !== 'updated_at' && (key in entry || splitValueKey(key)));
        // A new entry has no keys for its empty fields until the server has responded.
        const formerValue = (value: unknown, key: string) => (entry[key] === undefined ? emptyValueLike(value) : entry[key]);
        const followUps = [
          ...movesOfChildrenBack(data, identifiers, payload),
          ...routines.restoreOtherTasks(data, identifiers, payload, revertedAction),
        ];
        return {
          action: 'UPDATE_LIST_ENTRY',
          identifiers,
          payload: mapValues(undone, formerValue),
          ...(isEmpty(adjusted) ? {} : { formerValues: adjusted }),
          ...(isEmpty(followUps) ? {} : { followUps }),
        };
      },
      getOverwritingValues: (_data, _identifiers, payload, formerValues = {}) =>
        pickBy(payload, (_value, key) => splitValueKey(key) && !(key in formerValues)),
      getWarning(data, identifiers, payload, response) {
        const entry = findRecord<ListEntry>(response, identifiers);
        const text = textsIn(payload).join('\n');
        return warnOfArchivedPlace(CURRENT_USER.get(data, {})?.id, entry, text) ?? warnOfMissingField(entry, payload);
      },
      getWarningOfRefusal: (_data, _identifiers, payload, error) => warnOfLostChange(error, textsIn(payload).join('\n')),
      getErrorMessage: valueMessage,
    }),

    UPDATE_CHECKLISTS_OF_LIST_ENTRY: actionWith<UncheckedPayloads['UPDATE_CHECKLISTS_OF_LIST_ENTRY']>()({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      isOptimisticUpdatePossible: isListEntryCached,
      // Keep the timestamp, or the other values would seem to have changed.
      optimistic(data, identifiers, checklists) {
        const entry = findEntry(data, identifiers.listId, identifiers.uuid);
        return entry ? storeEntry(data, identifiers, { ...entry, checklists: [...checklists] }) : data;
      },
      getFormerValues: (data, { listId, uuid }) => ({ checklists: findEntry(data, listId, uuid)?.checklists ?? [] }),
      save: (_data, identifiers, checklists, _updatePayload, { formerValues }) =>
        tavrinFetch.put(urlOf(identifiers, '/checklists'), { checklists }, { formerValues }),
      getUndoAction(data, identifiers, checklists) {
        const entry = findEntry(data, identifiers.listId, identifiers.uuid);
        if (!entry) throw new Error(`The entry ${identifiers.uuid} is not cached.`);
        return { action: 'UPDATE_CHECKLISTS_OF_LIST_ENTRY', identifiers, payload: entry.checklists ?? [], formerValues: { checklists } };
      },
      getWarning: (data, identifiers, checklists, response, formerValues) =>
        warnOfArchivedPlace(CURRENT_USER.get(data, {})?.id, findRecord(response, identifiers), newTextsIn(checklists, formerValues)),
      getWarningOfRefusal: (_data, _identifiers, checklists, error, formerValues) =>
        warnOfLostChange(error, newTextsIn(checklists, formerValues)),
      getErrorMessage: checklistMessage,
    }),

    CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES: actionWith<UncheckedPayloads['CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES']>()({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      async save(_data, identifiers, { checklistUuid, listElementUuid }) {
        const path = '/checklists/:checklistUuid/convert-to-subentries/:elementAllId';
        const response = await tavrinFetch.put<{ listEntry: ListEntry } | null>(
          urlOf(identifiers, path, { checklistUuid, elementAllId: listElementUuid }),
        );
        return response?.listEntry;
      },
      getErrorMessage: valueMessage,
    }),
  } satisfies ActionDefinitions;
};
