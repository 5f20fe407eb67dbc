/** The element whose gesture has claimed the current press. Other gestures check it, so that each press only counts for one of them. */
let claimedOn: Element | null = null;

/** Marks the current press as a gesture of the element. */
export function claimPress(element: Element) {
  claimedOn = element;
}

/** The gesture has ended without an effect, so that the press is a click. */
export function releasePress() {
  claimedOn = null;
}

export const isPressClaimed = (target: unknown): boolean => target instanceof Node && Boolean(claimedOn?.contains(target));

// do not use "mousedown", because browsers also trigger it after every touch
window.addEventListener('pointerdown', releasePress, { capture: true, passive: true });

/** Whether the click is only the end of a long press or a drag. Clicks by keyboard or script have no press. */
export function isReleaseOfGesture(
  { target, detail }: { target?: unknown; detail?: number },
  { didCursorMoveDuringLastClick }: { didCursorMoveDuringLastClick(): boolean },
): boolean {
  return Boolean(detail) && (isPressClaimed(target) || didCursorMoveDuringLastClick());
}
