import { isEmpty, isEqual } from 'lodash-es';
import { availableMigrations } from '../../src/shared/constants/lists';
import { CODES, ELEMENT_CATEGORIES, type List, type ListElement, type PredefinedCategory } from '../../src/shared/records';
import { moveObjectInArrayInFrontOfAnchor } from '../../src/shared/utils/arrays';
import { keepChangesOfOthers } from '../../src/shared/utils/entries/mergeChanges';
import { buildKanbanViewData } from '../../src/shared/utils/views/kanbanViewData';
import { demand } from '../access/rights';
import { hideLike, isHidden } from '../access/store';
import { recordActivity, recordRenaming } from '../activity/activities';
import { eraseHistory } from '../activity/comments';
import { now } from '../db/database';
import { lists } from '../db/tables';
import { type ConversionParameters, convertValues, findMisfits, findWrittenFormat, optionsFrom } from '../entries/conversions';
import { clearValues, copyValues, fitEntries, refreshFormulasOver, refreshTitles, showValues } from '../entries/fields';
import { listsComputingWith } from '../entries/formulaValues';
import { entriesOf, withTotalsAtEnd } from '../entries/store';
import { deleteFilesOfField } from '../files/unusedFiles';
import { describedFailure, failure, found } from '../http/errors';
import { boolean, type Check, fields, integer, json, listOf, oneOf, optional, orNull, text, uuid } from '../http/parameters';
import { syncElements, syncEntries } from '../http/pushes';
import { route } from '../http/route';
import { sortOrdersOf } from '../lists/boardOrders';
import { boardDataOf, storeBoardOrder } from '../lists/boards';
import { changeElement, deleteElement, elementValues, makeElement, mirrorOf, newElement } from '../lists/elementChanges';
import { formulaBuildingBlocks } from '../lists/elementFormulas';
import { suggestMapping } from '../lists/elementMappings';
import {
  allElementsOf,
  categoryIdOf,
  categoryOf,
  elements,
  findElement,
  findVisibleElement,
  isOfCategory,
  visibleElements,
} from '../lists/elements';

/** Notifies all clients, and returns the whole set of fields, removed ones included. */
function changed(listId: number): ListElement[] {
  syncElements(listId);
  return visibleElements(listId, { withRemoved: true });
}

/** Reads the entries that a change concerns. After the first write of a request, a long list would be read in one go, and others would wait. */
function readFirst(...listIds: number[]): void {
  for (const listId of listIds) entriesOf(listId);
}

const labelsOf = (values: object): readonly PredefinedCategory[] => {
  const labels = (values as Partial<ListElement>).elementData?.predefinedCategories;
  return Array.isArray(labels) ? labels : [];
};

/** Restores labels that somebody else has removed while they were renamed here. Otherwise, the new names would be lost. */
function restoreRenamedLabels<Values extends object>(
  merged: Values,
  given: Values,
  formerValues: Readonly<Record<string, unknown>>,
): Values {
  const [own, former] = [given, formerValues].map((values) => new Map(labelsOf(values).map((label) => [label.uuid, label])));
  const isRenamed = ({ uuid }: PredefinedCategory) =>
    former.has(uuid) && !own.get(uuid)?.deprecated_at && own.get(uuid)?.name !== former.get(uuid)?.name;
  const labels = labelsOf(merged);
  if (!labels.some((label) => label.deprecated_at && isRenamed(label))) return merged;
  const predefinedCategories = labels.map((label) => (isRenamed(label) ? { ...label, deprecated_at: null } : label));
  return { ...merged, elementData: { ...(merged as Partial<ListElement>).elementData, predefinedCategories } };
}

function make(list: List, values: ReturnType<typeof newElement>, source?: ListElement): ListElement {
  const element = makeElement(list, values);
  if (source) {
    hideLike(source, element);
    const [mirrorOfSource, mirror] = [mirrorOf(source), mirrorOf(element)];
    if (mirrorOfSource && mirror) hideLike(mirrorOfSource, mirror);
  }
  fitEntries(element);
  const child = element.elementData.childList;
  if (child) syncElements(child.id);
  recordActivity({ type: CODES.activityTypes.CREATED_AT, list, element });
  return element;
}

/** Finds a field that may be changed like this. Removed fields and fields managed by the server are refused. */
function findOwn(list: List, allId: string): ListElement {
  const element = findElement(list.id, allId);
  if (categoryOf(element).isStatic) throw failure('CANNOT_UPDATE_STATIC_LIST_ELEMENT');
  return element;
}

const withoutIds = ({ elementData }: ListElement): ListElement['elementData'] => ({
  ...elementData,
  mirrorElementUUID: undefined,
  predefinedCategories: elementData.predefinedCategories
    ?.filter(({ deprecated_at }) => !deprecated_at)
    .map(({ name, colorHex, resourceTags }) => ({ name, colorHex, resourceTags }) as never),
});

function copy(list: List, source: ListElement, given: { uuid?: string; name?: string }, copyEntryValues: boolean): ListElement {
  const { elementcategory, description, name } = source;
  const { categories: _, categories_sort: __, ...businessData } = source.businessData;
  const element = make(list, { name, description, elementcategory, businessData, elementData: withoutIds(source), ...given }, source);
  if (!copyEntryValues) return element;
  // the copy has options of its own
  if (isOfCategory('Categories')(source)) convertValues(source, element, {});
  else copyValues(source, element);
  return element;
}

const group = listOf(integer);
const groupOrFirst: Check<number[] | -1> = (value, name) => (value === -1 ? -1 : group(value, name));
const sameGroup = (one: readonly number[], other: readonly number[]) => isEqual([...one].sort(), [...other].sort());

const conversion = fields({
  dateFormat: optional(oneOf('month', 'day', 'year')),
  timeFormat: optional(text),
}) as Check<ConversionParameters>;

const conversionRequest = { newElementPrototype: newElement, migrationParameters: optional(orNull(conversion)) };

/** Returns the type into which a field is converted. */
function demandTarget(source: ListElement, { elementcategory }: { elementcategory: number }) {
  const target = ELEMENT_CATEGORIES.find(({ id }) => id === elementcategory)?.name;
  if (!target || !availableMigrations[categoryOf(source).name]?.includes(target))
    throw describedFailure('MIGRATION_NOT_AVAILABLE', 'ERRORS.FIELD_NOT_CONVERTED');
  return target;
}

export default [
  route('GET /api/v1/elementcategories', 'public', { handle: () => ELEMENT_CATEGORIES }),

  route('GET /api/v1/lists/:listAllId/elements', 'list: getListElements', { handle: ({ list }) => visibleElements(list.id) }),
  route('GET /api/v1/lists/:listAllId/deprecated-elements', 'list: getDeprecatedListElements', {
    handle: ({ list }) => visibleElements(list.id, { withRemoved: true }).filter((element) => element.deprecated_at),
  }),
  route('POST /api/v1/lists/:listAllId/elements', 'list: createListElements', {
    body: listOf(newElement),
    handle({ list, body }) {
      if (body.some(({ elementcategory }) => elementcategory === categoryIdOf('Formula'))) readFirst(list.id);
      const made = new Set(withTotalsAtEnd(() => body.map((values) => make(list, values).id)));
      return changed(list.id).filter(({ id }) => made.has(id));
    },
  }),
  route('PUT /api/v1/lists/:listAllId/elements/sort', 'list: reorderListElements', {
    body: { toSortId: integer, beforeAnchorId: integer },
    handle({ list, body }) {
      const order = [...allElementsOf(list.id)];
      moveObjectInArrayInFrontOfAnchor(order, body.toSortId, body.beforeAnchorId);
      order.forEach((element, sortOrder) => {
        if (element.sortOrder !== sortOrder) elements.update(element.id, { sortOrder });
      });
      return changed(list.id);
    },
  }),
  route('PUT /api/v1/lists/:listAllId/elements/:elementAllId', 'list: updateListElements', {
    body: elementValues,
    handle({ list, params, body, formerValues }) {
      const before = findElement(list.id, params.elementAllId);
      if (isOfCategory('Formula')(before)) readFirst(list.id);
      const merged = keepChangesOfOthers(before, body, formerValues);
      const element = changeElement(before, restoreRenamedLabels(merged, body, formerValues));
      fitEntries(element, before);
      recordRenaming({ list, element }, before, element);
      return changed(list.id);
    },
  }),
  route('POST /api/v1/lists/:listAllId/elements/:elementAllId/copy', 'list: createListElements', {
    body: {
      newElementParams: optional(orNull(fields({ uuid: optional(uuid), name: optional(text) }))),
      copyEntryValues: optional(boolean),
    },
    handle({ list, params, body }) {
      copy(list, findOwn(list, params.elementAllId), body.newElementParams ?? {}, body.copyEntryValues ?? false);
      return changed(list.id);
    },
  }),
  route('GET /api/v1/lists/:listAllId/elements/:elementAllId/migrate/date-format', 'list: updateListElements', {
    handle: ({ list, params }) => findWrittenFormat(findOwn(list, params.elementAllId)),
  }),
  route('POST /api/v1/lists/:listAllId/elements/:elementAllId/migrate/misfits', 'list: updateListElements', {
    body: conversionRequest,
    handle({ list, params, body: { newElementPrototype: wanted, migrationParameters } }) {
      const source = findOwn(list, params.elementAllId);
      demandTarget(source, wanted);
      return findMisfits(source, wanted, migrationParameters ?? {});
    },
  }),
  route('PUT /api/v1/lists/:listAllId/elements/:elementAllId/migrate', 'list: updateListElements', {
    body: conversionRequest,
    handle({ list, params, body: { newElementPrototype: wanted, migrationParameters } }) {
      const source = findOwn(list, params.elementAllId);
      const target = demandTarget(source, wanted);
      if (target === categoryOf(source).name) {
        const element = copy(list, source, { name: wanted.name, uuid: wanted.uuid }, true);
        return { elements: changed(list.id), createdElement: findElement(list.id, element.id) };
      }
      const options = !isEmpty(wanted.elementData?.predefinedCategories) ? {} : { predefinedCategories: optionsFrom(source, wanted) };
      const element = make(list, { ...wanted, elementData: { ...wanted.elementData, ...options } }, source);
      convertValues(source, element, migrationParameters ?? {});
      return { elements: changed(list.id), createdElement: element };
    },
  }),
  route('GET /api/v1/lists/:listAllId/elements/:elementAllId/is-hidden', 'list: updateListElements', {
    handle: ({ list, params }) => isHidden(findElement(list.id, params.elementAllId)),
  }),
  route('PUT /api/v1/lists/:listAllId/elements/:elementAllId/setAsPrimary', 'list: updateListElements', {
    handle({ list, params }) {
      const element = findElement(list.id, params.elementAllId);
      if (!isOfCategory('Textfield')(element)) throw failure('NOT_ELIGIBLE', 'Titles are texts.');
      const former = found(allElementsOf(list.id).find(({ isPrimary }) => isPrimary));
      if (former.id !== element.id) {
        elements.update(former.id, { isPrimary: false, sortOrder: element.sortOrder });
        elements.update(element.id, { isPrimary: true, sortOrder: former.sortOrder });
        refreshTitles(list.id);
        // The response contains only the fields, so the sender has to be notified of the new titles too.
        syncEntries(list.id, { toSender: true });
      }
      return changed(list.id);
    },
  }),
  route('PUT /api/v1/lists/:listAllId/mind-maps/:elementAllId', 'list: updateListElements', {
    body: { mindmapData: json },
    handle({ list, params, body }) {
      const element = findElement(list.id, params.elementAllId);
      if (!isOfCategory('Hierarchy')(element)) throw failure('NOT_ELIGIBLE');
      elements.update(element.id, { elementData: { ...element.elementData, mindmapData: body.mindmapData } });
      return changed(list.id);
    },
  }),

  route('DELETE /api/v1/lists/:listAllId/elements/:elementAllId', 'list: deprecateListElements', {
    handle({ list, params }) {
      const element = findElement(list.id, params.elementAllId, { removed: true });
      if (element.isPrimary || categoryOf(element).isStatic) throw failure('NOT_ELIGIBLE', 'Titles and system fields stay.');
      if (!element.deprecated_at) {
        readFirst(...listsComputingWith(element));
        elements.update(element.id, { deprecated_at: now() });
        refreshFormulasOver(element);
        recordActivity({ type: CODES.activityTypes.DEPRECATED_AT, list, element });
      }
      return changed(list.id);
    },
  }),
  route('PUT /api/v1/lists/:listAllId/elements/:elementAllId/restore', 'list: updateListElements', {
    handle({ list, params }) {
      const element = findElement(list.id, params.elementAllId, { removed: true });
      if (element.deprecated_at) {
        readFirst(list.id, ...listsComputingWith(element));
        elements.update(element.id, { deprecated_at: null });
        showValues(findElement(list.id, element.id));
        refreshFormulasOver(element);
        recordActivity({ type: CODES.activityTypes.RESTORED_AT, list, element });
      }
      return found(changed(list.id).find(({ id }) => id === element.id));
    },
  }),
  route('DELETE /api/v1/lists/:listAllId/deprecated-elements/:elementAllId', 'list: deprecateListElements', {
    handle({ list, params }) {
      const element = findElement(list.id, params.elementAllId, { removed: true });
      if (!element.deprecated_at) throw failure('NOT_ELIGIBLE', 'Only removed fields can be deleted.');
      clearValues(element);
      deleteFilesOfField(element);
      eraseHistory(list, 'elementId', [element.id]);
      deleteElement(element);
      syncElements(list.id);
      return element;
    },
  }),

  route('POST /api/v1/lists/:listAllId/category-sort-orders', 'list: getListElements', {
    handle({ list }) {
      const seen = new Set(visibleElements(list.id).map(({ id }) => id));
      return sortOrdersOf(list.id).filter(({ elementId }) => seen.has(elementId));
    },
  }),
  route('PUT /api/v1/lists/:listAllId/elements/:elementAllId/kanbanSort', 'list: updateCategoriesSortOrder', {
    body: { toSortId: group, beforeAnchorId: groupOrFirst },
    handle({ list, grant, params, body: { toSortId, beforeAnchorId } }) {
      const { id } = findVisibleElement(list.id, params.elementAllId, grant);
      const { kanbanSortedCategoryIdsX } = buildKanbanViewData({ ...boardDataOf(list), elementIdX: id, limitPerCategory: 0 });
      const order = kanbanSortedCategoryIdsX.filter((other) => !sameGroup(other, toSortId));
      const anchor = beforeAnchorId === -1 ? -1 : order.findIndex((other) => sameGroup(other, beforeAnchorId));
      order.splice(anchor + 1, 0, toSortId);
      return storeBoardOrder(list.id, id, order);
    },
  }),
  route('DELETE /api/v1/lists/:listAllId/elements/:elementAllId/categories-sort-order-combination', 'list: updateCategoriesSortOrder', {
    query: { combination: optional(group) },
    handle({ list, grant, params, query: { combination = [] } }) {
      const { id } = findVisibleElement(list.id, params.elementAllId, grant);
      const stored = sortOrdersOf(list.id).find(({ elementId }) => elementId === id)?.sortedCategoryIds ?? [];
      storeBoardOrder(
        list.id,
        id,
        stored.filter((other) => !sameGroup(other, combination)),
      );
    },
  }),

  route('GET /api/v1/lists/:listAllId/formulaBuildingBlocks', 'list: getListElements', {
    handle: ({ list }) => formulaBuildingBlocks(list.id),
  }),
  route('GET /api/v1/lists/:sourceListAllId/elementMappingSuggestions/:targetListAllId', 'list: getListElements', {
    handle({ list, grant, params }) {
      const target = found(lists.find(params.targetListAllId));
      return suggestMapping({ list, grant }, { list: target, grant: demand('getListElements', 'list', target.id) });
    },
  }),
];
