import { drawElement } from '../../../binding/utils/drawElement';
import type { Injector } from '../../../framework/injectables';
import type { User } from '../../../shared/records';
import type { TextId } from '../../../shared/textIds';
import type { CellEditor, TableCell } from './tableCell';

const openControl = ($injector: Injector, titleId: TextId, addsIfEmpty: boolean) => (cell: TableCell) => {
  const title = $injector.get('$translate').instant(titleId);
  cell.showDialog((target) => $injector.get('ValueDialogs').control({ ...target, title, addsIfEmpty }));
};

export const kelbroUiDateInList = ($injector: Injector): CellEditor => ({
  tag: 'kelbro-ui-date-in-list',
  openDialog: (cell) => cell.showDialog($injector.get('ValueDialogs').date),
});

export function kelbroUiCategoriesInList($injector: Injector): CellEditor {
  const title = $injector.get('$translate').instant('ELEMENTCATEGORIES.CATEGORIES');
  return {
    tag: 'kelbro-ui-categories-in-list',
    shownParts: ['categories'],
    submitsDialog: true,
    openDialog: (cell) => cell.showDialog((target) => $injector.get('ValueDialogs').categories({ ...target, title })),
  };
}

export const kelbroUiPersonsInList = ($injector: Injector): CellEditor => ({
  tag: 'kelbro-ui-persons-in-list',
  shownParts: ['persons_sort'],
  rootClass: 'tavrin-user-dnd-target',
  openDialog: openControl($injector, 'ELEMENTCATEGORIES.PERSONS', true),
});

/** Assigns a user who was dropped on a persons cell. */
export function assignUser(cell: TableCell, user: User) {
  const persons = cell.read('persons') ?? [];
  if (!cell.context.mayEdit() || persons.includes(user.id)) return;
  const isSingle = cell.element.elementData.multiple === false;
  cell.save({
    persons: [...(isSingle ? [] : persons), user.id],
    persons_sort: [...(isSingle ? [] : (cell.read('persons_sort') ?? [])), user],
  });
}

export const kelbroUiFilesInList = ($injector: Injector): CellEditor => ({
  tag: 'kelbro-ui-files-in-list',
  shownParts: ['filesData'],
  drawExtra: (cell) =>
    cell.read('filesData')?.length || !cell.context.mayEdit()
      ? undefined
      : drawElement('span', 'tavrin-collection-control-files-no-files', 'Add files...'),
  openDialog: openControl($injector, 'ELEMENTCATEGORIES.FILES', true),
});

const linkedEntries =
  (tag: string, titleId: TextId, addsIfEmpty: boolean) =>
  ($injector: Injector): CellEditor => ({
    tag,
    openDialog: openControl($injector, titleId, addsIfEmpty),
  });

export const kelbroUiReferencesInList = linkedEntries('kelbro-ui-references-in-list', 'ELEMENTCATEGORIES.REFERENCES', true);
export const kelbroUiSubentriesInList = linkedEntries('kelbro-ui-subentries-in-list', 'ELEMENTCATEGORIES.SUBENTRIES', false);
export const kelbroUiDependenciesInList = linkedEntries('kelbro-ui-dependencies-in-list', 'ELEMENTCATEGORIES.DEPENDENCIES', false);
