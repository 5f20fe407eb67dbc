let last = 0;

/** The page-wide counter behind generated keys and event namespaces: one number a call, whatever the prefix. */
export function uniqueId(prefix = ''): string {
  last += 1;
  return `${prefix}${last}`;
}
