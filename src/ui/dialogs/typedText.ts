const textFields = 'textarea, [contenteditable]:not([contenteditable="false"]), input:not([type="search"], [role="searchbox"])';
const withoutText = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit'];

const isTextField = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && target.matches(textFields) && !withoutText.includes((target as HTMLInputElement).type);
const readText = (field: HTMLElement) => ('value' in field ? String(field.value) : (field.textContent ?? ''));

/** Remembers what the text fields inside an element held before the user came to them. Search fields do not count. */
export function followTypedText(element: HTMLElement) {
  const before = new Map<HTMLElement, string>();
  element.addEventListener('focusin', ({ target }) => {
    if (isTextField(target) && !before.has(target)) before.set(target, readText(target));
  });
  return (part: Element | null) =>
    [...before].some(([field, text]) => part?.contains(field) && readText(field).trim() !== '' && readText(field) !== text);
}
