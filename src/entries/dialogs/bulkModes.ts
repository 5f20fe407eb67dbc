import type { ElementCategory, ElementCategoryName, ListElement } from '../../shared/records';

/** The kinds of fields that can be set in bulk. */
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

/** What is saved to empty a field. One that is either ticked or not is never empty. */
const emptyValues: Partial<Record<ElementCategoryName, unknown>> = {
  ...{ Textfield: '', Link: '', Number: null, Date: null },
  ...{ Categories: [], References: [], Persons: [] },
};
export const getEmptyValue = (name: ElementCategoryName | undefined) => name && emptyValues[name];

/** Nothing was entered yet. */
export const isBlank = (value: unknown) =>
  value === undefined || value === null || (typeof value === 'string' && !value.trim()) || (Array.isArray(value) && value.length === 0);

/** All modes, each with whether the field rules it out. */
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
