import type { QueryTreeNode } from '../../shared/utils/filters/luceneUtils';

const implicit = '<implicit>';
const everything: QueryTreeNode = { field: implicit, term: '*' };

const withoutEscapes = (text: string) => text.replace(/\\(.)/gs, '$1');

/**
 * Reads a search text as the tree that the data SDK evaluates.
 *
 * | text                        | finds                                                  |
 * | --------------------------- | ------------------------------------------------------ |
 * | `oat milk`, `oat AND milk`  | both words, in any place                               |
 * | `"oat milk"`                | the two together                                       |
 * | `oat OR milk`               | one of them                                            |
 * | `oat -milk`, `oat NOT milk` | the first without the second                           |
 * | `-milk`, `NOT milk`         | all but those with the word                            |
 * | `oat*`, `*milk`             | a text that begins, or ends, like this                 |
 * | `notes:milk`                | the word in a field, also with a group in parentheses  |
 * | `workload:[1 TO 5}`         | a range; the curly brace leaves its bound out          |
 * | `\-milk`                    | what a backslash precedes is an ordinary character     |
 *
 * Parentheses bind first, and what is excluded is the one clause behind its sign. All else is joined to the right:
 * `a OR b c` is `a OR (b c)`.
 */
export function parseQuery(text: string): QueryTreeNode {
  let position = 0;

  /** Goes on behind the pattern and blanks before it, if it comes next. */
  function take(pattern: RegExp): RegExpExecArray | null {
    const sticky = new RegExp(`\\s*(?:${pattern.source})`, `y${pattern.flags}`);
    sticky.lastIndex = position;
    const found = sticky.exec(text);
    if (found) position = sticky.lastIndex;
    return found;
  }
  const fail = () => {
    throw new SyntaxError(`Unexpected ${position < text.length ? `"${text.slice(position, position + 20)}"` : 'end'} at ${position}`);
  };

  const takeExclusion = () => take(/NOT(?=[\s(])|[-!](?=[^\s)])/);

  function parseClauses(field: string): QueryTreeNode {
    let left: QueryTreeNode = takeExclusion() ? { left: everything, operator: 'NOT', right: parseClause(field) } : parseClause(field);
    while (!take(/$|(?=\))/)) {
      const operator = take(/AND(?=[\s(])|&&/) ? 'AND' : take(/OR(?=[\s(])|\|\|/) ? 'OR' : implicit;
      if (operator === 'OR' || !takeExclusion()) return { left, operator, right: parseClauses(field) };
      left = { left, operator: 'NOT', right: parseClause(field) };
    }
    return left;
  }

  function parseClause(outerField: string): QueryTreeNode {
    take(/\+(?=[^\s)])/);
    // URLs and times contain a colon, too
    const field = take(/(\p{L}[\p{L}\d_.-]*):(?=[^\s/)])/u)?.[1] ?? outerField;

    if (take(/\(/)) {
      const group = parseClauses(field);
      return take(/\)/) ? group : fail();
    }
    const range = take(/([[{])\s*("[^"]*"|[^\s"]+)\s+TO\s+("[^"]*"|[^\s"\]}]+)\s*([\]}])/);
    if (range) {
      const [, start, term_min, term_max, end] = range.map((part) => part.replace(/^"(.*)"$/, '$1'));
      return { field, term_min, term_max, inclusive_min: start === '[', inclusive_max: end === ']' };
    }
    const phrase = take(/"((?:\\.|[^"\\])+)"/s);
    if (phrase) return { field, term: withoutEscapes(phrase[1]) };
    const word = take(/(?!(?:AND|OR|NOT|&&|\|\|)(?:[\s()]|$)|["[{])((?:\\.|[^\s()\\])+)/s);
    return word ? { field, term: withoutEscapes(word[1]) } : fail();
  }

  if (!text.trim()) return {};
  const tree = parseClauses(implicit);
  return take(/$/) ? tree : fail();
}
