import { chunk, keyBy } from 'lodash-es';
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { entryValueKey, getEntryValue } from '../../shared/utils/entryValue';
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

/**
 * Leaves what places an entry in its tree, and what its card needs before the rest is there: to open it, to rename it, to
 * tick it off, and to add a category or a person to those that it has.
 */
export function makeAbridging(field: TreeField, listElements: readonly ListElement[]) {
  const treeKeys = (['connected', 'sortOrder', 'parents', 'path'] as const).map((part) => entryValueKey(field, part));
  const cardKeys = listElements.flatMap((element) => [
    ...(element.isPrimary ? (['text', 'textType'] as const) : []).map((part) => entryValueKey(element, part)),
    ...(['categories', 'persons', 'persons_sort'] as const).map((part) => entryValueKey(element, part)),
  ]);
  const keys = [...ownKeys, ...treeKeys, ...cardKeys];
  const childrenKey = entryValueKey(field, 'references');
  return (entry: ListEntry): ListEntry => {
    const whole = entry as unknown as Record<string, unknown>;
    const abridged: Record<string, unknown> = { isAbridged: true };
    for (const key of keys) if (key in whole) abridged[key] = whole[key];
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
