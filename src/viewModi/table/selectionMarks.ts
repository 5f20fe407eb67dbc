import type { CollectionServiceSelectedEntries } from '../../collection/contracts';
import type { Uuid } from '../../shared/records';

export const toSelectionKey = (entryUuid: Uuid, elementUuid: Uuid) => `${entryUuid}/${elementUuid}`;
export const fromSelectionKey = (key: string) => key.split('/') as [entryUuid: Uuid, elementUuid: Uuid];

export type SelectionMarks = ReturnType<typeof makeSelectionMarks>;

/** The selection of the list page as classes of rows and cells. `read` takes a copy, so that marking a cell costs a lookup. */
export function makeSelectionMarks(selection: CollectionServiceSelectedEntries, listId: number) {
  /** With select-all on, the entries that are left out. */
  let entryUuids = new Set<Uuid | undefined>();
  let elementUuids: Uuid[] = [];
  let isAll = false;

  const isRowSelected = (entryUuid: Uuid | undefined) => entryUuid !== undefined && entryUuids.has(entryUuid) !== isAll;
  const isCellSelected = (entryUuid: Uuid | undefined, elementUuid: Uuid) =>
    !isAll && entryUuids.has(entryUuid) && elementUuids.includes(elementUuid);

  return {
    read() {
      entryUuids = new Set(selection.getSelectedListEntryUuids({ listId }));
      elementUuids = selection.getSelectedListElementUuids({ listId });
      isAll = selection.getSelectAllFlag({ listId });
    },
    isRowSelected,
    markRow: (row: Element, entryUuid: Uuid | undefined) => row.classList.toggle('tavrin-collection-selected', isRowSelected(entryUuid)),
    markCell: (cell: Element, entryUuid: Uuid | undefined, elementUuid: Uuid) =>
      cell.classList.toggle('tavrin-collection-control-selected', isCellSelected(entryUuid, elementUuid)),
  };
}
