import { isTextField } from './focus';

// biome-ignore lint/performance/useDomNodeTextContent: without the layout, the lines of a text run together
export const readText = (field: HTMLElement) => ('value' in field ? String(field.value) : field.innerText).trim();

/**
 * Stores the initial texts of all fields inside of an element. The returned function returns the texts that the user has changed
 * since, within a part of the element, and only in fields that match the selector. Search fields are excluded.
 */
export function followTypedText(element: HTMLElement) {
  const before = new Map<HTMLElement, string>();
  element.addEventListener('focusin', ({ target }) => {
    const field = target as HTMLElement;
    if (isTextField(field) && !field.matches('[type="search"], [role="searchbox"]') && !before.has(field))
      before.set(field, readText(field));
  });
  return (part: Element | null | undefined, fields = '*'): string[] =>
    [...before].flatMap(([field, text]) => {
      const typed = part?.contains(field) && field.matches(fields) ? readText(field) : '';
      return typed && typed !== text ? typed : [];
    });
}
