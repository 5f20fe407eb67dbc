/*
 * Turns untrusted markup into HTML that has only the allowed tags, attributes, links and styles.
 * `filterMarkup` runs first: the tokenizer reports positions in the source, and its handlers copy
 * allowed tags with cleaned attributes, while the text between them is escaped. If a tag was kept,
 * DOMPurify then parses and filters the result. Both steps take their lists from
 * `allowedMarkup.ts`.
 */
import makePurifier from 'dompurify';
import { QuoteType, Tokenizer } from 'htmlparser2';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { isSafeLink } from '../../shared/urls';
import { allowedAttributes, allowedProperties } from './allowedMarkup';

/**
 * Leaves `&` alone, so entities in the text stay as they were written.
 */
const escapeText = (text: string) => text.replaceAll('<', '&lt;').replaceAll('>', '&gt;');
/**
 * The ampersand comes first, or it would escape the entities that the other replacements insert.
 */
const escapeValue = (value: string) => escapeText(value.replaceAll('&', '&amp;').replaceAll('"', '&quot;'));

const allowedUrl = /^(?:https?:\/\/|mailto:|tel:|data:image\/|ftp:\/\/|\.{0,2}\/|#)/i;

function cleanUrl(tag: string, name: string, value: string) {
  // browsers ignore invisible characters, so a scheme could be hidden by them
  const url = value.replace(/[\u0000-\u0009\u000b\u000c\u000e-\u001f\u007f]/g, '').trim();
  const isLink = tag === 'a' && name === 'href';
  // Links are stricter than pictures: a `data:image/` URL passes `allowedUrl`, but is refused as a
  // link.
  if (isLink && (!isSafeLink(url) || /^\w*script:/i.test(url))) return '';
  return allowedUrl.test(url) ? url : '';
}

/** Matches one CSS declaration. It ends at a semicolon, except inside a `url(…)` such as a data URL. */
const declaration = /(?:url\([^()'"\\\s]*\)|[^;])+/gi;

function cleanStyle(value: string) {
  // Only for the checks: without white space, `exp ression (1)` is found as well. A match drops
  // the whole style.
  const compact = value.replace(/\s/g, '').toLowerCase();
  if (compact.includes('expression(')) return '';
  if (compact.includes('url(') && /script:|mocha:/.test(compact)) return '';
  return (value.match(declaration) ?? [])
    .flatMap((text) => {
      const colon = text.indexOf(':');
      // Without a colon, the index is -1 and the name must be empty. `slice(0, -1)` would turn
      // `colorx` into the allowed name `color`.
      const property = text.slice(0, Math.max(colon, 0)).trim().toLowerCase();
      const setting = text.slice(colon + 1).trim();
      const isAllowed = property === 'position' ? setting.toLowerCase() === 'relative' : allowedProperties.has(property);
      return isAllowed && setting ? [`${property}:${setting};`] : [];
    })
    .join(' ');
}

function cleanValue(tag: string, name: string, value: string) {
  if (name === 'href' || name === 'src') return cleanUrl(tag, name, value);
  return name === 'style' ? cleanStyle(value) : value;
}

/**
 * The content of a template is inert. It is shared, and each decoding replaces it.
 */
const reader = document.createElement('template');

/** Decodes the HTML entities of an attribute value as the browser does. */
function decodeValue(value: string) {
  if (!value.includes('&')) return value;
  reader.innerHTML = `<i title="${value.replaceAll('"', '&quot;')}"></i>`;
  return (reader.content.firstChild as HTMLElement).title;
}

/**
 * Rewrites the markup: allowed tags keep their allowed attributes, and all other tags become visible text. Comments and style sheets
 * are removed.
 */
function filterMarkup(source: string): { markup: string; hasTags: boolean } {
  let markup = '';
  let hasTags = false;
  /** Everything before this position is done. Parts without a handler are text. */
  let position = 0;
  let tag = { start: 0, name: '', attributes: '' };
  let attribute = { name: '', value: '' };

  const write = (start: number, piece: string, next: number) => {
    // Skips what lies inside a part that is already done, such as a tag within a removed style
    // sheet.
    if (start < position) return;
    markup += escapeText(source.slice(position, start)) + piece;
    position = next;
  };
  const finishTag = (end: number, ending: string) => {
    if (tag.name === 'style') {
      const closing = source.slice(end).search(/<\/style/i);
      const last = closing < 0 ? -1 : source.indexOf('>', end + closing);
      // A style sheet that is never closed takes the rest of the source with it.
      write(tag.start, '', last < 0 ? source.length : last + 1);
    } else if (allowedAttributes.has(tag.name)) {
      hasTags = true;
      write(tag.start, `<${tag.name}${tag.attributes}${ending}`, end + 1);
    }
  };

  const tokenizer = new Tokenizer(
    { decodeEntities: false },
    {
      onopentagname(start, end) {
        tag = { start: start - 1, name: source.slice(start, end).toLowerCase(), attributes: '' };
      },
      onattribname(start, end) {
        attribute = { name: source.slice(start, end).toLowerCase(), value: '' };
      },
      onattribdata(start, end) {
        attribute.value += source.slice(start, end);
      },
      onattribentity() {},
      onattribend(quote) {
        if (!allowedAttributes.get(tag.name)?.has(attribute.name)) return;
        const value = quote === QuoteType.NoValue ? '' : cleanValue(tag.name, attribute.name, decodeValue(attribute.value));
        // An empty value leaves the bare name, as in `open`. DOMPurify writes it as `open=""`.
        tag.attributes += value ? ` ${attribute.name}="${escapeValue(value)}"` : ` ${attribute.name}`;
      },
      onopentagend: (end) => finishTag(end, '>'),
      onselfclosingtag: (end) => finishTag(end, ' />'),
      onclosetag(start, end) {
        const name = source.slice(start, end).toLowerCase();
        const last = source.indexOf('>', end);
        if (allowedAttributes.has(name) && last >= 0) write(start - 2, `</${name}>`, last + 1);
      },
      oncomment(start, end) {
        if (source.startsWith('<!--', start - 4)) write(start - 4, '', end + 1);
      },
      oncdata() {},
      ondeclaration() {},
      onprocessinginstruction() {},
      ontext() {},
      ontextentity() {},
      onend() {},
    },
  );
  // The source must be passed in one piece, because the handlers use the positions as indexes into
  // it.
  tokenizer.write(source);
  tokenizer.end();
  // Adds the text after the last tag, including a tag that was never finished.
  write(source.length, '', source.length);
  return { markup, hasTags };
}

/** The last step: DOMPurify checks how a browser would parse the result. */
const purifier = makePurifier(window);
// Attributes are allowed here for all tags together. Only `filterMarkup` limits them to their own
// tags.
purifier.setConfig({
  ALLOWED_TAGS: [...allowedAttributes.keys(), '#text'],
  ALLOWED_ATTR: [...new Set([...allowedAttributes.values()].flatMap((names) => [...names]))],
  ADD_URI_SAFE_ATTR: ['tavrin-inline', 'datetime', 'systemlanguage'],
  ALLOW_ARIA_ATTR: false,
  ALLOW_DATA_ATTR: false,
});

/** Returns sanitized HTML. */
export function sanitize(html: unknown): string {
  const { markup, hasTags } = filterMarkup(String(html ?? ''));
  // Without tags, the result is escaped text. DOMPurify would also change `R&D` to `R&amp;D`.
  return hasTags ? purifier.sanitize(markup) : markup;
}

module('tavSanitize').factory(
  '$sanitize',
  inject([], () => sanitize),
);
