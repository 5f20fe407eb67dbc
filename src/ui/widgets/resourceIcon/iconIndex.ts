import { readBuildSetting } from '../../../shared/readBuildSetting';
import type { ResourceIconChoice } from '../../contracts';

/**
 * The search index for icons: our server, or an index that the operator provides. The latter must be allowed by the page's security
 * policy (CSP).
 */
const index = {
  queryUrl: readBuildSetting('VITE_ICON_INDEX_URL') || '/api/v1/icons',
  headers: Object.fromEntries(
    [
      [readBuildSetting('VITE_ICON_INDEX_APPLICATION_HEADER'), readBuildSetting('VITE_ICON_INDEX_APPLICATION_ID')],
      [readBuildSetting('VITE_ICON_INDEX_KEY_HEADER'), readBuildSetting('VITE_ICON_INDEX_SEARCH_KEY')],
    ].filter(([name]) => name),
  ) as Record<string, string>,
};

export const iconsPerPage = 1000;

export interface FoundIcons {
  icons: ResourceIconChoice[];
  total: number;
}

interface SearchResponse {
  nbHits: number;
  hits: { objectID: string; name: string; css_class: string }[];
}

export const searchIcons = ($http: angular.IHttpService, search: { query?: string; page?: number } = {}): angular.IPromise<FoundIcons> =>
  $http
    .get<SearchResponse>(index.queryUrl, {
      params: { hitsPerPage: iconsPerPage, analytics: false, ...search },
      // do not send the user's access token to the index
      headers: { ...index.headers, Authorization: undefined },
    })
    .then(({ data: { nbHits, hits } }) => ({
      icons: hits.map(({ objectID, name, css_class }) => ({ id: objectID, name, className: `fa ${css_class}` })),
      total: nbHits,
    }));
