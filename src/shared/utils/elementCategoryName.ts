import type { ElementCategory, ListElement } from '../records';

/** Returns the name of the field's category, such as "Date". `categoriesById` is usually `TavrinStore.getEcMap()`. */
export const getElementCategoryName = (
  { elementcategory }: Pick<ListElement, 'elementcategory'>,
  categoriesById: Readonly<Record<number, Pick<ElementCategory, 'name'>>>,
) => categoriesById[elementcategory]?.name;
