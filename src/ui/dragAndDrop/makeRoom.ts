/**
 * Lets a layout change take effect at once while the affected elements glide to their new places.
 * makeRoom measures them, runs the change, and stores the starting offset of each animation in
 * `shifts`. From that, restingBox works out where a moving element will end up, so drop positions
 * do not depend on how far an animation has run.
 */
interface Shift {
  animation: Animation;
  x: number;
  y: number;
}

const shifts = new WeakMap<Element, Shift>();

/** Returns the element's box after its current animation has finished. */
export function restingBox(element: Element): { left: number; right: number; top: number; bottom: number } {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const shift = shifts.get(element);
  const progress = shift?.animation.effect?.getComputedTiming().progress;
  if (!shift || typeof progress !== 'number') return { left, right, top, bottom };
  // `progress` already includes the easing, as that is set in the options of `animate`. With y 40
  // and progress 0.25, 30px remain, so a drawn top of 30 means a resting top of 0.
  const x = shift.x * (1 - progress);
  const y = shift.y * (1 - progress);
  return { left: left - x, right: right - x, top: top - y, bottom: bottom - y };
}

const wantsNoMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** Makes the change, and animates the elements to their new positions. */
export function makeRoom(elements: Iterable<Element>, duration: number, change: () => void) {
  if (!duration || wantsNoMotion()) return change();
  // Measured before the change and as drawn, so an element that is still moving continues from
  // where it is seen.
  const before = new Map([...elements].map((element) => [element, element.getBoundingClientRect()]));
  change();
  for (const [element, from] of before) {
    if (!element.isConnected) continue;
    const { left, top, bottom } = restingBox(element);
    const [x, y] = [from.left - left, from.top - top];
    const isInView = bottom > 0 && top < window.innerHeight;
    if (!isInView || (Math.abs(x) < 1 && Math.abs(y) < 1)) continue;
    shifts.get(element)?.animation.cancel();
    // animate `translate`, because the element may already use `transform`
    const animation = element.animate([{ translate: `${x}px ${y}px` }, { translate: '0 0' }], { duration, easing: 'ease' });
    shifts.set(element, { animation, x, y });
  }
}
