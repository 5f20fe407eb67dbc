/*
 * Marks search terms in a text with spans and can reduce a long text to the parts around them. For
 * the short form, ranges are first found in the raw text, then each slice is escaped and
 * highlighted by itself. This order matters, because escaping changes the offsets and a cut in
 * escaped text could split an entity.
 */
import { escapeRegExp } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { textEllipsis } from '../../shared/constants/texts';
import { escapeTyped } from '../../shared/utils/html';
import { shorten } from '../../shared/utils/text';
import { splitAtTags } from './markupPieces';

/** The number of spaces up to which the text on each side of a term is included. */
const blanksAround = 11;
const lengthWithoutTerm = 200;

/** Prevents a match inside of an HTML entity such as "&amp;". */
const outsideEntity = '(?<!&#?\\w{0,30}(?=#?\\w{0,30};))';

/**
 * Offsets into the raw text; `end` is exclusive.
 */
interface Piece {
  start: number;
  end: number;
}

/** Returns the term with the words around it, or null if the text does not contain it. */
function findPiece(text: string, term: string): Piece | null {
  const found = text.search(new RegExp(escapeRegExp(term), 'i'));
  if (found < 0) return null;
  const isBlank = (index: number) => text[index] === ' ' || text[index] === '\t';
  let start = found;
  // Walks left until the 11th blank, which is included. For "w30." in "w0. w1. w2. …" the piece
  // starts at the blank before "w20.".
  for (let blanks = 0; start > 0 && blanks < blanksAround; ) {
    start -= 1;
    if (isBlank(start)) blanks += 1;
  }
  let end = found + term.length;
  for (let blanks = 0; end < text.length && blanks < blanksAround; end += 1) if (isBlank(end)) blanks += 1;
  return { start, end };
}

/** Returns the parts in their order, without overlaps. */
function findPieces(text: string, terms: string[]): Piece[] {
  let lastEnd = 0;
  return terms
    .map((term) => findPiece(text, term))
    .filter((piece) => piece !== null)
    .sort((one, other) => one.start - other.start)
    .flatMap(({ start, end }) => {
      // Cuts off what an earlier piece already covers: 10–50 and 30–80 become 10–50 and 50–80,
      // while 20–40 would be dropped. This relies on the sorting above.
      const piece = { start: Math.max(start, lastEnd), end };
      if (piece.start >= end) return [];
      lastEnd = end;
      return [piece];
    });
}

interface Options {
  htmlIsAlreadyEscaped?: boolean;
  truncateAroundTerms?: boolean;
}

module('kelbro.utils').filter(
  'highlightMultiple',
  inject([], () => (value: unknown, terms: unknown, { htmlIsAlreadyEscaped = false, truncateAroundTerms = false }: Options = {}) => {
    const text = String(value ?? '');
    const escape = (part: string) => (htmlIsAlreadyEscaped ? part : escapeTyped(part));
    // Accepts one term or an array. Empty terms must go, because they would match at every
    // position.
    const wanted = [...new Set([terms ?? []].flat())].filter(Boolean) as string[];
    if (!wanted.length || !text) return escape(text);

    // Terms are escaped like the text, so "<" is searched as "&lt;". Alternatives are tried in
    // order, so with "a" before "ab" just the "a" is marked.
    const anyTerm = wanted.map((term) => escapeRegExp(escape(term))).join('|');
    const match = new RegExp(`${outsideEntity}(?:${anyTerm})${outsideEntity}`, 'gi');
    const highlight = (part: string) =>
      splitAtTags(escape(part))
        .map((piece, index) => (index % 2 ? piece : piece.replace(match, '<span class="tavrin-highlight-match">$&</span>')))
        .join('');
    if (!truncateAroundTerms) return highlight(text);

    const pieces = findPieces(text, wanted);
    if (!pieces.length) return escape(shorten(text, lengthWithoutTerm));
    let html = '';
    let lastEnd = 0;
    for (const { start, end } of pieces) {
      // Pieces that touch are joined without an ellipsis.
      if (start > lastEnd) html += textEllipsis;
      html += highlight(text.slice(start, end));
      lastEnd = end;
    }
    return lastEnd < text.length ? html + textEllipsis : html;
  }),
);
