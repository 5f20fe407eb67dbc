/**
 * Finds a descendant by class suffix, throwing instead of returning null.
 */
export function findPart(parent: Element, name: string) {
  const part = parent.querySelector<HTMLElement>(`.tavrin-gantt-view__${name}`);
  if (!part) throw new Error(`The timeline has no ${name}.`);
  return part;
}
