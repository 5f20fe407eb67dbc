/** Releases memory that can be refilled at any time, as soon as it is unused. */

const SWEEP_DELAY = 400;
/** Milliseconds after the last key press before any work starts, since users who pause may continue typing and must not wait. */
const AFTER_LAST_KEY = 10_000;
const LOOK_AGAIN_AFTER = 2000;
/** The duration of one step in milliseconds. */
const STEP_TIME = 5;

let lastKeyTime = Number.NEGATIVE_INFINITY;
document.addEventListener('keydown', () => void (lastKeyTime = performance.now()), { capture: true, passive: true });

/** Returns 0 unless the user is typing, or has the caret in a text and may continue at any time. */
function getTimeToRest() {
  const editor = document.activeElement as HTMLElement | null;
  const isEditing = editor?.isContentEditable || editor?.tagName === 'TEXTAREA';
  return Math.max(lastKeyTime + AFTER_LAST_KEY - performance.now(), isEditing ? LOOK_AGAIN_AFTER : 0);
}

/** Resolves in idle time, and not while the user is typing. */
export async function whenAtRest(delay = 0): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, delay));
  for (;;) {
    const deadline = await new Promise<IdleDeadline | undefined>((resolve) =>
      'requestIdleCallback' in window ? requestIdleCallback(resolve) : resolve(undefined),
    );
    const rest = getTimeToRest();
    if (rest === 0 && (!deadline || deadline.timeRemaining() >= STEP_TIME)) return;
    await new Promise((resolve) => setTimeout(resolve, rest));
  }
}

export interface Filled {
  /** Set to true on each use. */
  wasUsed: boolean;
  release(): void;
}

const filled = new Set<Filled>();
let isSweeping = false;

async function sweep() {
  if (isSweeping) return;
  isSweeping = true;
  while (filled.size > 0) {
    await whenAtRest(SWEEP_DELAY);
    for (const one of filled) {
      if (one.wasUsed) one.wasUsed = false;
      else {
        filled.delete(one);
        one.release();
        await whenAtRest();
      }
    }
  }
  isSweeping = false;
}

/** Releases the memory once it has been unused for a moment. */
export function keepWhileUsed(one: Filled): void {
  filled.add(one);
  void sweep();
}

/** Caches the value derived from the latest source for as long as it is used. */
export function deriveWhileUsed<Source, Value>(derive: (source: Source) => Value): (source: Source) => Value {
  let latest: { source: Source; value: Value } | undefined;
  const holder: Filled = {
    wasUsed: true,
    release() {
      latest = undefined;
    },
  };
  return (source) => {
    holder.wasUsed = true;
    if (latest?.source !== source) {
      latest = { source, value: derive(source) };
      keepWhileUsed(holder);
    }
    return latest.value;
  };
}
