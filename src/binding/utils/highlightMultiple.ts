import { escapeRegExp, sortBy, uniq } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { textEllipsis } from '../../shared/constants/texts';
import { TavrinSharedUtils } from '../../shared/utils';

interface Options {
  htmlIsAlreadyEscaped?: boolean;
  truncateAroundTerms?: boolean;
}

/** Blanks that a piece of text keeps on each side of a term. */
const blanksAround = 10;
/** Characters of a text in which no term occurs. */
const lengthWithoutTerms = 200;

const isBlank = (character: string) => character === ' ' || character === '\t';

/** From `from` on, up to the blank that is one too many. */
function findEdge(text: string, from: number, step: 1 | -1): number {
  let blanks = 0;
  for (let index = from; index >= 0 && index < text.length; index += step) {
    if (isBlank(text[index])) blanks += 1;
    if (blanks > blanksAround) return index;
  }
  return step === 1 ? text.length : 0;
}

/** The pieces of the text around the first place of each term; pieces that meet follow each other without a gap. */
export function getWindows(text: string, terms: readonly string[]): { start: number; end: number }[] {
  const lowerText = text.toLowerCase();
  const around = terms.flatMap((term) => {
    const index = lowerText.indexOf(term.toLowerCase());
    if (index < 0) return [];
    return [{ start: findEdge(text, index, -1), end: Math.min(text.length, findEdge(text, index + term.length, 1) + 1) }];
  });
  let lastEnd = 0;
  return sortBy(around, 'start').flatMap(({ start, end }) => {
    const free = Math.max(start, lastEnd);
    lastEnd = Math.max(lastEnd, end);
    return free < end ? [{ start: free, end }] : [];
  });
}

/** Marks search terms in a text. What comes out is HTML, made from text that is escaped first. */
export function highlightMultiple(value: unknown, terms?: string | readonly string[] | null, options: Options = {}): string {
  const { htmlIsAlreadyEscaped = false, truncateAroundTerms = false } = options ?? {};
  const text = value === undefined || value === null ? '' : String(value);
  const toHtml = (piece: string) => (htmlIsAlreadyEscaped ? piece : TavrinSharedUtils.escapeHtml(piece));
  const wanted = uniq(typeof terms === 'string' ? [terms] : (terms ?? [])).filter(Boolean);
  if (wanted.length === 0 || !text) return toHtml(text);

  // tags are passed over, and so are escaped characters, of which a term may be a part
  const anyTerm = wanted.map((term) => escapeRegExp(TavrinSharedUtils.escapeHtml(term))).join('|');
  const pattern = new RegExp(`<[^>]*>|(${anyTerm})|&#?\\w+;`, 'gi');
  const highlight = (piece: string) =>
    toHtml(piece).replace(pattern, (match, term) => (term ? `<span class="tavrin-highlight-match">${term}</span>` : match));
  if (!truncateAroundTerms) return highlight(text);

  const windows = getWindows(text, wanted);
  if (windows.length === 0) return toHtml(TavrinSharedUtils.shorten(text, lengthWithoutTerms));
  let end = 0;
  const pieces = windows.map((piece) => {
    const gap = piece.start > end ? textEllipsis : '';
    end = piece.end;
    return gap + highlight(text.slice(piece.start, piece.end));
  });
  return pieces.join('') + (end < text.length ? textEllipsis : '');
}

module('kelbro.utils').filter(
  'highlightMultiple',
  inject([], () => highlightMultiple),
);
