/** A paragraph, list, table or other top-level part of an HTML text. */
export interface HtmlBlock {
  html: string;
  isElement: boolean;
}

const tags = /<(\/?)([a-z][a-z\d-]*)(?![a-z\d-])[^<>]*>/gi;
const withoutEnd = new Set(['area', 'br', 'col', 'embed', 'hr', 'img', 'input', 'source', 'track', 'wbr']);
const inline = new Set(
  'a abbr audio b big bdi bdo cite code data del dfn em font i iframe img ins kbd label mark q s samp small span strike strong sub sup svg time tt u var video wbr'.split(
    ' ',
  ),
);

/** Splits an HTML text into its top-level parts. Text between line breaks is a part, too. */
export function splitHtml(html: string): HtmlBlock[] {
  const blocks: HtmlBlock[] = [];
  let start = 0;
  let depth = 0;
  const cut = (end: number, isElement: boolean, isLine = isElement) => {
    const part = html.slice(start, end).trim();
    if (part || isLine) blocks.push({ html: part, isElement });
  };
  for (const { 0: tag, 1: slash, 2: given, index } of html.matchAll(tags)) {
    const name = given.toLowerCase();
    const end = index + tag.length;
    const isBlock = !inline.has(name) && name !== 'br';
    if (depth === 0 && !slash && (name === 'br' || isBlock)) {
      cut(index, false, name === 'br');
      start = name === 'br' ? end : index;
    }
    if (slash) depth = Math.max(0, depth - 1);
    else if (!withoutEnd.has(name)) depth += 1;
    if (depth > 0 || !isBlock || (!slash && name !== 'hr')) continue;
    cut(end, true);
    start = end;
  }
  cut(html.length, false);
  return blocks;
}

/** Elements whose parts are merged one by one. */
const containers = new Set('blockquote dd div dl li ol p table tbody td tfoot th thead tr ul'.split(' '));

export interface HtmlContainer {
  name: string;
  /** The start tag with its attributes. */
  start: string;
  inner: string;
  end: string;
}

/** Separates the content of a list, table, item or other block from its tags. Returns null if the block has no parts of its own. */
export function openContainer({ html, isElement }: HtmlBlock): HtmlContainer | null {
  const tag = isElement ? /^<([a-z][a-z\d-]*)(?![a-z\d-])[^<>]*>/i.exec(html) : null;
  const name = tag?.[1].toLowerCase() ?? '';
  const end = html.slice(-name.length - 3);
  if (!tag || !containers.has(name) || end.toLowerCase() !== `</${name}>`) return null;
  return { name, start: tag[0], inner: html.slice(tag[0].length, -end.length), end };
}

/** Returns the same text for paragraphs that only differ in how an editor has wrapped them. */
export function contentOfBlock({ html }: HtmlBlock): string {
  const name = ['div', 'p'].find((wrapper) => html.startsWith(`<${wrapper}>`) && html.endsWith(`</${wrapper}>`));
  const inner = name ? html.slice(name.length + 2, -name.length - 3) : html;
  return inner.endsWith('<br>') ? inner.slice(0, -4) : inner;
}

/** Joins the parts of a text, with a line break between those that are no elements. */
export const joinHtml = (blocks: readonly HtmlBlock[]): string =>
  blocks
    .map(({ html, isElement }, index) => {
      const next = blocks[index + 1];
      if (!next) return html;
      return html + (isElement || next.isElement ? '\n' : '<br>');
    })
    .join('');
