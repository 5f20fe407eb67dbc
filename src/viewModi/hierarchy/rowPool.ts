import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { ListEntry, Uuid } from '../../shared/records';
import type { Wrapper } from '../../ui/contracts';

/**
 * The number of rows kept unchanged outside the page, for folding. Older ones are reused for other entries, which takes a fifth of the
 * time.
 */
const KEPT_ROWS = 30;
/** The oldest rows beyond this number are destroyed, so that memory does not grow with the list. */
const MAX_PARKED_ROWS = 100;

interface Row {
  element: Wrapper;
  scope: angular.IScope;
  listEntry$: Observable<ListEntry>;
  /** True once the user has touched the row. It may have an open menu or a running operation for its entry, so it is not reused. */
  isUsed: boolean;
  /** True if the row was scrolled out of view and not folded away. It is reused for the next entry that needs a row. */
  isSpare?: boolean;
}

export type RowPool = ReturnType<typeof makeRowPool>;

/** Holds one row for each entry. The tree and the unconnected entries share them, because a row can be dragged from one to the other. */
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

  /** Draws refilled rows before they are painted, and nothing else, since the scroller requests rows outside the digest. */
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

  /** Reuses the row that was removed from the page first. */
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
    /** Redraws entries that were completed in place. */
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
    /** Shows an entry without a row in a row that scrolls out of view. Returns false if that row must not be reused. */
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
