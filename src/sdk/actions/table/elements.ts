/*
 * Defines the actions that create, change, order, migrate and remove the fields of a list. Where
 * an action has an optimistic part, this writes the expected result through LIST_ELEMENT or
 * LIST_ELEMENTS into the state, and save then sends the request. Because many responses contain
 * the whole list, the result is either narrowed to one field with findIn or stored for the whole
 * list through updateInMemoryDb. Removal has two stages: deprecating keeps the record with a stamp
 * and can be undone, while deleting takes it out of the state.
 */
import { isEmpty, isMatch, omit, pick, sortBy } from 'lodash-es';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { Json, ListElement, PredefinedCategory } from '../../../shared/records';
import { moveObjectInArrayInFrontOfAnchor } from '../../../shared/utils/arrays';
import { errorOf } from '../../../shared/utils/errorOf';
import { now } from '../../../shared/utils/now';
import type { UncheckedPayloads } from '../../contracts/actionPayloads';
import type { ActionDefinitions, IdentifiersOf } from '../../types';
import {
  action,
  actionWith,
  asShown,
  type FamilyTools,
  heldRecord,
  isOverwrittenByLaterAction,
  isThereAnotherActionOfTheSameTypeWithTheSameIdentifiers,
} from '../actionHandler';

const number = { type: 'number' } as const;
const optionalObject = { type: ['object', 'undefined'] } as const;

/**
 * The properties that UPDATE_LIST_ELEMENT may change, both on the screen and in the request.
 * isPrimary and sortOrder are left out on purpose, as they affect other fields too and have their
 * own actions.
 */
const keysOfChange = ['name', 'description', 'businessData', 'elementData'];
/**
 * A list of what to keep rather than what to remove, so an unknown property such as $$hashKey is
 * dropped without being named. A new property of categories must be added here to reach the
 * server.
 */
const keysOfCategory = [
  'id',
  'shortId',
  'uuid',
  'name',
  'colorHex',
  'sortOrder',
  'elementId',
  'listId',
  'created_at',
  'updated_at',
  'deprecated_at',
];

/** Removes the properties that pages add to the categories that they show. */
function changeToSend(payload: UncheckedPayloads['UPDATE_LIST_ELEMENT']) {
  // Keys that the payload lacks stay absent, so a change of the name alone does not send an empty
  // description.
  const change = pick(payload, keysOfChange);
  const categories = payload.elementData?.predefinedCategories;
  // Covers a payload without elementData, one with other data only, and an empty array. The latter
  // is still sent as it is, which matters when the last category is removed.
  if (!Array.isArray(categories) || isEmpty(categories)) return change;
  // Makes new objects instead of deleting properties, because the payload is also what the
  // immediate update shows.
  const predefinedCategories = categories.map((category) => pick(category, keysOfCategory));
  // The other parts of elementData must be repeated here, since this object replaces the one in
  // change.
  return { ...change, elementData: { ...payload.elementData, predefinedCategories } };
}

/** Most responses contain all elements of the list. */
const findIn = (response: ListElement | ListElement[], identifiers: Partial<IdentifiersOf<'LIST_ELEMENT'>>): ListElement | undefined =>
  [response].flat().find((element) => element && isMatch(element, identifiers));

/** Marks the name in the payload as a stored one. Otherwise, it would be offered for copying like a typed text if the change is refused. */
const getStoredName = (_data: unknown, _identifiers: unknown, payload: UncheckedPayloads['DELETE_LIST_ELEMENT'] | undefined) => ({
  ...payload,
});

/** Actions on the fields of a list. */
export default ({ resourceHandlers, tavrinFetch, tavrinFetchPreventSockets, ...tools }: FamilyTools) => {
  const { LIST_ELEMENT, LIST_ELEMENTS, ELEMENTCATEGORIES } = resourceHandlers;
  const { isListElementCached, areListElementsCached } = tools;

  // Translates the identifiers into the parameter names of the routes. For
  // 'elements/:elementAllId/copy' with listId 1 and uuid b, the result is lists/1/elements/b/copy.
  // Paths without :elementAllId can be called without a uuid.
  const urlOf = (path: string, { listId, uuid }: Partial<IdentifiersOf<'LIST_ELEMENT'>>) =>
    tavrinFetch.buildUrl(`lists/:listAllId/${path}`, { listAllId: listId, elementAllId: uuid });

  return {
    CREATE_LIST_ELEMENT: actionWith<UncheckedPayloads['CREATE_LIST_ELEMENT']>()({
      resource: 'LIST_ELEMENT',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      // The route takes an array, so the single field is wrapped. listId and uuid come after the
      // payload and therefore win over values of the same name in it.
      async save(_data, { listId, uuid }, payload) {
        const url = urlOf('elements', { listId });
        const elements = await tavrinFetch.post<ListElement[]>(url, [{ ...payload, listId, uuid }]);
        // The response can contain older fields too, so the new one is found by the uuid that the
        // client chose. If it is missing, the result is undefined.
        return findIn(elements, { uuid });
      },
      getErrorMessage: () => ({ translateId: 'LIST_ELEMENTS.ERRORS.CREATING_ELEMENT_FAILED' }),
    }),

    COPY_LIST_ELEMENT: actionWith<UncheckedPayloads['COPY_LIST_ELEMENT']>()({
      resource: 'LIST_ELEMENT',
      publishType: 'ADDED',
      createsIdentifiedResource: true,
      // Two fields are involved: the uuid in the URL is that of the source, and the identifiers
      // belong to the copy. The source's uuid is taken out of the payload, so it does not appear
      // in the body.
      async save(_data, { listId, uuid }, { uuidOfElementToCopy, ...copy }) {
        const elements = await tavrinFetch.post<ListElement[]>(
          urlOf('elements/:elementAllId/copy', { listId, uuid: uuidOfElementToCopy }),
          copy,
        );
        // Finds the copy only if newElementParams contains the same uuid as the identifiers,
        // because the server learns the new uuid from the body alone.
        return findIn(elements, { uuid });
      },
      getErrorMessage: () => ({ translateId: 'LIST_ELEMENTS.ERRORS.COPYING_ELEMENT_FAILED' }),
    }),

    UPDATE_LIST_ELEMENT: actionWith<UncheckedPayloads['UPDATE_LIST_ELEMENT']>()({
      resource: 'LIST_ELEMENT',
      publishType: 'CHANGED',
      isActionObsolete: isOverwrittenByLaterAction,
      // Shows the change at once only if the field and the categories of fields are loaded and no
      // category in the payload lacks its id.
      isOptimisticUpdatePossible(data, identifiers, payload) {
        const element = LIST_ELEMENT.get(data, identifiers);
        // The category is looked up by its name because its id comes from the loaded data.
        const categories = ELEMENTCATEGORIES.get(data, {})?.find(({ name }) => name === 'Categories');
        if (!element || !categories) return false;
        // entries refer to a category by the id that the server assigns
        const predefined: Partial<PredefinedCategory>[] = payload.elementData?.predefinedCategories ?? [];
        // Fields of other categories pass without a look at the payload. For a Categories field,
        // [{ id: 5 }, { name: 'New' }] gives false, while an empty or absent array gives true.
        return element.elementcategory !== categories.id || predefined.every(({ id }) => id);
      },
      // Uses the same keys as the request, so a payload with isPrimary: true does not show a
      // second title that the server was never asked for.
      optimistic: (data, identifiers, payload) =>
        LIST_ELEMENT.set(data, identifiers, {
          ...heldRecord(LIST_ELEMENT, data, identifiers),
          ...pick(payload as Partial<ListElement>, keysOfChange),
        }),
      // Gives former values only for elementData, and only if the payload changes it and the held
      // field has some. In the other cases, the result is an empty object.
      getFormerValues(data, identifiers, payload) {
        const elementData = payload.elementData && LIST_ELEMENT.get(data, identifiers)?.elementData;
        // The fields of a referenced list are large, and the server does not store them.
        return elementData ? changeToSend({ elementData: omit(elementData, 'childListElements') }) : {};
      },
      // The former values travel as an option of the request, separate from the body. The response
      // is searched by listId and uuid together.
      async save(_data, identifiers, payload, _updatePayload, { formerValues }) {
        const url = urlOf('elements/:elementAllId', identifiers);
        return findIn(await tavrinFetch.put(url, changeToSend(payload), { formerValues }), identifiers);
      },
      // Prefers the name of the held field. The name in the payload is used if the field is not
      // held or has none.
      getErrorMessage(data, identifiers, payload, error) {
        const name = LIST_ELEMENT.get(data, identifiers)?.name ?? payload.name;
        return errorOf(error)?.code === TavrinErrorCodes.LIST_ELEMENT_DESCRIPTION_TOO_LONG.code
          ? {
              translateId: 'STORE.ERROR_MESSAGES.LIST_ELEMENT_DESCRIPTION_TOO_LONG',
              translateValues: { name, description: payload.description },
            }
          : { translateId: 'STORE.ERROR_MESSAGES.UPDATE_LIST_ELEMENT_FAILED', translateValues: { name } };
      },
    }),

    UPDATE_MINDMAP: actionWith<UncheckedPayloads['UPDATE_MINDMAP']>()({
      resource: 'LIST_ELEMENT',
      publishType: 'CHANGED',
      isActionObsolete: isThereAnotherActionOfTheSameTypeWithTheSameIdentifiers,
      isOptimisticUpdatePossible: isListElementCached,
      optimistic(data, identifiers, payload) {
        const element = heldRecord(LIST_ELEMENT, data, identifiers);
        // A field without elementData is left alone. Otherwise, it would get one that consists of
        // nothing but the mind map and lacks the rest.
        if (!element.elementData) return data;
        return LIST_ELEMENT.set(data, identifiers, {
          ...element,
          elementData: { ...element.elementData, mindmapData: payload.mindmapData as Json },
        });
      },
      save: async (_data, identifiers, payload) =>
        findIn(await tavrinFetchPreventSockets.put(urlOf('mind-maps/:elementAllId', identifiers), payload), identifiers),
      getErrorMessage: () => ({ translateId: 'STORE.ERROR_MESSAGES.UPDATE_MINDMAP_FAILED' }),
    }),

    SET_LIST_ELEMENT_AS_PRIMARY: actionWith<UncheckedPayloads['SET_LIST_ELEMENT_AS_PRIMARY']>()({
      resource: 'LIST_ELEMENTS',
      publishType: 'CHANGED',
      isActionObsolete: isThereAnotherActionOfTheSameTypeWithTheSameIdentifiers,
      isOptimisticUpdatePossible: areListElementsCached,
      // Swaps the positions of the old and the new title. If the title a is at 1 and c at 3, c
      // moves to 1 and a to 3, and the fields between them stay where they are.
      optimistic(data, { listId }, { uuid }) {
        const elements: ListElement[] = Object.values(LIST_ELEMENTS.get(data, { listId }) ?? {});
        const [former, next] = [elements.find(({ isPrimary }) => isPrimary), elements.find((element) => element.uuid === uuid)];
        // Without a title, with an unknown uuid or if the field is the title already, the same
        // state object is returned, so nothing counts as changed.
        if (!former || !next || former === next) return data;
        // The result of this call is not used, and the next one starts from the same data, so both
        // changes arrive only if set writes into data. Both records were read before, so the
        // second call still uses the former position of the old title.
        LIST_ELEMENT.set(data, { listId, uuid: former.uuid }, { ...former, isPrimary: false, sortOrder: next.sortOrder });
        return LIST_ELEMENT.set(data, { listId, uuid }, { ...next, isPrimary: true, sortOrder: former.sortOrder });
      },
      // The identifiers name only the list here. The field comes from the payload.
      save: (_data, { listId }, { uuid }) => tavrinFetchPreventSockets.put(urlOf('elements/:elementAllId/setAsPrimary', { listId, uuid })),
      getErrorMessage: () => ({ translateId: 'LIST_ELEMENTS.ERRORS.SETTING_PRIMARY_FAILED' }),
    }),

    SORT_LIST_ELEMENT: action({
      resource: 'LIST_ELEMENTS',
      publishType: 'CHANGED',
      payloadValidation: { beforeAnchorId: number, toSortId: number },
      isOptimisticUpdatePossible: areListElementsCached,
      optimistic(data, identifiers, { toSortId, beforeAnchorId }) {
        // sortBy returns a new array, so the move in the next step does not disturb the held
        // fields.
        const elements: ListElement[] = sortBy(Object.values(LIST_ELEMENTS.get(data, identifiers) ?? {}), 'sortOrder');
        // Works in place and takes the numeric ids, not the uuids. With the anchor -1, the field
        // goes to the front.
        moveObjectInArrayInFrontOfAnchor(elements, toSortId, beforeAnchorId);
        const updated_at = now();
        // The index becomes the position. With a, b, c at 1, 2, 3, moving c to the front gives c
        // 0, a 1 and b 2. All fields are rewritten, including deprecated ones, and share one time
        // stamp.
        return LIST_ELEMENTS.set(
          data,
          identifiers,
          elements.map((element, sortOrder) => ({ ...element, sortOrder, updated_at })),
        );
      },
      save: (_data, identifiers, payload) => tavrinFetchPreventSockets.put(urlOf('elements/sort', identifiers), payload),
      getErrorMessage: () => ({ translateId: 'LIST_ELEMENTS.ERRORS.REORDERING_ELEMENT_FAILED' }),
    }),

    MIGRATE_LIST_ELEMENT: action({
      resource: 'LIST_ELEMENT',
      publishType: 'CHANGED',
      payloadValidation: { newElementPrototype: optionalObject, migrationParameters: optionalObject },
      save: (_data, identifiers, payload) =>
        tavrinFetch.put<{ elements: ListElement[]; createdElement: ListElement | ListElement[] }>(
          urlOf('elements/:elementAllId/migrate', identifiers),
          payload,
        ),
      // A migration returns the complete list next to the created field, so the whole list is
      // stored, not just the field in the identifiers.
      updateInMemoryDb: ({ inMemoryDb, identifiers: { listId }, resource: { elements } }) =>
        inMemoryDb.update('LIST_ELEMENTS', { listId }, elements),
      publishServerResponseAndReturnResource({ identifiers: { listId }, serverResponse: { createdElement } }) {
        // Announces the created fields as added to the list, although the action itself is
        // declared as a change of one field. createdElement can be one field or several, which
        // flat turns into an array.
        LIST_ELEMENTS.publish({ identifiers: { listId }, publishType: 'ADDED', resource: [createdElement].flat() });
        return createdElement;
      },
      getErrorMessage: (data, identifiers) => ({
        translateId: 'STORE.ERROR_MESSAGES.UPDATE_LIST_ELEMENT_FAILED',
        translateValues: { name: LIST_ELEMENT.get(data, identifiers)?.name },
      }),
    }),

    DEPRECATE_LIST_ELEMENT: action({
      resource: 'LIST_ELEMENT',
      publishType: 'REMOVED',
      isOptimisticUpdatePossible: isListElementCached,
      // The record stays in the state with its stamp. RESTORE_LIST_ELEMENT relies on this, as it
      // can only show a field again that is still held.
      optimistic(data, identifiers) {
        const stamp = now();
        const element = heldRecord(LIST_ELEMENT, data, identifiers);
        return LIST_ELEMENT.set(data, identifiers, { ...element, updated_at: stamp, deprecated_at: stamp });
      },
      save: (_data, identifiers) => tavrinFetch.delete<ListElement[]>(urlOf('elements/:elementAllId', identifiers)),
      // The response is an array of fields although the action names one, so it must be stored
      // under the list.
      updateInMemoryDb: ({ inMemoryDb, identifiers: { listId }, resource }) => inMemoryDb.update('LIST_ELEMENTS', { listId }, resource),
      // The first event reports one removed field, but the response covers the list, so this one
      // reports a change of the list. Only the published value passes through asShown; the caller
      // gets the response itself.
      publishServerResponseAndReturnResource({ data, identifiers: { listId }, serverResponse }) {
        const resource = asShown(LIST_ELEMENTS, data, { listId }, serverResponse);
        LIST_ELEMENTS.publish({ identifiers: { listId }, publishType: 'CHANGED', resource });
        return serverResponse;
      },
      getUndoAction: (_data, identifiers) => ({ action: 'RESTORE_LIST_ELEMENT', identifiers, payload: {} }),
      getErrorMessage: () => ({ translateId: 'LIST_ELEMENTS.ERRORS.DELETING_ELEMENT_FAILED' }),
    }),

    RESTORE_LIST_ELEMENT: actionWith<UncheckedPayloads['RESTORE_LIST_ELEMENT']>()({
      resource: 'LIST_ELEMENT',
      publishType: 'ADDED',
      isOptimisticUpdatePossible: isListElementCached,
      // Clears the stamp and keeps everything else, so the field returns to its former position.
      optimistic: (data, identifiers) =>
        LIST_ELEMENT.set(data, identifiers, { ...heldRecord(LIST_ELEMENT, data, identifiers), updated_at: now(), deprecated_at: null }),
      save: (_data, identifiers) => tavrinFetch.put(urlOf('elements/:elementAllId/restore', identifiers)),
      getUndoAction: (_data, identifiers) => ({ action: 'DEPRECATE_LIST_ELEMENT', identifiers }),
      getFormerValues: getStoredName,
      // The field remains in the state while it is restored, so its name can be read from data if
      // the payload has none. Without any name, the result is null rather than a message with a
      // gap.
      getErrorMessage(data, identifiers, payload) {
        const listElementName = payload?.name ?? LIST_ELEMENT.get(data, identifiers)?.name;
        return listElementName
          ? { translateId: 'LIST_ELEMENTS.ERRORS.RESTORING_ELEMENT_FAILED', translateValues: { listElementName } }
          : null;
      },
    }),

    DELETE_LIST_ELEMENT: actionWith<UncheckedPayloads['DELETE_LIST_ELEMENT']>()({
      resource: 'LIST_ELEMENT',
      publishType: 'REMOVED',
      isOptimisticUpdatePossible: isListElementCached,
      // Takes the record out completely. Nothing is left to restore from, and the action defines
      // no undo.
      optimistic: (data, identifiers) => LIST_ELEMENT.set(data, identifiers, null),
      // The path matters: the same method on elements/ would only deprecate the field.
      save: (_data, identifiers) => tavrinFetch.delete(urlOf('deprecated-elements/:elementAllId', identifiers)),
      // the response contains the element as it was before
      updateInMemoryDb: ({ inMemoryDb, identifiers }) => inMemoryDb.update('LIST_ELEMENT', identifiers, null),
      getFormerValues: getStoredName,
      // By now, the immediate update has removed the field from data, so the name is looked up in
      // the state in memory, which still has it.
      getErrorMessage(_data, identifiers, payload, _error, inMemoryData) {
        const listElementName = payload?.name ?? LIST_ELEMENT.get(inMemoryData, identifiers)?.name;
        return listElementName ? { translateId: 'LIST_ELEMENTS.ERRORS.DELETE_ELEMENT_FAILED', translateValues: { listElementName } } : null;
      },
    }),
  } satisfies ActionDefinitions;
};
