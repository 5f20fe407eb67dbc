import { decodeEntities } from '../plainText';

const lineBreaks = /(<br\s*\/?>|<\/?(?:div|p|[ou]l|li|d[ldt]|h\d|hr|table|caption|tr|blockquote|pre)(?:\s[^<>]*)?>)/i;

/** Returns the text of HTML, with its lines. Words that are partly formatted stay whole. */
export function htmlToLines(html: string): string {
  const lines: string[] = [];
  let line = '';
  let isCode = false;
  const parts = html.split(lineBreaks);
  for (const [index, part] of parts.entries()) {
    if (index % 2 === 0) {
      const text = decodeEntities(part.replace(/<\/t[dh]>/gi, ' ').replace(/<\/?[a-z!][^<>]*>/gi, ''));
      line += isCode ? text : text.replace(/\s+/g, ' ');
      continue;
    }
    // a block begins a line of its own, unless it is at the beginning of one
    if (/^<br/i.test(part) || line.trim()) lines.push(isCode ? line.trimEnd() : line.trim());
    line = '';
    if (/^<\/?pre/i.test(part)) isCode = !part.startsWith('</');
  }
  return [...lines, line.trim()].join('\n').trim();
}
