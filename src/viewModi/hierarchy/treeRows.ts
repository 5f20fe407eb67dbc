import type { ListEntry, Uuid } from '../../shared/records';
import { type Renumbering, renumberInPlace } from '../../shared/utils/entries/renumbering';
import type { Packed, PackedEntries } from './packedEntries';
import { ancestorsOf, pathOf, sortOrderOf, type TreeField } from './tree';

type Row = ListEntry | Packed;

/** Of more new ones the whole tree is sorted. */
const FEW = 20;

const isPacked = (row: Row | undefined): row is Packed => typeof row === 'number';

/**
 * Entries in the order of their tree. Those that have not been in view are packed: `at` makes them records, which stay. The rows
 * never change, so that several lists can share them; only new paths are written into what they hold.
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

  /** Which of the uuids a row has. */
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

  /** The record at the index if there is one already. */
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

  /** All records, made for a look where there are none yet. For what happens rarely. */
  toEntries = (): ListEntry[] => this.rows.map(this.peekAt);

  /** Counts entries by what they have in common with others, such as their categories. */
  filter(test: (values: Readonly<Record<string, unknown>>) => boolean): { length: number } {
    let length = 0;
    for (const row of this.rows)
      if (test((isPacked(row) ? this.packed.kindOf(row) : row) as Readonly<Record<string, unknown>>)) length += 1;
    return { length };
  }

  /** The entry with that uuid and those directly below it; undefined: those at the top. */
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

  /** The index of the only entry that the former rows do not have. */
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

  /** Whether both have the same entries in the same order, in whatever state. */
  isSameOrder(other: TreeRows): boolean {
    return (
      other.rows === this.rows || (other.length === this.length && this.rows.every((_row, index) => this.hasSameAt(index, other, index)))
    );
  }

  /** The entries that are not hidden below a collapsed one. */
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

  /** The same rows when their order stays as it is. */
  renumbered(renumbering: Renumbering): TreeRows {
    this.packed.renumber(renumbering);
    const records: ListEntry[] = [];
    this.forEachHeld((entry) => records.push(entry));
    renumberInPlace(records, renumbering);
    return this.sorted();
  }

  /** Without the entries that are gone, and with the others in their places. */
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
