/*
 * Turns a Lucene query into a tree with a parser that is loaded on demand, and collects the terms
 * of such trees. `preload` lets callers fetch the parser before the first query.
 */
import { uniq } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { QueryTreeNode } from '../../shared/utils/filters/luceneUtils';
import type { TavrinLuceneService } from '../contracts';

function getTermsForQuery(node?: QueryTreeNode | null): string[] {
  if (!node) return [];
  const { left, right, term } = node;
  return [...getTermsForQuery(left), ...getTermsForQuery(right), ...(term ? [term] : [])];
}

module('kelbro.utils').factory(
  'TavrinLuceneService',
  inject(['$q', 'tavrinLazyLoad'], ($q, tavrinLazyLoad): TavrinLuceneService => {
    const preload = () => tavrinLazyLoad.load('tavrin.queryParser', ['parseQuery']).then(({ parseQuery }) => parseQuery);
    return {
      preload,
      // If parsing or loading the parser fails, the whole query becomes a single term, so callers
      // still get a tree.
      parseQueryString: (query) =>
        preload()
          .then((parseQuery) => parseQuery(query))
          .catch((error: unknown) => {
            console.warn('Invalid lucene query:', error);
            return $q.resolve({ left: { field: '<implicit>', term: query } });
          }),
      getTermsForQuery,
      // The terms "*Foo*", "foo" and "*" give just "foo": one star is cut from either end, and
      // case is ignored.
      getHighlightTermsForQuery: (query) =>
        // a star alone stands for everything, and marks nothing
        uniq(getTermsForQuery(query).map((term) => term.toLowerCase().replace(/^\*/, '').replace(/\*$/, ''))).filter(Boolean),
    };
  }),
);
