import type { IncomingMessage } from 'node:http';
import { moment } from '../../src/shared/dateTime';
import type { AppType, Stamp } from '../../src/shared/records';
import { handoverCookie } from '../../src/shared/signInCookies';
import { accesses, lists, type Session, sessions, users } from '../db/tables';
import type { Caller } from '../http/caller';
import { failure } from '../http/errors';
import { isFromOwnPage } from '../http/ownHost';
import type { Route } from '../http/route';
import { hashToken } from './secrets';

const appTypes: readonly string[] = ['fendra', 'pemmo', 'corvano', 'murmo', 'quillory', 'quessa', 'selvaro'] satisfies AppType[];

/** Limits the work for one request. */
const MOST_LINKS = 100;

const header = (request: IncomingMessage, name: string) => String(request.headers[name] ?? '').trim();

/** Browsers send the cookie on their own, also from other sites. So it counts only for loading a file or opening a page. */
function tokenOf(request: IncomingMessage, route: Route) {
  const [, bearer] = /^Bearer\s+(\S+)$/i.exec(header(request, 'authorization')) ?? [];
  if (bearer || !route.cookie) return bearer ?? null;
  return cookieOf(request, 'access_token') ?? null;
}

export const cookieOf = (request: IncomingMessage, name: string) =>
  header(request, 'cookie')
    .split(/;\s*/)
    .find((cookie) => cookie.startsWith(`${name}=`))
    ?.slice(name.length + 1);

/** Uses the server's own port, whatever the "Host" header says: the origin may end up in mails to other people. */
function originOf(request: IncomingMessage) {
  const scheme = 'encrypted' in request.socket ? 'https' : 'http';
  return new URL(`${scheme}://${header(request, 'host').replace(/:\d*$/, '')}:${request.socket.localPort ?? ''}`).origin;
}

function basicCredentialsOf(request: IncomingMessage): Caller['basicCredentials'] {
  const [, encoded] = /^Basic\s+(\S+)$/i.exec(header(request, 'authorization')) ?? [];
  if (!encoded) return undefined;
  const [id, ...secret] = Buffer.from(encoded, 'base64').toString().split(':');
  return [id, secret.join(':')];
}

/** The client names each published list that it shows by the short id of its link. */
export const findLinkedLists = (shortIds: readonly string[]): number[] =>
  shortIds.slice(0, MOST_LINKS).flatMap((shortId) => lists.first({ shortId })?.id ?? []);

/** Browsers add no header of ours when they load a picture or a file, but the URL of the page, which contains the link. */
function linkedListIdsOf(request: IncomingMessage): number[] {
  const [, ofPage] = /^https?:\/\/[^/]+\/[cif]\/(\w+)/.exec(header(request, 'referer')) ?? [];
  const named = header(request, 'tavrin-links').split(',');
  return findLinkedLists([ofPage, ...named].filter(Boolean));
}

function sessionOf(token: string | null): Session | null {
  const session = token ? sessions.first({ hash: hashToken(token) }) : undefined;
  const hasExpired = session?.expires_at && Date.parse(session.expires_at) < Date.now();
  const isOver = hasExpired || (session?.accessId && !accesses.get(session.accessId));
  return session && !isOver ? session : null;
}

/** The clock of a device can be fast. */
function pastTimeIn(value: string): Stamp | undefined {
  const time = Date.parse(value);
  return time > 0 && time < Date.now() ? new Date(time).toISOString() : undefined;
}

export const ipAddressOf = (request: IncomingMessage) => (request.socket.remoteAddress ?? '').replace(/^::ffff:/, '');

/** Identifies the sender of the request. Public routes ignore an expired token, or clients that hold one could not sign in again. */
export function identify(request: IncomingMessage, route: Route): Caller {
  const apiKey = header(request, 'tavrin-api-key');
  // an API key acts without a session, whichever token comes with it
  const token = apiKey ? null : tokenOf(request, route);
  const session = sessionOf(token);
  const user = apiKey ? users.first({ apiKeyHash: hashToken(apiKey) }) : users.get(session?.userId);
  if (apiKey && (!user || user.deactivated_at)) throw failure('API_KEY_INVALID');
  if (token && !session && !user && route.access !== 'public') throw failure('UNAUTHENTICATED');

  const appType = header(request, 'tavrin-app-type');
  return {
    user: user ?? null,
    session,
    token: session && token,
    unknownToken: session ? null : token,
    holder: {
      userId: user?.id ?? null,
      accessId: session?.accessId,
      linkedListIds: linkedListIdsOf(request),
      isDelegated: Boolean(apiKey || session?.clientId),
      ip: ipAddressOf(request),
    },
    basicCredentials: basicCredentialsOf(request),
    sparkId: header(request, 'tavrin-spark-id') || null,
    captcha: { key: header(request, 'tavrin-captcha-key'), solution: header(request, 'tavrin-captcha-solution') },
    signUpProof: cookieOf(request, 'signed_up'),
    handoverKey: cookieOf(request, handoverCookie),
    appType: appTypes.includes(appType) ? (appType as AppType) : 'fendra',
    language: header(request, 'accept-language').split(/[,;]/)[0] || 'en',
    // however it is written, it gets the name by which results are cached
    timezone: moment.tz.zone(header(request, 'tavrin-timezone'))?.name,
    changedAt: pastTimeIn(header(request, 'tavrin-changed-at')),
    ip: ipAddressOf(request),
    isFromForeignPage: !isFromOwnPage(request.headers),
    origin: originOf(request),
  };
}
