interface Hold {
  key: string;
  minWait?: number;
  maxWait?: number;
}

/**
 * Pushes come in bursts. The first one is worked off at once; those that follow under the same key count as one, which is
 * worked off when the hold ends. While they keep coming, the holds grow.
 */
export function makeThrottle() {
  /** Keys that are held: true when something came meanwhile. */
  const held = new Map<string, boolean>();

  function runWithBackoff(work: () => unknown, { key, minWait, maxWait, depth }: Required<Hold> & { depth: number }) {
    if (held.has(key)) {
      held.set(key, true);
      return;
    }
    held.set(key, false);
    const wait = Math.min(minWait + (depth > 0 ? 100 * 2 ** depth : 0), maxWait);
    setTimeout(() => {
      const isWanted = held.get(key);
      held.delete(key);
      if (isWanted) runWithBackoff(work, { key, minWait, maxWait, depth: depth + 1 });
    }, wait);
    work();
  }

  return {
    runThrottledByKey: (work: () => unknown, { key, minWait = 1000, maxWait = 10_000 }: Hold) =>
      runWithBackoff(work, { key, minWait, maxWait, depth: 0 }),
  };
}
