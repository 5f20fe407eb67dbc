/** The element whose gesture has claimed the current press. Other gestures check it, so that a press counts for only one of them. */
let claimedOn: Element | null = null;

/** The press under way has become a gesture of the element. */
export function claimPress(element: Element) {
  claimedOn = element;
}

export const isPressClaimed = (target: unknown): boolean => target instanceof Node && Boolean(claimedOn?.contains(target));

// not at "mousedown": the browser makes one of every touch, after its end
window.addEventListener(
  'pointerdown',
  () => {
    claimedOn = null;
  },
  { capture: true, passive: true },
);

/** Whether the click is only the end of a press that was held or dragged. Clicks by keyboard and by script have no press. */
export function isReleaseOfGesture(
  { target, detail }: { target?: unknown; detail?: number },
  { didCursorMoveDuringLastClick }: { didCursorMoveDuringLastClick(): boolean },
): boolean {
  return Boolean(detail) && (isPressClaimed(target) || didCursorMoveDuringLastClick());
}
