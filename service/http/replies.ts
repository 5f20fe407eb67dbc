import { createHash } from 'node:crypto';

/** An answer that is no JSON: a page, a file, a redirection, or one with headers of its own. */
export class Reply {
  constructor(
    readonly body: string | Uint8Array | null,
    readonly headers: Record<string, string> = {},
    readonly status = 200,
  ) {}
}

/** A plain page: nothing in it can run. */
export const page = (html: string) =>
  new Reply(html, {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; form-action 'none'; frame-ancestors 'none'",
  });
/** A page whose only script is this one of ours. */
export function pageWithScript(html: string, script: string) {
  const hash = createHash('sha256').update(script).digest('base64');
  return new Reply(
    html.replace('</html>', () => `<script>${script}</script></html>`),
    {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': `default-src 'none'; script-src 'sha256-${hash}'`,
    },
  );
}

export const redirect = (address: string) => new Reply(null, { location: address }, 302);
export const withHeaders = (value: unknown, headers: Record<string, string>) =>
  value === undefined
    ? new Reply(null, headers, 204)
    : new Reply(JSON.stringify(value), { 'content-type': 'application/json', ...headers });
