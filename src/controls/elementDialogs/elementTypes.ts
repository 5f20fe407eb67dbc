/*
 * Works out which types a user can choose for a new field, from the categories, the fields already
 * in the list and an icon lookup. The result keeps the order of the categories, with the
 * aggregation added at the end.
 */
import { kebabCase, sortBy } from 'lodash-es';
import type { ElementCategory, ListElement } from '../../shared/records';
import type { EcMap } from '../../shell/contracts';

/** A type of new fields. Most correspond to an element category, but an aggregation is a formula that is built in steps. */
export interface ElementType {
  key: string;
  translateId: string;
  explanationTranslateId: string;
  iconClassNames: string;
  elementcategory: ElementCategory;
}

export const aggregationTypeKey = 'custom-type-aggregation';

interface Parameters {
  categories: readonly ElementCategory[];
  elements: readonly ListElement[];
  getIcon: (category: ElementCategory) => string;
}

export function getElementTypes({ categories, elements, getIcon }: Parameters): ElementType[] {
  // A singleton category can occur once per list, so an existing field of that category takes it
  // off the offer.
  const isTaken = ({ id, singleton }: ElementCategory) => singleton && elements.some(({ elementcategory }) => elementcategory === id);
  const isOffered = (category: ElementCategory) => !category.isStatic && category.name !== 'Hierarchy' && !isTaken(category);

  const types = categories.filter(isOffered).map(
    (category): ElementType => ({
      key: kebabCase(category.name),
      translateId: category.translateId,
      explanationTranslateId: category.explanationTranslateId,
      iconClassNames: getIcon(category),
      elementcategory: category,
    }),
  );
  const formula = categories.find(({ name }) => name === 'Formula');
  if (formula) {
    // Shares its category with the ordinary formula, so the two can be told apart by `key` but not
    // by `elementcategory`.
    types.push({
      key: aggregationTypeKey,
      translateId: 'ELEMENT_SETTINGS.AGGREGATION',
      explanationTranslateId: 'ELEMENTCATEGORIES_EXPLANATIONS.AGGREGATION',
      iconClassNames: 'tvi tvi-sum',
      elementcategory: formula,
    });
  }
  return types;
}

/**
 * The order by id carries over to the callers: the conversion dialog preselects the first suitable
 * category.
 */
export const allCategories = (ecMap: EcMap): ElementCategory[] => sortBy(Object.values(ecMap), 'id');
