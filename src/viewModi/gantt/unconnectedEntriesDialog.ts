import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import { jQuery } from '../../framework/jquery';
import type { ListEntry } from '../../shared/records';
import { isLaterInManualOrder, makeCardList, makeFilterTest } from '../entriesPanel/cardList';
import { makePanelDrag } from '../entriesPanel/panelDrag';
import { makeUnconnectedEntriesPanel } from '../entriesPanel/unconnectedEntriesPanel';
import { distinct } from './ganttData';
import type { Gantt } from './timeline';

const dialogClass = 'tavrin-gantt-view-unconnected-entries-dialog';
const windowClass = `${dialogClass}-window`;
const scroller = '.tavrin-gantt-view__scroller';

type Parameters = Pick<Gantt, '$injector' | 'list' | 'fields' | 'rows'> & { connectListEntry(entry: ListEntry): unknown };

/** Shows the entries outside the tree. Dragging one onto the timeline connects it. */
export const GanttViewUnconnectedEntriesDialog = ({ $injector, list, fields, rows, connectListEntry }: Parameters) =>
  makeUnconnectedEntriesPanel({
    $injector,
    list,
    dialogClass,
    windowClass,
    focusesSearch: true,
    makePanel(panel) {
      const query$ = ObservableValue<string | null>('');
      const filterTree$ = computed(
        panel.scope,
        [rows.selectedFilterTree$, query$, fields.subentriesElement$, fields.listElements$],
        (baseTree, query, tree, elements) => {
          const builder = fields.getFilterBuilder();
          const primary = elements.find(({ isPrimary }) => isPrimary);
          const terms = [
            ...(tree ? [builder.subentryTerm({ elementId: tree.id, connected: false })] : []),
            ...(query && primary ? [builder.term({ elementId: primary.id, value: query })] : []),
          ];
          return builder.filterTree({ terms, baseTree });
        },
        distinct,
      );
      const cardList = makeCardList({
        $injector,
        ...panel,
        list,
        getFilter: filterTree$.getValue,
        sources: [filterTree$],
        // use the order in which new entries are added
        getLoadOptions: () => ({ orderBy: [{ column: 'sortOrder', direction: 'asc' }] }),
        isMember: makeFilterTest($injector, fields.listElements$.getValue),
        isBehind: isLaterInManualOrder,
      });
      const $translate = $injector.get('$translate');
      const hint = $injector.get('tavrinIsOnMobilePhone') ? $translate.instant('MINDMAP_VIEW.UNCONNECTED_ENTRIES.DRAG_TO_TOP') : null;

      return {
        ...cardList,
        query$,
        hint$: computed(panel.scope, [cardList.count$, fields.canUpdateListEntries$], (count, mayDrag) =>
          count > 0 && mayDrag ? hint : null,
        ),
        searchLabel$: computed(panel.scope, [cardList.count$], (count) =>
          $translate.instant('MINDMAP_VIEW.UNCONNECTED_ENTRIES.SEARCH_ENTRIES', { count }),
        ),
        dragAndDrop: makePanelDrag({
          $injector,
          panel,
          cardList,
          targets: scroller,
          overClass: 'tavrin-gantt-view-unconnected-entries--drop-target',
          mayDrag: fields.canUpdateListEntries$.getValue,
          drop: connectListEntry,
          covered: { canvas: jQuery(scroller), dialogClass, windowClass, awayClass: `${windowClass}--get-out-of-the-way` },
        }),
        column: {
          cards: cardList.cards,
          childConfig: { tavrinBadge$: ObservableValue({ list, maxListElements: 4, imagePosition: 'top' }) },
        },
      };
    },
  });
