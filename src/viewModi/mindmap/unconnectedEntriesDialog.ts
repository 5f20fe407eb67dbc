/*
 * Builds the panel that lists the entries not yet on the map, by handing a shared panel factory a
 * `makePanel` callback. Inside it, the search text and the page's own filter are merged into one
 * filter, while the uuids of connected entries travel separately as an exclusion. Loading,
 * counting and the membership test all ask the host for those uuids. A drop is passed back to the
 * host, which decides what happens to the entry.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { allElementsFilterId } from '../../shared/constants/filters';
import type { FilterTree, List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { combineFilterTrees } from '../../shared/utils/filters/filterTrees';
import { isLaterInManualOrder, makeCardList } from '../entriesPanel/cardList';
import { makePanelDrag } from '../entriesPanel/panelDrag';
import { makeUnconnectedEntriesPanel } from '../entriesPanel/unconnectedEntriesPanel';
import { getScrollContainer } from './bravinet/page';

const dialogClass = 'mindmap-view-unconnected-entries-dialog';
/**
 * The window class and the `awayClass` further down are both derived from `dialogClass`, so a
 * change there has to be matched in the style sheet for all three.
 */
const windowClass = `${dialogClass}__window`;

interface Options {
  $injector: Injector;
  list: List;
  getConnectedListEntryUuids(): Uuid[];
  splitElementsFilter(listElement: ListElement): boolean;
  mayEdit(): boolean;
  /** The target is a node's card, or the initial drop zone. */
  onListEntryDropped(drop: { listEntry: ListEntry; targetElement: Element; targetIsInitialDropzone: boolean }): void;
}

/** Shows the entries without a node. The user can drag them onto the map. */
export const MindmapViewUnconnectedEntriesDialog = ({ $injector, list, splitElementsFilter, mayEdit, ...host }: Options) =>
  makeUnconnectedEntriesPanel({
    $injector,
    list,
    dialogClass,
    windowClass,
    makePanel(panel) {
      const { scope } = panel;
      const CollectionService = $injector.get('CollectionService');
      const query$ = ObservableValue<string | null>('');

      function getFilter(): FilterTree {
        // Read anew on each call, so the result follows the current page filter and query. The
        // text is trimmed: " plan " searches for "plan", and a query of blanks alone leaves just
        // the page filter.
        const [pageFilter, text] = [CollectionService.getFilter()?.buildFilterCriteria() ?? {}, query$.getValue()?.trim()];
        if (!text) return pageFilter;
        return combineFilterTrees(pageFilter, { AND: { TERMS: [{ elementId: allElementsFilterId, modus: 'contains', text }] } }) ?? {};
      }
      // A function rather than a constant, because the set of connected entries changes while the
      // panel is open. A stored array would keep offering entries that have received a node since.
      const getExcluded = () => ({ excludeListEntryUUIDs: host.getConnectedListEntryUuids() });
      const cardList = makeCardList({
        $injector,
        ...panel,
        list,
        getFilter,
        sources: [query$],
        // Adds the same exclusion as the load options, so that the totals don't include entries
        // that already have a node.
        count: (model, filter) => model.loadAggregationsForTableView({ filter, ...getExcluded() }),
        getLoadOptions: () => ({ orderBy: [{ column: 'sortOrder', direction: 'asc' }], ...getExcluded() }),
        // Applies the rule of `getExcluded` to a single entry. The two must stay in step, or a
        // card could be counted by one and refused by the other.
        isMember: ({ uuid }) => !host.getConnectedListEntryUuids().includes(uuid),
        isBehind: isLaterInManualOrder,
      });
      // `sources` names only the query, so a change of the page filter needs its own trigger for a
      // reload. The subscription's return value goes to `onScopeEnd` to end it with the panel.
      onScopeEnd(scope, CollectionService.onSelectedFilterChanged(cardList.reloadSoon));
      const $translate = $injector.get('$translate');

      return {
        ...cardList,
        query$,
        isFiltered: () => cardList.totals$.getValue().total > 0,
        hint$: computed(scope, [cardList.totals$], ({ total, filteredTotal }) =>
          filteredTotal > 0 ? $translate.instant('MINDMAP_VIEW.LEGACY.UNCONNECTED_COUNT', { count: filteredTotal, total }) : null,
        ),
        dragAndDrop: makePanelDrag({
          $injector,
          panel,
          cardList,
          targets: '.tavrin-mindmap-view-dropzone',
          overClass: 'tavrin-mindmap-view-dropzone-over',
          mayDrag: mayEdit,
          // The class is tested on the target itself, not on its ancestors, to tell the initial
          // drop zone from a node's card.
          drop: (listEntry, targetElement) =>
            host.onListEntryDropped({
              listEntry,
              targetElement,
              targetIsInitialDropzone: targetElement.matches('.tavrin-mindmap-view-initial-dropzone'),
            }),
          covered: { canvas: jQuery(getScrollContainer()), dialogClass, windowClass, awayClass: `${dialogClass}--get-out-of-the-way` },
        }),
        column: {
          cards: cardList.cards,
          childConfig: {
            tavrinBadge$: ObservableValue({
              list,
              // The badge passes an object with the element in it, whereas the host's function
              // takes the element directly.
              splitElementsFilter: ({ listElement }: { listElement: ListElement }) => splitElementsFilter(listElement),
              maxListElements: 4,
              imagePosition: 'top',
            }),
          },
        },
      };
    },
  });
