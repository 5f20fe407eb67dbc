/*
 * Runs the actions on list fields against a small state with one list and three fields. A table
 * drives most of them through tryCases, which compares the request, the visible fields and the
 * events before and after the response. The separate tests then call tryAction for what a table
 * row cannot express: when an update has to wait, how positions are renumbered, which action
 * undoes another, and which name an error message contains.
 */
import { sortBy } from 'lodash-es';
import { expect, it } from 'vitest';
import type { StateTree } from '../../types';
import { type Case, tryAction, tryCases, waits } from '../testing';

/**
 * The id also serves as the position, and the field with id 1 is the title. The further values are
 * spread last, so they can override any of these defaults.
 */
const element = (uuid: string, id: number, further = {}): any => ({
  uuid,
  id,
  listId: 1,
  name: uuid,
  sortOrder: id,
  elementcategory: 1,
  isPrimary: id === 1,
  deprecated_at: null,
  ...further,
});
/**
 * Field c has the category 6, which is the one named 'Categories' below, so updates of it depend
 * on category ids. It also needs elementData, as UPDATE_MINDMAP changes nothing in a field without
 * it.
 */
const [a, b, c] = [element('a', 1), element('b', 2), element('c', 3, { elementcategory: 6, elementData: { mindmapData: 'old' } })];
const elementcategories: any = [{ id: 6, name: 'Categories' }];
const before = { elementsPerList: { 1: { a, b, c } }, elementcategories };
const [list, ofA] = [{ listId: 1 }, { listId: 1, uuid: 'a' }];
const removed = { deprecated_at: '2024-01-01T00:00:00.000Z' };
/**
 * Field a is deprecated but still held, which is the starting point for restoring it or deleting
 * it for good.
 */
const without = { ...before, elementsPerList: { 1: { a: { ...a, ...removed }, b, c } } };

/** Lists the fields in their order, with the title field in capitals. */
const describeState = ({ elementsPerList }: StateTree) =>
  sortBy(Object.values(elementsPerList[1] as any), 'sortOrder')
    .map(({ name, isPrimary, deprecated_at }: any) => `${isPrimary ? name.toUpperCase() : name}${deprecated_at ? '-' : ''}`)
    .join(' ');

// biome-ignore format: a table
const cases: Case[] = [
  ['CREATE_LIST_ELEMENT', { ...list, uuid: 'd' }, before, { name: 'd' }, [element('d', 4)],
    'post lists/1/elements [{"name":"d","listId":1,"uuid":"d"}]', waits, '', 'A b c d', 'LIST_ELEMENTS {"listId":1} added: d'],
  ['COPY_LIST_ELEMENT', { ...list, uuid: 'd' }, before, { uuidOfElementToCopy: 'b', newElementParams: { uuid: 'd' } }, [a, b, c, element('d', 4)],
    'post lists/1/elements/b/copy {"newElementParams":{"uuid":"d"}}', waits, '', 'A b c d', 'LIST_ELEMENTS {"listId":1} added: d'],
  ['UPDATE_LIST_ELEMENT', { ...list, uuid: 'b' }, before, { name: 'x', isPrimary: true }, [a, { ...b, name: 'y' }, c],
    'put lists/1/elements/b {"name":"x"}', 'A x c', 'LIST_ELEMENTS {"listId":1} changed: b', 'A y c', 'LIST_ELEMENTS {"listId":1} changed: b'],
  ['UPDATE_MINDMAP', { ...list, uuid: 'c' }, before, { mindmapData: 'new' }, [a, b, { ...c, elementData: { mindmapData: 'new' } }],
    'silently put lists/1/mind-maps/c {"mindmapData":"new"}', 'A b c', 'LIST_ELEMENTS {"listId":1} changed: c', 'A b c', ''],
  ['SET_LIST_ELEMENT_AS_PRIMARY', list, before, { uuid: 'c' }, [a, b, c],
    'silently put lists/1/elements/c/setAsPrimary', 'C b a', 'LIST_ELEMENTS {"listId":1} changed: a b c', 'A b c', 'LIST_ELEMENTS {"listId":1} changed: a b c'],
  ['SORT_LIST_ELEMENT', list, before, { toSortId: 3, beforeAnchorId: -1 }, [a, b, c],
    'silently put lists/1/elements/sort {"toSortId":3,"beforeAnchorId":-1}', 'c A b', 'LIST_ELEMENTS {"listId":1} changed: c a b', 'A b c', 'LIST_ELEMENTS {"listId":1} changed: a b c'],
  ['MIGRATE_LIST_ELEMENT', ofA, before, { newElementPrototype: { name: 'd' } }, { elements: [a, b, c, element('d', 4)], createdElement: element('d', 4) },
    'put lists/1/elements/a/migrate {"newElementPrototype":{"name":"d"}}', waits, '', 'A b c d', 'LIST_ELEMENTS {"listId":1} added: d'],
  ['DEPRECATE_LIST_ELEMENT', ofA, before, undefined, [{ ...a, ...removed }, b, c],
    'delete lists/1/elements/a', 'A- b c', 'LIST_ELEMENTS {"listId":1} removed: a', 'A- b c', 'LIST_ELEMENTS {"listId":1} changed: a b c'],
  ['RESTORE_LIST_ELEMENT', ofA, without, {}, a,
    'put lists/1/elements/a/restore', 'A b c', 'LIST_ELEMENTS {"listId":1} added: a', 'A b c', 'LIST_ELEMENTS {"listId":1} added: a'],
  ['DELETE_LIST_ELEMENT', ofA, without, undefined, { ...a, ...removed },
    'delete lists/1/deprecated-elements/a', 'b c', '', 'b c', 'LIST_ELEMENTS {"listId":1} removed: a'],
];
// A row holds the action, identifiers, state, payload and response, followed by the expected
// request, the fields and events before the response, and the fields and events after it. With
// waits, nothing is shown in advance. In the update of b, isPrimary reaches neither the request
// nor the display, hence 'A x c' with a small x. Making c the title swaps the positions 1 and 3,
// hence 'C b a'.
tryCases(cases, describeState);

it('waits for the ids of new categories', async () => {
  // Changes field c, the only one in the category 'Categories'. For a and b, missing ids would not
  // matter.
  const change = (predefinedCategories: object[], data: any = before) =>
    tryAction('UPDATE_LIST_ELEMENT', {
      identifiers: { ...list, uuid: 'c' },
      before: data,
      payload: { elementData: { predefinedCategories } },
    });
  const known = { id: 5, name: 'Red', colorHex: '#f00' };
  expect((await change([known, { name: 'New' }])).isPossible).toBe(false);
  // Without the loaded categories, it cannot be decided whether the ids matter, so the update
  // waits even though the id is known.
  expect((await change([known], { ...before, elementcategories: undefined })).isPossible).toBe(false);

  // $$hashKey stands for a property added by a page. The shown field keeps it, but the request
  // must not contain it.
  const { isPossible, shown, requests } = await change([{ ...known, $$hashKey: 'object:7' }]);
  expect(isPossible).toBe(true);
  expect(shown.elementsPerList[1].c.elementData).toEqual({ predefinedCategories: [{ ...known, $$hashKey: 'object:7' }] });
  expect(requests[0].body).toEqual({ elementData: { predefinedCategories: [known] } });
});

it('renumbers all fields when one moves, and swaps two when another becomes the title', async () => {
  // No field has the id 9, so the order stays, and yet the positions 1, 2, 3 become 0, 1, 2. The
  // deprecated field a is counted as well.
  const { shown } = await tryAction('SORT_LIST_ELEMENT', {
    identifiers: list,
    before: without,
    payload: { toSortId: 9, beforeAnchorId: 1 },
  });
  expect(Object.values(shown.elementsPerList[1]).map(({ uuid, sortOrder }) => [uuid, sortOrder])).toEqual([
    ['a', 0],
    ['b', 1],
    ['c', 2],
  ]);

  const same = await tryAction('SET_LIST_ELEMENT_AS_PRIMARY', { identifiers: list, before, payload: { uuid: 'a' } });
  // Field a is the title already. toBe checks that the very same object comes back, not merely an
  // equal copy.
  expect(same.shown.elementsPerList).toBe(before.elementsPerList);
});

it('removing and restoring undo each other', async () => {
  const { undo } = await tryAction('DEPRECATE_LIST_ELEMENT', { identifiers: ofA, before });
  expect(undo).toEqual({ action: 'RESTORE_LIST_ELEMENT', identifiers: ofA, payload: {} });
  // Spreading the undo passes on its identifiers and payload, so the action is run just as the
  // undo describes it.
  expect((await tryAction('RESTORE_LIST_ELEMENT', { ...undo, before: without })).undo).toEqual({
    action: 'DEPRECATE_LIST_ELEMENT',
    identifiers: ofA,
  });
});

it('the error message contains the name of the field', async () => {
  // Returns a function as the response, so that the error is thrown when the request is made.
  const refused = (code: string) => () => {
    throw { code };
  };
  const update = { identifiers: ofA, before, payload: { description: 'long' } };
  expect((await tryAction('UPDATE_LIST_ELEMENT', { ...update, response: refused('C15') })).message).toEqual({
    translateId: 'STORE.ERROR_MESSAGES.LIST_ELEMENT_DESCRIPTION_TOO_LONG',
    translateValues: { name: 'a', description: 'long' },
  });
  // Another code must lead to the general message, even though the payload has a description.
  expect((await tryAction('UPDATE_LIST_ELEMENT', { ...update, response: refused('A7') })).message?.translateId).toMatch(
    /UPDATE_LIST_ELEMENT_FAILED$/,
  );
  // the field is no longer in the optimistic tree
  const { message } = await tryAction('DELETE_LIST_ELEMENT', { identifiers: ofA, before: without, response: refused('A7') });
  // The name can only come from the state in memory, where the field is still present.
  expect(message).toMatchObject({ translateValues: { listElementName: 'a' } });
});
