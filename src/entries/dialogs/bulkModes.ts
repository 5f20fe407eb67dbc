import type { ElementCategory, ElementCategoryName, ListElement } from '../../shared/records';

/** Types of fields that can be set in bulk. */
export const settableCategories: readonly (ElementCategoryName | undefined)[] = [
  'Textfield',
  'Number',
  'Categories',
  'References',
  'Checkbox',
  'Link',
  'Persons',
  'Date',
  'Subentries',
];

const modes = [
  { mode: 'set', flag: 'canSet', label: 'BULK_OPERATIONS.TABS.SET', valueLabel: 'BULK_OPERATIONS.VALUE_TO_SET' },
  { mode: 'add', flag: 'canAdd', label: 'BULK_OPERATIONS.TABS.ADD', valueLabel: 'BULK_OPERATIONS.VALUE_TO_ADD' },
  { mode: 'remove', flag: 'canRemove', label: 'BULK_OPERATIONS.TABS.REMOVE', valueLabel: 'BULK_OPERATIONS.VALUE_TO_REMOVE' },
  { mode: 'replace', flag: 'canReplace', label: 'BULK_OPERATIONS.TABS.REPLACE', valueLabel: 'BULK_OPERATIONS.VALUE_TO_REPLACE' },
  { mode: 'empty', flag: 'canSet', label: 'BULK_OPERATIONS.TABS.EMPTY', valueLabel: '' },
] as const;

/** Values that clear a field. Checkboxes have none, since they are never empty. */
const emptyValues: Partial<Record<ElementCategoryName, unknown>> = {
  ...{ Textfield: '', Link: '', Number: null, Date: null },
  ...{ Categories: [], References: [], Persons: [] },
};
export const getEmptyValue = (name: ElementCategoryName | undefined) => name && emptyValues[name];

/** Returns whether nothing has been entered yet. */
export const isBlank = (value: unknown) =>
  value === undefined || value === null || (typeof value === 'string' && !value.trim()) || (Array.isArray(value) && value.length === 0);

/** Returns all modes, and for each whether it is disabled for the field. */
export function getBulkModes(element: Pick<ListElement, 'elementData'> | undefined, category: Partial<ElementCategory> | undefined) {
  const name = category?.name;
  const holdsOne = ['Categories', 'References', 'Persons'].includes(name ?? '') && element?.elementData?.multiple === false;
  return modes.map(({ flag, ...mode }) => ({
    ...mode,
    disabled:
      !settableCategories.includes(name) ||
      category?.[flag] === false ||
      (holdsOne && ['add', 'remove'].includes(mode.mode)) ||
      (mode.mode === 'empty' && getEmptyValue(name) === undefined),
  }));
}

export type BulkMode = ReturnType<typeof getBulkModes>[number];
