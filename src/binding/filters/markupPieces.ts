/** Matches a tag with its attributes. Angle brackets in quotes do not end it. */
const tag = `<(?:[^<>"']|"[^"]*"|'[^']*')*>`;

/** Returns texts at even indices and tags at odd ones. */
export const splitAtTags = (html: string): string[] => html.split(new RegExp(`(${tag})`));

/** Returns a function that checks whether a position is inside of a tag or a link, where text must not be replaced. */
export function isInTagOrLink(html: string): (position: number) => boolean {
  const ranges = [...html.matchAll(new RegExp(`<a\\b[^]*?</a>|${tag}`, 'gi'))].map(({ index, 0: { length } }) => [index, index + length]);
  return (position) => ranges.some(([start, end]) => position >= start && position < end);
}
