type Holder = Record<string | number, unknown>;

/**
 * For a view that keeps all entries of a list. The worker's answers hold a copy of each text at every place where it
 * stands: names, timestamps and the UUIDs of other entries. The result replaces equal ones by one, over all its calls.
 */
export function makeStringSharing() {
  const strings = new Map<string, string>();
  function share(holder: Holder) {
    for (const key in holder) {
      const value = holder[key];
      if (typeof value === 'string') {
        const known = strings.get(value);
        if (known === undefined) strings.set(value, value);
        else holder[key] = known;
      } else if (typeof value === 'object' && value) share(value as Holder);
    }
  }
  return <Item extends object>(items: Item[]): Item[] => {
    share(items as unknown as Holder);
    return items;
  };
}
