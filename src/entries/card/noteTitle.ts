import type { ListEntry, ReferencedEntry } from '../../shared/records';
import { toNoteTitle } from '../../shared/utils/noteTitle';

/** The text of a page or block as the outline shows it, on one line. An entry carries the titles of what it refers to. */
export function getNoteTitle(title: string, entry: Partial<ListEntry>, markdownToPlain: (markdown: string) => string): string {
  const values = Object.entries(entry);
  const isPage = values.some(([key, value]) => key.endsWith('_parents') && Array.isArray(value) && value.length === 0);
  if (isPage) return title;
  const referenced = values.flatMap(([key, value]) => (key.endsWith('_references_sort') ? ((value ?? []) as ReferencedEntry[]) : []));
  return toNoteTitle(title, { titleOf: (uuid) => referenced.find((candidate) => candidate.uuid === uuid)?.displayString, markdownToPlain });
}
