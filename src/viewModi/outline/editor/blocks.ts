/*
 * Works out the rows of an outline from its root, the tree of entries, the collapsed blocks and
 * the filter, and moves blocks to another depth. The rows are computed again when one of these
 * changes. Neighbours and the check for indenting are read from the rows, while the moves take
 * parents and siblings from the tree. The collapsed blocks live in the observable of the caller,
 * which therefore sees every change to them.
 */
import { difference, union } from 'lodash-es';
import type { ReadOnlyObservableValue as Observable, ObservableValue as Writable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, onScopeEnd } from '../../../binding/screen';
import type { Injector } from '../../../framework/injectables';
import type { FilterTree, ListEntry, Uuid } from '../../../shared/records';
import { isFilterEmpty } from '../../../shared/utils/filters/filterTrees';
import { indexOfUuid } from '../../entryData/tree';
import type { InTransaction } from '../contracts';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  rootEntryUuid$: Observable<Uuid | null | undefined>;
  filterTree$: Observable<FilterTree | null | undefined>;
  collapsedEntryUuids$: Writable<Uuid[]>;
}

export type Blocks = ReturnType<typeof makeBlocks>;

/** Determines which blocks an editor shows and which are collapsed, and changes their depth. */
export function makeBlocks({ $injector, scope, rootEntryUuid$, filterTree$, collapsedEntryUuids$ }: Options) {
  const entries = $injector.get('QuilloryEntriesService');
  const TavrinStore = $injector.get('TavrinStore');
  const { getDepth, connectedListEntries$ } = entries;
  const hasChildren = (entry: ListEntry | undefined) => Boolean(entry && entries.getDescendentUuids(entry).length > 0);

  /* ----------------------------------------------------------------------- collapsing */

  collapsedEntryUuids$.setValue(collapsedEntryUuids$.getValue().filter((uuid) => hasChildren(entries.find(uuid))));
  const collapsed$ = computed(scope, [collapsedEntryUuids$], (uuids) => new Set(uuids));
  const isListEntryCollapsed = (uuid: Uuid) => collapsed$.getValue().has(uuid);
  function setCollapsed(uuids: readonly Uuid[], shouldCollapse: boolean) {
    // Writes only if at least one block changes its state, so that the rows are not computed for
    // nothing. An empty list ends here too, which is how collapsing a block without children does
    // nothing.
    if (uuids.every((uuid) => isListEntryCollapsed(uuid) === shouldCollapse)) return;
    // Both functions return a new array and leave the state of the other blocks as it was.
    collapsedEntryUuids$.setValue((shouldCollapse ? union : difference)(collapsedEntryUuids$.getValue(), uuids));
  }
  const collapseListEntry = (uuid: Uuid) => setCollapsed(hasChildren(entries.find(uuid)) ? [uuid] : [], true);
  const openCollapsedListEntry = (uuid: Uuid) => setCollapsed([uuid], false);

  /* ------------------------------------------------------------------- visible blocks */

  const rootEntry$ = computed(scope, [rootEntryUuid$, connectedListEntries$], (uuid) => entries.find(uuid) ?? null);
  /** The block that was edited last. It stays visible even if it does not match the filter, because a new block is empty at first. */
  const keptUuid$ = ObservableValue<Uuid | null>(null);
  // With another filter, the block that was edited last has to match like the others.
  onScopeEnd(
    scope,
    filterTree$.onChange(() => keptUuid$.setValue(null)),
  );
  const hasFilter = () => !isFilterEmpty(filterTree$.getValue() ?? {});

  // The matches serve only as a set of uuids, so the rows keep their order in the outline. The
  // ancestors of a match are not added here.
  function applyFilter(listEntries: ListEntry[], listId: number) {
    const matches = TavrinStore.entries({ listId }).applyFilterSync({
      listEntries,
      filter: filterTree$.getValue() ?? null,
      listElements: entries.listElements$.getValue(),
      elementcategories: Object.values(TavrinStore.getEcMap()),
      currentUser: $injector.get('AuthenticationService').currentUser,
    });
    const kept = new Set([keptUuid$.getValue(), ...matches.map(({ uuid }) => uuid)]);
    return listEntries.filter(({ uuid }) => kept.has(uuid));
  }

  // The connected entries are listed so that their changes trigger a new computation. The function
  // itself reads them through the service.
  const visibleListEntries$ = computed(
    scope,
    [rootEntryUuid$, connectedListEntries$, collapsed$, filterTree$, keptUuid$],
    (rootUuid, _connected, collapsed) => {
      const root = entries.find(rootUuid);
      if (!root) return [];
      // A page has no row and never hides its blocks. Collapsed ancestors of a root block don't hide anything either.
      const firstDepth = Math.max(getDepth(root), 1);
      // The ancestors are ordered from the top down, so an index is the depth of that ancestor.
      // For a root block of depth 2, the ancestors at 0 and 1 are skipped, but the collapsed root
      // still hides what is below it. For a page of depth 0 the count starts at 1, which skips the
      // page.
      const isHidden = (entry: ListEntry) =>
        entries.getParentUuids(entry).some((uuid, depth) => depth >= firstDepth && collapsed.has(uuid));
      const all = entries.findAll(entries.getDescendentUuids(root));
      const below = collapsed.size > 0 ? all.filter((entry) => !isHidden(entry)) : all;
      const rows = entries.isListEntryAPage(root) ? below : [root, ...below];
      // The filter runs last, on the rows that are left. A match inside a collapsed block
      // therefore stays hidden.
      return hasFilter() ? applyFilter(rows, root.listId) : rows;
    },
  );
  const indexOf = (uuid: Uuid | undefined) => indexOfUuid(visibleListEntries$.getValue(), uuid);
  // Returns undefined if the block has no row, and also beyond both ends: a step of -1 from the
  // first row reads index -1, which is empty.
  function getNeighbour(uuid: Uuid, step: number): ListEntry | undefined {
    const index = indexOf(uuid);
    return index < 0 ? undefined : visibleListEntries$.getValue()[index + step];
  }
  const isRoot = ({ uuid }: Pick<ListEntry, 'uuid'>) => uuid === rootEntryUuid$.getValue();
  function getRootDepth() {
    const root = rootEntry$.getValue();
    return root ? getDepth(root) : 0;
  }

  /* ---------------------------------------------------------------------------- depth */

  type OfEntry = { listEntry: ListEntry } & InTransaction;

  // These follow the lists of children, and not the rows: right after a colleague has added a block above, the paths of some rows are old.
  const findParent = (entry: ListEntry) => entries.find(entries.getParentUuids(entry).at(-1));

  /** Moves the block to the end of the nearest one above it that has the same depth. */
  async function increaseDepthOfConnectedListEntry({ listEntry, transactionId }: OfEntry) {
    const siblings = entries.findAll([findParent(listEntry)?.uuid ?? '']).flatMap(entries.getChildUuids);
    // Picks the nearest earlier sibling that has a row. If B is filtered out of A, B, C, then C
    // moves into A. A first child has no earlier sibling and stays. The Math.max covers a block
    // that is not in the list: with -1 the slice would offer all siblings but the last.
    const newParent = entries.find(siblings.slice(0, Math.max(siblings.indexOf(listEntry.uuid), 0)).findLast((uuid) => indexOf(uuid) >= 0));
    if (!newParent) return;
    // Otherwise the block would disappear in its new, collapsed parent.
    openCollapsedListEntry(newParent.uuid);
    // The last child is the anchor, so the block lands behind it. In a parent without children,
    // the parent is the anchor, and the target depth makes the block its child.
    const anchor = entries.findAll(entries.getChildUuids(newParent)).at(-1) ?? newParent;
    await $injector.get('OutlineService').move({ listEntry, anchor, targetDepth: getDepth(newParent) + 1, transactionId });
  }

  /** Moves the block below its parent. */
  async function decreaseDepthOfConnectedListEntry({ listEntry, transactionId }: OfEntry) {
    const anchor = findParent(listEntry);
    // Children of the root stay, since one level up they would leave the shown branch. With a root
    // of depth 2, a parent at 2 stops the move, and a parent at 3 lets the block go to depth 3.
    if (!anchor || getDepth(anchor) <= getRootDepth()) return;
    await $injector.get('OutlineService').move({ listEntry, anchor, targetDepth: getDepth(anchor), transactionId });
  }

  return {
    rootEntry$,
    visibleListEntries$,
    collapsed$,
    keptUuid$,
    hasFilter,
    hasChildren,
    indexOf,
    getNeighbour,
    isRoot,
    getRootDepth,
    isListEntryCollapsed,
    setCollapsed,
    collapseListEntry,
    openCollapsedListEntry,
    toggleListEntryCollapsed: (uuid: Uuid) => (isListEntryCollapsed(uuid) ? openCollapsedListEntry : collapseListEntry)(uuid),
    collapseChildrenForListEntry(entry: ListEntry) {
      const uuids = entries.getChildUuids(entry).filter((uuid) => hasChildren(entries.find(uuid)));
      // Collapses all these children if at least one is open, and opens them only if all are
      // collapsed. Without such children the list is empty, and nothing changes.
      setCollapsed(uuids, !uuids.every(isListEntryCollapsed));
    },
    increaseDepthOfConnectedListEntry,
    decreaseDepthOfConnectedListEntry,
    isIndentationLeftDisabled: (entry: ListEntry | undefined) => !entry || isRoot(entry),
    isIndentationRightDisabled(entry: ListEntry | undefined) {
      const previous = entry && getNeighbour(entry.uuid, -1);
      // A block that is deeper than the row above cannot go deeper still. At depth 3 below a row
      // of depth 2 it is disabled, at depth 2 below a row of depth 2 or 4 it is not. The first row
      // has nothing above it to move into.
      return !entry || !previous || getDepth(entry) > getDepth(previous);
    },
  };
}
