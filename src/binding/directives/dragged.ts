interface Place {
  parent: Node;
  /** The comment with which a template closes the block. */
  next: Node;
}

/** Elements that were dragged away from where a template had drawn them. Copies have no place of their own. */
const dragged = new Map<Element, Place | undefined>();

/** To be called before an element is moved by hand: whoever drew it will find it where it was. */
export function rememberTemplatePlace(element: Element) {
  for (const [known, place] of dragged) {
    if (!known.isConnected || place?.next.isConnected === false) dragged.delete(known);
  }
  const { parentNode, nextSibling } = element;
  if (dragged.has(element) || (parentNode && !(nextSibling instanceof Comment))) return;
  dragged.set(element, parentNode && nextSibling ? { parent: parentNode, next: nextSibling } : undefined);
}

/** To be called before a template renders anew what stands in `parent`: its blocks are whole again. */
export function undoDragging(parent: Node | null) {
  for (const [element, place] of dragged) {
    if (element.parentNode !== parent && place?.parent !== parent) continue;
    dragged.delete(element);
    if (!place) element.remove();
    else if (place.next.parentNode === place.parent) place.parent.insertBefore(element, place.next);
  }
}
