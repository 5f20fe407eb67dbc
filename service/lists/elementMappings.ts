import { omitBy, sortBy } from 'lodash-es';
import type { ElementMapping, List, ListElement, Stamp, Uuid } from '../../src/shared/records';
import { isTransferable, meanTheSame, pairFields } from '../../src/shared/utils/entries/pairFields';
import { type Grant, ownerOf } from '../access/rights';
import { now, table } from '../db/database';
import { caller } from '../http/caller';
import { categoryOf, elementsOf, isVisible, toElement } from './elements';

export type SuggestionsMap = Record<Uuid, Uuid | '' | null>;

interface StoredMapping {
  id: number;
  listId: number;
  targetListId: number;
  /** Missing for visitors. */
  userId?: number;
  /** Contains only fields that users were asked about. */
  suggestionsMap: SuggestionsMap;
  confirmed_at?: Stamp;
  updated_at: Stamp;
}

/** The lists that each user has moved or copied entries to, and the field mapping that the user has last confirmed for them. */
const mappings = table<StoredMapping>('elementMappings', { columns: ['listId', 'targetListId', 'userId', 'updated_at'] });

/** Fields whose values users enter. */
export const mappable = (listId: number, grant: Grant) =>
  elementsOf(listId)
    .filter((element) => !categoryOf(element).isStatic && isVisible(element, grant))
    .map(toElement);

/** Returns what the caller has confirmed, and what others have confirmed last, which is only proposed. */
function findConfirmed(listId: number, targetListId: number) {
  const known = sortBy(mappings.where({ listId, targetListId }), 'confirmed_at');
  const own = known.find(({ userId }) => userId && userId === caller().user?.id);
  const confirmed = own?.suggestionsMap ?? {};
  const taken = new Set(Object.values(confirmed));
  const ofOthers: SuggestionsMap = Object.assign({}, ...known.map(({ suggestionsMap }) => suggestionsMap));
  return {
    confirmed,
    confirmed_at: own?.confirmed_at,
    proposed: { ...omitBy(ofOthers, (target) => target && taken.has(target)), ...confirmed },
  };
}

/** A list, and what the caller may do and see there. */
export interface Side {
  list: List;
  grant: Grant;
}

/**
 * Returns the fields that the caller cannot see in the target list, by the uuids of the source fields that mean the same. They receive the
 * values without a question, since others work with them there. Both lists must have the same owner: otherwise anybody could fill in hidden
 * fields from a list of their own.
 */
export function findHiddenTargets(source: Side, target: Side): Record<Uuid, ListElement> {
  const [owner, ownerThere] = [source, target].map(({ list }) => ownerOf(list)?.id);
  if (source.grant.isPublic || target.grant.isPublic || owner !== ownerThere) return {};
  const targets = mappable(target.list.id, { ...target.grant, elementRestrictions: null });
  return Object.fromEntries(
    mappable(source.list.id, source.grant).flatMap((field) => {
      const same = targets.filter((other) => isTransferable(categoryOf(field)) && meanTheSame(field, other));
      return same.length && !same.some((other) => isVisible(other, target.grant)) ? [[field.uuid, same[0]]] : [];
    }),
  );
}

export function suggestMapping(source: Side, target: Side): ElementMapping {
  const hidden = findHiddenTargets(source, target);
  const sourceListElements = mappable(source.list.id, source.grant).filter(({ uuid }) => !hidden[uuid]);
  const targetListElements = mappable(target.list.id, target.grant);
  const { confirmed, confirmed_at, proposed } = findConfirmed(source.list.id, target.list.id);
  const suggestionsMap = pairFields(sourceListElements, targetListElements, categoryOf, proposed);
  const isConfirmed = (uuid: Uuid) => uuid in confirmed && (confirmed[uuid] || null) === suggestionsMap[uuid];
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
  const userId = caller().user?.id;
  const known = mappings.where({ listId, targetListId }).find((mapping) => mapping.userId === userId);
  const changes = confirmed ? { suggestionsMap: { ...known?.suggestionsMap, ...confirmed }, confirmed_at: now() } : {};
  if (known) mappings.update(known.id, changes);
  else mappings.insert({ listId, targetListId, userId, suggestionsMap: {}, updated_at: now(), ...changes });
}

/** Returns the list that entries of this one were last moved or copied to. */
export const lastTargetOf = (listId: number): number | undefined =>
  mappings.select('"listId" = ? ORDER BY "updated_at" DESC LIMIT 1', listId)[0]?.targetListId;
