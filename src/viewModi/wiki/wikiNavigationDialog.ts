import { noop } from 'lodash-es';
import { holdKeysForDialog } from '../../binding/keys/dialogKeys';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry } from '../../shared/records';
import { wait } from '../../shared/utils/wait';
import { countGroups } from './grouping';
import { showLinksInSteps } from './linkSteps';
import { getEntryStateParams } from './wikiViewModusService';

const SCROLL_DELAY = 200;

/** Connects the search field to the first filter term for the title on the list page. */
function followSearch($injector: Injector, scope: angular.IScope) {
  const CollectionService = $injector.get('CollectionService');
  const getPrimary = () => CollectionService.getElements().find(({ isPrimary }) => isPrimary);
  const findTerm = (filter: ListFilter | null) => {
    const primary = getPrimary();
    return primary && filter?.findTerms(primary)[0];
  };
  const readQuery = () => String(findTerm(CollectionService.getFilter())?.text ?? '');
  const toText = (query: string) => (query.trim() ? query : '');
  const searchQuery$ = ObservableValue(readQuery());

  function applyQuery(query: string) {
    const [text, primary] = [toText(query), getPrimary()];
    if (text === readQuery() || !primary) return;
    const filter = CollectionService.getFilter() ?? $injector.get('FilterDialogService').createDefaultFilter();
    if (!filter) return;
    Object.assign(findTerm(filter) ?? filter.addTerm(primary), { text, active: text !== '' });
    filter.filterCriteriaChanged();
    if (filter !== CollectionService.getFilter()) CollectionService.setFilter(filter);
  }

  onScopeEnd(
    scope,
    searchQuery$.onChange(applyQuery),
    CollectionService.onSelectedFilterChanged(() => {
      if (readQuery() !== toText(searchQuery$.getValue())) searchQuery$.setValue(readQuery());
    }),
  );
  return searchQuery$;
}

/** The panel next to the pages. Contains the search, the way back, the groups, and a button for a new page. */
lazyModule('tavrin.viewModi.wiki').factory(
  'TavrinWikiNavigationDialog',
  inject(
    ['$injector', '$translate', 'EntryService', 'TavrinStore', 'TavrinUiDialogService', 'TavrinUrlService', 'TavrinWikiViewModusService'],
    ($injector, $translate, EntryService, TavrinStore, TavrinUiDialogService, TavrinUrlService, wiki) =>
      ({ list$, listEntries$, groups$, groupingMode$, listEntry$, parentListEntry$ }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('WIKI_VIEW.NAVIGATION'),
          templateUrl: '/lazy-modules/tavrin.viewModi.wiki/wiki-navigation-dialog',
          controller: inject(['$scope'], ($scope) => {
            const toLink = (entry: ListEntry | null | undefined) => entry && wiki.getLink(list$.getValue(), entry);
            const timer = setTimeout(() => {
              document.querySelector('.tavrin-wiki-view__navbar-entry[aria-current="page"]')?.scrollIntoView({ block: 'nearest' });
            }, SCROLL_DELAY);

            let stopHoldingKeys = noop;
            /** Starts the text of the page that has just opened. On a phone or tablet, its keyboard would cover half of the page. */
            async function write(created: ListEntry) {
              // the button appears with the next digest
              await wait();
              const edit = document.querySelector<HTMLElement>('.tavrin-wiki-view__edit');
              // a page that is hidden from its author gives way to the start page
              const isOpen = listEntry$.getValue()?.uuid === created.uuid;
              if (edit && isOpen && !$injector.get('tavrinIsOnMobile')) edit.click();
              else stopHoldingKeys();
            }

            /** The new entry. While there is a connection, it is opened once the server has given it a short ID for its URL. */
            let createdUuid: string | undefined;
            function openCreatedEntry() {
              const created = createdUuid && listEntries$.getValue().find(({ uuid }) => uuid === createdUuid);
              if (!created || (!created.shortId && TavrinStore.isOnline())) return;
              createdUuid = undefined;
              TavrinUrlService.goToEntryState(getEntryStateParams(list$.getValue(), created)).then(
                () => write(created),
                () => stopHoldingKeys(),
              );
            }
            onScopeEnd($scope, listEntries$.onChange(openCreatedEntry), TavrinStore.onConnectionChanged(openCreatedEntry), () => {
              clearTimeout(timer);
              stopHoldingKeys();
            });

            const currentUuid$ = computed($scope, [listEntry$], (entry) => entry?.uuid ?? null);
            expose($scope, {
              list$,
              searchQuery$: followSearch($injector, $scope),
              homeHref: wiki.getHomeHref(),
              currentUuid$,
              parentLink$: computed($scope, [parentListEntry$], toLink),
              currentLink$: computed($scope, [listEntry$, groupingMode$], (entry, mode) => (mode === 'hierarchy' ? toLink(entry) : null)),
              ...showLinksInSteps($scope, computed($scope, [list$, groups$], wiki.getLinkGroups), currentUuid$),
              navbarEntriesFilterCounts$: computed($scope, [groups$], countGroups),
              // opens the form, if the list takes its entries through one
              getAddEntryDialog: () =>
                EntryService.getCreateEntryDialogForList({ list: list$.getValue(), title: $translate.instant('WIKI_VIEW.ADD_PAGE') }),
              handleAddEntryDialogResult(created: ListEntry | null | undefined) {
                if (!created) return;
                createdUuid = created.uuid;
                const closed = new Promise<void>((resolve) => {
                  stopHoldingKeys = resolve;
                });
                holdKeysForDialog({ closed, hasField: true, editor: '.tavrin-wiki-view__editor' });
                openCreatedEntry();
              },
            });
          }),
        }),
  ),
);
