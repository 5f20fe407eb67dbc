import { parseFeed } from '../calendars/parseFeed';
import { findSampleFeed } from '../calendars/sampleFeeds';
import { failure } from '../http/errors';
import { filledText } from '../http/parameters';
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
];
