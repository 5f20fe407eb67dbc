import { moment } from '../../../shared/dateTime';
import type { ListEntry } from '../../../shared/records';

type ReadDate = (entry: ListEntry) => string | null | undefined;

const toTime = (date: string | null | undefined) => (date ? moment(date).valueOf() : null);

/**
 * Puts later dates first. Entries with equal dates are sorted by creation, newest first, and then by id. Dated and undated entries are
 * never compared.
 */
export function goesBefore(entry: ListEntry, other: ListEntry, readDate: ReadDate): boolean {
  const [date, otherDate] = [toTime(readDate(entry)), toTime(readDate(other))];
  if (date !== otherDate) return date !== null && otherDate !== null && date > otherDate;
  const [created, otherCreated] = [toTime(entry.created_at), toTime(other.created_at)];
  if (created === otherCreated) return other.id >= entry.id;
  return created !== null && otherCreated !== null && created > otherCreated;
}
