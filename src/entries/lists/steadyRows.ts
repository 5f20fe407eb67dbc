import { debounce, noop } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/scopeEnd';
import type { EntryRow } from './rows';

/** Time in milliseconds in which new rows are drawn and measured. */
const drawingTime = 300;
/** After this time in milliseconds, a pointer that rests is not about to click. */
const restTime = 5000;

interface Options {
  scope: angular.IScope;
  rows$: ReadOnlyObservableValue<EntryRow[]>;
  rowHeight: number;
  getUserId(): number | undefined;
  findPane(): HTMLElement | undefined;
}

/** Returns the number of rows that somebody else has added in front of others, in one place. */
export function countAddedByOthers(rows: readonly EntryRow[], last: readonly EntryRow[], userId: number | undefined): number {
  const count = rows.length - last.length;
  const first = rows.findIndex(({ key }, index) => key !== last[index]?.key);
  if (count <= 0 || first >= last.length || rows[first + count]?.key !== last[first].key) return 0;
  const creator = rows[first].listEntry?.created_by;
  return creator && creator !== userId ? count : 0;
}

/**
 * Rows stay in their places on the screen while others add entries above them, so that a click does not hit the next row. At the top of the list,
 * this is only done below the pointer: the new entries appear when it leaves or rests.
 */
export function keepRowsSteady({ scope, rows$, rowHeight, getUserId, findPane }: Options) {
  /** How far the list was scrolled although it was at the top. */
  let hidden = 0;
  let stopFollowing = noop;

  function follow(pane: HTMLElement, added: number) {
    stopFollowing();
    const canvas = pane.firstElementChild as HTMLElement;
    const { top } = pane.getBoundingClientRect();
    const shown = [...pane.querySelectorAll('[role="row"][selection-key]')].map((row) => ({ row, place: row.getBoundingClientRect() }));
    const seen = shown.filter(({ place }) => place.bottom > top).sort((one, other) => one.place.top - other.place.top)[0];
    const key = seen?.row.getAttribute('selection-key');
    if (!key) return;
    /** The position in the list, regardless of scrolling. */
    const measure = () => {
      const row = pane.querySelector(`[selection-key="${CSS.escape(key)}"]`);
      return row ? row.getBoundingClientRect().top + pane.scrollTop : undefined;
    };
    let position = measure()!;
    let unseen = added * rowHeight;
    const isAtTop = pane.scrollTop <= hidden;

    function adjust() {
      // many new rows may have pushed it out of the drawn ones, which is corrected once
      const present = measure() ?? position + unseen;
      unseen = 0;
      const distance = present - position;
      if (Math.abs(distance) < 0.5) return;
      position = present;
      if (isAtTop) hidden += distance;
      const wanted = pane.scrollTop + distance;
      pane.scrollTop = wanted;
      // a short list has nothing to scroll
      const missing = wanted - pane.scrollTop;
      if (missing < 1) return;
      canvas.style.marginBottom = `${(Number.parseFloat(canvas.style.marginBottom) || 0) + missing}px`;
      pane.scrollTop = wanted;
    }
    const drawn = new MutationObserver(adjust);
    drawn.observe(pane, { subtree: true, childList: true, attributeFilter: ['style', 'selection-key'] });
    stopFollowing = () => {
      if (drawn.takeRecords().length > 0) adjust();
      drawn.disconnect();
    };
    setTimeout(stopFollowing, drawingTime);

    if (!isAtTop) return;
    const pointer = new AbortController();
    const show = () => {
      pointer.abort();
      canvas.style.marginBottom = '';
      if (pane.scrollTop <= hidden) pane.scrollTop = 0;
      hidden = 0;
    };
    const showAtRest = debounce(show, restTime);
    showAtRest();
    pane.addEventListener('pointermove', showAtRest, { signal: pointer.signal });
    pane.addEventListener('pointerleave', showAtRest.flush, { signal: pointer.signal });
  }

  onScopeEnd(
    scope,
    rows$.onChange((rows, last = []) => {
      const added = countAddedByOthers(rows, last, getUserId());
      const pane = added > 0 && findPane();
      if (pane && (pane.scrollTop > 0 || pane.matches(':hover'))) follow(pane, added);
    }),
  );
}
