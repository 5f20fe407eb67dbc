import { countBy } from 'lodash-es';
import type { ElementMapping, Uuid } from '../../shared/records';

/** Returns the source fields that are newer than the stored mapping, or whose target no longer exists. */
export function findElementsInQuestion({
  suggestionsMap,
  suggestionsMap_updated_at: storedAt,
  sourceListElements,
  targetListElements,
}: ElementMapping): Uuid[] {
  return sourceListElements
    .filter(({ uuid, created_at }) => {
      const target = suggestionsMap[uuid];
      const isNew = storedAt !== undefined && new Date(created_at) > new Date(storedAt ?? 0);
      return isNew || (target && !targetListElements.some((element) => element.uuid === target));
    })
    .map(({ uuid }) => uuid);
}

/** Returns the source fields that share their target with another one. */
export function findDoubleTargets(map: ElementMapping['suggestionsMap']): Uuid[] {
  const uses = countBy(Object.values(map));
  return Object.entries(map).flatMap(([source, target]) => (target && uses[target] > 1 ? source : []));
}
