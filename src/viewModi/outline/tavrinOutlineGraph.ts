/*
 * Turns the references between single blocks into links between pages and lists them per page. The
 * links are computed from all connected entries, while paging limits just the nodes that are
 * shown, so a node can name pages that are not on the screen themselves. The state parameter with
 * focused uuids narrows the nodes but not their links.
 */
import { groupBy, uniq } from 'lodash-es';
import { paginate } from '../../binding/paginate';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry, Uuid } from '../../shared/records';

const PAGES_AT_ONCE = 100;

/** The screen of the state "outlineGraph". Shows each page with its incoming and outgoing references. */
lazyModule('tavrin.viewModi.outline').component('tavrinOutlineGraph', {
  templateUrl: '/lazy-modules/tavrin.viewModi.outline/tavrin-outline-graph',
  controller: inject(
    ['$injector', '$scope', '$state', '$translate', 'OutlineRenderService', 'QuilloryEntriesService', 'TavrinUrlService'],
    ($injector, $scope, $state, $translate, render, entries, TavrinUrlService) => {
      const list = $injector.get('NavigationBarParameterService').getParams().selectedList;
      if (!list) return;
      $injector.get('QuilloryCurrentNotebookService').open($scope, list);
      $injector.get('TavrinTitleService').setTitle($translate.instant('OUTLINE.GRAPH.TITLE'));
      const focusedUuids: Uuid[] = $state.params.focusedListEntryUuids ?? [];

      const links$ = computed($scope, [entries.connectedListEntries$], (connected) => {
        // The first parent is the page. An entry without parents counts as its own page.
        const getPageUuid = (entry: ListEntry) => entries.getParentUuids(entry)[0] ?? entry.uuid;
        // Each reference gives one pair of pages. If a block on page P mentions a block on page Q,
        // the pair from P to Q appears under outgoing P and incoming Q. References within one page
        // are dropped.
        const links = connected
          .flatMap((target) =>
            entries.findAll(entries.getReferrerUuids(target)).map((source) => ({ from: getPageUuid(source), to: getPageUuid(target) })),
          )
          .filter(({ from, to }) => from !== to);
        return { outgoing: groupBy(links, 'from'), incoming: groupBy(links, 'to') };
      });
      const pages$ = computed($scope, [entries.pages$], (all) => (focusedUuids.length > 0 ? entries.findAll(focusedUuids) : all));
      const { shown$, ...pagination } = paginate($scope, pages$, PAGES_AT_ONCE);
      const toLink = (page: ListEntry) => ({ uuid: page.uuid, name: render.getName(page), href: render.getHref(page) });
      // Two blocks on P that mention Q give two pairs, so uniq is needed to list Q once. It also
      // turns undefined, for a page without links, into an empty list.
      const toLinks = (uuids: Uuid[] | undefined) => entries.findAll(uniq(uuids)).map(toLink);

      expose($scope, {
        isFocused: focusedUuids.length > 0,
        pagesHref: TavrinUrlService.getListHref({ listShortId: list.shortId, listName: list.name }),
        isLoading$: entries.connectedListEntriesAreLoading$,
        hasLoadFailed$: entries.hasLoadFailed$,
        reload: entries.reload,
        ...pagination,
        nodes$: computed($scope, [shown$, links$], (pages, { outgoing, incoming }) =>
          pages.map((page) => ({
            ...toLink(page),
            incoming: toLinks(incoming[page.uuid]?.map(({ from }) => from)),
            outgoing: toLinks(outgoing[page.uuid]?.map(({ to }) => to)),
          })),
        ),
        showAll: () => $state.go('outlineGraph', { focusedListEntryUuids: [] }),
      });
    },
  ),
});
