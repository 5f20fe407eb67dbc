/** Computes the geometry of dependencies. The source of an arrow depends on its target, and carries the arrowhead. */
import type { unitOfTime } from '../../shared/dateTime';
import type { DependencyTag, ListElement, ListEntry, Uuid } from '../../shared/records';
import { getDefaultDependencyTag, getMinDiffForDependencyType } from '../../shared/utils/dates/dates';
import { splitDurationString } from '../../shared/utils/dates/durations';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { type Axis, type Day, fromDay, type TimeSpan, toDay } from '../timeAxis/days';
import { applyDndStateToTimeSpanStyles, type DndState, getStylesForTimeSpan, ROW_HEIGHT } from './geometry';

export interface ArrowEnd {
  uuid: Uuid;
  /** Undefined for an entry out of view whose record is not loaded. */
  listEntry: ListEntry | undefined;
  /**
   * The entry's own days. Whether a dependency holds is checked against these, while the arrow is
   * drawn at `drawnTimeSpan`.
   */
  timeSpan: TimeSpan;
  /** The hull, for an entry that is collapsed or hidden in a collapsed one. */
  drawnTimeSpan: TimeSpan;
  rowIndex: number;
  isHidden: boolean;
}

export interface Dependency {
  source: ArrowEnd;
  target: ArrowEnd;
  tag: DependencyTag;
}

type Point = readonly [x: number, y: number];

/**
 * The defaults come first, so a stored tag that sets just a lag keeps the default for everything
 * else. Without a stored tag for this target, the spread adds nothing and the plain defaults
 * remain.
 */
export const getDependencyTag = (source: ListEntry, element: ListElement | undefined, targetUuid: string): DependencyTag => ({
  ...getDefaultDependencyTag(),
  ...getEntryValue(source, element, 'tags')?.[targetUuid],
});

/**
 * A lag that cannot be split counts as 0 days, so the result is then the day itself.
 */
function addLag(day: Day, { lag }: DependencyTag) {
  const [amount, unit] = splitDurationString(lag) ?? [0, 'day'];
  return fromDay(day).add(amount, unit as unitOfTime.DurationConstructor);
}

/** Returns the days that a lag adds after the target, or that a lead takes from its end. */
export function getLagTimeSpan({ end }: TimeSpan, tag: DependencyTag): TimeSpan | undefined {
  const amount = splitDurationString(tag.lag)?.[0];
  if (!amount) return undefined;
  const moved = toDay(addLag(end, tag));
  // With an end on day 10, a lag of 2 days gives days 11 to 12. A lead of 2 days moves the end to
  // day 8 and gives days 9 to 10, which are the last two of the bar.
  return amount > 0 ? { start: end + 1, end: moved } : { start: moved + 1, end };
}

/**
 * Returns the corners after the start point. They begin with a horizontal stretch and then
 * alternate between vertical and horizontal, which `getPathData` relies on to choose its arcs.
 */
function getWaypoints(type: DependencyTag['type'], [sx, sy]: Point, [ex, ey]: Point): Point[] {
  const turnAt = (x: number): Point[] => [
    [x, sy],
    [x, ey],
    [ex, ey],
  ];
  const detour = (outX: number, y: number, inX: number): Point[] => [
    [outX, sy],
    [outX, y],
    [inX, y],
    [inX, ey],
    [ex, ey],
  ];
  if (type === 'ss') return turnAt(Math.min(sx, ex) - 10);
  if (type === 'ff') return turnAt(Math.max(sx, ex) + 10);
  // When the end lies to the right, one vertical stretch 10 before it is enough. Otherwise the
  // line leaves to the right, runs back half a row below the end point and enters from the left.
  if (type === 'fs') return ex > sx ? turnAt(ex - 10) : detour(sx + 10, ey + ROW_HEIGHT / 2, ex - 10);
  return ex > sx ? detour(sx - 10, sy + ROW_HEIGHT * (ey < sy ? -0.5 : 1.5), ex + 10) : turnAt(sx - 10);
}

/** Returns SVG path data with rounded corners. */
export function getPathData(type: DependencyTag['type'], start: Point, end: Point): string {
  const points = [start, ...getWaypoints(type, start, end)];
  const line = (x: number, y: number) => ` L ${x}, ${y}`;
  const arc = (dx: number, dy: number, isClockwise: boolean) => ` a 5,5 0 0 ${Number(isClockwise)} ${dx}, ${dy}`;
  // A point turns into "x,y" when it is put into the string. From (0, 0) to (0, 40), type `ff` has
  // its corners at x = 10 and starts with "M 0,0 L 10, 0".
  let data = `M ${start}${line(...points[1])}`;
  for (let index = 2; index < points.length; index++) {
    const [[rx, ry], [qx, qy], [x, y]] = points.slice(index - 2, index + 1);
    if (y !== qy) {
      // The arc starts at the corner itself, so the vertical stretch lies 5 beyond it. In the `ff`
      // example it runs at x = 15 and stops at y = 35, which leaves room for the next arc.
      const [dx, dy] = [qx < rx ? -5 : 5, y < qy ? -5 : 5];
      data += arc(dx, dy, dx === dy) + line(x + dx, y - dy);
    } else {
      // Going down and then left is clockwise, going down and then right is not. The flag is
      // therefore the opposite of the one for a turn from horizontal to vertical.
      const [dx, dy] = [x < qx ? -5 : 5, qy < ry ? -5 : 5];
      data += arc(dx, dy, dx !== dy) + (qx - x === 5 ? '' : line(x, y));
    }
  }
  return data;
}

/** `side` is -1 at the start of a bar and 1 at its end. */
export const getHeadPoints = ([x, y]: Point, side: number) => `${x},${y} ${x + 5 * side},${y - 5} ${x + 5 * side},${y + 5}`;

export function getDependencyArrow(axis: Axis, { source, target, tag }: Dependency, dndState: DndState | null) {
  function locate({ uuid, timeSpan, drawnTimeSpan, rowIndex }: ArrowEnd, isStart: boolean) {
    const box = applyDndStateToTimeSpanStyles(axis, getStylesForTimeSpan(axis, drawnTimeSpan, rowIndex), uuid, dndState);
    // The offsets of a drag apply just to the end that is being dragged, so the arrow and its
    // validity follow the bar before anything is stored.
    const drag = dndState?.listEntry.uuid === uuid ? dndState : { startDateDelta: 0, endDateDelta: 0 };
    const point: Point = [box.left + (isStart ? 0 : box.width), box.top + box.height / 2];
    return { point, day: isStart ? timeSpan.start + drag.startDateDelta : timeSpan.end + drag.endDateDelta };
  }
  // The first letter of the type picks the edge of the source and the last letter that of the
  // target: `fs` runs from the end of the source to the start of the target.
  const side = tag.type.startsWith('s') ? -1 : 1;
  const [from, to] = [locate(source, side < 0), locate(target, tag.type.endsWith('s'))];
  // The path starts 5 outside the bar, where the base of the arrowhead is. With a target day of 10
  // and a lag of 2 days, a source on day 14 has a difference of 2, which must reach the minimum
  // for the type.
  return {
    path: getPathData(tag.type, [from.point[0] + 5 * side, from.point[1]], to.point),
    head: getHeadPoints(from.point, side),
    isValid: fromDay(from.day).diff(addLag(to.day, tag), 'days') >= getMinDiffForDependencyType(tag.type),
  };
}
