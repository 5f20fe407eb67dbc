/*
 * Loads a list's entries page by page and prepares them as cards. Filter, sort field, direction
 * and page count live in observables; a change to one of them, or to the entries in the store,
 * leads to a delayed reload. The loaded result sets the counts and visible entries in
 * CollectionService and, together with the arranged fields, yields the cards. The dialogs' choices
 * stay in this controller's observables, so they are gone when the view is opened again.
 */
import { debounce, sortBy } from 'lodash-es';
import { retryFailedLoad } from '../../binding/failedLoad';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource, loadResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, List, ListElement, ListEntry, OrderTerm } from '../../shared/records';
import { makeArrangeElementsDialog } from './arrangeElementsDialog';

const PAGE_SIZE = 60;
const RELOAD_DELAY_MS = 100;

/**
 * The name is what load sends as the direction of the order term.
 */
const SORT_DIRECTIONS = [
  { name: 'asc', displayName: 'Ascending', icon: 'fa fa-sort-alpha-asc' },
  { name: 'desc', displayName: 'Descending', icon: 'fa fa-sort-alpha-desc' },
] as const;

const LAYOUT_OPTIONS = [
  { displayName: 'None', imagePosition: 'none', width: 240, height: 64 },
  { displayName: 'Small', imagePosition: 'left', width: 240, height: 64 },
  { displayName: 'Dynamic', imagePosition: 'right', width: 240, height: 64 },
  { displayName: 'Medium', imagePosition: 'top', width: 240, height: 120 },
  { displayName: 'Large', imagePosition: 'top', width: 340, height: 200 },
];

interface Bindings {
  list: List;
  listElements: ListElement[];
  filter?: ListFilter | null;
}

/** Shows the entries as a grid of cards, with one sort field and several card layouts. The user's choices are not stored. */
lazyModule('tavrin.viewModi.badge').component('tavrinBadgeView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.badge/badge-view',
  controller: inject(
    ['$attrs', '$injector', '$scope', 'CollectionService', 'TavrinStore', 'tavgularComponentBindings', 'tavrinLazyLoad'],
    ($attrs, $injector, $scope, CollectionService, TavrinStore, tavgularComponentBindings, tavrinLazyLoad) => {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', listElements: '*', filter: '*' });
      const { list } = given;
      const entries = TavrinStore.entries({ listId: list.id });
      const listElements$ = followResource(
        $scope,
        TavrinStore.elements({ listId: list.id }),
        given.listElements,
        ({ elements }) => elements,
      );
      // While this is null, load orders by the sortOrder column and the direction has no effect.
      const sortBy$ = ObservableValue<ListElement | null>(null);
      const sortDirection$ = ObservableValue<(typeof SORT_DIRECTIONS)[number]>(SORT_DIRECTIONS[0]);
      const layout$ = ObservableValue(LAYOUT_OPTIONS[3]);
      const pageCount$ = ObservableValue(1);
      const filter$ = ObservableValue<FilterTree>(given.filter?.buildFilterCriteria() ?? {});

      // Fetches the counts and all pages shown so far in parallel, so a reload refreshes the whole
      // grid. With a page count of 3 it asks for 60 entries each from 0, 60 and 120. If one
      // request fails, the whole load fails.
      async function load() {
        const [filter, sortField] = [filter$.getValue(), sortBy$.getValue()];
        const orderBy: OrderTerm[] = [
          sortField ? { elementId: sortField.id, direction: sortDirection$.getValue().name } : { column: 'sortOrder' },
        ];
        const loadPage = (_: unknown, page: number) => entries.load({ filter, orderBy, skip: page * PAGE_SIZE, limit: PAGE_SIZE });
        const [totals, pages] = await Promise.all([
          entries.count({ filter }),
          Promise.all(Array.from({ length: pageCount$.getValue() }, loadPage)),
        ]);
        // The pages come from separate requests, so an entry may appear on two of them if the
        // order shifts in between. Keying by uuid leaves one card: the first position is kept,
        // with the data read last.
        return { ...totals, listEntries: [...new Map(pages.flat().map((entry) => [entry.uuid, entry])).values()] };
      }
      const { value$, hasFailed$, reload } = loadResource($scope, { subscribe: entries.onReloadNeeded }, load);
      // Several changes within 100 ms, such as a new sort field and direction, lead to one reload.
      const reloadSoon = debounce(reload, RELOAD_DELAY_MS);
      retryFailedLoad($scope, $injector, hasFailed$.getValue, reload);
      CollectionService.setCollectionLoadingTo(false);
      // A newly selected filter passes through filter$, whose change then triggers the reload like
      // the other choices. Cancelling the delayed reload keeps it from running after the view has
      // closed.
      onScopeEnd(
        $scope,
        entries.subscribe(reloadSoon),
        CollectionService.onSelectedFilterChanged((filter) => filter$.setValue(filter?.buildFilterCriteria() ?? {})),
        ObservableValue.onChange([filter$, sortBy$, sortDirection$, pageCount$], () => reloadSoon()),
        reloadSoon.cancel,
        value$.onChange((loaded) => {
          // Without a loaded value the counts and visible entries are left as they are.
          if (!loaded) return;
          CollectionService.setEntriesCount(loaded.total);
          CollectionService.setFilteredEntriesCount(loaded.filteredTotal);
          CollectionService.setVisibleEntries(loaded.listEntries);
        }),
      );

      /** The ids of the arranged fields. Other fields follow in the order of the list. */
      const arrangement$ = ObservableValue<number[]>([]);
      // Primary and static fields are left out. Arranged fields come first in their chosen order;
      // the others share the rank ids.length, and as the sort is stable they keep the list's
      // order. With ids 7 and 3, the fields 3, 5, 7 become 7, 3, 5.
      const badgeElements$ = computed($scope, [listElements$, arrangement$], (listElements, ids) =>
        sortBy(
          listElements.filter(({ isPrimary, elementcategory }) => !isPrimary && !TavrinStore.getEcMap()[elementcategory]?.isStatic),
          ({ id }) => (ids.includes(id) ? ids.indexOf(id) : ids.length),
        ),
      );

      const select = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
      expose($scope, {
        list,
        sortBy$,
        sortDirection$,
        layout$,
        hasFailed$,
        reload,
        isLoading$: computed($scope, [value$, hasFailed$], (loaded, hasFailed) => !loaded && !hasFailed),
        // A card reads its fields only once, so its key includes them.
        cards$: computed($scope, [value$, badgeElements$], (loaded, fields) =>
          (loaded?.listEntries ?? []).map((listEntry) => ({ listEntry, key: [listEntry.uuid, ...fields.map(({ id }) => id)].join() })),
        ),
        getBadgeElements: (listEntry: ListEntry) => CollectionService.getNonEmptyElements(badgeElements$.getValue(), listEntry),
        getArrangeDialog() {
          const primary = listElements$.getValue().find(({ isPrimary }) => isPrimary);
          return makeArrangeElementsDialog($injector.get('TavrinUiDialogService'), primary, badgeElements$.getValue());
        },
        // Keeps just the ids, so the cards use the current elements when a field is changed later.
        // Ids of deleted fields do no harm, since the elements decide what is shown.
        arrangeBadgeElements: (fields: ListElement[]) => arrangement$.setValue(fields.map(({ id }) => id)),
        hasMore$: computed($scope, [value$], (loaded) => Boolean(loaded && loaded.listEntries.length < loaded.filteredTotal)),
        mayAdd$: followRight($scope, TavrinStore, list, 'createListEntries'),
        // The larger page count triggers a reload of all pages, not just of the new one.
        showMore: () => pageCount$.setValue(pageCount$.getValue() + 1),
        addItem: () => CollectionService.createEntry(true).catch(console.warn),
        // The dialog is nullable because having no sort field is a valid state, in which the
        // list's own order applies.
        getSortFieldDialog: () =>
          select({
            key: 'id',
            displayKey: 'name',
            options: listElements$.getValue(),
            initialOption: sortBy$.getValue(),
            nullable: true,
            nullOptionTitle: 'None',
            getIconClassNamesForOption: CollectionService.getIconClassNamesForListElement,
          }),
        getSortDirectionDialog: () =>
          select({
            title: 'Sort Direction',
            key: 'name',
            displayKey: 'displayName',
            options: SORT_DIRECTIONS,
            initialOption: sortDirection$.getValue(),
            getIconClassNamesForOption: ({ icon }: { icon: string }) => icon,
          }),
        // The display name serves as the key because the other properties repeat: two layouts have
        // the image at the top, and three have the same size.
        getLayoutDialog: () =>
          select({ key: 'displayName', displayKey: 'displayName', options: LAYOUT_OPTIONS, initialOption: layout$.getValue() }),
      });
    },
  ),
});
