/*
 * Turns the text of a search into a query tree and collects the terms to highlight from it. The
 * parser is loaded on demand, so the parsing methods return promises, while the two that collect
 * terms work directly on a tree that is already parsed.
 */
import { uniq } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { QueryTreeNode } from '../shared/utils/filters/luceneUtils';

interface TavrinLuceneService {
  /** Loads the parser. */
  preload(): angular.IPromise<(query: string) => QueryTreeNode>;
  /** Searches for the whole text if it is not a valid query. */
  parseQueryString(query: string): angular.IPromise<QueryTreeNode>;
  getHighlightTermsForQuery(query?: QueryTreeNode | null): string[];
  getTermsForQuery(query?: QueryTreeNode | null): string[];
}

declare module '../framework/injectables' {
  interface Injectables {
    TavrinLuceneService: TavrinLuceneService;
  }
}

/**
 * Walks the tree from left to right and keeps duplicates. A tree with "milk" on the left and
 * "bread" on the right gives ["milk", "bread"]. Nodes without a term add nothing themselves.
 */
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
      parseQueryString: (query) =>
        preload()
          .then((parseQuery) => parseQuery(query))
          .catch((error: unknown) => {
            console.warn('Invalid lucene query:', error);
            // The text sits below left, as in a parsed query, so the functions for terms find it
            // there. This also applies if the parser could not be loaded.
            return $q.resolve({ left: { field: '<implicit>', term: query } });
          }),
      getTermsForQuery,
      // Matching ignores case and wildcards at the ends: "Milk*" and "*milk" both become "milk"
      // and are returned once.
      getHighlightTermsForQuery: (query) =>
        // a single asterisk matches everything, and highlights nothing
        uniq(getTermsForQuery(query).map((term) => term.toLowerCase().replace(/^\*/, '').replace(/\*$/, ''))).filter(Boolean),
    };
  }),
);
