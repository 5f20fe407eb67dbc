/*
 * Builds the panel that lists the entries not yet connected to the map and lets the user search
 * them and drag them out. The card list loads its rows with `getFilter` and keeps them in the
 * order of their paths in the subentries field. A drop turns the row into a node and hands it to
 * `attach`, which writes to the store. The loaded rows go back to the caller through
 * `listEntries$`.
 */
import { compact } from 'lodash-es';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { ListElement, ListEntry } from '../../shared/records';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { makeCardList, makeFilterTest } from '../entriesPanel/cardList';
import { makePanelDrag } from '../entriesPanel/panelDrag';
import { makeUnconnectedEntriesPanel } from '../entriesPanel/unconnectedEntriesPanel';
import { pathOf } from '../entryData/tree';
import type { MapState } from './mapState';
import { toNode } from './mapTree';
import type { TreeActions } from './treeActions';

const dialogClass = 'tavrin-mindmap-view-unconnected-entries-dialog-v2';
const windowClass = 'tavrin-mindmap-view-unconnected-entries-dialog-window-v2';

interface Options {
  $injector: Injector;
  map: MapState;
  canvas: JQLite;
  attach: TreeActions['attach'];
  /** Set to the rows that have been loaded. */
  listEntries$: Observable<ListEntry[]>;
}

/** Shows the entries outside the map. The user can search them and drag them onto it. */
export function MindmapViewV2UnconnectedEntriesDialog({ $injector, map, canvas, attach, listEntries$ }: Options) {
  const { list$, listElements$, subentriesElement$ } = map;
  const list = list$.getValue();
  const TavrinStore = $injector.get('TavrinStore');
  const ecMap = TavrinStore.getEcMap();

  return makeUnconnectedEntriesPanel({
    $injector,
    list,
    dialogClass,
    windowClass,
    makePanel(panel) {
      const { scope } = panel;
      const query$ = ObservableValue<string | null>('');

      // Reads the query and the list elements at the time of the call, so a later call follows
      // changes to either. With an empty query the filter has one term, the unconnected one. With
      // "plan" it has two, provided that the list has a primary element; otherwise the text is
      // ignored.
      function getFilter() {
        const builder = makeFilterTreeBuilder({ listElements: listElements$.getValue(), elementcategories: Object.values(ecMap) });
        const [value, primary] = [query$.getValue(), listElements$.getValue().find(({ isPrimary }) => isPrimary)];
        const unconnected = builder.subentryTerm({ elementId: subentriesElement$.getValue().id, connected: false });
        return builder.filterTree({ terms: [unconnected, ...(value && primary ? [builder.term({ elementId: primary.id, value })] : [])] });
      }

      /** Entries of the latest change, which renumbers many paths. The scroller inserts a row while the others still have old ones. */
      let justChanged = new Map<string, ListEntry>();
      onScopeEnd(
        scope,
        TavrinStore.entries({ listId: list.id }).subscribe(({ changed }) => {
          // Each report replaces the map instead of adding to it. A report without `changed`
          // leaves it empty, and the paths then come from the rows themselves.
          justChanged = new Map(changed?.map((entry) => [entry.uuid, entry]));
        }),
      );
      // An entry without a path counts as '', which sorts before any other path.
      const pathOfRow = (row: ListEntry) => pathOf(justChanged.get(row.uuid) ?? row, subentriesElement$.getValue()) ?? '';

      const cardList = makeCardList({
        $injector,
        ...panel,
        list,
        getFilter,
        sources: [query$, subentriesElement$],
        // This order and `isBehind` must agree, or an inserted row would stand in a different
        // place than after a reload.
        getLoadOptions: () => ({ orderBy: [{ elementId: subentriesElement$.getValue().id, direction: 'asc' }] }),
        isMember: makeFilterTest($injector, listElements$.getValue),
        // Rows with equal paths are not behind each other.
        isBehind: (other, entry) => pathOfRow(other) > pathOfRow(entry),
        // `$applyAsync` defers the update to a digest, so this may also be called while one is
        // running. `compact` drops the gaps for rows that are not loaded.
        onRowsChanged: (rows) => scope.$applyAsync(() => listEntries$.setValue(compact(rows))),
      });
      const isCovered = $injector.get('tavrinIsOnMobilePhone');
      const hintId = isCovered ? 'MINDMAP_VIEW.UNCONNECTED_ENTRIES.DRAG_TO_TOP' : 'MINDMAP_VIEW.VIEW_CONTENT.DRAG_HINT';
      // Translated once for each panel. `hint$` only decides whether the text is shown, which
      // takes at least one row and the permission to drag.
      const hint = $injector.get('$translate').instant(hintId);

      return {
        ...cardList,
        query$,
        hint$: computed(scope, [cardList.count$, map.mayUpdate$, map.mayArrange$], (count) => (count > 0 && map.mayDrag() ? hint : null)),
        creation: {
          mayCreate$: map.mayCreate$,
          // Takes the current list rather than the `list` that was read when the dialog opened.
          makePrototype: ({ text }) =>
            $injector
              .get('CollectionService')
              .getListEntryUpdateOrCreateParams({ text, list: list$.getValue(), listElements: listElements$.getValue() }),
        },
        dragAndDrop: makePanelDrag({
          $injector,
          panel,
          cardList,
          targets: '.tavrin-mindmap-view-v2__dropzone',
          overClass: 'tavrin-mindmap-view-v2__dropzone--over',
          dragClass: 'tavrin-mindmap-view-unconnected-entries-drag-and-drop-in-progress',
          mayDrag: map.mayDrag,
          drop(entry, target) {
            // The parent is looked up in the tree at the time of the drop. A target without the
            // attribute gives `undefined`, which `attach` treats as the top level. Its promise can
            // be ignored, because `attach` catches its own failures.
            const parentUuid = target.getAttribute('list-entry-uuid');
            void attach(toNode(entry, subentriesElement$.getValue()), parentUuid ? map.tree$.getValue().get(parentUuid) : undefined);
          },
          covered: { canvas, dialogClass, windowClass, awayClass: `${windowClass}--get-out-of-the-way` },
        }),
        column: {
          cards: cardList.cards,
          childConfig: {
            tavrinBadge$: ObservableValue({
              list,
              maxListElements: 2,
              imagePosition: 'left',
              oneLine: true,
              // A category that is missing from `ecMap` counts as not static, so its element is
              // kept.
              splitElementsFilter: ({ listElement }: { listElement: ListElement }) => !ecMap[listElement.elementcategory]?.isStatic,
            }),
          },
        },
      };
    },
  });
}
