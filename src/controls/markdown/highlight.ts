/*
 * Adds an inline rule that turns the text between two pairs of carets into a `mark` element. The
 * rule checks the opening pair, `findClosingPair` walks ahead to its partner, and the text between
 * them is tokenized by the same parser, which is how nested highlights arise. Both work on the
 * parser's shared `state`, so its position and end have to be put back.
 */
import type { MarkdownIt, StateInline } from 'markdown-it';

const isSpace = (character: string | undefined) => character === ' ' || character === '\n';

/** Returns the position of the pair that closes the highlight at `start`, or -1. */
function findClosingPair(state: StateInline, start: number): number {
  const { src, posMax } = state;
  let level = 1;
  state.pos = start;
  while (state.pos + 1 < posMax) {
    const { pos } = state;
    const [before, after] = [src[pos - 1], src[pos + 2]];
    if (src[pos] === '^' && src[pos + 1] === '^' && before !== '^' && after !== '^') {
      // In `^^very ^^dark^^ ink^^`, the pair after a space raises the level to 2, and the next two
      // pairs lower it to 0.
      if (!isSpace(before)) level -= 1;
      else if (!isSpace(after)) level += 1;
      if (level === 0) return pos;
    }
    // skip constructs such as code as a whole
    state.md.inline.skipToken(state);
  }
  return -1;
}

/** Adds highlighted text: `^^important^^`. Highlights can be nested. */
export function addHighlight(parser: MarkdownIt): void {
  parser.inline.ruler.push('highlight', (state, isLookingAhead) => {
    const { src, pos: start, posMax } = state;
    if (isLookingAhead || src[start] !== '^' || src[start + 1] !== '^' || start + 5 > posMax) return false;
    if (src[start - 1] === '^' || src[start + 2] === '^' || isSpace(src[start + 2])) return false;
    if (state.level >= (parser.options.maxNesting ?? 100)) return false;

    const closing = findClosingPair(state, start + 2);
    if (closing < 0) {
      state.pos = start;
      return false;
    }
    state.pos = start + 2;
    // Tokenizing must stop before the closing pair; the real end is restored below.
    state.posMax = closing;
    state.push('mark_open', 'mark', 1);
    state.md.inline.tokenize(state);
    state.push('mark_close', 'mark', -1);
    state.pos = closing + 2;
    state.posMax = posMax;
    return true;
  });
}
