import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { onScopeEnd } from '../../binding/screen';
import { isTextField } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { FilterTree, ListEntry } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { DialogHandle, ShortcutAction } from '../../ui/contracts';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  listId: number;
  rootEntry$: Observable<ListEntry | null>;
  filterTree$: Observable<FilterTree | null>;
  getNeighbour(direction: number): ListEntry | null;
  getExportDialog(): PromiseLike<DialogHandle>;
}

/** Handles the keyboard on the outline page while no block is edited. Most keys apply to the selected blocks. */
export function followShortcuts({ $injector, scope, listId, rootEntry$, filterTree$, getNeighbour, getExportDialog }: Options) {
  const entries = $injector.get('QuilloryEntriesService');
  const pages = $injector.get('QuilloryPageService');
  const { move } = $injector.get('OutlineService');
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const { getDepth, getParentUuids, connectedListEntries$ } = entries;
  const getSelectedUuids = () => selection.getSelectedListEntryUuids({ listId });

  /** Returns the topmost selected blocks in outline order. Their descendants move with them. */
  function getTopmostSelected() {
    const selected = new Set(getSelectedUuids());
    return connectedListEntries$
      .getValue()
      .filter((entry) => selected.has(entry.uuid) && !getParentUuids(entry).some((uuid) => selected.has(uuid)));
  }

  function selectAll() {
    const root = rootEntry$.getValue();
    const own = root && !entries.isListEntryAPage(root) ? [root.uuid] : [];
    const selectedUuids = root ? [...own, ...entries.getDescendentUuids(root)] : entries.pages$.getValue().map(({ uuid }) => uuid);
    selection.resetSelection({ listId });
    selection.replaceSelection({ listId, selectedUuids });
  }

  async function deprecateSelectedListEntries() {
    const [filterTree, listEntryUuids] = [filterTree$.getValue(), getSelectedUuids()];
    // Both would also delete blocks that the user does not see.
    if (filterTree && !isFilterEmpty(filterTree)) return console.warn('Unexpected filter.', filterTree);
    if (selection.getSelectAllFlag({ listId })) return console.warn('Unexpected selectAll flag.');
    if (listEntryUuids.length === 0) return;
    await pages.deprecateListEntries({ listId, listEntryUuids });
    $injector.get('utils').clearTextSelection();
    selection.resetSelection({ listId });
  }

  /** Moves the last block first, and each right after the same anchor, so that they keep their order. */
  async function changeDepth(amount: number) {
    const [connected, moved] = [connectedListEntries$.getValue(), getTopmostSelected()];
    const anchor: ListEntry | undefined = connected[connected.indexOf(moved[0]) - 1];
    if (!anchor) return;
    const moves = moved
      .map((listEntry) => ({ listEntry, anchor, targetDepth: getDepth(listEntry) + amount }))
      .filter(({ targetDepth }) => targetDepth >= 1 && targetDepth <= getDepth(anchor) + 1);
    if (moves.length === 0) return;
    await $injector.get('TavrinStore').runInTransaction(async ({ transactionId }) => {
      for (const place of moves.toReversed()) await move({ ...place, transactionId });
    });
  }

  /** Moves the sibling next to the selection to its other side. */
  async function moveSelection(direction: 'up' | 'down' | undefined) {
    const rootUuid = rootEntry$.getValue()?.uuid ?? '';
    const moved = getTopmostSelected().filter((entry) => getParentUuids(entry).includes(rootUuid));
    if (moved.length === 0) return;
    const getParent = (entry: ListEntry) => entries.find(getParentUuids(entry).at(-1));
    // Use the order on the screen, because the parent's list of children may not be updated yet after another move.
    function getSibling(entry: ListEntry, step: number): ListEntry | undefined {
      const parentUuid = getParentUuids(entry).at(-1);
      const siblings = connectedListEntries$.getValue().filter((other) => getParentUuids(other).at(-1) === parentUuid);
      return siblings[siblings.indexOf(entry) + step];
    }
    const [first, last] = [moved[0], moved[moved.length - 1]];
    const [listEntry, anchor] =
      direction === 'up' ? [getSibling(first, -1), last] : [getSibling(last, 1), getSibling(first, -1) ?? getParent(first)];
    if (listEntry && anchor) await move({ listEntry, anchor, targetDepth: getDepth(listEntry) });
  }

  const actions: Record<string, (action: ShortcutAction) => unknown> = {
    SELECT_ALL: selectAll,
    SELECT_ALL_DURING_EDIT: selectAll,
    DELETE: deprecateSelectedListEntries,
    TABULATOR: ({ amount }) => changeDepth(Number(amount)),
    MOVE_SELECTED_ENTRIES: (action) => moveSelection(action.move),
    PRINT: async () => ignoreCancel((await getExportDialog()).open()),
    PAGE_NAVIGATION({ direction }) {
      const entry = getNeighbour(Number(direction));
      if (entry) pages.openPage(entry);
    },
  };

  const matcher = $injector.get('TavrinShortcutLogic')(
    'tavrin-outline-view',
    () => 'outlineViewShortcutScope',
    () => true,
    (action, event) => {
      const { type } = action;
      const { mayDelete, mayEdit } = $injector.get('QuilloryCurrentNotebookService');
      if (!mayEdit() || (type === 'DELETE' && !mayDelete())) return;
      if (isTextField(event.target as Element) && type !== 'SELECT_ALL_DURING_EDIT') return;
      // If no blocks are selected, Tab moves the focus. Otherwise keyboard users could not reach the buttons of the page.
      if (type === 'TABULATOR' && (getSelectedUuids().length === 0 || !rootEntry$.getValue())) return;
      if (type !== 'PAGE_NAVIGATION') event.preventDefault();
      // The store reports a failure.
      Promise.resolve(actions[type]?.(action)).catch(console.warn);
      scope.$applyAsync();
    },
  );
  matcher.requestExclusiveKeyAccess();
  document.addEventListener('keydown', matcher.handleKey);
  onScopeEnd(scope, () => document.removeEventListener('keydown', matcher.handleKey), matcher.releaseExclusiveKeyAccess);

  return { deprecateSelectedListEntries };
}
