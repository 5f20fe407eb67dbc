import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement, ListEntry, ReferencedEntry, User } from '../../shared/records';

interface Cell {
  list$: ReadOnlyObservableValue<List>;
  listElement$: ReadOnlyObservableValue<ListElement>;
  listEntry$: ReadOnlyObservableValue<ListEntry>;
}

/** For a control over a cell: the name that was typed there, but not found. What is chosen in the search for it takes its place. */
export function followMissingName($injector: Injector, { list$, listElement$, listEntry$ }: Cell, isOverCell: boolean) {
  const CellTexts = $injector.get('CellTexts');
  const getTarget = () => ({ list: list$.getValue(), listElement: listElement$.getValue(), listEntry: listEntry$.getValue() });
  const find = () => (isOverCell ? CellTexts.getMissingName(getTarget()) : undefined);
  let searched: string | undefined;

  return {
    isThere: () => find() !== undefined,
    /** Returns the text for the search line of a dialog that opens. */
    search() {
      searched = find();
      return searched;
    },
    resolve(chosen: User | ReferencedEntry) {
      if (searched) CellTexts.resolveMissingName(getTarget(), searched, chosen);
      searched = undefined;
    },
  };
}
