type Holder = Record<string | number, unknown>;

/**
 * Reduces the memory of views that keep many entries. Responses of the worker contain a separate copy of each name, timestamp, label,
 * person and UUID. The returned function replaces equal values by the same one, across all its calls. So never change the values of
 * entries in place.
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
      // for strings, it cannot be checked whether they share their memory
      if (typeof value === 'string' || shared !== value) holder[key] = shared;
    }
  }
  return <Item extends object>(items: Item[]): Item[] => {
    for (const item of items) shareWithin(item as Holder);
    return items;
  };
}
