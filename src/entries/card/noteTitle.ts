import type { List, ListEntry, ReferencedEntry } from '../../shared/records';
import { type ReferenceMatch, replaceReferences } from '../../shared/utils/noteReferences';
import { findByResourceTag } from '../../shared/utils/tasks';

/** A reference passes the markdown parser as its number between two private-use characters. */
const MARK = /\ue000(\d+)\ue001/g;

export const isOfNotebook = (list: Partial<List> | null | undefined) =>
  Boolean(list && findByResourceTag([list], { appType: 'quillory', tag: 'notes' }));

/** The text of a page or block as the outline shows it, on one line. An entry carries the titles of what it refers to. */
export function getNoteTitle(title: string, entry: Partial<ListEntry>, markdownToPlain: (markdown: string) => string): string {
  const values = Object.entries(entry);
  const isPage = values.some(([key, value]) => key.endsWith('_parents') && Array.isArray(value) && value.length === 0);
  if (isPage) return title;
  const referenced = values.flatMap(([key, value]) => (key.endsWith('_references_sort') ? ((value ?? []) as ReferencedEntry[]) : []));

  function getLabel({ kind, alias, title: pageTitle, uuid }: ReferenceMatch): string {
    if (alias || kind === 'page') return alias || pageTitle;
    const target = referenced.find((candidate) => candidate.uuid === uuid)?.displayString ?? '';
    return toPlain(target, ({ alias: name, title: ofPage }) => name || ofPage || '…') || '…';
  }
  function toPlain(text: string, label: (match: ReferenceMatch) => string) {
    const labels: string[] = [];
    const markdown = replaceReferences(text.replace(/[\ue000\ue001]/g, ''), (match) => `\ue000${labels.push(label(match)) - 1}\ue001`);
    return markdownToPlain(markdown)
      .replace(MARK, (_mark, index) => labels[index] ?? '')
      .replace(/\s+/g, ' ')
      .trim();
  }
  return toPlain(title, getLabel);
}
