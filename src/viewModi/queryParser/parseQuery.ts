import type { QueryTreeNode } from '../../shared/utils/filters/luceneUtils';

const implicit = '<implicit>';
const everything: QueryTreeNode = { field: implicit, term: '*' };

const withoutEscapes = (text: string) => text.replace(/\\(.)/gs, '$1');

/**
 * Parses a search text into the tree that the data SDK evaluates.
 *
 * | text                        | finds                                                  |
 * | --------------------------- | ------------------------------------------------------ |
 * | `oat milk`, `oat AND milk`  | both words, in any place                               |
 * | `"oat milk"`                | the two together                                       |
 * | `oat OR milk`               | one of them                                            |
 * | `oat -milk`, `oat NOT milk` | the first without the second                           |
 * | `-milk`, `NOT milk`         | all but those with the word                            |
 * | `oat*`, `*milk`             | text that begins or ends like this                     |
 * | `notes:milk`                | the word in a field, also with a group in parentheses  |
 * | `workload:[1 TO 5}`         | a range; a curly brace excludes its bound              |
 * | `\-milk`                    | a backslash makes the next character an ordinary one   |
 *
 * Parentheses bind first, and a sign excludes only the one clause after it. Everything else is right-associative:
 * `a OR b c` is `a OR (b c)`.
 */
export function parseQuery(text: string): QueryTreeNode {
  let position = 0;

  /** Skips the pattern and any spaces before it, if it comes next. */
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
