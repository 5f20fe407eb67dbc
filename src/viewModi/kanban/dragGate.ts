import type { DragGate } from './contracts';

export function makeDragGate(): DragGate {
  let isDragging = false;
  const waiting: (() => void)[] = [];

  function release() {
    while (!isDragging && waiting.length > 0) waiting.shift()?.();
  }

  return {
    follow(drake) {
      drake.on('drag', () => {
        isDragging = true;
      });
      drake.on('dragend', () => {
        isDragging = false;
        // run after the other listeners of this event
        queueMicrotask(release);
      });
    },
    isDragging: () => isDragging,
    whenIdle(run) {
      if (isDragging || waiting.length > 0) waiting.push(run);
      else run();
    },
  };
}
