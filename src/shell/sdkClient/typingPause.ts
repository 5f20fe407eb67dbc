import { wait } from '../../shared/utils/wait';

const pause = 1000;
let lastKey = Number.NEGATIVE_INFINITY;
window.addEventListener('keydown', ({ timeStamp }) => (lastKey = timeStamp), { capture: true, passive: true });

/**
 * Resolves when the user stops typing. A dialog that opens automatically would otherwise receive the rest of the word, and treat
 * Enter or Escape as its answer.
 */
export async function whenTypingPauses(): Promise<void> {
  for (;;) {
    const remaining = lastKey + pause - performance.now();
    if (remaining <= 0) return;
    await wait(remaining);
  }
}
