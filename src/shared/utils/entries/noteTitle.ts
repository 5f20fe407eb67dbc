import type { List, Uuid } from '../../records';
import { type ReferenceMatch, replaceReferences } from './noteReferences';
import { findByResourceTag } from './tasks';

/** The markdown parser sees a reference as its number between two private-use characters. */
const MARK = /\ue000(\d+)\ue001/g;

export const isOfNotebook = (list: Partial<List> | null | undefined) =>
  Boolean(list && findByResourceTag([list], { appType: 'quillory', tag: 'notes' }));

interface Sources {
  /** Returns the title of a block or task. Returns nothing if the reader may not see it. */
  titleOf: (uuid: Uuid) => string | null | undefined;
  markdownToPlain: (markdown: string) => string;
}

/** Returns the text of a block as the outline shows it, in a single line. */
export function toNoteTitle(markdown: string, { titleOf, markdownToPlain }: Sources): string {
  function getLabel({ kind, alias, title: pageTitle, uuid }: ReferenceMatch): string {
    if (alias || kind === 'page') return alias || pageTitle;
    return toPlain(titleOf(uuid) ?? '', ({ alias: name, title: ofPage }) => name || ofPage || '…') || '…';
  }
  function toPlain(text: string, label: (match: ReferenceMatch) => string) {
    const labels: string[] = [];
    const marked = replaceReferences(text.replace(/[\ue000\ue001]/g, ''), (match) => `\ue000${labels.push(label(match)) - 1}\ue001`);
    // a number at the beginning, as in "3. May", would be removed like the mark of a list
    return markdownToPlain(marked.replace(/^(\s*\d{1,9})(?=[.)]\s)/, '$1\\'))
      .replace(MARK, (_mark, index) => labels[index] ?? '')
      .replace(/\s+/g, ' ')
      .trim();
  }
  return toPlain(markdown, getLabel);
}
