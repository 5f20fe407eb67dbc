import { hashToken } from '../auth/secrets';
import { writeFeed } from '../calendars/listFeed';
import { parseFeed } from '../calendars/parseFeed';
import { findSampleFeed } from '../calendars/sampleFeeds';
import { lists } from '../db/tables';
import { failure } from '../http/errors';
import { filledText, optional, uuid } from '../http/parameters';
import { Reply } from '../http/replies';
import { route } from '../http/route';

export default [
  route('GET /api/v1/ical/events', 'user', {
    query: { url: filledText },
    handle({ query: { url } }) {
      const feed = findSampleFeed(url);
      if (feed === undefined) throw failure('API_VALIDATION_FAILED', 'This server knows no calendar feed at that URL.');
      return parseFeed(feed);
    },
  }),
  route('GET /api/v1/lists/:listAllId/ical/:hash', 'public', {
    query: { filter: optional(uuid) },
    handle({ params, query }) {
      const list = lists.find(params.listAllId);
      const hash = list?.settings?.iCalLink?.hash;
      if (!hash || list.deprecated_at || hashToken(String(hash)) !== hashToken(params.hash)) throw failure('NOT_FOUND');
      return new Reply(writeFeed(list, query.filter), { 'content-type': 'text/calendar; charset=utf-8' });
    },
  }),
];
