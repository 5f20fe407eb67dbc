import { ELEMENT_CATEGORIES, type ListElement } from '../../src/shared/records';
import { moveObjectInArrayInFrontOfAnchor } from '../../src/shared/utils/arrays';
import { now } from '../database';
import {
  allElementsOf,
  categoryOf,
  changeElement,
  elements,
  elementValues,
  findElement,
  makeElement,
  newElement,
  visibleElements,
} from '../elements';
import { failure, found } from '../errors';
import { integer, listOf } from '../parameters';
import { syncElements } from '../pushes';
import { route } from '../route';

/** Everybody hears of the change; the answer stands for the whole set. */
function changed(listId: number): ListElement[] {
  syncElements(listId);
  return visibleElements(listId, { withRemoved: true });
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
      const made = new Set(body.map((values) => makeElement(list, values).id));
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
    handle({ list, params, body }) {
      changeElement(findElement(list.id, params.elementAllId), body);
      return changed(list.id);
    },
  }),
  route('DELETE /api/v1/lists/:listAllId/elements/:elementAllId', 'list: deprecateListElements', {
    handle({ list, params }) {
      const element = findElement(list.id, params.elementAllId, { removed: true });
      if (element.isPrimary || categoryOf(element).isStatic) throw failure('NOT_ELIGIBLE', 'Titles and system fields stay.');
      if (!element.deprecated_at) elements.update(element.id, { deprecated_at: now() });
      return changed(list.id);
    },
  }),
  route('PUT /api/v1/lists/:listAllId/elements/:elementAllId/restore', 'list: updateListElements', {
    handle({ list, params }) {
      const { id } = findElement(list.id, params.elementAllId, { removed: true });
      elements.update(id, { deprecated_at: null });
      return found(changed(list.id).find((element) => element.id === id));
    },
  }),
];
