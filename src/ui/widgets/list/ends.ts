import { onScopeEnd } from '../../../binding/screen';
/** Runs the update once in the next animation frame, however often it is requested, and never after the scope has ended. */
export function oncePerFrame(scope: angular.IScope, update: () => void) {
  let isPending = false;
  let hasEnded = false;
  onScopeEnd(scope, () => {
    hasEnded = true;
  });
  return () => {
    if (isPending) return;
    isPending = true;
    requestAnimationFrame(() => {
      isPending = false;
      if (!hasEnded) update();
    });
  };
}

/** Marks the first and the last element of a class, from which the style sheet draws borders and corners. Returns how many there are. */
export function markEnds(container: JQLite, className: string): number {
  const elements = [...container[0].getElementsByClassName(className)];
  for (const element of elements) {
    element.classList.toggle(`${className}--first`, element === elements[0]);
    element.classList.toggle(`${className}--last`, element === elements.at(-1));
  }
  return elements.length;
}
