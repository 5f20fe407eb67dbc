import { ELEMENT_CATEGORIES } from '../records';

/** The element categories as the store knows them. */
export const ecMap = Object.fromEntries(ELEMENT_CATEGORIES.map((category) => [category.id, category]));
