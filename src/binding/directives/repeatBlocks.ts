import { partition } from 'lodash-es';
import type { ObservableValue as Observable } from '../contracts';
import { ObservableValue } from '../observableValue';
import { appendEndMarker, blockOf, type Clone } from './blocks';
import { undoDragging } from './dragged';
import { makeLateOrder } from './lateOrder';
import { Place } from './place';
import type { RepeatExpression, TrackedItem } from './repeatExpression';

interface Block {
  scope: angular.IScope;
  clone: Clone;
  place: Place;
  item$: Observable<unknown>;
  /** Only if the template names the key. */
  key$?: Observable<unknown>;
}

/**
 * Finds the blocks that can stay in place, so that as few as possible have to move. This is the longest increasing subsequence of the
 * old positions. -1 is a new block. The block at `fixed` always stays, because moving it would remove its focus.
 */
export function findStaying(oldPositions: number[], fixed = -1): Set<number> {
  const fixedPosition = oldPositions[fixed];
  const fits = (position: number, index: number) =>
    position !== -1 && (fixedPosition === undefined || index === fixed || index < fixed === position < fixedPosition);

  // ends[n] is the index at which the best sequence of n + 1 positions ends. before[i] is the index before i in its sequence.
  const ends: number[] = [];
  const before: number[] = [];
  oldPositions.forEach((position, index) => {
    if (!fits(position, index)) return;
    let low = 0;
    let high = ends.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (oldPositions[ends[middle]] < position) low = middle + 1;
      else high = middle;
    }
    before[index] = low > 0 ? ends[low - 1] : -1;
    ends[low] = index;
  });

  const staying = new Set<number>();
  for (let index = ends.at(-1) ?? -1; index !== -1; index = before[index]) staying.add(index);
  return staying;
}

/** Whether no block has to move. */
function isGrowing(oldPositions: number[]): boolean {
  let last = -1;
  for (const position of oldPositions) {
    if (position === -1) continue;
    if (position < last) return false;
    last = position;
  }
  return true;
}

interface Services {
  $animate: angular.animate.IAnimateService;
  $compile: angular.ICompileService;
}

interface Options {
  directive: string;
  expression: string;
  names: RepeatExpression;
  anchor: JQLite;
  transclude: angular.ITranscludeFunction;
  /**
   * Reuses the blocks of removed rows for new ones, with their scopes, unless the element has the attribute `tav-no-recycle`. They
   * are moved later: see `lateOrder.ts`.
   */
  recycles?: boolean;
}

/** Keeps one block for each item. The elements and scopes of remaining rows are reused, and only rows with a new position are moved. */
export function makeRepeatBlocks({ $animate, $compile }: Services, options: Options) {
  const { directive, expression, names, anchor, transclude, recycles } = options;
  let blocks = new Map<string, Block>();
  const lateOrder = recycles ? makeLateOrder(findStaying) : undefined;

  /** Puts the item on the block's scope, under the names that the template gives it. */
  function fillScope(scope: angular.IScope, { key, value }: TrackedItem, place: Place) {
    const item$ = ObservableValue(value);
    const key$ = names.key ? ObservableValue<unknown>(key) : undefined;
    Object.assign(scope, { [names.item]: item$, ...(names.key && { [names.key]: key$ }), $$place: place });
    return { item$, key$ };
  }

  /** Sets the record even if it is the same object, because its owner may have changed it in place. */
  function update({ item$, key$ }: Block, { key, value }: TrackedItem) {
    // if the item is itself an observable, the scope contains it directly
    if (item$ !== value) item$.setValue(value);
    key$?.setValue(key);
  }

  function remove({ clone, scope }: Block) {
    // portal hosts in the block must release their content before its elements are removed
    scope.$destroy();
    $animate.leave(blockOf(clone));
  }

  function findFocused(next: (Block | undefined)[]): number {
    const parent = anchor[0].parentNode;
    let focused = document.activeElement;
    if (!parent || focused === parent || !parent.contains(focused)) return -1;
    while (focused && focused.parentNode !== parent) focused = focused.parentElement;
    return next.findIndex((block) => block && blockOf(block.clone).index(focused!) !== -1);
  }

  return {
    elementOf(id: string): HTMLElement | undefined {
      return blocks
        .get(id)
        ?.clone.get()
        .find((node: Node) => node.nodeType === Node.ELEMENT_NODE);
    },

    render(items: TrackedItem[]) {
      undoDragging(anchor[0].parentNode);
      const kept = items.map(({ id }) => blocks.get(id));
      const ids = new Set(items.map(({ id }) => id));
      const gone = [...blocks].filter(([id]) => !ids.has(id)).map(([, block]) => block);
      const [used, spare] = partition(
        gone,
        ({ clone }) => recycles && clone[0] instanceof Element && clone[0].hasAttribute('tav-no-recycle'),
      );
      // keep their order, so that none has to move if all rows are replaced
      const recycled = recycles ? spare.splice(0, kept.filter((block) => !block).length) : [];
      const isRecycling = recycled.length > 0;
      for (let index = 0; index < kept.length && recycled.length > 0; index += 1) kept[index] ??= recycled.shift();
      for (const block of [...spare, ...used]) remove(block);

      const oldPositions = kept.map((block) => block?.place.getIndex() ?? -1);
      const isInOrder = isGrowing(oldPositions);
      const movesLate = lateOrder?.isAllowed() && (lateOrder.isPending() || (isRecycling && !isInOrder));
      const staying = isInOrder || movesLate ? undefined : findStaying(oldPositions, findFocused(kept));
      const stayed = movesLate ? items.findIndex(({ id }) => blocks.has(id)) : -1;

      let cursor: JQLite | HTMLElement = anchor;
      const next = new Map<string, Block>();
      items.forEach((item, index) => {
        let block = kept[index];
        if (block) {
          if (staying && !staying.has(index)) (cursor instanceof Node ? cursor : anchor[0]).after(...blockOf(block.clone).get());
          block.place.set(index, items.length);
          update(block, item);
        } else {
          transclude((clone, scope) => {
            appendEndMarker($compile, clone!, directive, expression);
            const place = new Place(index, items.length);
            block = { scope: scope!, clone: clone!, place, ...fillScope(scope!, item, place) };
            $animate.enter(clone!, undefined as never, cursor as JQLite);
          });
        }
        next.set(item.id, block!);
        cursor = block!.clone[block!.clone.length - 1];
      });
      blocks = next;
      if (movesLate) lateOrder!.show({ start: anchor[0], rows: [...next.values()].map(({ clone }) => clone), stayed });
    },
  };
}
