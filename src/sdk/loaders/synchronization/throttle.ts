import { clamp } from 'lodash-es';

interface Options {
  key: string;
  /** If true, the user is waiting for the change, so the delay must not grow. */
  isUrgent?(): boolean;
  minWait?: number;
  maxWait?: number;
}

interface Hold {
  start: number;
  timer: ReturnType<typeof setTimeout>;
  /** Another push has arrived in the meantime. */
  isWanted: boolean;
  end(): void;
}

const URGENT_WAIT = 500;

/**
 * Throttles the handling of pushes, which often arrive in bursts. The first one is handled immediately. All following ones with the
 * same key are handled once, after a delay. While more of them arrive, the delay grows, unless they are urgent.
 */
export function makeThrottle() {
  const holds = new Map<string, Hold>();

  function hurry(hold: Hold) {
    clearTimeout(hold.timer);
    hold.timer = setTimeout(hold.end, clamp(hold.start + URGENT_WAIT - Date.now(), 0, URGENT_WAIT));
  }

  function run(work: () => unknown, options: Required<Options>, depth: number) {
    const { key, isUrgent, minWait, maxWait } = options;
    const held = holds.get(key);
    if (held) {
      held.isWanted = true;
      if (isUrgent()) hurry(held);
      return;
    }
    const end = () => {
      holds.delete(key);
      if (hold.isWanted) run(work, options, depth + 1);
    };
    const wait = Math.min(minWait + (depth > 0 ? 100 * 2 ** depth : 0), maxWait);
    const hold: Hold = { start: Date.now(), timer: setTimeout(end, wait), isWanted: false, end };
    holds.set(key, hold);
    work();
  }

  return {
    runThrottledByKey: (work: () => unknown, { key, isUrgent = () => false, minWait = 1000, maxWait = 10_000 }: Options) =>
      run(work, { key, isUrgent, minWait, maxWait }, 0),
  };
}
