/** A tag with its attributes: an angle bracket between quotes does not end it. */
const tag = `<(?:[^<>"']|"[^"]*"|'[^']*')*>`;

/** Texts at the even places, tags at the odd ones. */
export const splitAtTags = (html: string): string[] => html.split(new RegExp(`(${tag})`));

/** Returns a function that checks whether a position is inside a tag or a link, where text must not be changed. */
export function isInTagOrLink(html: string): (position: number) => boolean {
  const ranges = [...html.matchAll(new RegExp(`<a\\b[^]*?</a>|${tag}`, 'gi'))].map(({ index, 0: { length } }) => [index, index + length]);
  return (position) => ranges.some(([start, end]) => position >= start && position < end);
}
