import { pickBy } from 'lodash-es';
import type { ListEntry, ReferencedEntry } from '../../shared/records';
import { toNoteTitle } from '../../shared/utils/entries/noteTitle';

const isAtTop = (entry: Partial<ListEntry>) =>
  Object.entries(entry).some(([key, value]) => key.endsWith('_parents') && Array.isArray(value) && value.length === 0);

/**
 * Returns the text of a page or block as shown in the outline, on one line. Entries carry the titles of the entries that they refer
 * to.
 */
export function getNoteTitle(title: string, entry: Partial<ListEntry>, markdownToPlain: (markdown: string) => string): string {
  if (isAtTop(entry)) return title;
  const referenced = Object.entries(entry).flatMap(([key, value]) =>
    key.endsWith('_references_sort') ? ((value ?? []) as ReferencedEntry[]) : [],
  );
  return toNoteTitle(title, { titleOf: (uuid) => referenced.find((candidate) => candidate.uuid === uuid)?.displayString, markdownToPlain });
}

/**
 * Returns only the values that `getNoteTitle` reads. For pages this leaves out the names of their blocks, which may be thousands.
 */
export function pickTitleValues(entry: Partial<ListEntry>): Partial<ListEntry> {
  const suffix = isAtTop(entry) ? '_parents' : '_references_sort';
  return pickBy(entry, (_value, key) => key.endsWith(suffix));
}
