import { isTextField } from './focus';

// biome-ignore lint/performance/useDomNodeTextContent: without the layout, the lines of a text run together
const readText = (field: HTMLElement) => ('value' in field ? String(field.value) : field.innerText).trim();

/**
 * Remembers what the text fields inside an element held before the user came to them. The returned function gives the texts that the
 * user has changed since, in a part of the element. Search fields do not count.
 */
export function followTypedText(element: HTMLElement) {
  const before = new Map<HTMLElement, string>();
  element.addEventListener('focusin', ({ target }) => {
    const field = target as HTMLElement;
    if (isTextField(field) && !field.matches('[type="search"], [role="searchbox"]') && !before.has(field))
      before.set(field, readText(field));
  });
  return (part: Element | null | undefined): string[] =>
    [...before].flatMap(([field, text]) => {
      const typed = part?.contains(field) ? readText(field) : '';
      return typed && typed !== text ? typed : [];
    });
}
