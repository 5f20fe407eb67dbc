// Formulas and coloured code need large libraries, which are fetched when the first text has one of them.
import { escapeHtml } from '../../shared/utils/html';

let math: typeof import('./mathLibrary') | undefined;
let code: typeof import('highlight.js/lib/common') | undefined;

/** Until its library is there, a formula shows as it is written. */
export const typeset = (formula: string, displayMode: boolean) =>
  math?.katex.renderToString(formula, { displayMode, output: 'html', throwOnError: false, strict: 'ignore' }) ?? escapeHtml(formula);

export const colourCode = (text: string, language: string) =>
  code?.default.getLanguage(language) ? code.default.highlight(text, { language }).value : null;

/** Fetches what a markdown text needs. Null when it can be rendered in full already. */
export function loadExtrasFor(markdown: string): Promise<unknown> | null {
  const loads: Promise<unknown>[] = [];
  if (!math && markdown.includes('$$')) loads.push(import('./mathLibrary').then((library) => (math = library)));
  if (!code && /(```|~~~) ?\w/.test(markdown)) loads.push(import('highlight.js/lib/common').then((library) => (code = library)));
  return loads.length > 0 ? Promise.all(loads) : null;
}
