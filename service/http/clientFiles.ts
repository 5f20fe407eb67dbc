import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import type { IncomingHttpHeaders } from 'node:http';
import { extname, join, relative, sep } from 'node:path';
import { publicSubdomain } from '../../src/shared/constants/publicPages';
import { apps, type Edition } from '../../src/shared/editions';
import { baseHostOf, editionOfHost, isPublicHost } from '../../src/shared/hosts';
import { acceptsGzip } from './compression';
import { Reply } from './replies';

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.mp3': 'audio/mpeg',
  '.ogg': 'audio/ogg',
  '.wav': 'audio/wav',
  '.webmanifest': 'application/manifest+json',
};

/**
 * The files of the built client by URL path. They are kept in memory, so that the next build, which replaces them, does not leave open
 * pages without their scripts. Only files that exist at the start are served, so no path leads out of the folder.
 */
export function readClientFiles(folder: string): (path: string, request: IncomingHttpHeaders) => Reply | null {
  const names = existsSync(folder) ? readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile()) : [];
  const files = new Map(
    names.map((entry) => {
      const file = join(entry.parentPath, entry.name);
      const { size, mtimeMs } = statSync(file);
      return [`/${relative(folder, file).split(sep).join('/')}`, { body: readFileSync(file), etag: `W/"${size}-${mtimeMs}"` }];
    }),
  );
  files.delete('/index.html');

  return (path, request) => {
    const file = files.get(path);
    if (!file || path.startsWith('/.')) return null;
    const headers = {
      'content-type': types[extname(path)] ?? 'application/octet-stream',
      // file names under /assets contain a hash of the content
      'cache-control': path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
      etag: file.etag,
      vary: 'accept-encoding',
      'x-content-type-options': 'nosniff',
    };
    if (request['if-none-match'] === headers.etag) return new Reply(null, headers, 304);
    // the build has created a compressed copy beside the file
    const compressed = acceptsGzip(request) && files.get(`${path}.gz`);
    return compressed ? new Reply(compressed.body, { ...headers, 'content-encoding': 'gzip' }) : new Reply(file.body, headers);
  };
}

/** Pages that the team chat shows in a frame: its tab, the settings of tab and connector, and the sign-in and sign-out before them. */
const framedByTeamChat =
  /^\/msteams\/(unsupported|authenticate|tab\/config|tab\/c\/[^/]+|connector\/config|bot\/logout|tab-logged-out|tab-landing|tab-redirect\/[^/]+|connector-landing|bot-logout)$/;

const generalIcon = '/images/icon.png';
const iconOf = ({ type }: Edition) => (type === apps.fendra.type ? generalIcon : `/images/apps/${type}/icon-with-background.png`);

/** Returns the client's page with the icon of the host's edition. It allows only scripts from this server, and styles with the page's own nonce. */
export function indexPage(html: string, path: string, host: string) {
  const nonce = randomBytes(16).toString('base64');
  const policy = [
    "default-src 'self'",
    "script-src 'self'",
    `style-src-elem 'self' 'nonce-${nonce}'`,
    "style-src-attr 'unsafe-inline'",
    "img-src 'self' data: blob: https:",
    "media-src 'self' blob:",
    `frame-src 'self' blob: https: http://${publicSubdomain}.${baseHostOf(host)}`,
    "object-src 'none'",
    "base-uri 'self'",
    "form-action 'self'",
    // any site may embed published lists and forms, where nobody can sign in; other products frame these pages alone
    ...(isPublicHost(host.toLowerCase()) ? [] : [framedByTeamChat.test(path) ? 'frame-ancestors *' : "frame-ancestors 'self'"]),
  ].join('; ');
  const page = html.replaceAll('TAVRIN_NONCE', nonce).replaceAll(generalIcon, iconOf(editionOfHost(host.toLowerCase())));
  return new Reply(page, {
    'content-type': 'text/html; charset=utf-8',
    'cache-control': 'no-store',
    'content-security-policy': policy,
  });
}
