/** Computes the positions of widgets in a grid with twelve columns. Vertical positions are in pixels from the top. */
import { clamp, isEqual, sortBy } from 'lodash-es';

export const COLUMN_COUNT = 12;
/** Dragging and resizing snap to steps of this many pixels. */
const ROW_STEP = 30;
const [MIN_COLUMNS, MIN_HEIGHT] = [2, 180];

export interface Place {
  uuid: string;
  columns: number;
  offsetColumns: number;
  height: number;
  offsetTop: number;
}

export interface Delta {
  columns: number;
  pixels: number;
}

const getBottom = ({ offsetTop, height }: Place) => offsetTop + height;
export const getGridHeight = (places: readonly Place[]) => Math.max(0, ...places.map(getBottom));

const shareColumns = (one: Place, other: Place) =>
  one.offsetColumns < other.offsetColumns + other.columns && other.offsetColumns < one.offsetColumns + one.columns;
const overlap = (one: Place, other: Place) =>
  shareColumns(one, other) && one.offsetTop < getBottom(other) && other.offsetTop < getBottom(one);

/** Returns the heights at which a widget begins or ends, from top to bottom: the lines between the rows of a printed dashboard. */
export const getRowLines = (places: readonly Place[]) =>
  [...new Set([0, ...places.flatMap((place) => [place.offsetTop, getBottom(place)])])].sort((one, other) => one - other);

export const inReadingOrder = <Widget extends Place>(widgets: readonly Widget[]) => sortBy(widgets, 'offsetTop', 'offsetColumns');

/** Positions the widgets one after another, each at the height that `getTop` returns for those before it. */
function settle<Widget extends Place>(widgets: readonly Widget[], order: Widget[], getTop: (widget: Widget, placed: Widget[]) => number) {
  const placed = new Map<string, Widget>();
  for (const widget of order) {
    const offsetTop = getTop(widget, [...placed.values()]);
    placed.set(widget.uuid, offsetTop === widget.offsetTop ? widget : { ...widget, offsetTop });
  }
  return widgets.map((widget) => placed.get(widget.uuid) ?? widget);
}

const getTopBelow = (widget: Place, placed: readonly Place[]) => getGridHeight(placed.filter((other) => shareColumns(widget, other)));

/** Moves every widget up until it touches the one above it. */
export const compact = <Widget extends Place>(widgets: readonly Widget[]) => settle(widgets, inReadingOrder(widgets), getTopBelow);

function pushDown(widget: Place, placed: readonly Place[]): number {
  const inTheWay = placed.filter((other) => overlap(widget, other));
  return inTheWay.length > 0 ? pushDown({ ...widget, offsetTop: getGridHeight(inTheWay) }, placed) : widget.offsetTop;
}

/** Moves widgets that overlap apart, by moving the lower one down. Two users may have put a widget into the same place. */
export const separate = <Widget extends Place>(widgets: readonly Widget[]) => settle(widgets, inReadingOrder(widgets), pushDown);

const snap = (pixels: number) => Math.round(pixels / ROW_STEP) * ROW_STEP;

export const move = <Widget extends Place>(widget: Widget, { columns, pixels }: Delta): Widget => ({
  ...widget,
  offsetColumns: clamp(widget.offsetColumns + Math.round(columns), 0, COLUMN_COUNT - widget.columns),
  offsetTop: Math.max(0, widget.offsetTop + snap(pixels)),
});

export const resize = <Widget extends Place>(widget: Widget, { columns, pixels }: Delta): Widget => ({
  ...widget,
  columns: clamp(widget.columns + Math.round(columns), MIN_COLUMNS, COLUMN_COUNT - widget.offsetColumns),
  height: Math.max(MIN_HEIGHT, widget.height + snap(pixels)),
});

/**
 * Returns the layout after one widget was moved or resized. Widgets in its way move below it. However, if it was moved down past the
 * middle of another widget, that one moves above it. Otherwise a compacting grid could never move a widget down.
 */
export function arrange<Widget extends Place>(widgets: readonly Widget[], changed: Widget, isCompacting: boolean): Widget[] {
  const formerTop = widgets.find(({ uuid }) => uuid === changed.uuid)?.offsetTop ?? changed.offsetTop;
  const others = inReadingOrder(widgets.filter(({ uuid }) => uuid !== changed.uuid));
  if (!isCompacting) return settle(widgets, [changed, ...others], pushDown);

  const isPassed = (other: Place) =>
    other.offsetTop > formerTop && changed.offsetTop > formerTop && getBottom(changed) > other.offsetTop + other.height / 2;
  const isAbove = (other: Place) => other.offsetTop + other.height / 2 < changed.offsetTop || isPassed(other);
  const index = others.findLastIndex((other) => shareColumns(other, changed) && isAbove(other)) + 1;
  return settle(widgets, [...others.slice(0, index), changed, ...others.slice(index)], getTopBelow);
}

/**
 * Returns the layout after one key press. Uses the smallest step that changes the layout, because a compacting grid reverts smaller
 * ones.
 */
export function nudge<Widget extends Place>(
  widgets: Widget[],
  widget: Widget,
  change: (widget: Widget, delta: Delta) => Widget,
  [x, y]: [number, number],
  isCompacting: boolean,
): Widget[] {
  for (let pixels = ROW_STEP; pixels <= getGridHeight(widgets); pixels += ROW_STEP) {
    const arranged = arrange(widgets, change(widget, { columns: x, pixels: y * pixels }), isCompacting);
    if (!isEqual(arranged, widgets)) return arranged;
  }
  return widgets;
}
