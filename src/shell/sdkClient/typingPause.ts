import { wait } from '../../shared/utils/wait';

const pause = 1000;
let lastKey = Number.NEGATIVE_INFINITY;
window.addEventListener('keydown', ({ timeStamp }) => (lastKey = timeStamp), { capture: true, passive: true });

/** Ends when the user rests. What comes up by itself in the middle of a word takes the rest of it, and Enter or Escape for its answer. */
export async function whenTypingPauses(): Promise<void> {
  for (;;) {
    const remaining = lastKey + pause - performance.now();
    if (remaining <= 0) return;
    await wait(remaining);
  }
}
