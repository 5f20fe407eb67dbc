import type { ObservableValue as Observable, Wrapper } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { ListEntry, Uuid } from '../../shared/records';

/** Rows kept outside the page as they are, for folding. Older ones serve other entries: filling a card costs a fifth of making one. */
const KEPT_ROWS = 30;
/** Beyond this the oldest are destroyed, so that memory does not grow with the list. */
const MAX_PARKED_ROWS = 100;

interface Row {
  element: Wrapper;
  scope: angular.IScope;
  listEntry$: Observable<ListEntry>;
  /** The user has touched it: it may have a menu open, or work running, that is about its entry. */
  isUsed: boolean;
  /** It was pushed out of the view, and not folded away: it serves the next entry that needs a row. */
  isSpare?: boolean;
}

export type RowPool = ReturnType<typeof makeRowPool>;

/** One row per entry, shared by the tree and the unconnected entries, because a dragged row moves from one to the other. */
export function makeRowPool($injector: Injector, viewScope: angular.IScope) {
  const linkRow = $injector.get('$compile')(
    '<div class="tavrin-badge-with-subentries tavrin-hierarchy-view-item" role="treeitem"><div tavrin-hierarchy-view-row swipeable></div></div>',
  );
  const badgeEvents = $injector.get('TavrinBadgeEvents');
  const rows = new Map<Uuid, Row>();
  const parked = new Set<Uuid>();
  let filled: Row[] = [];
  const uuidOf = (element: Element) => element.getAttribute('selection-key') ?? '';

  function create(entry: ListEntry): Row {
    const scope = viewScope.$new();
    const { listEntry$ } = expose(scope, { listEntry$: ObservableValue(entry) });
    const element = linkRow(scope, (clone) => clone?.attr('selection-key', entry.uuid));
    // The scroller asks for rows outside the digest.
    scope.$evalAsync();
    return { element: jQuery(element[0]), scope, listEntry$, isUsed: false };
  }

  function show(row: Row, entry: ListEntry) {
    row.listEntry$.setValue(entry);
    row.scope.$broadcast(badgeEvents.rerender, entry);
    filled.push(row);
  }

  /** Draws the filled rows before they are painted, and nothing else: the scroller asks for rows outside the digest. */
  function drawFilled() {
    const rowsToDraw = filled;
    filled = [];
    if (viewScope.$root.$$phase) return;
    for (const { scope } of rowsToDraw) scope.$digest();
  }

  function fill(uuid: Uuid, entry: ListEntry): Row | undefined {
    const row = rows.get(uuid);
    if (!row) return undefined;
    rows.delete(uuid);
    parked.delete(uuid);
    rows.set(entry.uuid, row);
    row.element.attr('selection-key', entry.uuid);
    show(row, entry);
    return row;
  }

  /** The row that left the page first, now for another entry. */
  function reuse(entry: ListEntry): Row | undefined {
    const areMany = parked.size > KEPT_ROWS;
    const isFree = (row: Row | undefined) => row && !row.isUsed && (areMany || row.isSpare);
    const uuid = [...parked].find((candidate) => isFree(rows.get(candidate)));
    return uuid === undefined ? undefined : fill(uuid, entry);
  }

  function discard(uuid: Uuid) {
    rows.get(uuid)?.scope.$destroy();
    rows.get(uuid)?.element.remove();
    rows.delete(uuid);
    parked.delete(uuid);
  }
  onScopeEnd(viewScope, () => [...rows.keys()].forEach(discard));

  function update(entry: ListEntry) {
    const listEntry$ = rows.get(entry.uuid)?.listEntry$;
    if (listEntry$ && listEntry$.getValue() !== entry) listEntry$.setValue(entry);
  }

  return {
    update,
    /** For entries that have been completed in place. */
    redraw(entries: readonly ListEntry[]) {
      for (const entry of entries) {
        const row = rows.get(entry.uuid);
        if (row?.listEntry$.getValue() === entry) show(row, entry);
      }
      drawFilled();
    },
    uuidOf,
    entryOf: (element: Element) => rows.get(uuidOf(element))?.listEntry$.getValue(),
    take(entry: ListEntry) {
      const row = rows.get(entry.uuid) ?? reuse(entry) ?? create(entry);
      rows.set(entry.uuid, row);
      parked.delete(entry.uuid);
      update(entry);
      return row.element;
    },
    /** Shows an entry without a row of its own in a row that scrolls out of view. False when that row must stay as it is. */
    refill(element: Element, entry: ListEntry) {
      const uuid = uuidOf(element);
      return !rows.has(entry.uuid) && rows.get(uuid)?.isUsed === false && fill(uuid, entry) !== undefined;
    },
    drawFilled,
    markAsUsed(element: Element) {
      const row = rows.get(uuidOf(element));
      if (row) row.isUsed = true;
    },
    park(element: Element, isSpare: boolean) {
      element.remove();
      const uuid = uuidOf(element);
      parked.add(uuid);
      Object.assign(rows.get(uuid) ?? {}, { isSpare });
      if (parked.size > MAX_PARKED_ROWS) discard([...parked][0]);
    },
    discardRowsIn(container: Element) {
      for (const [uuid, { element }] of rows) if (container.contains(element[0])) discard(uuid);
    },
  };
}
