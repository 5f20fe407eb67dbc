import { chunk, keyBy } from 'lodash-es';
import type { ElementCategory, ElementCategoryName, ListElement, ListEntry, Uuid } from '../../shared/records';
import { entryValueKey, getEntryValue, type ValuePart } from '../../shared/utils/entryValue';
import { makeValueSharing } from '../../shared/utils/shareValues';
import type { TreeField } from './tree';

/** Of longer lists a view keeps whole records only for what has been in view. */
export const MAX_WHOLE_ENTRIES = 1000;
/** Entries so close to the view are completed. */
const NEAR = 100;
/** Together with these, so that scrolling asks for many at once. */
const AROUND = 200;

const ownKeys = ['id', 'uuid', 'listId', 'shortId', 'displayString'];
/** A mark of its own: no key is in every record, since entries made offline lack what the server adds. */
type Abridged = { isAbridged?: boolean };
export const isAbridged = (entry: ListEntry) => Boolean((entry as Abridged).isAbridged);

const partsOnCards: { [Name in ElementCategoryName]?: readonly ValuePart[] } = {
  Categories: ['categories'],
  Persons: ['persons', 'persons_sort'],
};

/**
 * Leaves what places an entry in its tree, and what its card needs before the rest is there: to open it, to rename it, to
 * tick it off, and to add a category or a person to those that it has.
 */
export function makeAbridging(field: TreeField, listElements: readonly ListElement[], ecMap: Readonly<Record<number, ElementCategory>>) {
  const treeKeys = (['connected', 'sortOrder', 'parents', 'path'] as const).map((part) => entryValueKey(field, part));
  const cardKeys = listElements.flatMap((element) => {
    const parts = element.isPrimary ? (['text', 'textType'] as const) : (partsOnCards[ecMap[element.elementcategory]?.name] ?? []);
    return parts.map((part) => entryValueKey(element, part));
  });
  const keys = [...ownKeys, ...treeKeys, ...cardKeys];
  const childrenKey = entryValueKey(field, 'references');
  // A copy of a parsed object takes a fifth of the memory of one that gets more than 15 keys one by one.
  const template = JSON.stringify(Object.fromEntries(['isAbridged', childrenKey, ...keys].map((key) => [key, null])));
  const blank: Record<string, unknown> = JSON.parse(template);
  return (entry: ListEntry): ListEntry => {
    const whole = entry as unknown as Record<string, unknown>;
    const abridged = { ...blank, isAbridged: true } as Record<string, unknown>;
    for (const key of keys) abridged[key] = whole[key];
    // one is enough to tell that there are children
    abridged[childrenKey] = getEntryValue(entry, field, 'references')?.slice(0, 1);
    return abridged as unknown as ListEntry;
  };
}

interface Options {
  load(uuids: Uuid[]): PromiseLike<ListEntry[]>;
  getField(): TreeField;
}

/** Gives abridged entries the rest of their values, in place, since several lists hold them. */
export function makeCompletion({ load, getField }: Options) {
  const awaited = new WeakSet<ListEntry>();

  async function complete(entries: readonly ListEntry[]): Promise<ListEntry[]> {
    const completed: ListEntry[] = [];
    const shareValues = makeValueSharing();
    for (const part of chunk(entries.filter(isAbridged), MAX_WHOLE_ENTRIES)) {
      const byUuid = keyBy(part, 'uuid');
      const pathKey = entryValueKey(getField(), 'path');
      for (const whole of shareValues(await load(Object.keys(byUuid)))) {
        const entry = byUuid[whole.uuid] as unknown as Record<string, unknown>;
        // A new path is told on its own, and may have overtaken this response.
        completed.push(Object.assign(entry, whole, { [pathKey]: entry[pathKey], isAbridged: undefined }));
      }
    }
    return completed;
  }

  return {
    complete,
    /** For the rows in view, from the first to the last. Resolves with those that have changed. */
    async completeAround(rows: readonly ListEntry[], first: number, last: number): Promise<ListEntry[]> {
      const findWithin = (distance: number) =>
        rows.slice(Math.max(0, first - distance), last + 1 + distance).filter((entry) => isAbridged(entry) && !awaited.has(entry));
      if (findWithin(NEAR).length === 0) return [];
      // After a jump those in view come first.
      const inView = findWithin(0);
      const entries = inView.length > 0 ? inView : findWithin(AROUND);
      for (const entry of entries) awaited.add(entry);
      try {
        return await complete(entries);
      } finally {
        for (const entry of entries) awaited.delete(entry);
      }
    },
  };
}
