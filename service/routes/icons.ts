import { integer, optional, text } from '../http/parameters';
import { route } from '../http/route';
import { findIcons } from '../lists/icons';

export default [
  route('GET /api/v1/icons', 'public', {
    query: { query: optional(text), page: optional(integer), hitsPerPage: optional(integer) },
    handle({ query: { query = '', page = 0, hitsPerPage = 1000 } }) {
      const found = findIcons(query);
      return { nbHits: found.length, hits: found.slice(page * hitsPerPage, (page + 1) * hitsPerPage) };
    },
  }),
];
