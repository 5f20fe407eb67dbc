import { isTextField } from '../utils/focus';

/** A part of a selector. Excludes fields whose text must not be offered for copying, also while they show a password. */
export const withoutSecrets = ':not([type="password"], [autocomplete*="password"], [autocomplete="one-time-code"])';

// biome-ignore lint/performance/useDomNodeTextContent: without the layout, the lines of a text run together
const readText = (field: HTMLElement) => ('value' in field ? String(field.value) : field.innerText).trim();

/**
 * Notes in which fields below an element the user types. The returned function returns what they have typed, within a part of the element, and
 * only in fields that match the selector. Changes by others and by the page do not count, and neither do search fields.
 */
export function followTyping(element: HTMLElement) {
  const before = new WeakMap<HTMLElement, string>();
  const typedIn = new Set<HTMLElement>();
  element.addEventListener('focusin', ({ target }) => {
    const field = target as HTMLElement;
    if (isTextField(field) && !before.has(field)) before.set(field, readText(field));
  });
  element.addEventListener('input', ({ target }) => {
    const field = target as HTMLElement;
    if (isTextField(field) && !field.matches('[type="search"], [role="searchbox"]')) typedIn.add(field);
  });
  return (part: Element | null | undefined, fields = '*'): string[] =>
    [...typedIn].flatMap((field) => {
      const text = part?.contains(field) && field.matches(fields) ? readText(field) : '';
      return text && text !== before.get(field) ? text : [];
    });
}
