interface Place {
  parent: Node;
  /** The comment node that marks the end of the block. */
  next: Node;
}

/** Elements that were dragged away from the position where a template has rendered them. Copies have no position. */
const dragged = new Map<Element, Place | undefined>();

/** Remembers where the template rendered an element. Call this before moving the element by hand. */
export function rememberTemplatePlace(element: Element) {
  for (const [known, place] of dragged) {
    if (!known.isConnected || place?.next.isConnected === false) dragged.delete(known);
  }
  const { parentNode, nextSibling } = element;
  if (dragged.has(element) || (parentNode && !(nextSibling instanceof Comment))) return;
  dragged.set(element, parentNode && nextSibling ? { parent: parentNode, next: nextSibling } : undefined);
}

/** Moves dragged elements of `parent` back to where the template rendered them. Call this before the template renders again. */
export function undoDragging(parent: Node | null) {
  for (const [element, place] of dragged) {
    if (element.parentNode !== parent && place?.parent !== parent) continue;
    dragged.delete(element);
    if (!place) element.remove();
    else if (place.next.parentNode === place.parent) place.parent.insertBefore(element, place.next);
  }
}
