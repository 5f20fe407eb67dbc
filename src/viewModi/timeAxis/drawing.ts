/** Draws rows and shapes without templates, because they change with every frame of a scroll or drag, which must not cause a digest. */
import type { Observables } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { drawElement, drawIcon } from '../../binding/utils/drawElement';
import type { Box } from './days';

/** Draws once after all synchronous changes. Returns a function that requests another drawing. */
export function drawOnChange(scope: angular.IScope, sources: Observables, draw: () => void) {
  let [isPending, hasEnded] = [false, false];
  function drawPending() {
    if (!isPending) return;
    isPending = false;
    if (!hasEnded) draw();
  }
  function request() {
    if (isPending) return;
    isPending = true;
    queueMicrotask(drawPending);
  }
  // Firefox runs no microtasks before it prints
  addEventListener('beforeprint', drawPending);
  onScopeEnd(scope, ObservableValue.stream(sources, request), () => {
    hasEnded = true;
    removeEventListener('beforeprint', drawPending);
  });
  return request;
}

export interface Drawn<Item> {
  node: Element;
  update(item: Item): void;
  destroy?(): void;
}

/** Keeps one node for each key, in the order of the items. The node of `heldKey` stays where a drag has put it. */
export function makeLayer<Item extends { key: string | number }>(container: Element, create: (item: Item) => Drawn<Item>) {
  const drawn = new Map<Item['key'], Drawn<Item>>();
  return (items: readonly Item[], heldKey?: Item['key']) => {
    const keys = new Set<Item['key']>(items.map(({ key }) => key));
    for (const [key, { node, destroy }] of drawn) {
      if (keys.has(key)) continue;
      destroy?.();
      node.remove();
      drawn.delete(key);
    }
    const held = heldKey === undefined ? undefined : drawn.get(heldKey)?.node;
    let next = container.firstElementChild;
    for (const item of items) {
      const shape = drawn.get(item.key) ?? create(item);
      drawn.set(item.key, shape);
      shape.update(item);
      if (shape.node === held) continue;
      if (next && next === held) next = next.nextElementSibling;
      // Moving the node in which the user types would end the input, so the nodes before it are moved.
      if (shape.node !== next && shape.node.contains(document.activeElement)) {
        while (next && next !== shape.node) {
          const later = next;
          next = next.nextElementSibling;
          container.append(later);
        }
      }
      if (shape.node === next) next = next.nextElementSibling;
      else container.insertBefore(shape.node, next);
    }
  };
}

/** Makes a function that runs an action only if one of the values has changed since the last call. */
export function makeGuard() {
  let last: readonly unknown[] | undefined;
  return (values: readonly unknown[], action: () => void) => {
    if (last?.length === values.length && values.every((value, index) => value === last?.[index])) return;
    last = values;
    action();
  };
}

export function place(node: HTMLElement, { left, top, width, height }: Box) {
  Object.assign(node.style, { transform: `translate(${left}px, ${top}px)`, width: `${width}px`, height: `${height}px` });
}

export function setAttributes<Target extends Element>(node: Target, attributes: Record<string, string>) {
  for (const [name, value] of Object.entries(attributes)) if (node.getAttribute(name) !== value) node.setAttribute(name, value);
  return node;
}

export interface Shape extends Box {
  key: string;
  className: string;
  title?: string;
  text?: string;
}

export const makeShapeLayer = (container: Element) =>
  makeLayer<Shape>(container, ({ className }) => {
    const node = drawElement('div', className);
    return {
      node,
      update({ title = '', text = '', ...box }) {
        place(node, box);
        setAttributes(node, { title });
        if (node.textContent !== text) node.textContent = text;
      },
    };
  });

/** Draws a marker for something outside the visible days. Clicking it scrolls there. */
export function drawMarker(side: 'left' | 'right', title: string, onClick: () => void, className = '') {
  const marker = drawElement(
    'button',
    `tavrin-time-axis__marker tavrin-time-axis__marker--${side} ${className}`,
    drawIcon('tvi tvi-scroll-left'),
  );
  marker.addEventListener('click', onClick);
  return setAttributes(marker, { type: 'button', title });
}
