interface Sorted {
  id: number;
  sortOrder: number;
}

/** The order that people gave; what stands on the same place comes by age. */
export const bySortOrder = (one: Sorted, other: Sorted) => one.sortOrder - other.sortOrder || one.id - other.id;
