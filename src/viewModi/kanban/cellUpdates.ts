import { inDigest } from '../../binding/digest';

/** The cards of one cell. */
export interface CardUpdates {
  /** Inside a digest: links cards for the rows that wait for them. Returns whether these are the cell's first ones. */
  fill(): boolean;
  /** Puts the linked cards into their rows. */
  place(): void;
  /** Reads the sizes, and returns what then takes them over and changes the page. */
  measure(): (() => void) | undefined;
}

/** The cells of a board take their cards in one digest and their sizes in one layout, not in one for each cell. */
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
    // An empty column shows its cards in this very frame.
    if (hasFirstCards) measure();
  }

  return {
    /** Rows are rendered outside the digest, and all of one pass share the next one. */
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
