/*
 * Registers a factory whose function appends a category to a list element, sends the changed
 * element to the store and picks the new category out of the answer.
 */
import { v4 as createUuid } from 'uuid';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { TavrinControlsShared } from '../shared/constants';
import { produceState } from '../shared/produceState';
import type { ListElement, PredefinedCategory } from '../shared/records';
import { validateParameters } from '../shared/utils/validateParameters';

declare module '../framework/injectables' {
  interface Injectables {
    /** Adds a category to the field and resolves with the stored category. */
    createCategoryForListElement: (options: { listElement: ListElement; name?: string }) => angular.IPromise<PredefinedCategory>;
  }
}

const { categoryColors } = TavrinControlsShared;

module('kelbro.utils').factory(
  'createCategoryForListElement',
  inject(['$translate', 'TavrinStore'], ($translate, TavrinStore) => (options) => {
    const { listElement, name } = validateParameters(options, {
      listElement: { type: 'object' },
      name: { type: 'string', default: $translate.instant('KANBAN_VIEW.CHANGE_POSITION_CONTROL.CATEGORY') },
    });
    // Chosen before the request, since it is what identifies the new category in the answer.
    const uuid = createUuid();

    // The changes go into a draft, so the caller's element keeps its old categories; missing
    // containers are created first.
    const changed = produceState(listElement, (draft) => {
      draft.elementData ??= {};
      draft.elementData.predefinedCategories ??= [];
      const categories = draft.elementData.predefinedCategories;
      // The number of existing categories picks the colour: with 10 colours, the fourth category
      // gets index 3 and the eleventh index 0.
      const { colorHex } = categoryColors[categories.length % categoryColors.length];
      // the server adds the missing fields
      categories.push({ uuid, name, colorHex, deprecated_at: null } as PredefinedCategory);
    });

    return TavrinStore.dispatch<ListElement>(
      TavrinStore.element({ listId: listElement.listId, uuid: listElement.uuid }).update(changed),
    ).then(({ elementData }) => elementData.predefinedCategories!.find((category) => category.uuid === uuid)!);
  }),
);
