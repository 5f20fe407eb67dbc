import type { CollectionServiceSelectedEntries } from '../../collection/contracts';
import type { Uuid } from '../../shared/records';

export const toSelectionKey = (entryUuid: Uuid, elementUuid: Uuid) => `${entryUuid}/${elementUuid}`;
export const fromSelectionKey = (key: string) => key.split('/') as [entryUuid: Uuid, elementUuid: Uuid];

export type SelectionMarks = ReturnType<typeof makeSelectionMarks>;

/** Shows the selection of the list page by classes on rows and cells. `read` copies the selection, so that a cell only needs a lookup. */
export function makeSelectionMarks(selection: CollectionServiceSelectedEntries, listId: number) {
  /** If "select all" is on, these are the entries that are not selected. */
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
