import type { ElementMapping, Stamp, Uuid } from '../../src/shared/records';
import { pairFields } from '../../src/shared/utils/entries/pairFields';
import type { Grant } from '../access/rights';
import { now, table } from '../db/database';
import { categoryOf, elementsOf, isVisible, toElement } from './elements';

export type SuggestionsMap = Record<Uuid, Uuid | '' | null>;

interface StoredMapping {
  id: number;
  listId: number;
  targetListId: number;
  /** Contains only fields that users were asked about, unless `confirmed_at` is missing: older moves did not ask. */
  suggestionsMap: SuggestionsMap;
  confirmed_at?: Stamp;
  updated_at: Stamp;
}

/** The lists that entries were moved or copied to, and the field mapping that was last confirmed for them. */
const mappings = table<StoredMapping>('elementMappings', { columns: ['listId', 'targetListId', 'updated_at'] });

/** Fields whose values users enter. */
export const mappable = (listId: number, grant: Grant) =>
  elementsOf(listId)
    .filter((element) => !categoryOf(element).isStatic && isVisible(element, grant))
    .map(toElement);

const confirmedFor = (listId: number, targetListId: number): Pick<StoredMapping, 'suggestionsMap' | 'confirmed_at'> => {
  const known = mappings.first({ listId, targetListId });
  return known?.confirmed_at ? known : { suggestionsMap: {} };
};

export function suggestMapping(source: { id: number; grant: Grant }, target: { id: number; grant: Grant }): ElementMapping {
  const sourceListElements = mappable(source.id, source.grant);
  const targetListElements = mappable(target.id, target.grant);
  const { suggestionsMap: chosen, confirmed_at } = confirmedFor(source.id, target.id);
  const suggestionsMap = pairFields(sourceListElements, targetListElements, categoryOf, chosen);
  const isConfirmed = (uuid: Uuid) => uuid in chosen && (chosen[uuid] || null) === suggestionsMap[uuid];
  return {
    suggestionsMap,
    ...(confirmed_at ? { suggestionsMap_updated_at: confirmed_at } : {}),
    confirmedElements: Object.keys(suggestionsMap).filter(isConfirmed),
    sourceListElements,
    targetListElements,
  };
}

/** Remembers the target list and, if the user was asked, the targets of the fields in question. */
export function rememberMapping(listId: number, targetListId: number, confirmed: SuggestionsMap | null): void {
  const known = mappings.first({ listId, targetListId });
  const changes = confirmed
    ? { suggestionsMap: { ...confirmedFor(listId, targetListId).suggestionsMap, ...confirmed }, confirmed_at: now() }
    : {};
  if (known) mappings.update(known.id, changes);
  else mappings.insert({ listId, targetListId, suggestionsMap: {}, updated_at: now(), ...changes });
}

/** Returns the list that entries of this one were last moved or copied to. */
export const lastTargetOf = (listId: number): number | undefined =>
  mappings.select('"listId" = ? ORDER BY "updated_at" DESC LIMIT 1', listId)[0]?.targetListId;
