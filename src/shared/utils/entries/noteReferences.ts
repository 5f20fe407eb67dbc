/**
 * References in the markdown of a block. A backslash keeps a bracket in a title or an alias from counting.
 *
 * | text                              | refers to                            |
 * |-----------------------------------|--------------------------------------|
 * | `[[Title]]`, `#[[Title]]`, `#Tag` | a page, by its title                 |
 * | `((uuid))`                        | a block                              |
 * | `!((uuid))`                       | a task                               |
 * | any of them + `(alias)`           | the same, shown under another name   |
 */
import { escapeRegExp, uniq } from 'lodash-es';

interface Span {
  start: number;
  end: number;
}

export interface ReferenceMatch extends Span {
  kind: 'page' | 'block' | 'task';
  /** The reference as it is written, with its alias. */
  trimmedMatch: string;
  /** Empty for blocks and tasks. */
  title: string;
  /** Empty for pages. */
  uuid: string;
  alias?: string;
}

/** Code, formulas, HTML tags and URLs are verbatim, so they contain no references. */
type Piece = ReferenceMatch | (Span & { kind: 'plain' | 'verbatim' });

/** Limits the search for a closing bracket, so that texts with many opening brackets do not take long. */
const LONGEST_BRACKET = 1000;
const UUID_LENGTH = 36;
const HASHTAG = /#[\p{L}\p{N}][^\s()[\]<>`\\#]{0,200}/uy;
const URL_TEXT = /https?:\/\/[^\s<>]+/y;
const HTML_TAG = /<\/?[a-z][^<>]{0,2000}>/iy;
const BACKTICKS = /`+/y;

export const isUUID = (text: string) => /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i.test(text);
const unescapeBrackets = (text: string) => text.replace(/\\([\\[\]()])/g, '$1');
const mayStartHashtag = (text: string, index: number) => index === 0 || /[\s(*_~]/.test(text[index - 1]);

function matchAt(pattern: RegExp, text: string, index: number) {
  pattern.lastIndex = index;
  return pattern.exec(text)?.[0];
}

/** Returns the index after the closing bracket that belongs to the one at `start`, or 0 if there is none. */
function findClosing(text: string, start: number, [open, close]: '()' | '[]'): number {
  if (text[start] !== open) return 0;
  let depth = 0;
  for (let index = start; index < Math.min(text.length, start + LONGEST_BRACKET); index++) {
    if (text[index] === '\\') index++;
    else if (text[index] === open) depth++;
    else if (text[index] === close && --depth === 0) return index + 1;
  }
  return 0;
}

function findVerbatimEnd(text: string, start: number): number {
  const fence = text.startsWith('$$', start) ? '$$' : matchAt(BACKTICKS, text, start);
  if (fence) return Math.max(text.indexOf(fence, start + fence.length), start) + fence.length;
  if (text.startsWith('](', start)) return findClosing(text, start + 1, '()');
  const found = matchAt(HTML_TAG, text, start) ?? matchAt(URL_TEXT, text, start);
  return found ? start + found.length : 0;
}

function readTarget(text: string, start: number): Pick<ReferenceMatch, 'kind' | 'title' | 'uuid' | 'end'> | undefined {
  const open = '!#'.includes(text[start]) ? start + 1 : start;
  if (text[start] !== '#' && text.startsWith('((', open)) {
    const close = open + 2 + UUID_LENGTH;
    const uuid = text.slice(open + 2, close);
    const kind = open > start ? 'task' : 'block';
    return isUUID(uuid) && text.startsWith('))', close) ? { kind, title: '', uuid, end: close + 2 } : undefined;
  }
  if (text[start] !== '!' && text.startsWith('[[', open)) {
    const close = findClosing(text, open + 1, '[]');
    const title = close && text[close] === ']' ? unescapeBrackets(text.slice(open + 2, close - 1)).trim() : '';
    return title && !title.includes('\n') ? { kind: 'page', title, uuid: '', end: close + 1 } : undefined;
  }
  // punctuation and closing markup after a tag are not part of it
  const tag = mayStartHashtag(text, start) && matchAt(HASHTAG, text, start)?.replace(/[.,;:!?*_~"'”’]{1,20}$/, '');
  return tag ? { kind: 'page', title: tag.slice(1), uuid: '', end: start + tag.length } : undefined;
}

function readPiece(text: string, start: number): Piece | undefined {
  const target = readTarget(text, start);
  if (!target) {
    const end = findVerbatimEnd(text, start);
    return end ? { kind: 'verbatim', start, end } : undefined;
  }
  // a block reference directly after this one is not its alias
  const aliasEnd = readTarget(text, target.end) ? 0 : findClosing(text, target.end, '()');
  const end = aliasEnd || target.end;
  const alias = aliasEnd ? unescapeBrackets(text.slice(target.end + 1, end - 1)) : undefined;
  return { ...target, start, end, alias, trimmedMatch: text.slice(start, end) };
}

function splitText(text: string): Piece[] {
  const pieces: Piece[] = [];
  const possibleStart = /[\\`$<\][(!#]|https?:/g;
  let plainStart = 0;
  for (let found = possibleStart.exec(text); found; found = possibleStart.exec(text)) {
    if (found[0] === '\\') possibleStart.lastIndex++;
    const piece = found[0] !== '\\' && readPiece(text, found.index);
    if (!piece) continue;
    pieces.push({ kind: 'plain', start: plainStart, end: piece.start }, piece);
    plainStart = piece.end;
    possibleStart.lastIndex = piece.end;
  }
  return [...pieces, { kind: 'plain', start: plainStart, end: text.length }];
}

const isReference = (piece: Piece): piece is ReferenceMatch => 'trimmedMatch' in piece;

/** Replaces the references in a text. `replacePlain` is called for the parts that are neither references nor verbatim. */
export const replaceReferences = (text: string, replace: (match: ReferenceMatch) => string, replacePlain = (plain: string) => plain) =>
  splitText(text)
    .map((piece) => {
      if (isReference(piece)) return replace(piece);
      const source = text.slice(piece.start, piece.end);
      return piece.kind === 'plain' ? replacePlain(source) : source;
    })
    .join('');

export const getReferences = (text: string) => splitText(text).filter(isReference);
const referencesOf = (kind: ReferenceMatch['kind']) => (text: string) => getReferences(text).filter((match) => match.kind === kind);
const replacerOf = (kind: ReferenceMatch['kind']) => (text: string, replace: (match: ReferenceMatch) => string) =>
  replaceReferences(text, (match) => (match.kind === kind ? replace(match) : match.trimmedMatch));

export const getPageReferences = referencesOf('page');
export const getBlockReferences = referencesOf('block');
export const getTaskReferences = referencesOf('task');
export const replacePageReferences = replacerOf('page');
export const replaceTaskReferences = replacerOf('task');

export const getReferencedPageTitles = (text: string) => uniq(getPageReferences(text).map(({ title }) => title)).sort();
export const getReferencesBlockUuids = (text: string) => uniq(getBlockReferences(text).map(({ uuid }) => uuid)).sort();
export const getReferencedTaskUuids = (text: string) => uniq(getTaskReferences(text).map(({ uuid }) => uuid)).sort();

/* ------------------------------------------------------------------------ writing */

/** Escapes the brackets in a text, except for matching pairs. */
function enclose(text: string, pair: '()' | '[]') {
  const enclosed = pair[0] + text + pair[1];
  const isReadBack = !text.includes('\\') && findClosing(enclosed, 0, pair) === enclosed.length;
  return isReadBack ? enclosed : pair[0] + text.replace(pair === '()' ? /[\\()]/g : /[\\[\]]/g, '\\$&') + pair[1];
}

export const getSyntaxForPageReferenceWithoutHashtag = (title: string) => `[${enclose(title, '[]')}]`;
export const getDefaultSyntaxForPageReference = (title: string) =>
  readTarget(`#${title}`, 0)?.title === title ? `#${title}` : `#${getSyntaxForPageReferenceWithoutHashtag(title)}`;

/** Returns an empty text if the alias is too long to be recognized again. */
export function getSyntaxForAlias(alias: string) {
  const enclosed = enclose(alias, '()');
  return enclosed.length <= LONGEST_BRACKET ? enclosed : '';
}

/** Writes the references to renamed pages with their new titles. `getNewTitle` returns undefined for all other titles. */
export const renamePageReferences = (text: string, getNewTitle: (title: string) => string | undefined) =>
  replacePageReferences(text, ({ trimmedMatch, title, alias }) => {
    const renamed = getNewTitle(title) ?? title;
    if (renamed === title) return trimmedMatch;
    const write = trimmedMatch.startsWith('#') ? getDefaultSyntaxForPageReference : getSyntaxForPageReferenceWithoutHashtag;
    return write(renamed) + (alias ? getSyntaxForAlias(alias) : '');
  });

/* -------------------------------------------------------------- unlinked mentions */

/** Matches the title as whole words, case-insensitively. */
export const getRegexToFindUnlinkedMentions = (title: string) =>
  new RegExp(`(?<![\\p{L}\\p{N}])${escapeRegExp(title)}(?![\\p{L}\\p{N}])`, 'iu');

/** Finds the first mention outside of references and code. */
export function findUnlinkedMention(text: string, pattern: RegExp): Span | undefined {
  if (!pattern.test(text)) return undefined;
  for (const { kind, start, end } of splitText(text)) {
    const found = kind === 'plain' && pattern.exec(text.slice(start, end));
    if (found) return { start: start + found.index, end: start + found.index + found[0].length };
  }
  return undefined;
}

/* -------------------------------------------------------------- what is being typed */

/** Selecting an item replaces the text from `fullMatchStart` to `fullMatchEnd` by `beforeQuery`, the selected text and `afterQuery`. */
export interface OutlineAutocompleteMatch {
  query: string;
  queryStart: number;
  beforeQuery: string;
  afterQuery: string;
  fullMatchStart: number;
  fullMatchEnd: number;
}

type Matcher = (state: { text: string; caretPosition: number }) => OutlineAutocompleteMatch | null;

function toMatch(text: string, caret: number, [start, queryStart, end]: number[], afterQuery = ''): OutlineAutocompleteMatch | null {
  if (splitText(text).some((piece) => piece.kind === 'verbatim' && piece.start < start && start < piece.end)) return null;
  const [beforeQuery, query] = [text.slice(start, queryStart), text.slice(queryStart, caret)];
  return { query, queryStart, beforeQuery, afterQuery, fullMatchStart: start, fullMatchEnd: end };
}

const matchAfter =
  (trigger: string, end: RegExp): Matcher =>
  ({ text, caretPosition }) => {
    const start = text.slice(0, caretPosition).lastIndexOf(trigger);
    const isOpen = start >= 0 && !/\S/.test(text[start - 1] ?? '') && !end.test(text.slice(start, caretPosition));
    return isOpen ? toMatch(text, caretPosition, [start, start + 1, caretPosition]) : null;
  };

/** text between the cursor and the closing brackets is part of the name that is replaced */
const matchBetween =
  (open: string, close: string): Matcher =>
  ({ text, caretPosition }) => {
    const start = text.slice(0, caretPosition).lastIndexOf(open);
    const queryStart = start + open.length;
    // the name has also ended between the two closing brackets
    const isOver = (part: string) => part.includes(close) || part.includes('\n');
    if (start < 0 || isOver(text.slice(queryStart, caretPosition))) return null;
    const closing = text.indexOf(close, Math.max(queryStart, caretPosition - 1));
    if (closing === caretPosition - 1 && text[caretPosition + 1] !== close[0]) return null;
    const end = text.indexOf(close, caretPosition);
    const rest = text.slice(caretPosition, end);
    const isClosed = end >= 0 && !rest.includes('\n') && !rest.includes(open.slice(-2));
    return toMatch(text, caretPosition, [start, queryStart, isClosed ? end + close.length : caretPosition], close);
  };

/** The names of actions can contain spaces, but not at the start. */
export const matchPartialActionForAutocomplete = matchAfter('/', /^.\s|[\n#[\]()]/);
export const matchPartialTaskNameForAutocomplete = matchBetween('!((', '))');

export const matchPartialPageNameForAutocomplete: Matcher = (state) => {
  const hashtag = matchAfter('#', /[\s[\]()]/)(state);
  // a single hash sign starts a heading
  return matchBetween('[[', ']]')(state) ?? (hashtag?.query && /^[\p{L}\p{N}]/u.test(hashtag.query) ? hashtag : null);
};

export const matchPartialBlockNameForAutocomplete: Matcher = (state) => {
  const match = matchBetween('((', '))')(state);
  return match && state.text[match.fullMatchStart - 1] !== '!' ? match : null;
};
