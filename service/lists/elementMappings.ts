import type { ElementMapping, ListElement, Stamp, Uuid } from '../../src/shared/records';
import type { Grant } from '../access/rights';
import { table } from '../db/database';
import { categoryOf, elementsOf, isVisible, toElement } from './elements';

type SuggestionsMap = Record<Uuid, Uuid | '' | null>;

/** The field mapping that was last used to move or copy entries from one list to another, and when. */
export const mappings = table<{ id: number; listId: number; targetListId: number; suggestionsMap: SuggestionsMap; updated_at: Stamp }>(
  'elementMappings',
  { columns: ['listId', 'targetListId', 'updated_at'] },
);

/** Maps each field to the first free one of the same type. Trees are not mapped, and references only if they refer to the same list. */
export function matchByType(sources: readonly ListElement[], targets: readonly ListElement[]): Record<Uuid, Uuid | null> {
  const taken = new Set<Uuid>();
  const fits = (source: ListElement, target: ListElement) =>
    !taken.has(target.uuid) &&
    source.elementcategory === target.elementcategory &&
    categoryOf(source).name !== 'Subentries' &&
    source.elementData.childListUUID === target.elementData.childListUUID;
  return Object.fromEntries(
    sources.map((source) => {
      const target = targets.find((candidate) => fits(source, candidate));
      if (target) taken.add(target.uuid);
      return [source.uuid, target?.uuid ?? null];
    }),
  );
}

/** Fields whose values users enter. */
export const mappable = (listId: number, grant: Grant) =>
  elementsOf(listId)
    .filter((element) => !categoryOf(element).isStatic && isVisible(element, grant))
    .map(toElement);

export function suggestMapping(source: { id: number; grant: Grant }, target: { id: number; grant: Grant }): ElementMapping {
  const sourceListElements = mappable(source.id, source.grant);
  const targetListElements = mappable(target.id, target.grant);
  const last = mappings.first({ listId: source.id, targetListId: target.id });
  const targets = new Set(targetListElements.map(({ uuid }) => uuid));
  const matched = matchByType(sourceListElements, targetListElements);
  const remembered = (uuid: Uuid) => {
    const wanted = last?.suggestionsMap[uuid];
    return wanted === undefined ? matched[uuid] : wanted && targets.has(wanted) ? wanted : null;
  };
  return {
    suggestionsMap: last ? Object.fromEntries(sourceListElements.map(({ uuid }) => [uuid, remembered(uuid)])) : matched,
    ...(last ? { suggestionsMap_updated_at: last.updated_at } : {}),
    sourceListElements,
    targetListElements,
  };
}
