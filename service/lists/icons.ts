import { createRequire } from 'node:module';
import icons from '../../scripts/icons/icons.json';

export interface IconHit {
  objectID: string;
  name: string;
  css_class: string;
}

interface Icon extends IconHit {
  /** Search terms besides the name. */
  words: string;
}

/** Icons that are always included in the client, by the names that they have there. */
const general = new Map(Object.entries(icons.fa).map(([icon, drawing]) => [drawing, `fa-${icon}`]));

let all: readonly Icon[] | undefined;

function readIcons(): readonly Icon[] {
  const tags: Record<string, string[]> = createRequire(import.meta.url)('lucide-static/tags.json');
  return Object.entries(tags).map(([drawing, words]) => ({
    objectID: drawing,
    name: drawing.replaceAll('-', ' '),
    css_class: general.get(drawing) ?? `lucide-${drawing}`,
    words: words.join(' ').toLowerCase(),
  }));
}

/** Finds icons for which every word of the query is the beginning of a word in their name or search terms. Matches by name come first. */
export function findIcons(query: string): IconHit[] {
  all ??= readIcons();
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  const begins = (text: string) => words.every((word) => ` ${text}`.includes(` ${word}`));
  const named = all.filter(({ name }) => begins(name));
  const others = all.filter((icon) => !begins(icon.name) && begins(`${icon.name} ${icon.words}`));
  return [...named, ...others].map(({ words: _words, ...hit }) => hit);
}
