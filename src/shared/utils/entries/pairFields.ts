import type { ElementCategory, ListElement, ListEntry, Uuid } from '../../records';

type Field = Pick<ListElement, 'uuid' | 'name' | 'elementcategory' | 'isPrimary' | 'elementData'>;
type CategoryOf<Element> = (field: Element) => ElementCategory | undefined;

/** Whether users enter the values of a field, and these go to another list with an entry. Places in trees are kept without a target field. */
export const isTransferable = (category: ElementCategory | undefined): boolean =>
  category !== undefined && !category.isStatic && category.name !== 'Subentries' && category.name !== 'Formula';

/** References need a field for entries of the same list. */
export const fits = (source: Field, target: Field) =>
  source.elementcategory === target.elementcategory && source.elementData?.childListUUID === target.elementData?.childListUUID;

const nameOf = ({ name }: Field) => name.trim().toLowerCase();

/** Whether two fields mean the same: both are the title, or they have the same name and type. All other pairs are only proposals. */
export const meanTheSame = (source: Field, target: Field): boolean =>
  fits(source, target) && ((source.isPrimary && target.isPrimary) || nameOf(source) === nameOf(target));

/**
 * Pairs the fields of a list with those of another one that receive their values. Each field takes the values of one other field. The
 * titles are paired first, then fields of the same name, then the remaining ones by their type alone. Pairs in `chosen` are kept as
 * far as their fields still exist; null leaves a field out.
 */
export function pairFields<Element extends Field>(
  sources: readonly Element[],
  targets: readonly Element[],
  categoryOf: CategoryOf<Element>,
  chosen: Readonly<Record<Uuid, Uuid | '' | null>> = {},
): Record<Uuid, Uuid | null> {
  const free = new Map(targets.map((target) => [target.uuid, target]));
  const pairs: Record<Uuid, Uuid | null> = {};
  const pair = (source: Field, target: Field | undefined) => {
    if (!target) return;
    pairs[source.uuid] = target.uuid;
    free.delete(target.uuid);
  };
  for (const source of sources) {
    const wanted = chosen[source.uuid];
    if (!isTransferable(categoryOf(source)) || wanted === null || wanted === '') pairs[source.uuid] = null;
    else if (wanted) pair(source, free.get(wanted));
  }
  const rules: ((source: Field, target: Field) => boolean)[] = [
    (source, target) => source.isPrimary && target.isPrimary,
    meanTheSame,
    () => true,
  ];
  for (const isMeant of rules) {
    for (const source of sources) {
      if (source.uuid in pairs) continue;
      pair(
        source,
        [...free.values()].find((target) => fits(source, target) && isMeant(source, target)),
      );
    }
  }
  return Object.fromEntries(sources.map(({ uuid }) => [uuid, pairs[uuid] ?? null]));
}

/** Whether any of the entries has a value in the field. An unticked checkbox has none. */
export function isFilledIn(entries: readonly ListEntry[], field: Field, category: ElementCategory): boolean {
  const parts = category.businessDataDefinition;
  const key = `${field.uuid}_${Object.keys(parts).find((part) => parts[part].primary)}`;
  return entries.some((entry) => {
    const value = (entry as unknown as Record<string, unknown>)[key];
    return Array.isArray(value) ? value.length > 0 : Boolean(value) || value === 0;
  });
}
