import { textTypes } from '../constants/texts';
import { unescapeHtml } from './html';

/** The characters that a text of tags means by its entities. */
export const decodeEntities = (text: string) => unescapeHtml(text.replace(/&nbsp;/g, ' '));
const htmlToText = (html: string) => decodeEntities(html.replace(/<[^<>]*>/g, ' '));

const lineMarks = /^[ \t]*(?:`{3,}.*|(?:(?:#{1,6}|>|[-*+]|\d{1,9}[.)])[ \t]+)*(?:\[[ xX]\][ \t]+)?(?:[-*_]{3,}[ \t]*$)?)/gm;
const codeBlocks = /^[ \t]*(`{3,})[^`\n]*\n([\s\S]{0,5000}?)^[ \t]*\1`*[ \t]*$/gm;
const codeOrEscaped = /(?<!`)(`{1,2})(?!`)([^\n]{0,500}?[^`\n])\1(?!`)|\\([!-/:-@[-`{-~])/g;
const links = /!?\[([^[\]\n]{0,500})\]\([^()\s]{0,2000}(?:\s+"[^"\n]{0,500}")?\)/g;
/** Does not match a URL or e-mail address in such brackets. */
const tags = /<(?:\/?[a-z][a-z\d-]*(?:\s[^<>]*)?\/?|!--[^<>]*--)>/gi;
/** Around words: "2 * 3 * 4" is a sum, and inside a word a "_" is only a character. */
const pairs = /(\*{1,3}|~~|==)(?=\S)([^*~=\n]{0,500}?\S)\1|(?<![\p{L}\p{N}_])(_{1,3})(?=\S)([^_\n]{0,500}?\S)\3(?![\p{L}\p{N}_])/gu;
const withoutPairs = (text: string) => text.replace(pairs, (...[, , inner, , innerOfUnderscores]) => inner ?? innerOfUnderscores);

/** Signs that stand for themselves wait among the private characters until the marks have gone. */
const privateArea = 0xe000;
const hideSigns = (text: string) => text.replace(/[!-/:-@[-`{-~]/g, (sign) => String.fromCharCode(privateArea + sign.charCodeAt(0)));
const showSigns = (text: string) => text.replace(/[\ue021-\ue07e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - privateArea));

function markdownToText(markdown: string): string {
  const text = markdown
    .replace(codeBlocks, (_all, _marks, code) => hideSigns(code))
    .replace(lineMarks, '')
    .replace(codeOrEscaped, (_all, _marks, code, escaped) => hideSigns(code ?? escaped))
    .replace(tags, ' ')
    .replace(links, '$1');
  // one pair may hold another
  return showSigns(decodeEntities(withoutPairs(withoutPairs(text))));
}

/** A text without its markup, as titles, searches and sorting take it: on one line, unless it is plain. */
export function toPlainText(text: string, textType: unknown): string {
  if (textType === textTypes.HTML) return htmlToText(text).replace(/\s+/g, ' ').trim();
  if (textType === textTypes.MARKDOWN) return markdownToText(text).replace(/\s+/g, ' ').trim();
  return text;
}
