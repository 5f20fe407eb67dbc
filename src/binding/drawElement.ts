/** An element for content that is built by hand. Texts stay texts: nothing becomes markup. */
export function drawElement<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string, ...content: (Node | string)[]) {
  const element = document.createElement(tag);
  if (className) element.className = className;
  if (content.length > 0) element.append(...content);
  return element;
}

export const drawIcon = (className: string) => drawElement('i', className);

function takeAttributes(shown: Element, next: Element) {
  for (const { name, value } of next.attributes) if (shown.getAttribute(name) !== value) shown.setAttribute(name, value);
  if (shown.attributes.length === next.attributes.length) return;
  for (const name of shown.getAttributeNames()) if (!next.hasAttribute(name)) shown.removeAttribute(name);
}

/**
 * Brings what is in the page in line with a newer drawing. Most drawings differ in a text or a class, and changing those costs the
 * browser much less than new elements. Pictures are always replaced: they follow their own loading.
 */
export function redraw(shown: ChildNode, next: ChildNode) {
  if (shown instanceof Text && next instanceof Text) {
    if (shown.data !== next.data) shown.data = next.data;
    return;
  }
  const isAlike =
    shown instanceof Element &&
    next instanceof Element &&
    shown.nodeName === next.nodeName &&
    shown.nodeName !== 'IMG' &&
    shown.childNodes.length === next.childNodes.length;
  if (!isAlike) return shown.replaceWith(next);
  takeAttributes(shown, next);
  const parts = [...next.childNodes];
  for (const [index, part] of [...shown.childNodes].entries()) redraw(part, parts[index]);
}
