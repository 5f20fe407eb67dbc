import { keyBy } from 'lodash-es';

type Dated = { updated_at?: unknown } | null | undefined;
type Named = Dated & { uuid?: unknown; id?: unknown };

/**
 * Whether the stored record is newer than the one that has arrived. Responses can overtake each other, and the newer record would not
 * be sent again. Stored records have the timestamps of the server, never those of this device's clock.
 */
export const isOutdated = (arrived: Dated, held: Dated): boolean =>
  Date.parse(String(held?.updated_at)) > Date.parse(String(arrived?.updated_at));

const nameOf = (record: Named | undefined) => record?.uuid ?? record?.id;
const newerOf = (arrived: Named, held: Named | undefined) =>
  held && nameOf(arrived) !== undefined && nameOf(arrived) === nameOf(held) && isOutdated(arrived, held) ? held : arrived;

/** Returns the arrived record, or list of records, but keeps each held record that is newer. */
export function keepNewer<Value>(arrived: Value, held: unknown): Value {
  if (!arrived || typeof arrived !== 'object' || !held || typeof held !== 'object') return arrived;
  if (!Array.isArray(arrived)) return newerOf(arrived as Named, held as Named) as Value;
  // most collections are already stored by uuid or id
  const heldByName = Array.isArray(held) ? keyBy(held, nameOf) : (held as Record<string, Named>);
  const kept = arrived.map((record) => newerOf(record, heldByName[String(nameOf(record))]));
  return kept.some((record, index) => record !== arrived[index]) ? (kept as Value) : arrived;
}
