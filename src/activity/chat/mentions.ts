/** Returns the mention at the caret: an "@", also in full width, at the start of a word, and the query after it. */
export function findMentionAtCaret(text: string, caretPosition: number) {
  for (const { 1: query, index } of text.matchAll(/(?<!\S)[@＠](\S*)/g)) {
    const start = index + 1;
    const end = start + query.length;
    if (caretPosition >= start && caretPosition <= end) return { query, start, end };
  }
  return undefined;
}
