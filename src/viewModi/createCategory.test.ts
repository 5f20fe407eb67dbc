/*
 * Checks the colour, the default name and the returned record of new categories against a fake
 * store that answers with changed ids.
 */
import { expect, test } from 'vitest';
import { testInjector } from '../framework/testing';
import { TavrinControlsShared } from '../shared/constants';
import type { ListElement } from '../shared/records';
import './createCategory';

test('new categories get the colours in turn, and are returned as stored', async () => {
  const { categoryColors } = TavrinControlsShared;
  const listElement = (amount: number) =>
    ({
      uuid: 'e',
      listId: 5,
      elementData: { predefinedCategories: Array.from({ length: amount }, (_, id) => ({ id, uuid: `${id}` })) },
    }) as unknown as ListElement;
  // The id 99 exists only in the store's answer, so finding it in the result proves that the
  // stored category is returned, not the local draft.
  const stored = (changed: ListElement) => ({
    elementData: { predefinedCategories: changed.elementData.predefinedCategories!.map((category) => ({ ...category, id: 99 })) },
  });
  const create = testInjector({
    modules: ['kelbro.utils'],
    provide: {
      $translate: { instant: () => 'Category' },
      TavrinStore: {
        element: () => ({ update: (changed: ListElement) => changed }),
        dispatch: async (changed: ListElement) => stored(changed),
      },
    },
  }).get('createCategoryForListElement');

  // Three categories exist already, so the new one takes the colour at index 3.
  const element = listElement(3);
  expect(await create({ listElement: element })).toMatchObject({
    id: 99,
    uuid: expect.any(String),
    name: 'Category',
    colorHex: categoryColors[3].colorHex,
  });
  // The element passed in must stay unchanged.
  expect(element.elementData.predefinedCategories).toHaveLength(3);
  // With as many categories as colours, the index wraps round to 0.
  const next = await create({ listElement: listElement(categoryColors.length), name: 'Later' });
  expect(next).toMatchObject({ name: 'Later', colorHex: categoryColors[0].colorHex });
});
