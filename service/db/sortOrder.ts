interface Sorted {
  id: number;
  sortOrder: number;
}

/** Sorts by the order that users have set, then by age. */
export const bySortOrder = (one: Sorted, other: Sorted) => one.sortOrder - other.sortOrder || one.id - other.id;
