/*
 * Drives the button that shows how many entries are visible and opens the filter dialog. The state
 * lives in `CollectionService`: `followSource` turns its change events into observables, and
 * `computed` derives the label and visibility from them. Clearing the filter or changing it in the
 * dialog writes back through `setFilter`, so the label is updated by the same route as for changes
 * made elsewhere.
 */
import { noop } from 'lodash-es';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { listViewModi } from '../../shared/constants/views';
import type { User } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import type { ListFilter } from '../contracts';
import { followSource } from '../followSource';

/** The filter button of the list page. Shows the number of visible entries, and opens the filter dialog. */
module('tavrin.collection').component('tavrinListFilterToggle', {
  templateUrl: '/templates/collections/filters/tavrin-list-filter-toggle',
  controller: inject(
    [
      '$scope',
      '$translate',
      'appConfig',
      'CollectionService',
      'FilterDialogService',
      'SharedAppLogic',
      'TavrinStore',
      'UiVisibilityService',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
    ],
    (
      $scope,
      $translate,
      appConfig,
      CollectionService,
      FilterDialogService,
      SharedAppLogic,
      TavrinStore,
      UiVisibilityService,
      tavrinIsOnMobilePhone,
      tavrinLazyLoad,
    ) => {
      const follow = followSource($scope);

      const filter$ = follow(CollectionService.onSelectedFilterChanged, CollectionService.getFilter);
      const list$ = follow(CollectionService.onSelectedListChanged, CollectionService.getList);
      const elements$ = follow(CollectionService.onSelectedListElementsChanged, CollectionService.getElements);
      const savedFilters$ = follow(CollectionService.onSavedFiltersChanged, CollectionService.getSavedFilters);
      // Both numbers are read together, so that the label combines a total and a filtered count
      // from the same moment.
      const counts$ = follow(CollectionService.onEntryCountsChanged, () => ({
        count: CollectionService.countEntries(),
        filteredCount: CollectionService.countFilteredEntries(),
      }));
      // follow filters that others save, rename or delete while the page is open
      let stopFollowingSaved = noop;
      // Each change of list ends the subscription for the previous list before the next one
      // begins. The last one ends with the scope, through a function that looks up the current
      // `stopFollowingSaved` only then.
      onScopeEnd(
        $scope,
        list$.stream((list) => {
          stopFollowingSaved();
          stopFollowingSaved = list
            ? TavrinStore.listFilters({ listId: list.id }).subscribe(() => FilterDialogService.loadSavedFilters().catch(console.info))
            : noop;
        }),
        () => stopFollowingSaved(),
      );
      // forms neither filter nor count entries
      const view$ = follow(CollectionService.onSelectedViewChanged, CollectionService.getView);
      // Any value of the setting except `false` leaves filters on. The setting is read again only
      // when the visibility of the UI changes.
      const areFiltersOffered$ = follow(
        UiVisibilityService.onChange,
        () => UiVisibilityService.getUiVisibilityMap().filters && appConfig.get('supportsListFilters') !== false,
      );
      const isLoading$ = follow(CollectionService.onCollectionIsLoadingChanged, CollectionService.isCollectionLoading);
      // A filter object with a total of 0 counts as inactive, so its entries are described by the
      // plain count.
      const isActive = (filter: ListFilter | null) => Boolean(filter && filter.getTotal() > 0);

      // The text is empty until the entries are counted, and `text$` relies on this to show a
      // filter's name without brackets. `areEntriesCounted` is no observable, so it is asked again
      // only when one of the three sources changes.
      const info$ = computed($scope, [filter$, list$, counts$], (filter, list, { count, filteredCount }) => {
        if (!CollectionService.areEntriesCounted()) return '';
        const words = SharedAppLogic.getEntryInterpolateParamsForList(list);
        return isActive(filter)
          ? $translate.instant('FILTERED_ENTRIES_COUNT', { count, filteredCount, ...words })
          : $translate.instant('ENTRIES_COUNT', { count, ...words });
      });

      expose($scope, {
        filter$,
        isLoading$,
        info$,
        isOnMobilePhone: tavrinIsOnMobilePhone,
        isShown$: computed($scope, [areFiltersOffered$, view$], (areOffered, view) => areOffered && view?.type !== listViewModi.FORM),
        isActive$: computed($scope, [filter$], isActive),
        text$: computed($scope, [filter$, info$, isLoading$], (filter, info, isLoading) => {
          // A saved filter named `Mine` with the info `3 of 10` reads `Mine (3 of 10)`. Its name
          // stays visible during loading, while a count on its own is hidden.
          if (filter && !filter.isStatic) return info ? `${filter.name} (${info})` : filter.name;
          return isLoading ? '' : info;
        }),

        // Sets a default filter rather than null, because the two functions below do nothing
        // without a filter.
        clearFilter: () => CollectionService.setFilter(FilterDialogService.createDefaultFilter()),

        // Gives undefined while there is no list or filter. The dialog is loaded lazily, so
        // `filter` may be outdated once it appears; it then starts from `currentFilter$` instead.
        getSelectedFilterDialog() {
          const list = CollectionService.getList();
          const filter = CollectionService.getFilter();
          if (!list || !filter) return undefined;
          // the dialog shows them once they have loaded; on failure it keeps the current ones
          FilterDialogService.loadSavedFilters().catch((error) => console.info(error));
          return tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'SelectedFilterDialog',
          )({
            list,
            listElements: CollectionService.getElements(),
            filter,
            onFilterChanged: CollectionService.setFilter,
            savedFilters$,
            currentFilter$: filter$,
            currentElements$: elements$,
          });
        },

        /** Filters by a person who was dropped on the button. */
        filterByUser(user: User) {
          const filter = CollectionService.getFilter();
          const ecMap = TavrinStore.getEcMap();
          // Only the first persons field is used. If the list has none, the drop is ignored.
          const element = CollectionService.getElements().find((field) => getElementCategoryName(field, ecMap) === 'Persons');
          if (!filter || !element) return;
          Object.assign(filter.addTerm(element), { active: true, filterPersons: [user.id] });
          // Announced last, so that listeners find the new term active and with its person already
          // set.
          filter.filterCriteriaChanged();
        },
      });
    },
  ),
});
