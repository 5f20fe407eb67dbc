import { createHash } from 'node:crypto';
import { escapeMarkup } from '../../src/shared/utils/html';

/** A response that is not JSON: a page, a file, a redirect, or one with headers of its own. */
export class Reply {
  constructor(
    readonly body: string | Uint8Array | null,
    readonly headers: Record<string, string> = {},
    readonly status = 200,
    /** Text is compressed. Files are sent as they are. */
    readonly isText = typeof body === 'string',
  ) {}
}

const allowScript = (script: string) => `script-src 'sha256-${createHash('sha256').update(script).digest('base64')}'`;

interface PageOptions {
  /** The origin that forms in the page may post to and be redirected to. */
  formTarget?: string;
  /** The only script that may run in the page. */
  script?: string;
  /** The page may show other pages of this server in frames. */
  hasFrames?: boolean;
}

/** Returns a page outside the client. */
export const plainPage = (title: string, content: string, { formTarget, script, hasFrames }: PageOptions = {}) =>
  new Reply(
    `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width">
    <title>${escapeMarkup(title)}</title>
  </head>
  <body style="max-width: 44rem; margin: 2rem auto; padding: 0 1rem; font: 1rem/1.5 system-ui; overflow-wrap: anywhere">
    <h1>${escapeMarkup(title)}</h1>
    ${content}${script ? `<script>${script}</script>` : ''}
  </body>
</html>`,
    {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': [
        "default-src 'none'",
        "style-src 'unsafe-inline'",
        ...(script ? [allowScript(script)] : []),
        ...(hasFrames ? ["frame-src 'self'"] : []),
        `form-action ${formTarget ? `'self' ${formTarget}` : "'none'"}`,
        "frame-ancestors 'none'",
      ].join('; '),
    },
  );

/** Returns a page that may run only the given script. */
export function pageWithScript(html: string, script: string) {
  return new Reply(
    html.replace('</html>', () => `<script>${script}</script></html>`),
    {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': `default-src 'none'; ${allowScript(script)}`,
    },
  );
}

export const redirect = (url: string) => new Reply(null, { location: url }, 302);
export const withHeaders = (value: unknown, headers: Record<string, string>) =>
  value === undefined
    ? new Reply(null, headers, 204)
    : new Reply(JSON.stringify(value), { 'content-type': 'application/json', ...headers });
