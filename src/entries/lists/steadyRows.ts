import { debounce } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/scopeEnd';
import type { VirtualScrollerLogic } from '../../ui/contracts';
import type { EntryRow } from './rows';

/** After this time in milliseconds, a pointer that rests is not about to click. */
const restTime = 5000;

interface Options {
  scope: angular.IScope;
  rows$: ReadOnlyObservableValue<EntryRow[]>;
  scroller: VirtualScrollerLogic;
  getUserId(): number | undefined;
  findPane(): HTMLElement | undefined;
}

/** Finds the rows that somebody else has added in front of others, in one place. */
export function findAddedByOthers(rows: readonly EntryRow[], last: readonly EntryRow[], userId: number | undefined) {
  const count = rows.length - last.length;
  const first = rows.findIndex(({ key }, index) => key !== last[index]?.key);
  if (count <= 0 || first >= last.length || rows[first + count]?.key !== last[first].key) return undefined;
  // the first one may be the title of a new group
  const creator = rows[first + count - 1].listEntry?.created_by;
  return creator && creator !== userId ? { first: rows[first].index, count } : undefined;
}

/**
 * Scrolls along when others add entries above the row under the pointer, so that a click does not hit the next row. Without a pointer, the
 * first visible row stays in its place, except at the top of the list.
 */
export function keepRowsSteady({ scope, rows$, scroller, getUserId, findPane }: Options) {
  const topOf = (rowIndex: number) => scroller.getScrollTopForRow({ rowIndex });
  /** How far the list is scrolled although the user is at its top. The new entries appear when the pointer leaves or rests. */
  let hidden = 0;

  const showHidden = debounce((pane: HTMLElement, canvas: HTMLElement) => {
    pane.onpointermove = pane.onpointerleave = null;
    canvas.style.marginBottom = '';
    if (pane.scrollTop <= hidden) pane.scrollTop = 0;
    hidden = 0;
  }, restTime);

  function hideAtTop(pane: HTMLElement, height: number) {
    const canvas = pane.firstElementChild as HTMLElement;
    const waitForRest = () => showHidden(pane, canvas);
    // somebody who goes on adding entries does not prolong the wait
    if (hidden === 0) waitForRest();
    hidden += height;
    // a short list has nothing to scroll
    canvas.style.marginBottom = `${hidden}px`;
    pane.onpointermove = waitForRest;
    pane.onpointerleave = showHidden.flush;
  }

  function onRowsChange(rows: readonly EntryRow[], last: readonly EntryRow[] = []) {
    const added = findAddedByOthers(rows, last, getUserId());
    // the user's own new entry must be in view
    if (!added && rows.length > last.length) showHidden.flush();
    const pane = added && findPane();
    if (!pane) return;
    const hovered = pane.querySelector('[role="row"]:hover');
    const isAtTop = pane.scrollTop <= hidden;
    if (isAtTop && !hovered) return;
    const steady = hovered ? Number(hovered.ariaRowIndex) - 1 : scroller.viewport$.getValue().rows.partiallyVisible.firstIndex;
    if (added.first > steady) return;

    const height = topOf(added.first + added.count) - topOf(added.first);
    if (isAtTop) hideAtTop(pane, height);
    scroller.scrollTop$.setValue(scroller.scrollTop$.getValue() + height);
    // by then, the canvas has its new height
    scope.$evalAsync(() => {
      pane.scrollTop += height;
    });
  }
  onScopeEnd(scope, rows$.onChange(onRowsChange));
}
