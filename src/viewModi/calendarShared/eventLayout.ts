/** Places the events of the time grid so that they do not cover each other. */

interface VerticalExtent {
  startY: number;
  endY: number;
}

interface HorizontalExtent {
  startX: number;
  endX: number;
}

/** Events that only touch do not overlap. */
const overlap = (one: VerticalExtent, other: VerticalExtent) => one.startY < other.endY && other.startY < one.endY;

/** Groups events that collide. Unlike in `overlap`, events that only touch belong to the same group. */
function groupCollisions<Event extends VerticalExtent>(sortedEvents: Event[]): Event[][] {
  const groups: Event[][] = [];
  let groupEndY = Number.NEGATIVE_INFINITY;
  for (const event of sortedEvents) {
    if (event.startY > groupEndY) groups.push([]);
    groups[groups.length - 1].push(event);
    groupEndY = Math.max(groupEndY, event.endY);
  }
  return groups;
}

/** Layer 0 has one event per column; every later layer is a sparse array with a single event. */
function buildLayers<Event extends VerticalExtent>(group: Event[]): Event[][] {
  const layers: Event[][] = [[]];
  for (const event of group) {
    const lastLayer = layers[layers.length - 1];
    let column = 0;
    while (lastLayer[column] && overlap(event, lastLayer[column])) column += 1;
    if (!lastLayer[column]) {
      layers[0].push(event);
      continue;
    }
    const layer: Event[] = [];
    layer[column] = event;
    layers.push(layer);
  }
  return layers;
}

/** Positions the timed events of a day next to each other. */
export function transformSingleDayEvents<Event extends VerticalExtent>(
  events: readonly Event[],
): (Event & { widthPercentage: number; columnIndex: number })[] {
  const sorted = events.toSorted((one, other) => one.startY - other.startY || one.endY - other.endY);
  return groupCollisions(sorted).flatMap((group) => {
    const layers = buildLayers(group);
    const widthPercentage = 100 / layers[0].length;
    return layers.flatMap((layer) => layer.flatMap((event, columnIndex) => ({ ...event, widthPercentage, columnIndex })));
  });
}

/** Stacks all-day and multi-day events in rows, the longest first. */
export function transformMultiDayEvents<Event extends HorizontalExtent>(events: readonly Event[]): (Event & { rowIndex: number })[] {
  const rows: Event[][] = [];
  const contains = ({ startX, endX }: Event, x: number) => startX <= x && x < endX;
  return events
    .toSorted((one, other) => other.endX - other.startX - (one.endX - one.startX))
    .map((event) => {
      // placed events are at least as long as this one, so any overlap contains one of its ends
      const collides = (placed: Event) => contains(placed, event.startX + 1) || contains(placed, event.endX - 1);
      let rowIndex = rows.findIndex((row) => !row.some(collides));
      if (rowIndex === -1) rowIndex = rows.push([]) - 1;
      rows[rowIndex].push(event);
      return { ...event, rowIndex };
    });
}
