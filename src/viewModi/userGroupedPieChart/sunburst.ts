/** Computes the geometry of the sunburst: rings of equal area around an empty centre, in a square of 600 units. */
import { type HierarchyRectangularNode, hierarchy, partition } from 'd3-hierarchy';
import { arc } from 'd3-shape';
import { getPathKey } from '../userChartShared/collapseState';
import { type ChartElement, type ChartGroup, isSameGroup } from '../userChartShared/grouping';

const RADIUS = 300;
const MIN_ANGLE = 0.001;

export interface PieGroup extends ChartGroup {
  colorHex: string;
  subgroups: PieGroup[];
}

export const getLevelColor = (level: number, extraLightness = 0) => `hsl(${200 + 20 * level} 80% ${40 + extraLightness}%)`;

/** Each level has a hue, and its groups get lighter one by one. */
export function colorByLevel(groups: readonly ChartGroup[], levels: readonly ChartElement[]): PieGroup[] {
  const step = Math.round(60 / groups.length);
  return groups.map((group, index) => ({
    ...group,
    colorHex: getLevelColor(
      levels.findIndex(({ key }) => key === group.element.key),
      index * step,
    ),
    subgroups: colorByLevel(group.subgroups, levels),
  }));
}

type Datum = Partial<PieGroup> & Pick<PieGroup, 'subgroups'>;
type Node = HierarchyRectangularNode<Datum>;

const makeArc = () =>
  arc<Node>()
    .startAngle(({ x0 }) => x0)
    .endAngle(({ x1 }) => x1)
    .innerRadius(({ y0 }) => Math.sqrt(y0));
const drawArc = makeArc()
  .padAngle(1 / RADIUS)
  .padRadius(RADIUS)
  .outerRadius(({ y1 }) => Math.sqrt(y1) - 1);
const drawTarget = makeArc().outerRadius(RADIUS);

export interface SunburstArc {
  key: string;
  /** From the top level down to the arc's own group. */
  groups: PieGroup[];
  /** In radians, clockwise from twelve o'clock. */
  angles: [number, number];
  radii: [number, number];
  shape: string;
  /** The area that reacts to the pointer. It reaches to the outer edge, below the areas of deeper levels. */
  target: string;
}

/** Returns the arcs level by level, largest first. */
export function layOutSunburst(groups: PieGroup[]): SunburstArc[] {
  const root = hierarchy<Datum>({ subgroups: groups }, ({ subgroups }) => subgroups)
    // a negative workload has no angle and would make its neighbours overlap
    .sum(({ subgroups, aggregation = 0 }) => (subgroups.length > 0 ? 0 : Math.max(0, aggregation)))
    .sort((one, other) => (other.value ?? 0) - (one.value ?? 0));

  return partition<Datum>()
    .size([2 * Math.PI, RADIUS * RADIUS])(root)
    .descendants()
    .filter(({ depth, x0, x1 }) => depth > 0 && x1 - x0 > MIN_ANGLE)
    .map((node) => {
      const path = node
        .ancestors()
        .reverse()
        .slice(1)
        .map(({ data }) => data as PieGroup);
      return {
        key: getPathKey(path.map(({ key }) => key)),
        groups: path,
        angles: [node.x0, node.x1],
        radii: [Math.sqrt(node.y0), Math.sqrt(node.y1) - 1],
        shape: drawArc(node) ?? '',
        target: drawTarget(node) ?? '',
      };
    });
}

/** Returns the arcs of a path, as deep as both the path and the drawing go. */
export const findArcsOnPath = (arcs: readonly SunburstArc[], path: readonly ChartGroup[]) =>
  arcs.filter(({ groups }) => groups.every((group, level) => isSameGroup(group, path[level])));

/** Returns the groups that can be selected at a level: those below the selected groups of the previous levels. */
export function getOptionsForGroupBy(tree: PieGroup[], selectedGroups: readonly ChartGroup[], level: number): PieGroup[] {
  let options = tree;
  for (let above = 0; above < level; above++) {
    options = options.find((group) => isSameGroup(group, selectedGroups[above]))?.subgroups ?? [];
  }
  return options;
}
