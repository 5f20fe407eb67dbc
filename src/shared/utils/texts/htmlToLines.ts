import { textTypes } from '../../constants/texts';
import { escapeMarkup } from '../html';
import { decodeEntities, markdownToText } from '../plainText';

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

export const linesToHtml = (text: string): string =>
  text
    .split(/\r?\n/)
    .map((line) => `<div>${escapeMarkup(line) || '<br>'}</div>`)
    .join('\n');

/** Tells whether a cell of a file contains a formatted text, as exports write it. */
export const isFormattedText = (text: string): boolean =>
  /^<(?:div|p|[ou]l|h[1-6]|table|blockquote|pre)[\s>]/i.test(text) && text.trimEnd().endsWith('>');

/** Returns an unformatted text as a field stores it. Otherwise a field with formatted texts would lose line breaks and characters like "<". */
export const toTextOfType = (text: string, textType: unknown): string => (textType === textTypes.HTML && text ? linesToHtml(text) : text);

/** Removes the markup from a text, like `toPlainText`, but keeps its lines. */
export function toPlainLines(text: string, textType: unknown): string {
  if (textType === textTypes.HTML) return htmlToLines(text);
  return textType === textTypes.MARKDOWN ? markdownToText(text).trim() : text;
}
