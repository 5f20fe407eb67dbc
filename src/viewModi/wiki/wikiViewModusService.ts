import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListEntry } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { TavrinWikiViewModusService } from './contracts';
import { filterGroups, findCandidates, groupEntries, isFilteredOut, keyByUuid } from './grouping';

export const getEntryStateParams = (list: List, { shortId, uuid }: ListEntry) => ({
  listShortId: list.shortId,
  entryAllId: shortId ?? uuid,
  relativeToCurrentState: true,
});

lazyModule('tavrin.viewModi.wiki').factory(
  'TavrinWikiViewModusService',
  inject(
    ['$translate', 'AuthenticationService', 'CollectionService', 'TavrinStore', 'TavrinUrlService', 'TavrinUserTagsService'],
    (
      $translate,
      AuthenticationService,
      CollectionService,
      TavrinStore,
      TavrinUrlService,
      TavrinUserTagsService,
    ): TavrinWikiViewModusService => {
      const getDisplayString = (listEntry: ListEntry | null | undefined) =>
        listEntry ? CollectionService.getDisplayString({ listEntry, list: null, escapeHtmlAndAngular: false }) : '';
      const getLink = (list: List, listEntry: ListEntry) => ({
        uuid: listEntry.uuid,
        title: getDisplayString(listEntry),
        href: TavrinUrlService.getEntryHref(getEntryStateParams(list, listEntry)),
      });

      return {
        getDisplayString,
        getLink,
        getHomeHref: () => TavrinUrlService.getViewHref({}),
        getLinkGroups: (list, groups) =>
          groups
            .filter((group) => !isFilteredOut(group))
            .map(({ id, groupName, listEntry, children }) => ({
              id,
              title: groupName,
              link: listEntry && getLink(list, listEntry),
              children: children.map((child) => getLink(list, child)),
            })),

        groupListEntriesByElement(parameters) {
          const { listElement, listEntries, filterTree } = parameters;
          const elementcategories = TavrinStore.getEcMap();
          const groups = groupEntries(parameters, getElementCategoryName(listElement, elementcategories), {
            getDisplayString,
            noCategory: $translate.instant('NO_VALUE_FOR_ELEMENT', { element: listElement.name }),
            unassigned: $translate.instant('WIKI_VIEW.UNASSIGNED'),
          });
          if (isFilterEmpty(filterTree)) return groups;
          const matching = TavrinStore.entries({ listId: listElement.listId }).applyFilterSync({
            listEntries,
            filter: filterTree ?? null,
            listElements: CollectionService.getElements(),
            elementcategories: Object.values(elementcategories),
            currentUser: AuthenticationService.currentUser,
            userTagAssignments: TavrinUserTagsService.tagAssignments$.getValue(),
          });
          const uuids = new Set(matching.map(({ uuid }) => uuid));
          const byUuid = keyByUuid(listEntries);
          return filterGroups(
            groups,
            ({ uuid }) => uuids.has(uuid),
            (group) => findCandidates(group, listElement, byUuid),
          );
        },
      };
    },
  ),
);
