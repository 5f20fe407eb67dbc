import { textTypes } from '../constants/texts';
import { unescapeHtml } from './html';

/** Replaces entities such as "&amp;" by their characters. */
export const decodeEntities = (text: string) => unescapeHtml(text.replace(/&nbsp;/g, ' '));
const htmlToText = (html: string) => decodeEntities(html.replace(/<[^<>]*>/g, ' '));

const lineMarks = /^[ \t]*(?:`{3,}.*|(?:(?:#{1,6}|>|[-*+]|\d{1,9}[.)])[ \t]+)*(?:\[[ xX]\][ \t]+)?(?:[-*_]{3,}[ \t]*$)?)/gm;
const codeBlocks = /^[ \t]*(`{3,})[^`\n]*\n([\s\S]{0,5000}?)^[ \t]*\1`*[ \t]*$/gm;
const codeOrEscaped = /(?<!`)(`{1,2})(?!`)([^\n]{0,500}?[^`\n])\1(?!`)|\\([!-/:-@[-`{-~])/g;
const links = /!?\[([^[\]\n]{0,500})\]\([^()\s]{0,2000}(?:\s+"[^"\n]{0,500}")?\)/g;
/** Matches HTML tags, but not URLs or e-mail addresses in angle brackets. */
const tags = /<(?:\/?[a-z][a-z\d-]*(?:\s[^<>]*)?\/?|!--[^<>]*--)>/gi;
/** Matches markup around words. In "2 * 3 * 4" and inside a word, "*" and "_" are normal characters. */
const pairs = /(\*{1,3}|~~|==)(?=\S)([^*~=\n]{0,500}?\S)\1|(?<![\p{L}\p{N}_])(_{1,3})(?=\S)([^_\n]{0,500}?\S)\3(?![\p{L}\p{N}_])/gu;
const withoutPairs = (text: string) => text.replace(pairs, (...[, , inner, , innerOfUnderscores]) => inner ?? innerOfUnderscores);

/** Matches "**words**", but not the signs in "5*3*2" or in URLs. */
const emphasis = /(https?:\/\/\S+)|(?<![\p{L}\p{N}*_~])(\*{1,3}|_{1,3}|~~)(?=\S)([^\n]{0,500}?\S)\2(?![\p{L}\p{N}*_~])/gu;
/** Removes only the marks around words, from a text that is otherwise shown as typed. */
export function withoutEmphasis(text: string): string {
  const remove = (typed: string) => typed.replace(emphasis, (_all, url, _marks, words) => url ?? words);
  // run it twice, because marks can be nested
  return remove(remove(text));
}

/** Escaped characters are temporarily replaced by private-use ones, while the markup is removed. */
const privateArea = 0xe000;
const hideSigns = (text: string) => text.replace(/[!-/:-@[-`{-~]/g, (sign) => String.fromCharCode(privateArea + sign.charCodeAt(0)));
const showSigns = (text: string) => text.replace(/[\ue021-\ue07e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - privateArea));

/** Removes the markup from Markdown. Keeps its lines. */
export function markdownToText(markdown: string): string {
  const text = markdown
    .replace(codeBlocks, (_all, _marks, code) => hideSigns(code))
    .replace(lineMarks, '')
    .replace(codeOrEscaped, (_all, _marks, code, escaped) => hideSigns(code ?? escaped))
    .replace(tags, ' ')
    .replace(links, '$1');
  // run it twice, because markup can be nested
  return showSigns(decodeEntities(withoutPairs(withoutPairs(text))));
}

/** Removes the markup from a text, for titles, searching and sorting. The result is a single line, unless the text is plain. */
export function toPlainText(text: string, textType: unknown): string {
  if (textType === textTypes.HTML) return htmlToText(text).replace(/\s+/g, ' ').trim();
  if (textType === textTypes.MARKDOWN) return markdownToText(text).replace(/\s+/g, ' ').trim();
  return text;
}
