import { escapeHtml } from '../../shared/utils/html';

/** Escapes a text, and turns text between backticks into code. */
export const inline = (text: string) => escapeHtml(text).replace(/`([^`]*)`/g, '<code>$1</code>');

export const paragraphs = (texts: string[]) => texts.map((text) => `<p>${inline(text)}</p>\n`).join('');

const span = (kind: string, text: string) => `<span class="hljs-${kind}">${escapeHtml(text)}</span>`;

const jsonToken = /("(?:[^"\\]|\\.)*")(:)?|-?\d[\d.e+-]*/g;

export function renderJson(value: unknown, indent = 4): string {
  const marked = (JSON.stringify(value, null, indent) ?? '').replace(jsonToken, (token, text?: string, colon?: string) => {
    if (text === undefined) return span('number', token);
    return colon ? `${span('attr', text)}:` : span('string', text);
  });
  return `<pre><code class="language-json">${marked}\n</code></pre>\n`;
}

/** Highlights the method as a keyword and the path as a string, and marks its parameters. */
export const renderCall = (method: string, path: string) =>
  `${span('keyword', method)} ${span('string', path).replace(/\{\w+\}/g, '<var>$&</var>')}`;

/** Renders an HTTP request with its first line, its headers, and a body that is not JSON. */
export function renderHttp(call: string, headers: Record<string, string> = {}, body = ''): string {
  const [method, path] = call.split(' ');
  const lines = Object.entries(headers).map(([name, value]) => `${span('attr', name)}: ${escapeHtml(value)}\n`);
  return `<pre><code class="language-http">${renderCall(method, path)}\n${lines.join('')}${body && `\n${escapeHtml(body)}\n`}</code></pre>\n`;
}
