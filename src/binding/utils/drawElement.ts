/** An element for content that is built by hand. Texts stay texts: nothing becomes markup. */
export function drawElement<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string, ...content: (Node | string)[]) {
  const element = document.createElement(tag);
  if (className) element.className = className;
  // one by one: `append` takes the browser more than twice as long
  for (const part of content) element.appendChild(typeof part === 'string' ? document.createTextNode(part) : part);
  return element;
}

export const drawIcon = (className: string) => drawElement('i', className);

function takeAttributes(shown: Element, next: Element) {
  // the names alone: the browser makes an object of every attribute that is read from `attributes`
  const names = next.getAttributeNames();
  for (const name of names) {
    const value = next.getAttribute(name)!;
    if (shown.getAttribute(name) !== value) shown.setAttribute(name, value);
  }
  const shownNames = shown.getAttributeNames();
  if (shownNames.length === names.length) return;
  for (const name of shownNames) if (!next.hasAttribute(name)) shown.removeAttribute(name);
}

function haveEqualLength(one: Node, other: Node) {
  let part = one.firstChild;
  let otherPart = other.firstChild;
  while (part && otherPart) {
    part = part.nextSibling;
    otherPart = otherPart.nextSibling;
  }
  return part === otherPart;
}

/**
 * Brings what is in the page in line with a newer drawing. Most drawings differ in a text or a class, and changing those costs the
 * browser much less than new elements. Pictures are always replaced: they follow their own loading. A grid does this for
 * hundreds of cells per frame, so it goes from node to node without making lists of them.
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
    haveEqualLength(shown, next);
  if (!isAlike) return shown.replaceWith(next);
  takeAttributes(shown, next);
  let part = shown.firstChild;
  let nextPart = next.firstChild;
  while (part && nextPart) {
    // read first: a part that is replaced takes the newer one out of its drawing
    const following = part.nextSibling;
    const nextFollowing = nextPart.nextSibling;
    redraw(part, nextPart);
    part = following;
    nextPart = nextFollowing;
  }
}
