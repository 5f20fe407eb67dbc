/*
 * Decides which nodes of the map exist as elements, which of those hold a card, and how each is
 * drawn. A culling pass turns the visible nodes and the viewport into two published sets, asks for
 * the entries of the wanted cards, and runs again once new ones have arrived. Drawing is separate:
 * elements register a callback, which the scene calls whenever something that affects their look
 * has changed, and the callback fetches the current look through `describe`. Measured card heights
 * flow back into the map and trigger a redraw. All subscriptions end with the scope.
 */
import { throttle } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Uuid } from '../../shared/records';
import { absoluteOffsetOf, colorOf, cull, getConnectionPath, LINE_WIDTH, NODE_WIDTH, offsetOf, toCanvas } from './geometry';
import type { MapState } from './mapState';
import type { NodeDrag } from './nodeDrag';
import type { Viewport } from './viewport';

const CULLING_INTERVAL_MS = 100;

export type Scene = ReturnType<typeof followScene>;
/**
 * `describe` returns undefined for a node that has left the tree. The type leaves that case out,
 * so callers must check before they draw.
 */
export type NodeLook = NonNullable<ReturnType<Scene['describe']>>;

/** Determines which nodes are rendered, and how each of them looks. */
export function followScene(
  scope: angular.IScope,
  map: MapState,
  viewport: Viewport,
  drag$: ReadOnlyObservableValue<NodeDrag | undefined>,
) {
  const { tree$, zoom$, heights$, heightOf, minHeight } = map;
  // Lays the offsets of a running drag over the stored ones without changing the layout. When the
  // drag ends, the stored offsets apply again.
  const positions$ = computed(scope, [map.layout.nodePositions$, drag$], (stored, drag) =>
    drag ? { ...stored, ...drag.offsets } : stored,
  );
  const renderedUuids$ = ObservableValue.withOptions<Uuid[]>([], { distinctUntilChanged: true });
  const cardUuids$ = ObservableValue<ReadonlySet<Uuid>>(new Set());
  /** Rendered even if out of view, so that it can be focused while the map is still scrolling to it. */
  const pinnedUuid$ = ObservableValue<Uuid | undefined>(undefined);

  // Shared between the culling pass and the loading of entries, so that a load asks for the cards
  // of the latest pass.
  let wanted: ReadonlySet<Uuid> = new Set();
  // Cards are published before the rendered nodes, so an element that is created for a new UUID
  // already finds out through `describe` whether it has a card.
  function cullNow() {
    const nodes = map.visibleNodes$.getValue();
    const { lines, cards } = cull(nodes.values(), {
      positions: positions$.getValue(),
      viewport: viewport.box$.getValue(),
      center: viewport.center$.getValue(),
      zoom: zoom$.getValue(),
      rootHeight: minHeight,
    });
    // The dragged node must stay even when it leaves the viewport, or its element would vanish
    // under the pointer.
    const kept = [pinnedUuid$.getValue(), drag$.getValue()?.uuid].filter((uuid) => uuid !== undefined);
    const rendered = new Set([...lines, ...kept]);
    wanted = new Set([...cards, ...kept]);
    void map.attempt(bringEntries);
    // A wanted node without a loaded entry gets no card yet. `bringEntries` repeats the pass when
    // entries have come in.
    cardUuids$.setValue(new Set([...wanted].filter(map.entries.find)));
    // Filtering the visible nodes keeps the order of the tree and drops a pinned node that is
    // hidden or gone.
    renderedUuids$.setValue(Array.from(nodes.values(), ({ uuid }) => uuid).filter((uuid) => rendered.has(uuid)));
  }
  // The first change takes effect at once, later ones at most every 100 ms. A drag changes the
  // positions on every pointer event, which is too often for a full pass.
  const cullSoon = throttle(cullNow, CULLING_INTERVAL_MS);
  async function bringEntries() {
    if (await map.entries.showCards(wanted)) inDigest(scope, cullNow);
  }

  const resizeObserver = new ResizeObserver((resized) => {
    const heights = new Map(heights$.getValue());
    for (const { target, contentRect } of resized) {
      const uuid = target.getAttribute('list-entry-uuid');
      // A box without a card has the height that `describe` gave it, so measuring it would turn an
      // estimate into a measurement. An element that is not displayed reports 0 and is skipped as
      // well, which keeps its last known height.
      if (uuid && contentRect.height > 0 && cardUuids$.getValue().has(uuid)) heights.set(uuid, contentRect.height);
    }
    heights$.setValue(heights);
  });
  onScopeEnd(
    scope,
    ObservableValue.stream([map.visibleNodes$, viewport.center$, pinnedUuid$], cullNow),
    ObservableValue.onChange([positions$, viewport.box$], cullSoon),
    cullSoon.cancel,
    () => resizeObserver.disconnect(),
  );

  // Reads the current values on each call and keeps nothing, so the result is valid only for the
  // moment of drawing.
  function describe(uuid: Uuid) {
    const node = tree$.getValue().get(uuid);
    if (!node) return undefined;
    const [positions, zoom, drag] = [positions$.getValue(), zoom$.getValue(), drag$.getValue()];
    const absolute = absoluteOffsetOf(positions, node);
    const parentUuid = node.ancestors.at(-1);
    // Zoomed out, all cards have the same height.
    const height = zoom === 1 ? heightOf(uuid) : minHeight;
    const parentHeight = zoom === 1 && parentUuid ? heightOf(parentUuid) : minHeight;
    const hasCard = cardUuids$.getValue().has(uuid);
    return {
      ...toCanvas(absolute, viewport.center$.getValue(), zoom),
      width: NODE_WIDTH * zoom,
      // Without a card, the box still holds the line where the card would be.
      minHeight: (hasCard ? minHeight : height) * zoom,
      hasCard,
      color: colorOf(map.layout.branchColors$.getValue(), node),
      lineWidth: Math.round(LINE_WIDTH * zoom),
      path: getConnectionPath({
        offset: offsetOf(positions, uuid),
        heightDifference: parentHeight - height,
        isTopLevel: !parentUuid,
        zoom,
      }),
      isOnRight: absolute.x > 0,
      depth: node.ancestors.length,
      childCount: node.children.length,
      isCollapsed: map.collapsed$.getValue().has(uuid),
      matchesFilter: map.matchesFilter(node),
      isDragged: drag?.uuid === uuid,
      isDropTarget: drag?.target === uuid,
    };
  }

  // Holds one callback per UUID, that of the element registered last.
  const draws = new Map<Uuid, () => void>();
  function drawAll() {
    for (const draw of draws.values()) draw();
  }
  /** Redraws only the dragged branch, since a pointer event moves nothing else. */
  function drawDragged(drag: NodeDrag | undefined, former: NodeDrag | undefined) {
    // When a drag ends there is no current one, so the former one tells which branch has to return
    // to its stored place.
    const moved = drag ?? former;
    if (!moved) return;
    // The former target is included because it has to lose its highlight.
    const [tree, targets] = [tree$.getValue(), [drag?.target, former?.target]];
    for (const [uuid, draw] of draws) {
      if (uuid === moved.uuid || targets.includes(uuid) || tree.get(uuid)?.ancestors.includes(moved.uuid)) draw();
    }
  }
  onScopeEnd(
    scope,
    // Changes of the zoom arrive through `center$`, those of the tree and the collapsed nodes through `cardUuids$`.
    ObservableValue.onChange(
      [map.layout.nodePositions$, cardUuids$, heights$, viewport.center$, map.layout.branchColors$, map.matches$],
      drawAll,
    ),
    drag$.onChange(drawDragged),
  );

  return {
    renderedUuids$: renderedUuids$.readOnly(),
    pin: pinnedUuid$.setValue,
    describe,
    /** Calls `draw` now and on every change, and measures the node's element. Returns a function that ends both. */
    register(uuid: Uuid, element: Element, draw: () => void) {
      resizeObserver.observe(element);
      draws.set(uuid, draw);
      draw();
      return () => {
        resizeObserver.unobserve(element);
        // If a new element has registered for the same UUID before the old one ends, its callback
        // must stay.
        if (draws.get(uuid) === draw) draws.delete(uuid);
      };
    },
  };
}
