import { mapValues } from 'lodash-es';
import type { Injector } from '../../../framework/injectables';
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
    onClick(cell, event) {
      if (!event.defaultPrevented && (event.target as Element).closest('.tavrin-cell-checkbox')) toggleIsChecked(cell);
    },
  };
}

const kelbroUiStaticInList: CellEditor = { tag: 'kelbro-ui-static-in-list' };
const makeStatic = () => kelbroUiStaticInList;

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
  Formula: () => ({ tag: 'kelbro-ui-formula-in-list' }),
  Hierarchy: () => ({ tag: 'kelbro-ui-hierarchy-in-list' }),
  Created_at: makeStatic,
  Updated_at: makeStatic,
  Deprecated_at: makeStatic,
  Created_by: makeStatic,
  Updated_by: makeStatic,
  Deprecated_by: makeStatic,
};

/** Returns a function that returns the editor of a field. */
export function makeCellEditors($injector: Injector) {
  const editors = mapValues(makers, (make) => make($injector));
  const categories = $injector.get('TavrinStore').getEcMap();
  return (element: ListElement): CellEditor => editors[getElementCategoryName(element, categories)] ?? kelbroUiStaticInList;
}
