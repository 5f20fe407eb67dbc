/** Creates an element with the given content. Texts are never interpreted as markup. */
export function drawElement<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string, ...content: (Node | string)[]) {
  const element = document.createElement(tag);
  if (className) element.className = className;
  // one by one, because `append` takes more than twice as long
  for (const part of content) element.appendChild(typeof part === 'string' ? document.createTextNode(part) : part);
  return element;
}

export const drawIcon = (className: string) => drawElement('i', className);

function takeAttributes(shown: Element, next: Element) {
  // only read the names, because browsers create an object for every item of `attributes`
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
 * Updates existing nodes to match a new version. Usually only a text or a class has changed, and updating it is much faster than
 * creating new elements. Images are always replaced, because they handle their own loading. A grid does this for hundreds of cells
 * per frame, so no arrays are created.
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
    // read this first, because replacing a part removes the new one from its parent
    const following = part.nextSibling;
    const nextFollowing = nextPart.nextSibling;
    redraw(part, nextPart);
    part = following;
    nextPart = nextFollowing;
  }
}
