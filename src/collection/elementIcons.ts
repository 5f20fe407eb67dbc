/*
 * Maps the category name of a field to the CSS classes of its icon. A name without an entry and an
 * undefined name both end at the question mark, so `getElementIcon` returns a non-empty string for
 * them too.
 */
import type { ElementCategoryName } from '../shared/records';

/**
 * Partial, so a new category compiles without an entry here and shows the fallback icon.
 */
const icons: Partial<Record<ElementCategoryName, string>> = {
  Textfield: 'tvi tvi-alignment-left',
  Link: 'tvi tvi-link',
  Categories: 'tvi tvi-labels',
  Persons: 'tvi tvi-members-o',
  Created_by: 'tvi tvi-members-o',
  Updated_by: 'tvi tvi-members-o',
  Deprecated_by: 'tvi tvi-members-o',
  Created_at: 'tvi tvi-created',
  Updated_at: 'tvi tvi-updated',
  Date: 'tvi tvi-calendar',
  Deprecated_at: 'tvi tvi-calendar',
  Files: 'tvi tvi-attachment',
  References: 'tvi tvi-move',
  Dependencies: 'tvi tvi-gantt-dependency',
  Subentries: 'tvi tvi-subitems',
  Formula: 'tvi tvi-formula',
  Number: 'tvi tvi-number',
  Checkbox: 'tvi tvi-box-main-checked',
  Hierarchy: 'tvi tvi-mode-mindmap',
};

/** Returns the icon for a type of field. */
export const getElementIcon = (categoryName: ElementCategoryName | undefined): string =>
  (categoryName && icons[categoryName]) || 'fa fa-question';
