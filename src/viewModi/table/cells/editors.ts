import { mapValues } from 'lodash-es';
import type { Injector } from '../../../framework/injectables';
import { moment } from '../../../shared/dateTime';
import type { ElementCategoryName, ListElement } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';
import {
  kelbroUiCategoriesInList,
  kelbroUiDateInList,
  kelbroUiDependenciesInList,
  kelbroUiFilesInList,
  kelbroUiPersonsInList,
  kelbroUiReferencesInList,
  kelbroUiSubentriesInList,
} from './dialogEditors';
import { kelbroUiLinkInList, kelbroUiNumbertextfieldInList, kelbroUiTextfieldInList } from './inputEditors';
import type { CellEditor, TableCell } from './tableCell';

function kelbroUiCheckboxInList(): CellEditor {
  const toggleIsChecked = (cell: TableCell) => cell.context.mayEdit() && cell.save({ checked: !cell.read('checked') });
  return {
    tag: 'kelbro-ui-checkbox-in-list',
    shownParts: ['checked'],
    getCopyText: () => '',
    onClick(cell, event) {
      if (!event.defaultPrevented && (event.target as Element).closest('.tavrin-cell-checkbox')) toggleIsChecked(cell);
    },
    pipeInput(cell, input, replace) {
      if (input === ' ' && !replace) toggleIsChecked(cell);
      return false;
    },
  };
}

const kelbroUiStaticInList: CellEditor = { tag: 'kelbro-ui-static-in-list', getCopyText: () => '' };

const timestamp =
  (key: 'created_at' | 'updated_at' | 'deprecated_at') =>
  ($injector: Injector): CellEditor => ({
    ...kelbroUiStaticInList,
    getCopyText: ({ listEntry }) =>
      listEntry[key] ? moment(listEntry[key]).format($injector.get('DateControlService').getFormat('date')) : '',
  });

const author = (key: `${'created' | 'updated' | 'deprecated'}_by_displayname`) => (): CellEditor => ({
  ...kelbroUiStaticInList,
  getCopyText: ({ listEntry }) => listEntry[key] ?? '',
});

const makers: Record<ElementCategoryName, ($injector: Injector) => CellEditor> = {
  Textfield: kelbroUiTextfieldInList,
  Number: kelbroUiNumbertextfieldInList,
  Link: kelbroUiLinkInList,
  Date: kelbroUiDateInList,
  Checkbox: kelbroUiCheckboxInList,
  Categories: kelbroUiCategoriesInList,
  Persons: kelbroUiPersonsInList,
  Files: kelbroUiFilesInList,
  References: kelbroUiReferencesInList,
  Subentries: kelbroUiSubentriesInList,
  Dependencies: kelbroUiDependenciesInList,
  Formula: () => ({ tag: 'kelbro-ui-formula-in-list', getCopyText: (cell) => String(cell.read('value') ?? '') }),
  Hierarchy: () => ({ tag: 'kelbro-ui-hierarchy-in-list' }),
  Created_at: timestamp('created_at'),
  Updated_at: timestamp('updated_at'),
  Deprecated_at: timestamp('deprecated_at'),
  Created_by: author('created_by_displayname'),
  Updated_by: author('updated_by_displayname'),
  Deprecated_by: author('deprecated_by_displayname'),
};

/** Returns a function that returns the editor of a field. */
export function makeCellEditors($injector: Injector) {
  const editors = mapValues(makers, (make) => make($injector));
  const categories = $injector.get('TavrinStore').getEcMap();
  return (element: ListElement): CellEditor => editors[getElementCategoryName(element, categories)] ?? kelbroUiStaticInList;
}
