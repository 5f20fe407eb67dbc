import { groupBy } from 'lodash-es';
import { ELEMENT_CATEGORIES, type ListElement } from '../../src/shared/records';
import { elements } from '../db/tables';

const references = ELEMENT_CATEGORIES.find(({ name }) => name === 'References')!;
let referring: Record<number, ListElement[]> = {};
let referringFor = -1;

/** Returns the fields of any list that refer to entries of this one. */
export function elementsReferringTo(listId: number): readonly ListElement[] {
  if (referringFor !== elements.version()) {
    const found = elements.where({ elementcategory: references.id, deprecated_at: null });
    referring = groupBy(found, ({ elementData }) => elementData.childList?.id);
    referringFor = elements.version();
  }
  return referring[listId] ?? [];
}
