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
] as const;

/** The four modes, each with whether the field rules it out. */
export function getBulkModes(element: Pick<ListElement, 'elementData'> | undefined, category: Partial<ElementCategory> | undefined) {
  const name = category?.name;
  const holdsOne = ['Categories', 'References', 'Persons'].includes(name ?? '') && element?.elementData?.multiple === false;
  return modes.map(({ flag, ...mode }) => ({
    ...mode,
    disabled: !settableCategories.includes(name) || category?.[flag] === false || (holdsOne && ['add', 'remove'].includes(mode.mode)),
  }));
}

export type BulkMode = ReturnType<typeof getBulkModes>[number];
