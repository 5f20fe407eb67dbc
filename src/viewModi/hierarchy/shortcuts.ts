import { isTextField } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { ListElement, ListEntry } from '../../shared/records';
import type { SelectionFocus, ShortcutAction } from '../../ui/contracts';
import { ancestorsOf, type Place, planReorder } from '../entryData/tree';
import type { EntryScroller } from './entryScroller';

interface Options {
  $injector: Injector;
  listId: number;
  tree: EntryScroller;
  getSubentriesElement(): ListElement;
  getAddEntryControl(): JQLite;
  mayUpdate(): boolean;
  move(entry: ListEntry, place: Place): PromiseLike<unknown>;
  changeDepth(entry: ListEntry, amount: number): void;
  setCollapsed(entry: ListEntry, isCollapsed: boolean): void;
}

/** Handles the keyboard in the tree: move the selection, reorder among siblings, change the depth, and fold. */
export function makeShortcuts({ $injector, listId, tree, ...view }: Options) {
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const getSelectedUuids = () => selection.getSelectedListEntryUuids({ listId });

  function select(uuid: string) {
    selection.replaceSelection({ listId, selectedUuids: [uuid] });
    tree.reveal(uuid);
  }

  function toSteps({ amount = 1, direction }: ShortcutAction) {
    const sign = direction === -1 ? -1 : 1;
    if (amount === 'AMOUNT_AS_MUCH_AS_POSSIBLE') return sign * tree.getRows().length;
    if (amount === 'AMOUNT_ONE_PAGE') return sign * Math.max(1, tree.getApi()?.getViewport().rows.completelyVisible.total ?? 1);
    return sign * amount;
  }

  function moveSelection(action: ShortcutAction, index: number) {
    const rows = tree.getRows();
    // The input for new entries is above the first row.
    const lowest = !action.extend && action.amount !== 'AMOUNT_AS_MUCH_AS_POSSIBLE' ? -1 : 0;
    const next = Math.max(lowest, Math.min(index + toSteps(action), rows.length - 1));
    if (next === -1) {
      selection.resetSelection({ listId });
      view.getAddEntryControl().trigger('focus');
      return;
    }
    const uuid = rows.uuidAt(next);
    if (uuid === undefined) return;
    view.getAddEntryControl().trigger('blur');
    select(uuid);
  }

  function onShortcut(action: ShortcutAction, event: KeyboardEvent) {
    const target = event.target as Element;
    const leavesAddLine = action.type === 'SELECT' && action.amount === 1 && view.getAddEntryControl()[0] === target;
    if (isTextField(target) && !leavesAddLine) return;
    const uuids = getSelectedUuids();
    if (!['SELECT', 'REORDER', 'CHANGE_DEPTH', 'FOLD'].includes(action.type) || (action.type === 'SELECT' && uuids.length > 1)) return;
    event.preventDefault();

    const index = uuids.length === 1 ? tree.getRows().indexOf(uuids[0]) : -1;
    const entry = tree.getRows().at(index);
    if (action.type === 'SELECT') moveSelection(action, leavesAddLine ? -1 : index);
    else if (entry && action.type === 'FOLD') view.setCollapsed(entry, action.direction === -1);
    else if (entry && view.mayUpdate()) moveEntry(entry, action);
  }

  function moveEntry(entry: ListEntry, action: ShortcutAction) {
    if (action.type === 'CHANGE_DEPTH') {
      view.changeDepth(entry, toSteps(action));
      return;
    }
    const field = view.getSubentriesElement();
    const place = planReorder(tree.getRows().familyOf(ancestorsOf(entry, field).at(-1)), entry, toSteps(action), field);
    if (place) void view.move(entry, place).then(() => tree.reveal(entry.uuid));
  }

  const selectionFocus: SelectionFocus = {
    getCursor: () => getSelectedUuids().at(-1),
    isSelected: (listEntryUuid) => selection.isListEntrySelected({ listId, listEntryUuid }),
    locate(uuid) {
      const rows = tree.getRows();
      const index = rows.indexOf(uuid);
      return index === -1 ? undefined : { index, keyAt: (position) => rows.uuidAt(position) };
    },
    select,
    onItemsChange: $injector.get('CollectionService').onVisibleEntriesChanged,
    onChange: (callback) => selection.onChange(callback),
  };
  return { onShortcut, selectionFocus };
}
