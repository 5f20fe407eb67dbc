import { chunk } from 'lodash-es';
import type { FileRecord, OrderTerm } from '../../shared/records';
import type { FilesGroupOption, FilesOrderOption } from './contracts';

const TITLE_ROW_HEIGHT = 75;

export interface Dimensions {
  width: number;
  height: number;
}

interface TileLayout extends Dimensions {
  /** True if the tile is too small for both a thumbnail and a name. */
  isMinimal: boolean;
  iconSize: number;
  columnCount: number;
}

/** `innerWidth` is the width of the container without its padding. It is negative until the container has been measured. */
export function layOutTiles(defaults: Dimensions, chosenWidth: unknown, innerWidth: number): TileLayout {
  const wanted = Number.isFinite(chosenWidth) ? (chosenWidth as number) : defaults.width;
  const width = Math.max(0, Math.floor(Math.min(wanted, innerWidth)));
  const height = Math.floor((defaults.height * wanted) / defaults.width);
  const isMinimal = height < 80;
  const iconSize = Math.floor(((isMinimal ? 50 : 30) * width) / defaults.width);
  return { width, height, isMinimal, iconSize, columnCount: width > 0 ? Math.floor(innerWidth / width) : 0 };
}

interface GridRow {
  key: string;
  height: number;
  title?: string;
  files: FileRecord[];
}

type GroupKey = string | number | null;

export interface Grouping {
  keyOf(file: FileRecord): GroupKey;
  titleOf(key: GroupKey): string;
}

/** Orders groups by their first files. Groups with ids come first, in ascending order. */
export function buildRows(files: readonly FileRecord[], { columnCount, height }: TileLayout, grouping: Grouping | null): GridRow[] {
  const toRows = (members: readonly FileRecord[], group: number): GridRow[] =>
    chunk(members, columnCount).map((rowFiles, index) => ({ key: `${group}-${index}`, height, files: rowFiles }));
  if (!grouping || columnCount === 0) return toRows(files, 0);

  const groups = new Map<GroupKey, FileRecord[]>();
  for (const file of files) {
    const key = grouping.keyOf(file);
    if (!groups.get(key)?.push(file)) groups.set(key, [file]);
  }
  const rank = (key: GroupKey) => (typeof key === 'number' ? key : Number.MAX_SAFE_INTEGER);
  return [...groups]
    .sort(([one], [other]) => rank(one) - rank(other))
    .flatMap(([key, members], group) => [
      { key: `${group}-title`, height: TITLE_ROW_HEIGHT, title: grouping.titleOf(key), files: [] },
      ...toRows(members, group),
    ]);
}

/** Estimates the number of rows for all files, including those not loaded yet. */
export function estimateRowCount(rows: readonly GridRow[], total: number, columnCount: number) {
  if (columnCount === 0) return 0;
  return Math.max(Math.ceil(total / columnCount) + rows.filter(({ title }) => title !== undefined).length, rows.length);
}

export function toOrderTerms(
  groupBy?: Pick<FilesGroupOption, 'column'> | null,
  orderBy?: Pick<FilesOrderOption, 'column' | 'direction'> | null,
) {
  const terms: OrderTerm[] = [];
  if (groupBy && groupBy.column !== orderBy?.column) terms.push({ column: groupBy.column, direction: 'asc' });
  if (orderBy) terms.push({ column: orderBy.column, direction: orderBy.direction });
  return terms.length > 0 ? terms : null;
}
