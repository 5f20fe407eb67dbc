/** Splits a text into letters and digits: "f2" consists of two words. */
const splitIntoWords = (text: string): string[] => text.match(/\p{L}+|\p{N}+/gu) ?? [];

/** Returns the words with their original spelling, to highlight them. "PageUp" consists of "Page" and "Up". */
export const getTypedWords = (query: string): string[] => splitIntoWords(query.replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2'));

/** Whether the text contains all words of the query in the same order. An empty query matches nothing. */
export function matchesInOrder(query: string, text: string): boolean {
  const words = splitIntoWords(query.toLowerCase());
  const lowerText = text.toLowerCase();
  let from = 0;
  return (
    words.length > 0 &&
    words.every((word) => {
      const index = lowerText.indexOf(word, from);
      from = index + word.length;
      return index >= 0;
    })
  );
}

interface Scope<Shortcut> {
  description: string;
  shortcuts: readonly Shortcut[];
}

/** If the title of a scope matches, it keeps all shortcuts. Otherwise, it only keeps those with a matching description or key. */
export function filterScopes<Shortcut extends { description: string; keys: readonly (readonly string[])[] }, Kept extends Scope<Shortcut>>(
  scopes: readonly Kept[],
  query: string,
): Kept[] {
  if (!query) return [...scopes];
  return scopes.map((scope) => {
    if (matchesInOrder(query, scope.description)) return scope;
    const shortcuts = scope.shortcuts.filter(
      ({ description, keys }) => matchesInOrder(query, description) || keys.some((names) => matchesInOrder(query, names.join(' '))),
    );
    return { ...scope, shortcuts };
  });
}
