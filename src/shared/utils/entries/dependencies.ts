import { uniq } from 'lodash-es';
import type { ListElement, Uuid } from '../../records';
import { getEntryValue, toEntryValues } from './entryValue';

/**
 * Returns the dependencies for the copy of an entry. `nameOf` returns the copy of another entry, or undefined to leave the dependency
 * out.
 */
export function copyDependencies(
  entry: object,
  from: Pick<ListElement, 'uuid'>,
  to: Pick<ListElement, 'uuid'>,
  nameOf: (uuid: Uuid) => Uuid | undefined,
): Record<string, unknown> {
  const references = uniq((getEntryValue(entry, from, 'references') ?? []).flatMap((uuid) => nameOf(uuid) ?? []));
  const tags = Object.entries(getEntryValue(entry, from, 'tags') ?? {}).flatMap(([uuid, tag]) => {
    const copy = nameOf(uuid);
    return copy ? [[copy, tag]] : [];
  });
  return toEntryValues(to, { references, tags: Object.fromEntries(tags) });
}
