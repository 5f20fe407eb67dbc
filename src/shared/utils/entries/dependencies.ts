import { uniq } from 'lodash-es';
import type { ListElement, Uuid } from '../../records';
import { getEntryValue, toEntryValues } from './entryValue';

/**
 * Returns the dependencies for the copy of an entry. `copyOf` returns the copy of another entry, or undefined to leave the dependency
 * out.
 */
export function copyDependencies(
  entry: object,
  from: Pick<ListElement, 'uuid'>,
  to: Pick<ListElement, 'uuid'>,
  copyOf: (uuid: Uuid) => Uuid | undefined,
): Record<string, unknown> {
  const references = uniq((getEntryValue(entry, from, 'references') ?? []).flatMap((uuid) => copyOf(uuid) ?? []));
  const tags = Object.entries(getEntryValue(entry, from, 'tags') ?? {}).flatMap(([uuid, tag]) => {
    const copy = copyOf(uuid);
    return copy ? [[copy, tag]] : [];
  });
  return toEntryValues(to, { references, tags: Object.fromEntries(tags) });
}
