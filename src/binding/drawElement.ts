/** An element for content that is built by hand. Texts stay texts: nothing becomes markup. */
export function drawElement<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string, ...content: (Node | string)[]) {
  const element = document.createElement(tag);
  if (className) element.className = className;
  if (content.length > 0) element.append(...content);
  return element;
}

export const drawIcon = (className: string) => drawElement('i', className);
