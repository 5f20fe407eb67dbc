import { cloneDeep } from 'lodash-es';
import type { Drake } from '../contracts';
import { itemsIn } from './place';

/** The number of items in an array before the first one that its container displays. */
const offsets = new WeakMap<unknown[], () => number>();

export const setOffset = (model: unknown[], getOffset: () => number) => void offsets.set(model, getOffset);
const offsetOf = (model: unknown[]) => offsets.get(model)?.() ?? 0;

/** Uses another array for the container from now on. */
export function replaceModel(drake: Drake, container: Element, model: unknown[]) {
  const index = drake.containers.indexOf(container);
  const old = drake.models?.[index];
  if (index === -1 || !drake.models || old === model) return;
  const getOffset = old && offsets.get(old);
  if (getOffset) offsets.set(model, getOffset);
  drake.models[index] = model;
}

const indexIn = (container: Element, item: Element) => itemsIn(container).indexOf(item);

/** Updates the arrays when items were moved in the page. They change in a digest, so that the screen is rendered once. */
export function followModels(drake: Drake, inNextDigest: (change: () => void) => void) {
  let dragged: { item: Element; source: unknown[]; index: number; sourceIndex: number } | undefined;
  const modelOf = (container: Element) => drake.models?.[drake.containers.indexOf(container)];

  drake.on('drag', (item: Element, container: Element) => {
    const source = modelOf(container);
    const index = indexIn(container, item);
    dragged = source && { item, source, index, sourceIndex: index + offsetOf(source) };
    if (dragged) drake.emit('drag-model', item, container, { source, sourceIndex: dragged.sourceIndex });
  });

  drake.on('drop', (dropped: Element, container: Element, sourceContainer: Element) => {
    const shown = modelOf(container);
    if (!dragged || !shown) return;
    const { item, source, index, sourceIndex } = dragged;
    const found = indexIn(container, dropped);
    // if the element is not in any container, treat it as returned
    const target = found === -1 ? source : shown;
    const targetIndex = (found === -1 ? index : found) + offsetOf(target);

    inNextDigest(() => {
      const isCopy = dropped !== item;
      const [value] = isCopy ? [cloneDeep(source[sourceIndex])] : source.splice(sourceIndex, 1);
      target.splice(targetIndex, 0, value);
      drake.emit('drop-model', dropped, container, sourceContainer, { source, sourceIndex, target, targetIndex });
    });
  });

  drake.on('remove', (item: Element, container: Element) => {
    if (!dragged) return;
    const { source, sourceIndex } = dragged;
    inNextDigest(() => {
      source.splice(sourceIndex, 1);
      drake.emit('remove-model', item, container, { source, sourceIndex });
    });
  });
}
