import { inDigest } from '../../binding/digest';

/** The cards of one cell. */
export interface CardUpdates {
  /** Must be called in a digest. Links cards for the waiting rows, and returns whether these are the first cards of the cell. */
  fill(): boolean;
  /** Puts the linked cards into their rows. */
  place(): void;
  /** Reads the sizes. The returned function applies them to the page. */
  measure(): (() => void) | undefined;
}

/** Links the cards of all cells in one digest, and measures them in one layout, instead of once for each cell. */
export function makeCellUpdates(scope: angular.IScope) {
  const toFill = new Set<CardUpdates>();
  const toMeasure = new Set<CardUpdates>();
  let isFillScheduled = false;
  let frame: number | undefined;

  const takeAll = (updates: Set<CardUpdates>) => {
    const all = [...updates];
    updates.clear();
    return all;
  };

  function measure() {
    if (frame !== undefined) cancelAnimationFrame(frame);
    frame = undefined;
    const cells = takeAll(toMeasure);
    for (const cell of cells) cell.place();
    for (const takeOver of cells.map((cell) => cell.measure())) takeOver?.();
  }

  function fill() {
    isFillScheduled = false;
    let hasFirstCards = false;
    inDigest(scope, () => {
      for (const cell of takeAll(toFill)) if (cell.fill()) hasFirstCards = true;
    });
    // Show the first cards of an empty column in this frame.
    if (hasFirstCards) measure();
  }

  return {
    /** Fills rows later. They are rendered outside the digest, and all rows of a pass share the next one. */
    fillSoon(cell: CardUpdates) {
      toFill.add(cell);
      if (isFillScheduled) return;
      isFillScheduled = true;
      queueMicrotask(fill);
    },
    measureSoon(cell: CardUpdates) {
      toMeasure.add(cell);
      frame ??= requestAnimationFrame(measure);
    },
    measure,
    forget(cell: CardUpdates) {
      toFill.delete(cell);
      toMeasure.delete(cell);
    },
  };
}
