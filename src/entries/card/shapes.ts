import { fittingClasses } from './fitValues';

/** Describes an element to draw. A redrawn card reuses its elements and changes only the differences. */
export interface Shape {
  tag: 'span' | 'i';
  className: string;
  title: string;
  /** What a screen reader says instead of the content. */
  label: string | undefined;
  style: Record<string, string> | undefined;
  content: readonly (Shape | string)[];
  /** Elements are reused only for shapes with the same key. */
  key: string | undefined;
  /** Completes a new element with everything that depends only on the key. */
  complete: ((element: HTMLElement) => void) | undefined;
  element?: HTMLElement;
  /** The DOM nodes of the content. */
  nodes: ChildNode[];
}

type Options = Partial<Pick<Shape, 'title' | 'label' | 'style' | 'key' | 'complete'>>;

/** Creates an element whose texts become text nodes, so user input is never parsed as markup. */
export const span = (className: string, { title = '', label, style, key, complete }: Options, ...content: Shape['content']): Shape => ({
  tag: 'span',
  className,
  title,
  label,
  style,
  content,
  key,
  complete,
  nodes: [],
});

export const icon = (className: string): Shape => ({ ...span(className, {}), tag: 'i' });

export const readText = (shape: Shape | string): string => (typeof shape === 'string' ? shape : shape.content.map(readText).join(''));

/** A value that did not fit stays hidden or shortened until it is measured again. */
export function setClassName(shape: Shape, className: string) {
  shape.className = className;
  const { element } = shape;
  if (element) element.className = [className, ...fittingClasses.filter((name) => element.classList.contains(name))].join(' ');
}

const canServe = (old: Shape | string | undefined, part: Shape | string) =>
  typeof old === 'string' || typeof part === 'string' ? typeof old === typeof part : old?.tag === part.tag && old.key === part.key;

function make(part: Shape | string): ChildNode {
  if (typeof part === 'string') return document.createTextNode(part);
  const element = document.createElement(part.tag);
  part.complete?.(element);
  return element;
}

function change(node: ChildNode, old: Shape | string | undefined, part: Shape | string) {
  if (typeof part === 'string') {
    if (old !== undefined && old !== part) (node as Text).data = part;
    return;
  }
  const before = old as Shape | undefined;
  const element = node as HTMLElement;
  part.element = element;
  if (part.className !== (before?.className ?? '')) setClassName(part, part.className);
  if (part.title !== (before?.title ?? '')) element.title = part.title;
  if (part.label !== before?.label) Object.assign(element, { role: part.label ? 'img' : null, ariaLabel: part.label ?? null });
  if (part.style || before?.style) {
    const [was, is] = [before?.style ?? {}, part.style ?? {}];
    for (const name of Object.keys({ ...was, ...is })) {
      if (was[name] !== is[name]) Object.assign(element.style, { [name]: is[name] ?? '' });
    }
  }
  part.nodes = drawShapes(element, before, part.content);
}

/** Updates the element's content from the previous shapes to the new ones. Returns the nodes of the content. */
export function drawShapes(element: Element, before: Pick<Shape, 'content' | 'nodes'> | undefined, content: Shape['content']): ChildNode[] {
  if (!before && content.length === 0) return [];
  const spare: (Shape | string | undefined)[] = before ? [...before.content] : [];
  const places = content.map((part, index) => {
    const place = canServe(spare[index], part) ? index : spare.findIndex((old) => canServe(old, part));
    if (place !== -1) spare[place] = undefined;
    return place;
  });
  spare.forEach((old, index) => {
    if (old !== undefined) before!.nodes[index].remove();
  });

  const nodes: ChildNode[] = new Array(content.length);
  let following: ChildNode | null = null;
  for (let index = content.length - 1; index >= 0; index -= 1) {
    const [part, place] = [content[index], places[index]];
    const node = place === -1 ? make(part) : before!.nodes[place];
    change(node, place === -1 ? undefined : before!.content[place], part);
    if (node.parentNode !== element || node.nextSibling !== following) element.insertBefore(node, following);
    nodes[index] = node;
    following = node;
  }
  return nodes;
}
