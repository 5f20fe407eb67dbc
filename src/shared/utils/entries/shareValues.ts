type Holder = Record<string | number, unknown>;

/**
 * For views that keep many entries of a list. The worker's responses contain a copy of each value for every place where it is
 * used: names, timestamps, labels, people and the UUIDs of other entries. The result replaces equal values by a single one, over
 * all its calls. Values of entries must therefore never be changed in place; changes replace them.
 */
export function makeValueSharing() {
  const strings = new Map<string, string>();
  const objects = new Map<string, object>();

  function share(value: unknown): unknown {
    if (typeof value === 'string') {
      const known = strings.get(value);
      if (known === undefined) strings.set(value, value);
      return known ?? value;
    }
    if (typeof value !== 'object' || !value) return value;
    const text = JSON.stringify(value);
    const known = objects.get(text);
    if (known) return known;
    objects.set(text, value);
    shareWithin(value as Holder);
    return value;
  }
  function shareWithin(holder: Holder) {
    for (const key in holder) {
      const value = holder[key];
      const shared = share(value);
      // equal strings do not tell whether they are one
      if (typeof value === 'string' || shared !== value) holder[key] = shared;
    }
  }
  return <Item extends object>(items: Item[]): Item[] => {
    for (const item of items) shareWithin(item as Holder);
    return items;
  };
}
