/*
 * Turns shortcut actions into a new selection or a move, and offers the same selection to the
 * cards as a focus model. Both paths end in selectEntry, which replaces the selection and scrolls
 * to the row. Positions have to be translated, because entries$ holds just the loaded part of the
 * list, starting after the skipped entries, while rows$ holds the rows to display. A jump to an
 * end that is not loaded first fetches the page there.
 */
import { noop } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { computed } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { List, ListEntry, Uuid } from '../../shared/records';
import type { SelectionFocus, ShortcutAction } from '../../ui/contracts';
import type { makeRenderedRows } from './renderedRows';
import { reorderWithKeyboard } from './reordering';
import { type EntryRow, pageSize } from './rows';
import type { followSources, Source } from './sources';

interface Options {
  scope: angular.IScope;
  $injector: Injector;
  element: JQLite;
  isWanted: boolean;
  lists$: ReadOnlyObservableValue<List[]>;
  sources$: ReadOnlyObservableValue<Source[]>;
  rows$: ReadOnlyObservableValue<EntryRow[]>;
  /** In display order. */
  entries$: ReadOnlyObservableValue<ListEntry[]>;
  loaded: ReturnType<typeof followSources>;
  scroller: ReturnType<typeof makeRenderedRows>['scroller'];
  /** Reports failures to the user before it rejects. */
  loadPage(limit: number, skip: number): Promise<unknown>;
  isDestroyed(): boolean;
}

/** Handles the keys that select and move entries. Works only while a single list is shown. */
export function makeKeyboardSelection(options: Options) {
  const { scope, $injector, element, isWanted, lists$, sources$, rows$, entries$, loaded, scroller, loadPage, isDestroyed } = options;
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const ShortcutService = $injector.get('ShortcutService');

  const findAddInput = () => element.find('tavrin-add-item-control .tavrin-ui-dynamic-input');

  // Moves a selection of at most one entry by a step, a visible page or to an end. The target is
  // an index into the loaded entries, where -1 stands for the input that adds entries. With
  // nothing selected the start is also -1, so one step down selects the first entry.
  function select({ direction, amount, extend }: ShortcutAction, event: Event, list: List) {
    const selected = selection.getSelectedListEntryUuids({ listId: list.id });
    // with "select all" active, the selected UUIDs are the exceptions
    if (selected.length > 1 || selection.getSelectAllFlag({ listId: list.id })) return;
    event.preventDefault();
    const isToTheEnd = amount === ShortcutService.AMOUNT_AS_MUCH_AS_POSSIBLE;
    const isFarAway = Number(direction) < 0 ? loaded.getSkipped() > 0 : !loaded.isAtEnd();
    // failures have been reported to the user
    if (isToTheEnd && isFarAway) return void selectFarEnd(Number(direction), list).catch(noop);
    const entries = entries$.getValue();
    let current = entries.findIndex(({ uuid }) => uuid === selected[0]);
    // after a jump the selected entry may not be loaded: continue from the visible rows
    if (current === -1 && loaded.getSkipped() > 0) {
      // One before the first fully visible row, so that a step down lands on that row. With 500
      // entries skipped and row 510 the first visible one, this gives 9, and one step leads to
      // index 10 of the loaded entries.
      current = scroller.viewport$.getValue().rows.completelyVisible.firstIndex - loaded.getSkipped() - 1;
    }
    let steps = Number(amount);
    if (isToTheEnd) steps = entries.length;
    if (amount === ShortcutService.AMOUNT_ONE_PAGE) steps = Math.max(1, scroller.viewport$.getValue().rows.completelyVisible.total);
    // The input can be reached by single steps or pages from the start of the list, but not when
    // extending, jumping to an end or while earlier entries are not loaded. From index 0, one step
    // up gives -1 in the first case and 0 in the others.
    const lowest = extend || isToTheEnd || loaded.getSkipped() > 0 ? 0 : -1;
    // In an empty list the upper limit is -1, so each key leads to the input.
    const next = Math.min(Math.max(current + Number(direction) * steps, lowest), entries.length - 1);

    const { id: listId } = list;
    if (next === -1) {
      findAddInput().trigger('focus');
      selection.resetSelection({ listId });
      return;
    }
    const entry = entries[next];
    if (!entry) return;
    findAddInput().trigger('blur');
    selectEntry(listId, entry.uuid);
  }

  async function selectFarEnd(direction: number, { id: listId }: List) {
    // With a page size of 250 and a total of 1000, this skips 750 entries and the request asks for
    // 251.
    const skip = direction < 0 ? 0 : Math.max(0, loaded.total$.getValue() - pageSize);
    // request one more entry than there should be, so that the response reaches the end
    await loadPage(pageSize + 1, skip);
    const entry = entries$.getValue().at(direction < 0 ? 0 : -1);
    // The list may have gone away during the request. The selection changes after an await, so it
    // needs its own digest.
    if (entry && !isDestroyed()) inDigest(scope, () => selectEntry(listId, entry.uuid));
  }

  // Does nothing if the entry has no row, for example because it belongs to no group.
  function scrollToEntry(uuid: Uuid) {
    const row = rows$.getValue().find(({ key }) => key === uuid);
    if (row)
      element
        .find('.tavrin-grouped-list-entries__scroll-container')
        .scrollTop(scroller.getScrollTopForRow({ rowIndex: row.index, minimalMovement: true }));
  }

  function selectEntry(listId: number, uuid: Uuid) {
    selection.replaceSelection({ listId, selectedUuids: [uuid] });
    scrollToEntry(uuid);
  }

  const hasShortcuts = !$injector.get('tavrinIsOnMobile') && isWanted;
  // Null switches the selection focus off: on mobile, if the host does not want shortcuts, or
  // unless exactly one list is shown.
  const onlyListId$ = computed(scope, [lists$], (lists) => (hasShortcuts && lists.length === 1 ? lists[0].id : null));
  /** If the keys do not move the selection, the cards stay links that can be reached one by one with Tab. */
  const selectionFocus$ = computed(scope, [onlyListId$], (listId): SelectionFocus | null =>
    listId === null
      ? null
      : {
          getCursor() {
            // with "select all" active, the selected UUIDs are the exceptions
            if (selection.getSelectAllFlag({ listId })) return undefined;
            return selection.getSelectedListEntryUuids({ listId }).at(-1);
          },
          isSelected: (listEntryUuid) => selection.isListEntrySelected({ listId, listEntryUuid, isDeprecated: false }),
          locate(uuid) {
            const rows = rows$.getValue();
            const index = rows.findIndex(({ key }) => key === uuid);
            // The index counts all rows, including those without an entry. For such a row, or a
            // position outside the rows, keyAt gives undefined.
            return index === -1 ? undefined : { index, keyAt: (position) => rows[position]?.uuid };
          },
          select: (uuid) => selectEntry(listId, uuid),
          onChange: selection.onChange,
          onItemsChange: rows$.onChange,
        },
  );

  // Reads lists, rows and selection when the key is pressed, so the handler can stay registered
  // while they change.
  function onShortcut({ shortcutAction, event }: { shortcutAction: ShortcutAction; event: Event }) {
    const lists = lists$.getValue();
    if (lists.length !== 1) return;
    const [list] = lists;
    if (shortcutAction.type === 'SELECT') select(shortcutAction, event, list);
    if (shortcutAction.type === 'REORDER') {
      void reorderWithKeyboard({
        $injector,
        list,
        orderBy: sources$.getValue()[0]?.orderBy,
        rows: rows$.getValue(),
        selectedUuids: selection.getSelectedListEntryUuids({ listId: list.id }),
        direction: Number(shortcutAction.direction),
        event,
      });
    }
  }

  return { hasShortcuts, selectionFocus$, onShortcut };
}
