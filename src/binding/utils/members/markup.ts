/*
 * Builds HTML strings from nested descriptions, and CSS colours from hexadecimal ones. A
 * description is completed with defaults, its opening tag is put together, and its children go
 * through the same function again. Both functions are pure string work without DOM access.
 */
import { inject } from '../../../framework/injectables';
import { escapeHtml } from '../../../shared/utils/html';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { MarkupDescription, Utils } from '../../contracts';
import { toKebabCase } from '../codeNames';
import { escapeAttribute } from '../escapeAttribute';
import { membersOfUtils } from '../utilsService';

const description = {
  tag: { type: 'string', default: 'div' },
  classes: { type: ['string', 'array'], default: '' },
  attributes: { type: 'object', default: {} },
  style: { type: ['object', 'undefined'] },
  children: { type: 'array', default: [] },
  text: { type: 'string', default: '' },
  html: { type: 'string', default: '' },
} as const;

/** HTML elements without content and closing tag. */
const voidElements = new Set('area base br col command embed hr img input keygen link meta param source track wbr'.split(' '));

function renderJson(markup: MarkupDescription | MarkupDescription[]): string {
  // Siblings are joined without a separator; an empty array gives an empty string, which ends the
  // recursion.
  if (Array.isArray(markup)) return markup.map(renderJson).join('');
  const { tag, classes, attributes, style, children, text, html } = validateParameters(markup, description);

  const classNames = Array.isArray(classes) ? classes.join(' ') : classes;
  // A copy, so that adding the style below leaves the caller's attributes unchanged. A given style
  // replaces a style attribute.
  const all: Record<string, unknown> = { ...attributes };
  if (style) {
    all.style = Object.entries(style)
      .map(([property, value]) => `${toKebabCase(property)}:${value};`)
      .join('');
  }
  let opening = `<${tag}`;
  if (classNames) opening += ` class="${escapeAttribute(classNames)}"`;
  for (const [name, value] of Object.entries(all)) {
    // Double quotes become single ones before escaping, so say "x" is written as say 'x'.
    opening += ` ${toKebabCase(name)}="${escapeAttribute(String(value).replaceAll('"', "'"))}"`;
  }
  if (voidElements.has(tag)) return `${opening}/>`;
  // The first non-empty one of text, html and children is used, and only text is escaped here.
  return `${opening}>${escapeHtml(text) || html || renderJson(children)}</${tag}>`;
}

/** Accepts "#fa0" and "#ffaa00". */
function hexToRgba(hex: string, alpha = 1): string {
  if (!/^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i.test(hex)) {
    console.error('Invalid hexadecimal', hex);
    return 'rgba(0,0,0,0)';
  }
  // Doubles each digit of the short form but not the "#": "#f80" becomes "#ff8800".
  const digits = hex.length === 4 ? hex.replace(/[^#]/g, '$&$&') : hex;
  const channels = [1, 3, 5].map((start) => Number.parseInt(digits.slice(start, start + 2), 16));
  // The array turns into "255,136,0" inside the template, and an alpha of 2 is limited to 1.
  return `rgba(${channels}, ${Math.min(Math.max(alpha, 0), 1)})`;
}

membersOfUtils.push(inject([], () => ({ renderJson, hexToRgba }) satisfies Partial<Utils>));
