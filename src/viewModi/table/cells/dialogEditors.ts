import { difference } from 'lodash-es';
import { startAttempt } from '../../../binding/failureToast';
import { drawElement } from '../../../binding/utils/drawElement';
import type { Injector } from '../../../framework/injectables';
import type { ListEntry, User } from '../../../shared/records';
import type { TextId } from '../../../shared/textIds';
import { path } from '../../../shared/urls';
import { readDateInput } from '../../../shared/utils/dates/readDates';
import { entryValueKey, type ValueOfPart, type ValuePart } from '../../../shared/utils/entries/entryValue';
import type { CellEditor, TableCell } from './tableCell';

type ListPart = 'categories' | 'persons' | 'files' | 'references';

/** Parses a value that was copied from a cell, which is in JSON. */
function parseValues(text: string): Record<string, unknown> | undefined {
  if (!text.trimStart().startsWith('{')) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    // The text only looks like JSON.
    return undefined;
  }
}

/** Returns the pasted ids, null for other JSON, and undefined for any other text. */
function readList<Part extends ListPart>(cell: TableCell, part: Part, text: string): ValueOfPart<Part> | null | undefined {
  const values = parseValues(text);
  if (!values) return undefined;
  const ids = values[entryValueKey(cell.element, part)];
  const type = part === 'references' ? 'string' : 'number';
  return Array.isArray(ids) && ids.every((id) => typeof id === type) ? (ids as ValueOfPart<Part>) : null;
}

/** Replaces the value by pasted ids. Opens the dialog for Backspace and for any text that is not JSON. */
const pasteList = (part: 'persons' | 'references') => (cell: TableCell, input: string | null) => {
  const ids = input === null ? undefined : readList(cell, part, input);
  if (ids) cell.save({ [part]: ids });
  return ids === undefined;
};

const openControl = ($injector: Injector, titleId: TextId, addsIfEmpty: boolean) => (cell: TableCell) => {
  const title = $injector.get('$translate').instant(titleId);
  cell.showDialog((target) => $injector.get('ValueDialogs').control({ ...target, title, addsIfEmpty }));
};

export function kelbroUiDateInList($injector: Injector): CellEditor {
  return {
    tag: 'kelbro-ui-date-in-list',
    setToEdit: (cell) => cell.showDialog($injector.get('ValueDialogs').date),
    pipeInput(cell, input) {
      if (input === null) return true;
      const copied = parseValues(input);
      const valueOf = <Part extends ValuePart>(part: Part) => (copied?.[entryValueKey(cell.element, part)] ?? null) as ValueOfPart<Part>;
      // Other texts may look like JSON too.
      const isOwn = copied && entryValueKey(cell.element, 'date') in copied;
      const date = isOwn
        ? { date: valueOf('date'), endDate: valueOf('endDate'), duration: valueOf('duration'), hasTime: valueOf('hasTime') }
        : readDateInput(input, $injector.get('DateControlService').getFormat('date'));
      if (date) cell.save(date);
      return !date;
    },
  };
}

export function kelbroUiCategoriesInList($injector: Injector): CellEditor {
  const title = $injector.get('$translate').instant('ELEMENTCATEGORIES.CATEGORIES');
  return {
    tag: 'kelbro-ui-categories-in-list',
    shownParts: ['categories'],
    submitsDialog: true,
    setToEdit: (cell) => cell.showDialog((target) => $injector.get('ValueDialogs').categories({ ...target, title })),
    pipeInput(cell, input) {
      if (input === null) return true;
      const categories = readList(cell, 'categories', input);
      if (categories) cell.save({ categories });
      return false;
    },
  };
}

export const kelbroUiPersonsInList = ($injector: Injector): CellEditor => ({
  tag: 'kelbro-ui-persons-in-list',
  shownParts: ['persons_sort'],
  rootClass: 'tavrin-user-dnd-target',
  setToEdit: openControl($injector, 'ELEMENTCATEGORIES.PERSONS', true),
  pipeInput: pasteList('persons'),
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

export function kelbroUiFilesInList($injector: Injector): CellEditor {
  const ToastService = $injector.get('ToastService');

  async function copyFiles({ context, listEntry, element }: TableCell, fileIds: number[]) {
    const tellFailure = startAttempt($injector, { textId: 'TABLE_VIEW.FILES_NOT_COPIED' });
    const toast = ToastService.create({
      message: $injector.get('$translate').instant('TABLE_VIEW.COPYING_FILES', { count: fileIds.length }),
      showOkayButton: false,
      showSpinner: true,
      onClick: false,
    });
    try {
      const url = path`lists/${context.list.id}/entries/${listEntry.uuid}/elements/${element.id}/files/copy`;
      const entry = await $injector.get('TavrinRest').post<ListEntry>(url, { fileIds });
      $injector.get('$rootScope').$emit('tavrin-collection-listentries-changed', [entry]);
    } catch {
      tellFailure();
    } finally {
      toast.dismiss();
    }
  }

  return {
    tag: 'kelbro-ui-files-in-list',
    shownParts: ['filesData'],
    drawExtra: (cell) =>
      cell.read('filesData')?.length || !cell.context.mayEdit()
        ? undefined
        : drawElement('span', 'tavrin-collection-control-files-no-files', 'Add files...'),
    setToEdit: openControl($injector, 'ELEMENTCATEGORIES.FILES', true),
    pipeInput(cell, input) {
      if (input === null) return true;
      const fileIds = difference(readList(cell, 'files', input) ?? [], cell.read('files') ?? []);
      if (fileIds.length > 0) void copyFiles(cell, fileIds);
      return false;
    },
  };
}

const linkedEntries =
  (tag: string, titleId: TextId, addsIfEmpty: boolean) =>
  ($injector: Injector): CellEditor => ({
    tag,
    setToEdit: openControl($injector, titleId, addsIfEmpty),
    pipeInput: pasteList('references'),
  });

export const kelbroUiReferencesInList = linkedEntries('kelbro-ui-references-in-list', 'ELEMENTCATEGORIES.REFERENCES', true);
export const kelbroUiSubentriesInList = linkedEntries('kelbro-ui-subentries-in-list', 'ELEMENTCATEGORIES.SUBENTRIES', false);
export const kelbroUiDependenciesInList = linkedEntries('kelbro-ui-dependencies-in-list', 'ELEMENTCATEGORIES.DEPENDENCIES', false);
