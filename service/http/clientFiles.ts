import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { extname, join, relative, sep } from 'node:path';
import { TavrinControlsShared } from '../../src/shared/constants';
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

/** The files of the built client by address. Only what lies there at the start is served, so no address leads out of the folder. */
export function readClientFiles(folder: string): (path: string) => Reply | null {
  const names = existsSync(folder) ? readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile()) : [];
  const files = new Map(
    names.map((entry) => {
      const file = join(entry.parentPath, entry.name);
      return [`/${relative(folder, file).split(sep).join('/')}`, file];
    }),
  );
  files.delete('/index.html');

  return (path) => {
    const file = files.get(path);
    if (!file || path.startsWith('/.')) return null;
    // names under /assets hold a hash of what is in the file
    const caching = path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache';
    return new Reply(readFileSync(file), {
      'content-type': types[extname(file)] ?? 'application/octet-stream',
      'cache-control': caching,
      'x-content-type-options': 'nosniff',
    });
  };
}

/** The client's page. Its scripts come from here alone, and its styles carry the page's own nonce. */
export function indexPage(html: string, path: string, host: string) {
  // Any site may embed published lists and forms; nobody can sign in on their host.
  const isPublicHost = host.toLowerCase().startsWith(`${TavrinControlsShared.publicSubdomain}.`);
  const nonce = randomBytes(16).toString('base64');
  const policy = [
    "default-src 'self'",
    "script-src 'self'",
    `style-src-elem 'self' 'nonce-${nonce}'`,
    "style-src-attr 'unsafe-inline'",
    "img-src 'self' data: blob: https:",
    "media-src 'self' blob:",
    "frame-src 'self' blob: https:",
    "object-src 'none'",
    "base-uri 'self'",
    "form-action 'self'",
    // other products show the client in a frame of theirs, under this address alone
    ...(isPublicHost ? [] : [path.startsWith('/msteams/') ? 'frame-ancestors *' : "frame-ancestors 'self'"]),
  ].join('; ');
  return new Reply(html.replaceAll('TAVRIN_NONCE', nonce), {
    'content-type': 'text/html; charset=utf-8',
    'cache-control': 'no-store',
    'content-security-policy': policy,
  });
}
