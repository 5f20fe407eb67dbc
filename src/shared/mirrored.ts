/** Returns an object in which each value is the same as its key. */
export const mirrored = <const Names extends readonly string[]>(names: Names) =>
  Object.fromEntries(names.map((name) => [name, name])) as { readonly [Name in Names[number]]: Name };
