/**
 * An array in which only a range of neighbouring indices is filled. It only uses memory for this range, even if the indices are very
 * high.
 */
export class Slots<Item> {
  /** The index of the first of `items`. */
  start: number;
  readonly items: (Item | undefined)[];

  constructor(start = 0, items: (Item | undefined)[] = []) {
    this.start = start;
    this.items = items;
  }

  get(index: number): Item | undefined {
    return this.items[index - this.start];
  }

  forEach(visit: (item: Item, index: number) => void) {
    for (let place = 0; place < this.items.length; place++) {
      const item = this.items[place];
      if (item !== undefined) visit(item, this.start + place);
    }
  }

  /** Returns -1 if it is empty. */
  firstIndex() {
    const place = this.items.findIndex((item) => item !== undefined);
    return place < 0 ? -1 : this.start + place;
  }

  lastIndex() {
    const place = this.items.findLastIndex((item) => item !== undefined);
    return place < 0 ? -1 : this.start + place;
  }

  /** Moves later items up by one. An item after the end is added at the end, and an empty slot there changes nothing. */
  insert(index: number, item: Item | undefined) {
    if (this.items.length === 0) {
      this.start = index;
      if (item !== undefined) this.items.push(item);
    } else if (index < this.start || (index === this.start && item === undefined)) {
      if (item !== undefined) this.items.unshift(item, ...Array(this.start - index).fill(undefined));
      this.start = item === undefined ? this.start + 1 : index;
    } else if (item !== undefined || index < this.start + this.items.length) {
      this.items.splice(index - this.start, 0, item);
    }
  }

  /** Moves later items down by one. */
  remove(index: number): Item | undefined {
    if (index >= this.start) return this.items.splice(index - this.start, 1)[0];
    if (index >= 0) this.start -= 1;
    return undefined;
  }
}
