/*
 * Filters the pages, routes and types of the documentation by title and turns the matches into
 * menu rows, each with the state and parameters that lead to it. One matcher, made from the query,
 * serves all three kinds, and sections left without rows are dropped at the end.
 */
import type { ApiDocumentationData, ApiDocumentationPage } from './contracts';

interface MenuSection {
  title: string;
  rows: { title: string; state: string; params: Record<string, string> }[];
}

/** A search that begins with "!" finds titles that do not contain the rest. */
function makeMatcher(query: string) {
  const isNegated = query.startsWith('!');
  const wanted = query.slice(isNegated ? 1 : 0).toLowerCase();
  // An empty `wanted` is part of every title, so an empty query matches everything, while a lone
  // `!` matches nothing.
  return ({ title = '' }: { title?: string }) => title.toLowerCase().includes(wanted) !== isNegated;
}

/** Returns the sections of the menu that contain matches, with their matching rows. */
export function searchMenu(pages: ApiDocumentationPage[], { groups, types }: ApiDocumentationData, query: string): MenuSection[] {
  const matches = makeMatcher(query);
  const sections: MenuSection[] = [
    {
      title: 'Overview',
      rows: pages.filter(matches).map(({ id, title }) => ({ title, state: 'apiDocumentation.overview', params: { page: id } })),
    },
    ...groups.map((group) => {
      const toRow = (route: string, title: string) => ({ title, state: 'apiDocumentation.route', params: { group: group.id, route } });
      const rows = group.routes.filter(matches).map(({ id, title, request, href }) => toRow(id, title || `${request.method} ${href}`));
      // The overview row is added after the filtering, so it cannot keep a group without matching
      // routes in the menu.
      return { title: group.title, rows: group.description && rows.length ? [toRow('overview', 'Overview'), ...rows] : rows };
    }),
    {
      title: 'Data Types',
      rows: types.filter(matches).map(({ id, title }) => ({ title, state: 'apiDocumentation.type', params: { typeId: id } })),
    },
  ];
  return sections.filter(({ rows }) => rows.length > 0);
}
