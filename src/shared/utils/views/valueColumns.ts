import { groupBy } from 'lodash-es';
import type { EntrySource, ListEntry, ValueColumns } from '../../records';

/** Returns null unless every source names the values that it needs. */
export function makeColumnReader(sources: readonly EntrySource[]): ((entries: readonly ListEntry[]) => ValueColumns[]) | null {
  if (sources.some(({ valueKeys }) => !valueKeys)) return null;
  const keysByListId = new Map(sources.map(({ listId, valueKeys }) => [listId, valueKeys ?? []]));
  return (entries) =>
    Object.values(groupBy(entries, 'listId')).map((ofList) => {
      const { listId } = ofList[0];
      const readColumn = (key: string) => ofList.map((entry) => Reflect.get(entry, key) ?? null);
      const keys = ['uuid', 'sortOrder', ...(keysByListId.get(listId) ?? [])];
      return { listId, columns: Object.fromEntries(keys.map((key) => [key, readColumn(key)])) };
    });
}

/** Converts the columns back to entries that only contain these values. */
export const toExcerpts = (lists: readonly ValueColumns[]): ListEntry[] =>
  lists.flatMap(({ listId, columns }) => {
    const named = Object.entries(columns);
    return columns.uuid.map((_, index) => {
      const excerpt: Record<string, unknown> = { listId };
      for (const [key, values] of named) excerpt[key] = values[index];
      return excerpt as ListEntry;
    });
  });
