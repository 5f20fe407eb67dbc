import { ELEMENT_CATEGORIES } from '../records';

/** The categories of fields, as they are stored in the state. */
export const ecMap = Object.fromEntries(ELEMENT_CATEGORIES.map((category) => [category.id, category]));
