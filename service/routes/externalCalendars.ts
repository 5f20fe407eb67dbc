import { writeFeed } from '../calendars/listFeed';
import { parseFeed } from '../calendars/parseFeed';
import { findSampleFeed } from '../calendars/sampleFeeds';
import { lists, users } from '../db/tables';
import { caller, seenBy } from '../http/caller';
import { describedFailure, failure } from '../http/errors';
import { filledText, optional, uuid } from '../http/parameters';
import { Reply } from '../http/replies';
import { route } from '../http/route';
import { findLinkHolders } from '../lists/linkSecrets';

function readListFeed(listAllId: string, givenHash: string, filterUuid?: string): string {
  const list = lists.find(listAllId);
  const holders = users.where({ id: findLinkHolders(list, 'iCalLink', givenHash, caller().holder.ip) });
  if (!list || !holders.length) throw failure('NOT_FOUND');
  const write = () => writeFeed(list, filterUuid);
  // a calendar program does not sign in, but filters such as "assigned to me" mean the user who has given it the URL
  return holders.length === 1 ? seenBy(holders[0], write) : write();
}

/** Returns the feed of a list on this server, under any of its host names. The hash in the URL gives the right to read it. */
function findListFeed(url: string): string | undefined {
  const parsed = URL.parse(url);
  const [, listAllId, hash] = parsed?.pathname.match(/^\/api\/v1\/lists\/([\w-]+)\/ical\/([\w-]+)$/) ?? [];
  return hash ? readListFeed(listAllId, hash, parsed?.searchParams.get('filter') ?? undefined) : undefined;
}

export default [
  route('GET /api/v1/ical/events', 'user', {
    query: { url: filledText },
    handle({ query: { url } }) {
      const feed = findSampleFeed(url) ?? findListFeed(url);
      if (feed === undefined) throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.UNKNOWN_CALENDAR');
      return parseFeed(feed);
    },
  }),
  route('GET /api/v1/lists/:listAllId/ical/:hash', 'public', {
    query: { filter: optional(uuid) },
    handle: ({ params, query }) =>
      new Reply(readListFeed(params.listAllId, params.hash, query.filter), { 'content-type': 'text/calendar; charset=utf-8' }),
  }),
];
