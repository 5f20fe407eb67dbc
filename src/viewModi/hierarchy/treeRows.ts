import type { ListEntry, Uuid } from '../../shared/records';
import { type Renumbering, renumberInPlace } from '../../shared/utils/entries/renumbering';
import { ancestorsOf, pathOf, sortOrderOf, type TreeField } from '../entryData/tree';
import type { Packed, PackedEntries } from './packedEntries';

type Row = ListEntry | Packed;

/** Sorts the whole tree if there are more new entries than this. */
const FEW = 20;

const isPacked = (row: Row | undefined): row is Packed => typeof row === 'number';

/**
 * The entries in tree order. Those that have not been in view are packed; `at` turns them into records, which are kept. Rows are
 * immutable, so that several lists can share them. Only new paths are written into the existing records.
 */
export class TreeRows {
  private constructor(
    private readonly rows: readonly Row[],
    private readonly packed: PackedEntries,
    private readonly field: TreeField,
  ) {}

  static of = (rows: readonly Row[], packed: PackedEntries, field: TreeField): TreeRows => new TreeRows([...rows], packed, field).sorted();

  get length() {
    return this.rows.length;
  }

  private with = (rows: readonly Row[]) => new TreeRows(rows, this.packed, this.field);
  private uuidOf = (row: Row) => (isPacked(row) ? this.packed.uuidOf(row) : row.uuid);
  private idOf = (row: Row) => (isPacked(row) ? this.packed.idOf(row) : row.id);
  private pathOf = (row: Row) => (isPacked(row) ? this.packed.pathOf(row) : (pathOf(row, this.field) ?? ''));
  private sortOrderOf = (row: Row) => (isPacked(row) ? this.packed.sortOrderOf(row) : sortOrderOf(row, this.field));
  private parentsOf = (row: Row) => (isPacked(row) ? this.packed.familyOf(row).parents : ancestorsOf(row, this.field));
  private recordOf = (row: Row) => (isPacked(row) ? this.packed.recordOf(row) : row);
  private peekAt = (row: Row) => (isPacked(row) ? (this.packed.heldRecord(row) ?? this.packed.makeRecord(row)) : row);

  /** Makes a function that returns which of the uuids a row has. */
  private makeFinder(uuids: Iterable<Uuid>): (row: Row) => Uuid | undefined {
    const wanted = new Set(uuids);
    const findPacked = this.packed.makeFinder(wanted);
    return (row) => (isPacked(row) ? findPacked(row) : wanted.has(row.uuid) ? row.uuid : undefined);
  }

  at(index: number): ListEntry | undefined {
    const row = this.rows[index];
    return row === undefined ? undefined : this.recordOf(row);
  }

  uuidAt(index: number): Uuid | undefined {
    const row = this.rows[index];
    return row === undefined ? undefined : this.uuidOf(row);
  }

  /** Returns the record at the index if it exists already. */
  heldAt(index: number): ListEntry | undefined {
    const row = this.rows[index];
    return isPacked(row) ? this.packed.heldRecord(row) : row;
  }

  between(start: number, end: number): ListEntry[] {
    return this.rows.slice(Math.max(0, start), Math.max(0, end)).map(this.recordOf);
  }

  indexOf(uuid: Uuid | undefined): number {
    if (uuid === undefined) return -1;
    const find = this.makeFinder([uuid]);
    return this.rows.findIndex((row) => find(row) !== undefined);
  }

  /** Returns all records, and creates temporary ones for packed entries. Slow, so use it rarely. */
  toEntries = (): ListEntry[] => this.rows.map(this.peekAt);

  /** Counts entries by values that they share with others, such as their categories. */
  filter(test: (values: Readonly<Record<string, unknown>>) => boolean): { length: number } {
    let length = 0;
    for (const row of this.rows)
      if (test((isPacked(row) ? this.packed.kindOf(row) : row) as Readonly<Record<string, unknown>>)) length += 1;
    return { length };
  }

  /** Returns the entry with that uuid and its children, or the top-level entries if it is undefined. */
  familyOf(parentUuid: Uuid | undefined): ListEntry[] {
    const find = parentUuid === undefined ? () => undefined : this.makeFinder([parentUuid]);
    return this.rows.filter((row) => this.parentsOf(row).at(-1) === parentUuid || find(row) !== undefined).map(this.peekAt);
  }

  forEachHeld(visit: (entry: ListEntry) => void): void {
    for (const row of this.rows) {
      const entry = isPacked(row) ? this.packed.heldRecord(row) : row;
      if (entry) visit(entry);
    }
  }

  /** Returns the index of the only entry that is not in the former rows. */
  findAdded(former: TreeRows): number | undefined {
    if (this.length !== former.length + 1) return undefined;
    const start = this.rows.findIndex((_row, index) => !this.hasSameAt(index, former, index));
    const isSame = this.rows.every((_row, index) => index <= start || this.hasSameAt(index, former, index - 1));
    return isSame ? start : undefined;
  }

  private hasSameAt(index: number, { rows, packed }: TreeRows, otherIndex: number): boolean {
    const [row, other] = [this.rows[index], rows[otherIndex]];
    if (other === undefined) return false;
    return (
      (row === other && (packed === this.packed || !isPacked(row))) ||
      this.uuidOf(row) === (isPacked(other) ? packed.uuidOf(other) : other.uuid)
    );
  }

  /** Returns whether both contain the same entries in the same order. Their values may differ. */
  isSameOrder(other: TreeRows): boolean {
    return (
      other.rows === this.rows || (other.length === this.length && this.rows.every((_row, index) => this.hasSameAt(index, other, index)))
    );
  }

  /** Returns the entries that are not hidden below a collapsed one. */
  withoutHidden(collapsed: ReadonlySet<Uuid>): TreeRows {
    if (collapsed.size === 0) return this;
    const known = new Map<readonly Uuid[], boolean>();
    const isHidden = (parents: readonly Uuid[]) => {
      let isBelow = known.get(parents);
      if (isBelow === undefined) {
        isBelow = parents.some((uuid) => collapsed.has(uuid));
        known.set(parents, isBelow);
      }
      return isBelow;
    };
    return this.with(this.rows.filter((row) => !isHidden(this.parentsOf(row))));
  }

  /* ------------------------------------------------------------- under a drag */

  without = (index: number): TreeRows => this.with(this.rows.toSpliced(index, 1));
  inserted = (index: number, entry: ListEntry): TreeRows => this.with(this.rows.toSpliced(index, 0, entry));
  moved = (from: number, to: number): TreeRows => this.with(this.rows.toSpliced(from, 1).toSpliced(to, 0, this.rows[from]));

  /* ------------------------------------------------------------------ changes */

  private compare = (one: Row, other: Row): number => {
    const distance = isPacked(one) && isPacked(other) ? this.packed.compareSiblings(one, other) : undefined;
    if (distance) return distance;
    if (distance === undefined) {
      const [first, second] = [this.pathOf(one), this.pathOf(other)];
      if (first !== second) return first < second ? -1 : 1;
    }
    return this.sortOrderOf(one) - this.sortOrderOf(other) || this.idOf(one) - this.idOf(other);
  };

  private sorted(): TreeRows {
    if (this.rows.every((row, index) => index === 0 || this.compare(this.rows[index - 1], row) <= 0)) return this;
    const withPaths = this.rows.map((row) => ({ row, path: this.pathOf(row) }));
    withPaths.sort((one, other) => (one.path < other.path ? -1 : one.path > other.path ? 1 : this.compare(one.row, other.row)));
    return this.with(withPaths.map(({ row }) => row));
  }

  /** Returns the same object if the order does not change. */
  renumbered(renumbering: Renumbering): TreeRows {
    this.packed.renumber(renumbering);
    const records: ListEntry[] = [];
    this.forEachHeld((entry) => records.push(entry));
    renumberInPlace(records, renumbering);
    return this.sorted();
  }

  /** Removes the entries that are gone, and inserts the others in their places. */
  changed(gone: Iterable<Uuid>, present: readonly ListEntry[]): TreeRows {
    const find = this.makeFinder(gone);
    const kept = this.rows.filter((row) => {
      if (find(row) === undefined) return true;
      if (isPacked(row)) this.packed.forget(row);
      return false;
    });
    if (present.length > FEW) return this.with([...kept, ...present]).sorted();
    for (const entry of present) {
      let [low, high] = [0, kept.length];
      while (low < high) {
        const middle = (low + high) >> 1;
        if (this.compare(kept[middle], entry) < 0) low = middle + 1;
        else high = middle;
      }
      kept.splice(low, 0, entry);
    }
    return this.with(kept).sorted();
  }
}
