/**
 * The sizes of a grid's rows or columns. Known sizes are stored by index, and all others are estimated. Sums and counts only iterate
 * over the known sizes, so they do not take longer for long lists. A known size of 0 is replaced by the estimate, because the element
 * was hidden when it was measured.
 */
export class Sizes {
  private indices: number[] = [];
  private values: number[] = [];

  /** Returns the position of the index among the known ones, or the position at which it would be inserted. */
  private position(index: number) {
    let low = 0;
    let high = this.indices.length;
    if (high === 0 || this.indices[high - 1] < index) return high;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.indices[middle] < index) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  private shift(from: number, by: number) {
    for (let position = from; position < this.indices.length; position++) this.indices[position] += by;
  }

  /** One more than the highest index with a known size. */
  get length() {
    return this.indices.length === 0 ? 0 : this.indices[this.indices.length - 1] + 1;
  }

  get(index: number): number | undefined {
    const position = this.position(index);
    return this.indices[position] === index ? this.values[position] : undefined;
  }

  set(index: number, size: number) {
    const position = this.position(index);
    if (this.indices[position] === index) {
      this.values[position] = size;
    } else {
      this.indices.splice(position, 0, index);
      this.values.splice(position, 0, size);
    }
  }

  /** Also moves the sizes of later items. */
  insert(index: number, size?: number) {
    this.shift(this.position(index), 1);
    if (size !== undefined) this.set(index, size);
  }

  remove(index: number): number | undefined {
    const size = this.get(index);
    const position = this.position(index);
    if (size !== undefined) {
      this.indices.splice(position, 1);
      this.values.splice(position, 1);
    }
    this.shift(position, -1);
    return size;
  }

  move(from: number, to: number) {
    this.insert(to, this.remove(from));
  }

  /** Measures all items up to the last known one again. If `measure` returns undefined, the size is kept. */
  remeasure(measure: (index: number) => number | undefined) {
    const indices: number[] = [];
    const values: number[] = [];
    const { length } = this;
    for (let index = 0; index < length; index++) {
      const size = measure(index) ?? this.get(index);
      if (size === undefined) continue;
      indices.push(index);
      values.push(size);
    }
    this.indices = indices;
    this.values = values;
  }

  sum(startIndex: number, amount: number, estimate: number) {
    if (amount <= 0) return 0;
    let sum = amount * estimate;
    for (let position = this.position(startIndex); this.indices[position] < startIndex + amount; position++) {
      if (this.values[position]) sum += this.values[position] - estimate;
    }
    return sum;
  }

  /**
   * Returns how many items are needed from an index to fill the given space. Ignores the number of items. The last one may only fit
   * partly. Without `includePartial`, it is not counted then.
   */
  countThatFit(startIndex: number, extent: number, estimate: number, includePartial = true) {
    if (extent <= 0) return 0;
    let index = startIndex;
    let sum = 0;
    for (let position = this.position(startIndex); sum < extent; position++) {
      // the items before the next known one
      const estimated = (position < this.indices.length ? this.indices[position] : Number.POSITIVE_INFINITY) - index;
      const needed = Math.min(estimated, Math.ceil((extent - sum) / estimate));
      index += needed;
      sum += needed * estimate;
      if (needed < estimated || !(sum < extent)) break;
      sum += this.values[position] || estimate;
      index += 1;
    }
    const count = index - startIndex;
    return !includePartial && sum > extent ? Math.max(0, count - 1) : count;
  }
}
