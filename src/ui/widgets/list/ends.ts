import { onScopeEnd } from '../../../binding/screen';
/** Runs the update once in the next animation frame, even if it is requested repeatedly. Skips destroyed scopes. */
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

/** Marks the first and the last element with a class, for borders and corners in the style sheet. Returns the number of elements. */
export function markEnds(container: JQLite, className: string): number {
  const elements = [...container[0].getElementsByClassName(className)];
  for (const element of elements) {
    element.classList.toggle(`${className}--first`, element === elements[0]);
    element.classList.toggle(`${className}--last`, element === elements.at(-1));
  }
  return elements.length;
}
