import type { MarkdownIt, StateBlock, StateInline } from 'markdown-it';
import { escapeHtml } from '../../shared/utils/html';

interface MathOptions {
  /** A single character. Formulas are enclosed in two of them on each side. */
  delimiter?: string;
}

interface Tools {
  unescapeHtml: (text: string) => string;
  /** Without this function, formulas stay plain text. */
  typeset?: (formula: string, isDisplayed: boolean) => string;
}

const isEscaped = (text: string, position: number) => text[position - 1] === '\\';

function lengthOfRun(text: string, start: number, character: string, end = text.length): number {
  let position = start;
  while (position < end && text[position] === character) position += 1;
  return position - start;
}

/** Formulas: `$$a^2$$` within a sentence, or lines between two lines of `$$`. Any other number of dollar signs is plain text. */
export const makeMathPlugin = ({ unescapeHtml, typeset }: Tools) =>
  function addMath(parser: MarkdownIt, { delimiter = '$' }: MathOptions = {}): void {
    if (delimiter.length !== 1) throw new Error('invalid delimiter');
    if (!typeset) return;

    /** Returns the position of the closing pair. Returns -1 if there is none, and null if a bracket is closed that was not opened. */
    function findClosingPair({ src, posMax }: StateInline, start: number): number | null {
      let depth = 0;
      for (let position = start; position < posMax; position += 1) {
        const character = src[position];
        if (character === '{' && !isEscaped(src, position)) depth += 1;
        else if (character === '}' && !isEscaped(src, position)) {
          depth -= 1;
          if (depth < 0) return null;
        } else if (character === delimiter && depth === 0) {
          const length = lengthOfRun(src, position, delimiter, posMax);
          if (length === 2) return position;
          position += length - 1;
        }
      }
      return -1;
    }

    function parseInline(state: StateInline, isLookingAhead: boolean): boolean {
      const { src, pos, posMax } = state;
      if (src[pos] !== delimiter) return false;
      const length = lengthOfRun(src, pos, delimiter, posMax);
      const closing = length === 2 ? findClosingPair(state, pos + 2) : null;

      if (closing === null || closing < 0) {
        // the whole sequence is plain text, so none of its characters starts a formula
        if (!isLookingAhead) state.pending += src.slice(pos, pos + length);
        state.pos += length;
        return true;
      }
      if (!isLookingAhead) {
        const token = state.push('math', '', 0);
        token.block = true;
        token.content = src
          .slice(pos + 2, closing)
          .replace(/[ \n]+/g, ' ')
          .trim();
      }
      state.pos = closing + 2;
      return true;
    }

    const contentOf = ({ src, bMarks, tShift, eMarks }: StateBlock, line: number) => src.slice(bMarks[line] + tShift[line], eMarks[line]);

    function parseBlock(state: StateBlock, startLine: number, endLine: number, isLookingAhead: boolean): boolean {
      // if there is text after the opening pair, the formula is part of a sentence
      const opening = contentOf(state, startLine);
      if (lengthOfRun(opening, 0, delimiter) !== 2 || opening.slice(2).trim()) return false;

      let line = startLine + 1;
      let isClosed = false;
      for (; line < endLine; line += 1) {
        if (!state.isEmpty(line) && state.sCount[line] < state.blkIndent) break;
        const content = contentOf(state, line);
        const length = lengthOfRun(content, 0, delimiter);
        isClosed = length >= 2 && state.sCount[line] - state.blkIndent < 4 && !content.slice(length).trim();
        if (isClosed) break;
      }
      // without a closing pair this is plain text, so that it does not swallow everything after it
      if (!isClosed || isLookingAhead) return isClosed;

      const token = state.push('math', '', 0);
      token.block = true;
      token.content = state
        .getLines(startLine + 1, line, state.sCount[startLine], false)
        .replace(/[ \n]+/g, ' ')
        .trim();
      state.line = line + 1;
      token.map = [startLine, state.line];
      return true;
    }

    parser.inline.ruler.push('math', parseInline);
    // register it before paragraphs, which accept every line
    parser.block.ruler.before('paragraph', 'math', parseBlock);
    parser.renderer.rules.math = (tokens, index, _options, environment) => {
      const { content, block } = tokens[index];
      return environment?.keepsFormulas ? `$$${escapeHtml(unescapeHtml(content))}$$` : typeset(unescapeHtml(content), block);
    };
  };
