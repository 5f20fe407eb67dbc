/*
 * Builds the fields of a list before that list exists, as plain objects with a fresh id, a
 * translated name and the id of their category. The stage field extends such an object with three
 * preset values. The category map is read once, when the factory is made.
 */
import { v4 as createUuid } from 'uuid';
import type { Injector } from '../../framework/injectables';
import { categoryColors } from '../../shared/constants/lists';
import type { ElementCategory, ElementCategoryName } from '../../shared/records';
import type { PreAppSetupElement } from '../contracts';
import { STAGE } from './listTypes';

/**
 * The second part of a pair is the property that marks the stage's entry in categoryColors.
 */
const stages = [
  ['NEW_LIST_TEMPLATE.STAGE_CATEGORIES.TODO', 'taskAddonTodoColor'],
  ['NEW_LIST_TEMPLATE.STAGE_CATEGORIES.IN_PROGRESS', 'taskAddonInProgressColor'],
  ['NEW_LIST_TEMPLATE.STAGE_CATEGORIES.DONE', 'taskAddonDoneColor'],
] as const;

/** Creates the fields of the first list with translated names. */
export function makeElementFactory($injector: Injector) {
  const $translate = $injector.get('$translate');
  const categories = Object.values($injector.get('TavrinStore').getEcMap());
  // The name must be in the map, because makeElement reads the id of the result without a check.
  const categoryOf = (name: ElementCategoryName) => categories.find((category) => category.name === name) as ElementCategory;
  const makeElement = (nameId: string, category: ElementCategoryName): PreAppSetupElement => ({
    uuid: createUuid(),
    name: $translate.instant(nameId),
    elementcategory: categoryOf(category).id,
  });

  function makeStageElement(): PreAppSetupElement {
    const predefinedCategories = stages.map(([nameId, flag]) => ({
      name: $translate.instant(nameId),
      deprecated_at: null,
      colorHex: categoryColors.find((color) => color[flag])?.colorHex,
    }));
    return { ...makeElement(STAGE, 'Categories'), elementData: { multiple: false, predefinedCategories } };
  }
  return { categoryOf, makeElement, makeStageElement };
}
