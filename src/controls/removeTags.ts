/** Returns the end of the tag or comment that begins at `start`, or -1 if the "<" is only a character. */
function findEndOfTag(html: string, start: number): number {
  if (html.startsWith('<!--', start)) return html.indexOf('-->', start) + 2;
  if (!/[a-z/!?]/i.test(html[start + 1] ?? '')) return -1;
  let quote = '';
  for (let position = start + 1; position < html.length; position += 1) {
    const character = html[position];
    if (quote) {
      if (character === quote) quote = '';
    } else if (character === '>') return position;
    else if ((character === '"' || character === "'") && /=\s*$/.test(html.slice(Math.max(start, position - 3), position)))
      quote = character;
  }
  // a quotation mark is not closed
  return html.indexOf('>', start);
}

/** Returns the text between the tags. Entities are not decoded. */
export function removeTags(html: string): string {
  const pieces: string[] = [];
  let position = 0;
  for (let start = html.indexOf('<'); start >= 0; start = html.indexOf('<', start)) {
    const end = findEndOfTag(html, start);
    if (end < start) {
      // without another ">" there are no further tags
      if (html.indexOf('>', start) < 0) break;
      start += 1;
      continue;
    }
    pieces.push(html.slice(position, start));
    position = end + 1;
    start = position;
  }
  return pieces.join('') + html.slice(position);
}
