// Formulas and code highlighting need large libraries, which are loaded with the first text that uses them.
import { escapeHtml } from '../../shared/utils/html';

let math: typeof import('./mathLibrary') | undefined;
let code: typeof import('highlight.js/lib/common') | undefined;

/** Renders a formula, or returns it as text until the library has loaded. */
export const typeset = (formula: string, displayMode: boolean) =>
  math?.katex.renderToString(formula, { displayMode, output: 'html', throwOnError: false, strict: 'ignore' }) ?? escapeHtml(formula);

export const colourCode = (text: string, language: string) =>
  code?.default.getLanguage(language) ? code.default.highlight(text, { language }).value : null;

/** Loads the libraries that a Markdown text needs. Returns null if it can be rendered already. */
export function loadExtrasFor(markdown: string): Promise<unknown> | null {
  const loads: Promise<unknown>[] = [];
  if (!math && markdown.includes('$$')) loads.push(import('./mathLibrary').then((library) => (math = library)));
  if (!code && /(```|~~~) ?\w/.test(markdown)) loads.push(import('highlight.js/lib/common').then((library) => (code = library)));
  return loads.length > 0 ? Promise.all(loads) : null;
}
