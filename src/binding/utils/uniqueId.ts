let last = 0;

/** Returns a number that is unique on this page, with an optional prefix. For generated keys and event namespaces. */
export function uniqueId(prefix = ''): string {
  last += 1;
  return `${prefix}${last}`;
}
