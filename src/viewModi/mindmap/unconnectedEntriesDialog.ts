import { debounce } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import type { ListEntriesDndConfig } from '../../entries/contracts';
import { type Injector, inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { allElementsFilterId } from '../../shared/constants/filters';
import type { FilterTree, List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { findPlaceAmongOthers } from '../../shared/utils/entries/findPlaceAmongOthers';
import { combineFilterTrees } from '../../shared/utils/filters/filterTrees';
import { getOutOfTheWay } from '../mindmap-v2/getOutOfTheWay';
import { getScrollContainer } from './bravinet/page';

const SEARCH_DELAY_MS = 500;
const DIALOG_CLASS = 'mindmap-view-unconnected-entries-dialog';
const OVER_CLASS = 'tavrin-mindmap-view-dropzone-over';
const INITIAL_DROPZONE = '.tavrin-mindmap-view-initial-dropzone';

interface Options {
  $injector: Injector;
  list: List;
  getConnectedListEntryUuids(): Uuid[];
  splitElementsFilter(listElement: ListElement): boolean;
  mayEdit(): boolean;
  /** The target is a node's card, or the initial drop zone. */
  onListEntryDropped(drop: { listEntry: ListEntry; targetElement: Element; targetIsInitialDropzone: boolean }): void;
}

function markDropTarget(container?: Element) {
  for (const marked of document.querySelectorAll(`.${OVER_CLASS}`)) marked.classList.remove(OVER_CLASS);
  container?.classList.add(OVER_CLASS);
}

const makeController = ({ $injector, list, getConnectedListEntryUuids, splitElementsFilter, mayEdit, onListEntryDropped }: Options) =>
  inject(
    ['$dialog', '$element', '$scope', '$translate', 'CollectionService'],
    ($dialog, $element, $scope, $translate, CollectionService) => {
      const model = $injector.get('TavrinStore').entries({ listId: list.id });
      const query$ = ObservableValue<string | null>('');
      const [total$, filteredTotal$] = [ObservableValue(0), ObservableValue(0)];
      const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
      /** Shared with the card list, which inserts and removes entries in place. */
      let listEntries: ListEntry[] = [];
      let filter: FilterTree = {};
      let latestRequest = 0;

      function buildQueryFilter(): FilterTree {
        const [pageFilter, text] = [CollectionService.getFilter()?.buildFilterCriteria() ?? {}, query$.getValue()?.trim()];
        if (!text) return pageFilter;
        return combineFilterTrees(pageFilter, { AND: { TERMS: [{ elementId: allElementsFilterId, modus: 'contains', text }] } }) ?? {};
      }

      async function reload() {
        const [request, requested] = [++latestRequest, buildQueryFilter()];
        const totals = await model
          .loadAggregationsForTableView({ filter: requested, excludeListEntryUUIDs: getConnectedListEntryUuids() })
          .catch((error) => console.warn('The unconnected entries could not be counted.', error));
        if (request !== latestRequest) return;
        state$.setValue(totals ? 'loaded' : 'failed');
        if (!totals) return;
        [listEntries, filter] = [[], requested];
        total$.setValue(totals.total);
        filteredTotal$.setValue(totals.filteredTotal);
        $element.find('tavrin-scrollable-badges').trigger($injector.get('TavrinScrollableBadgesInterface').events.rerender);
      }
      const reloadSoon = debounce(() => void reload(), SEARCH_DELAY_MS);
      onScopeEnd(
        $scope,
        query$.onChange(reloadSoon),
        CollectionService.onSelectedFilterChanged(reloadSoon),
        reloadSoon.cancel,
        () => latestRequest++,
        () => markDropTarget(),
      );
      void reload();

      const dndConfig: ListEntriesDndConfig = {
        containerSelector: '.tavrin-mindmap-view-dropzone',
        listEntryElementSelector: '[virtual-scroller-index][list-entry-uuid]',
        dragConfig: {
          direction: 'vertical',
          // The row belongs to the card list, which removes it once its entry is connected.
          copy: true,
          moves: mayEdit,
          accepts: (_item: Element, target: Element) => target.matches(`.tavrin-badge, ${INITIAL_DROPZONE}`),
        },
        onDragInstanceReady({ dragInstance }) {
          dragInstance.on('over', (_item: Element, container: Element) => markDropTarget(container));
          for (const name of ['out', 'dragend']) dragInstance.on(name, () => markDropTarget());
          if (!$injector.get('tavrinIsOnMobilePhone')) return;
          getOutOfTheWay({
            $injector,
            scope: $scope,
            drake: dragInstance,
            element: $element,
            dialogClass: DIALOG_CLASS,
            windowClass: `${DIALOG_CLASS}__window`,
            awayClass: `${DIALOG_CLASS}--get-out-of-the-way`,
            canvas: jQuery(getScrollContainer()),
            close: () => $dialog.submit(),
          });
        },
        drop({ listEntryIdentifier, listEntryElement, targetElement }) {
          listEntryElement.remove();
          const listEntry = listEntries.find((candidate) => candidate?.uuid === listEntryIdentifier);
          if (listEntry) onListEntryDropped({ listEntry, targetElement, targetIsInitialDropzone: targetElement.matches(INITIAL_DROPZONE) });
        },
      };

      const entryWords = $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list);
      expose($scope, {
        list,
        query$,
        total$,
        filteredTotal$,
        state$,
        reload,
        dndConfig,
        emptyText$: computed($scope, [state$, total$, filteredTotal$], (state, total, filteredTotal) =>
          state === 'loaded' && filteredTotal === 0
            ? $translate.instant(total ? 'GLOBAL_SEARCH.NO_RESULTS' : 'NO_ENTRIES', entryWords)
            : null,
        ),
        tavrinScrollableBadgesChildConfig: {
          tavrinBadge$: ObservableValue({
            list,
            splitElementsFilter: ({ listElement }: { listElement: ListElement }) => splitElementsFilter(listElement),
            maxListElements: 4,
            imagePosition: 'top',
          }),
        },
        queryFilter: { buildFilterCriteria: () => filter } satisfies Partial<ListFilter>,
        getListEntries: () => listEntries,
        loadListEntries: ({ skip, limit }: { skip: number; limit: number }) =>
          model.load({
            skip,
            limit,
            filter,
            orderBy: [{ column: 'sortOrder', direction: 'asc' }],
            excludeListEntryUUIDs: getConnectedListEntryUuids(),
          }),
        isListEntryValid: ({ listId, uuid }: ListEntry) => listId === list.id && !getConnectedListEntryUuids().includes(uuid),
        findIndexOfListEntry: (listEntry: ListEntry) =>
          findPlaceAmongOthers(listEntries, listEntry, ({ sortOrder }) => Number(sortOrder) >= Number(listEntry.sortOrder)),
        onListEntriesTotalChanged(amount: number, matchesFilter: boolean) {
          total$.setValue(total$.getValue() + amount);
          if (matchesFilter) filteredTotal$.setValue(filteredTotal$.getValue() + amount);
        },
      });
    },
  );

/** The entries that have no node, to be dragged onto the map. */
export const MindmapViewUnconnectedEntriesDialog = (options: Options) =>
  options.$injector.get('TavrinUiDialogService').createDialog({
    templateUrl: '/lazy-modules/tavrin.viewModi.mindmap/mindmap-view-unconnected-entries-dialog',
    windowClassNames: [`${DIALOG_CLASS}__window`],
    dialogClassNames: ['tavrin-ui-dialog--full-height', DIALOG_CLASS],
    isForm: false,
    controller: makeController(options),
  });
