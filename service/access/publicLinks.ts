import type { IncomingHttpHeaders } from 'node:http';
import type { List } from '../../src/shared/records';
import { hashToken, makeToken } from '../auth/secrets';
import { lists, openedLinks } from '../db/tables';
import { accountDeleted } from '../events';
import { caller } from '../http/caller';
import { elementsOf } from '../lists/elements';
import { hasOpened } from './rights';

const VISITOR_COOKIE_DAYS = 365;

/**
 * Remembers that the caller has opened a published list by its link. Afterwards the client asks for the list by its id, which anybody
 * could guess. Published lists that its entries refer to are part of what it shows, so they open with it.
 */
export function openByLink(list: List): void {
  const { holder } = caller();
  const { userId, visitorId } = holder;
  if (!list.isPublic) return;
  const referenced = elementsOf(list.id).flatMap(({ elementData }) => lists.get(elementData.childList?.id) ?? []);
  for (const { id, isPublic } of [list, ...referenced]) {
    if (!isPublic || hasOpened(holder, id)) continue;
    if (userId) openedLinks.insert({ listId: id, userId, visitorId: null });
    else if (visitorId) openedLinks.insert({ listId: id, userId, visitorId });
    else holder.openedNow = [...(holder.openedNow ?? []), id];
  }
}

accountDeleted.listen((userId) => {
  for (const { id } of openedLinks.where({ userId })) openedLinks.remove(id);
});

/** Forgets browsers whose cookie has expired. */
export function forgetOldLinks(): void {
  const oldest = new Date(Date.now() - VISITOR_COOKIE_DAYS * 24 * 60 * 60 * 1000).toISOString();
  for (const { id } of openedLinks.select('"visitorId" IS NOT NULL AND data ->> \'created_at\' < ?', oldest)) openedLinks.remove(id);
}

/**
 * Gives each browser that loads a page a cookie, by which the server knows later which published lists it has opened. If the page
 * shows one, it opens now: the client may already have a copy of the list, and ask for changes by its id. Browsers accept the cookie
 * in a frame of another site only if it is kept apart for that site.
 */
export function openPage(path: string, headers: IncomingHttpHeaders, cookie: string | undefined): Record<string, string> {
  const token = cookie ?? makeToken();
  const [, shortId] = /^\/[cif]\/(\w+)/.exec(path) ?? [];
  const list = shortId ? lists.first({ shortId }) : undefined;
  caller().holder.visitorId = hashToken(token);
  if (list) openByLink(list);
  const isFramed = headers['sec-fetch-site'] === 'cross-site' && headers['sec-fetch-dest'] !== 'document';
  const scope = isFramed ? 'SameSite=None; Secure; Partitioned' : 'SameSite=Lax';
  return { 'set-cookie': `visitor=${token}; Path=/; HttpOnly; Max-Age=${VISITOR_COOKIE_DAYS * 24 * 60 * 60}; ${scope}` };
}
