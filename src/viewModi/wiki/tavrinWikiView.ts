/*
 * Wires the wiki screen: it turns the given list, view and filter plus the current router state
 * into observables, and exposes these to the template. Settings and elements decide the grouping
 * element. The loaded entries and the id from the URL decide the current entry. Navigation groups
 * are then computed from all of these together with the filter. Side effects run beside this
 * chain: missing settings are written back to the view, and entry counts are reported to
 * CollectionService. Followers and computed values are tied to the scope, so they end with it.
 */
import { cloneDeep, debounce } from 'lodash-es';
import { retryFailedLoad } from '../../binding/failedLoad';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { FilterTree, List, ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getListEntrySortingHandler } from '../../shared/utils/entries/sorting';
import type { ViewModel } from '../../workspaces/contracts';
import { followAllEntries } from '../entryData/allEntries';
import type { WikiGroupMode, WikiViewSettings } from './contracts';
import { findRelatives, keyByUuid } from './grouping';
import { holdWikiKeys } from './wikiDocument';
import { DEFAULT_WIDTH, GROUPING_CATEGORIES } from './wikiSettings';

/**
 * Milliseconds of quiet before the filtered entries are counted, so a burst of changes leads to
 * one request.
 */
const COUNT_DELAY = 200;

interface Bindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

/** Shows the page of the entry given by the URL, or else the landing page, with the navigation beside it. */
lazyModule('tavrin.viewModi.wiki').component('tavrinWikiView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.wiki/wiki-view',
  controller: inject(
    [
      '$attrs',
      '$injector',
      '$rootScope',
      '$scope',
      '$state',
      'CollectionService',
      'TavrinStore',
      'TavrinUrlService',
      'tavgularComponentBindings',
    ],
    ($attrs, $injector, $rootScope, $scope, $state, CollectionService, TavrinStore, TavrinUrlService, tavgularComponentBindings) => {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', filter: '*', listElements: '*', view: '*' });
      const { view } = given;
      // Read once, so the entries and elements below stay bound to this list for the life of the
      // component.
      const { id: listId } = given.list;
      const entriesModel = TavrinStore.entries({ listId });
      const categoryNameOf = (element: ListElement) => getElementCategoryName(element, TavrinStore.getEcMap());

      const list$ = followResource($scope, TavrinStore.list({ id: listId }), given.list);
      const listElements$ = followResource($scope, TavrinStore.elements({ listId }), given.listElements, ({ elements }) => elements);

      /* ---------------------------------------------------------------------- settings */

      const settings$ = followChanges<WikiViewSettings>($scope, view, () => cloneDeep(view.getSettings()));

      // The stored choice wins if its element still exists. Otherwise the order of
      // GROUPING_CATEGORIES decides, not the order of the elements, and the primary element comes
      // last. The result is undefined if even that is not there, for example while the element
      // list is empty.
      const groupByElement$ = computed($scope, [settings$, listElements$], ({ groupByElementShortId }, elements) => {
        const fallbacks = GROUPING_CATEGORIES.map((name) => elements.find((element) => categoryNameOf(element) === name));
        const candidates = [elements.find(({ shortId }) => shortId === groupByElementShortId), ...fallbacks];
        return candidates.find(Boolean) ?? elements.find(({ isPrimary }) => isPrimary);
      });
      // Falls back to the first text field when none was chosen or the chosen one is gone, and is
      // undefined for a list without text fields. The primary element is left out even if it is a
      // text field.
      const selectedTextElement$ = computed($scope, [settings$, listElements$], ({ textElementShortId }, elements) => {
        const texts = elements.filter((element) => !element.isPrimary && categoryNameOf(element) === 'Textfield');
        return texts.find(({ shortId }) => shortId === textElementShortId) ?? texts[0];
      });

      // Writes the resolved grouping element back to the settings. If the stored id is "a" but
      // only element "b" can be used, "b" is stored. The next run then finds both equal and saves
      // nothing, which keeps the settings change from causing another save.
      function storeDefaults() {
        const settings: WikiViewSettings = view.getSettings();
        const defaults: WikiViewSettings = {};
        const shortId = groupByElement$.getValue()?.shortId;
        if (shortId && shortId !== settings.groupByElementShortId) defaults.groupByElementShortId = shortId;
        // Tests for the key and not for its value, so a landing text that a user has emptied is
        // not filled with the placeholder again.
        if (!('mainTextData' in settings)) {
          const documentationLink = TavrinUrlService.getWikiHelpUrl() || 'none';
          const text = $injector.get('$translate').instant('WIKI_VIEW.VIEW_SETTINGS.MAIN_TEXT_PLACEHOLDER', { documentationLink });
          defaults.mainTextData = { text, textType: textTypes.MARKDOWN };
        }
        if (Object.keys(defaults).length === 0) return;
        // Must come before the save, so that the view already holds the defaults when it is
        // stored.
        view.extendSettings<WikiViewSettings>(defaults);
        void view.saveRepairs();
      }
      // Wait until the change that triggered this is complete.
      onScopeEnd(
        $scope,
        groupByElement$.stream(() => $scope.$evalAsync(storeDefaults)),
      );

      /* ------------------------------------------------------------ entries and filter */

      const { listEntries$, loadState$, reload } = followAllEntries($scope, entriesModel);
      retryFailedLoad($scope, $injector, () => loadState$.getValue() === 'failed', reload);
      const toTree = (filter: ListFilter | null | undefined) => filter?.buildFilterCriteria() ?? null;
      const filterTree$ = ObservableValue<FilterTree | null>(toTree(given.filter));

      // Number of the newest count request. If request 1 answers after request 2 has started, 1 no
      // longer equals 2 and its total is dropped.
      let latestCount = 0;
      // The filter is read when the wait is over, so the request uses the newest filter and not
      // the one that triggered it.
      const countFiltered = debounce(async () => {
        const request = ++latestCount;
        // If this fails, keep the last count.
        const totals = await entriesModel.count({ filter: filterTree$.getValue() }).catch(() => undefined);
        if (totals && request === latestCount) CollectionService.setFilteredEntriesCount(totals.filteredTotal);
      }, COUNT_DELAY);

      onScopeEnd(
        $scope,
        CollectionService.onSelectedFilterChanged((filter) => filterTree$.setValue(toTree(filter))),
        ObservableValue.stream([listEntries$, filterTree$], () => void countFiltered()),
        ObservableValue.stream([listEntries$, loadState$], (entries, loadState) => {
          // A failed load ends the loading state too, but the number of entries is only reported
          // after a complete load.
          if (loadState !== 'loading') CollectionService.setCollectionLoadingTo(false);
          if (loadState === 'loaded') CollectionService.setEntriesCount(entries.length);
        }),
        () => {
          // Cancelling stops a count that is still waiting. Raising the number makes a request
          // already under way drop its answer, so it cannot overwrite the count after this view
          // has closed.
          countFiltered.cancel();
          latestCount += 1;
        },
      );

      /* ------------------------------------------------------- current entry and groups */

      /** The short id, or the UUID of a page that was new when it was opened. */
      const readAllId = () => ($state.current.name === TavrinUrlService.getEntryStateName() ? $state.params.entryAllId : undefined);
      const currentAllId$ = ObservableValue<string | undefined>(readAllId());
      onScopeEnd(
        $scope,
        $rootScope.$on('$stateChangeSuccess', () => currentAllId$.setValue(readAllId())),
      );

      // Undefined both without an id and when no loaded entry matches it, so an unknown id leads
      // to the same state as the landing page. It is found again once the entries contain it.
      const currentListEntry$ = computed($scope, [listEntries$, currentAllId$], (entries, allId) =>
        allId ? entries.find(({ shortId, uuid }) => shortId === allId || uuid === allId) : undefined,
      );
      const groupingMode$ = computed(
        $scope,
        [groupByElement$],
        (element): WikiGroupMode => (element && categoryNameOf(element) === 'Subentries' ? 'hierarchy' : 'grouped'),
      );
      /** Returns null outside a hierarchy, and on the landing page. */
      function findRelativesOfCurrent(key: 'parents' | 'references') {
        // These values are read directly and not passed in, so each computed value that calls this
        // must list listEntries$, currentListEntry$ and groupByElement$ as sources, or it would go
        // stale.
        const [entry, element] = [currentListEntry$.getValue(), groupByElement$.getValue()];
        if (!entry || !element || categoryNameOf(element) !== 'Subentries') return null;
        return findRelatives(entry, element, key, keyByUuid(listEntries$.getValue()));
      }
      const navHeaderEntries$ = computed(
        $scope,
        [listEntries$, currentListEntry$, groupByElement$],
        () => findRelativesOfCurrent('parents') ?? [],
      );

      // The last ancestor counts as the parent: [A, B] gives B, and an empty list gives null.
      const currentParentListEntry$ = computed($scope, [navHeaderEntries$], (ancestors) => ancestors.at(-1) ?? null);

      // currentListEntry$ is not a parameter of the callback, but it must stay among the sources
      // because rootEntries depends on it.
      const groups$ = computed(
        $scope,
        [listEntries$, groupByElement$, filterTree$, settings$, listElements$, currentListEntry$],
        (listEntries, listElement, filterTree, { orderBy }, listElements) => {
          if (!listElement) return [];
          const elementcategories = Object.values(TavrinStore.getEcMap());
          return $injector.get('TavrinWikiViewModusService').groupListEntriesByElement({
            listEntries,
            listElement,
            filterTree,
            rootEntries: findRelativesOfCurrent('references'),
            sortingHandler: getListEntrySortingHandler({ orderBy, listElements, elementcategories }),
          });
        },
      );

      expose($scope, {
        view,
        keys: holdWikiKeys($injector, $scope),
        settings$,
        list$,
        listElements$,
        loadState$,
        reload,
        groupByElement$,
        selectedTextElement$,
        currentListEntry$,
        navHeaderEntries$,
        groups$,
        canUpdateListEntries$: followRight($scope, TavrinStore, given.list, 'updateListEntries'),
        // not the right to edit settings, which readers have for themselves, because all users share the landing page
        canEditLandingPage$: followRight($scope, TavrinStore, given.list, 'createListViews'),
        showNavigation$: computed($scope, [settings$], ({ showNavigation }) => showNavigation ?? true),
        availableWidth$: ObservableValue(0),
        pageStyle$: computed($scope, [settings$], ({ mainContentWidth = DEFAULT_WIDTH }) => ({
          '--wiki-page-width': $injector.get('tavrinIsOnMobilePhone') ? '100%' : mainContentWidth,
        })),
        // Hands over the observables themselves, so the dialog can follow changes of entries and
        // groups while it is open.
        getNavigationDialog: () =>
          $injector.get('TavrinWikiNavigationDialog')({
            list$,
            listEntries$,
            groups$,
            groupingMode$,
            listEntry$: currentListEntry$,
            parentListEntry$: currentParentListEntry$,
          }),
      });
    },
  ),
});
