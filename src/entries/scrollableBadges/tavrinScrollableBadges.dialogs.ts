/*
 * Connects a column of cards to the virtual scroller, the drag library and the entry events on the
 * root scope. Events go to the column object from `makeCardColumn`, which edits `slots` in place,
 * reports totals to the host and then tells the scroller which rows changed. In the other
 * direction, the scroller asks for rows, gets placeholders at once, and `fillRow` puts the cards
 * in when their entries are loaded. `slots` and `scroller` are the shared state, and `scroller`
 * may be undefined before the column is built and after its scope has ended.
 */
import { debounce, pick, range } from 'lodash-es';
import { inDigest } from '../../binding/digest';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { lazyModule } from '../../framework/modules';
import type { ListElement, ListEntry } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { Drake, ScrollerConfig, VirtualScrollerApi, Wrapper } from '../../ui/contracts';
import '/templates/viewModi/tavrin-scrollable-badges.css';
import type { ScrollableBadgesChildConfig } from '../contracts';
import { makeCardColumn, type Slots } from './cardColumn';

const names = {
  classes: { scrollableBadges: 'tavrin-scrollable-badges', scrollContainer: 'tavrin-scrollable-badges-scroll-container' },
  events: { namespace: 'tavrin-scrollable-badges', rerender: 'command:tavrin-scrollable-badges-rerender' },
} as const;
/**
 * The jQuery data key under which a row carries its entry. `dragIn` gets the entry of a dropped
 * row from there.
 */
const ENTRY_DATA = 'tavrin-scrollable-badges-list-entry';

const requiredAttributes = {
  listEntriesFilteredTotal: { type: 'string' },
  loadListEntries: { type: 'string' },
  isListEntryValid: { type: 'string' },
  findIndexOfListEntry: { type: 'string' },
} as const;

/**
 * The names in this markup are resolved on the row scope that `fillRow` creates, so a name used
 * here must be exposed there.
 */
const cardMarkup = `<tavrin-badge list="list" list-entry="listEntry" split-elements-filter="splitElementsFilter(args.listElement)"
  checkbox-position="settings$.checkboxPosition" max-list-elements="settings$.maxListElements" one-line="settings$.oneLine"
  image-position="settings$.imagePosition || 'right'" open-as-modal="{{:: openAsModal }}"></tavrin-badge>`;

/** Shared by all columns, since a dragged row may be removed in another one. */
const scopesOfRows = new WeakMap<Element, angular.IScope>();

/** A virtually scrolled column of entry cards. See `ScrollableBadgesChildConfig` for its attributes. */
lazyModule('tavrin.dialogs')
  .constant('TavrinScrollableBadgesInterface', names)
  .component('tavrinScrollableBadges', {
    controllerAs: 'scrollableBadgesController',
    controller: inject(['$attrs', '$element', '$injector', '$rootScope', '$scope'], ($attrs, $element, $injector, $rootScope, $scope) => {
      const TavrinBadgeUtils = $injector.get('TavrinBadgeUtils');
      const TavrinStore = $injector.get('TavrinStore');
      const VirtualScroller = $injector.get('VirtualScroller');
      const given = pick($attrs, Object.keys(requiredAttributes)) as Record<keyof typeof requiredAttributes, string>;
      validateParameters(given, requiredAttributes);

      /** Reads an attribute. Returns the value of observables. Callbacks get their values both by name and as `args`. */
      const readAttribute = <Value>(name: string) => {
        const evaluate = $injector.get('$parse')($injector.get('tavgularParseExpression')($attrs[name] ?? '').expression);
        return (args?: object): Value => evaluate($scope.$parent, args && { ...args, args });
      };
      const readSlots = readAttribute<Slots | undefined>('listEntries');
      const readTotal = readAttribute<number | undefined>('listEntriesFilteredTotal');
      const readFilter = readAttribute<Partial<ListFilter> | (() => ListFilter | null) | null | undefined>('filter');
      const isListEntryValid = readAttribute<boolean>('isListEntryValid');
      const findIndexOfListEntry = readAttribute<number>('findIndexOfListEntry');
      const onListEntriesTotalChanged = readAttribute<void>('onListEntriesTotalChanged');
      // This value, the archive flag and the drag instance are read once, so later changes of
      // these attributes have no effect on an existing column.
      const listId = readAttribute<number | undefined>('listId')();
      const isArchive = Boolean(readAttribute<boolean>('deprecatedListEntries')());
      const dragInstance = readAttribute<Drake | undefined>('dragInstance')();
      const childConfig: ScrollableBadgesChildConfig = $scope.$parent.$eval($attrs.childConfig);
      const { tavrinBadge$: settings$, itemHeight = TavrinBadgeUtils.getMinHeightForWrapper() } = childConfig;

      // If the host provides an array, this is that same array and not a copy, so edits by the
      // column are visible to the host.
      let slots = readSlots() ?? [];
      let scroller: VirtualScrollerApi | undefined;
      const getFilteredTotal = () => readTotal() ?? 0;

      // Runs the store's own filter over a list of one entry, and the entry matches if it is still
      // in the result. Without a filter, every entry matches. The filter is read anew on each
      // call, since the host may have replaced it.
      function matchesFilter(listEntry: ListEntry) {
        const given = readFilter();
        const filter = (typeof given === 'function' ? given() : given)?.buildFilterCriteria?.();
        if (!filter) return true;
        const kept = TavrinStore.entries({ listId: listEntry.listId }).applyFilterSync({
          listEntries: [listEntry],
          filter,
          listElements: $injector.get('CollectionService').getElements(),
          elementcategories: Object.values(TavrinStore.getEcMap()),
          currentUser: $injector.get('AuthenticationService').currentUser,
        });
        return kept.length > 0;
      }

      const column = makeCardColumn(
        {
          // A getter is needed because the rerender event assigns another array to `slots`.
          getSlots: () => slots,
          getFilteredTotal,
          matchesFilter,
          loadListEntries: readAttribute<PromiseLike<ListEntry[]>>('loadListEntries'),
          isListEntryValid: (listEntry) => isListEntryValid({ listEntry }),
          findIndex: (listEntry) => findIndexOfListEntry({ listEntries: slots, listEntry }),
          onTotalChanged: (amount, matches) => onListEntriesTotalChanged({ amount, matchesFilter: matches }),
          isArchive,
          listId,
        },
        {
          // A scroller built here takes its row count from the total, to which the column has
          // already reported the new entry. Adding the row as well would count it twice.
          add: (rowIndex) => (scroller ? scroller.addRowAt({ rowIndex }) : buildScroller()),
          remove: (rowIndex) => scroller?.removeRowAt({ rowIndex }),
          // Replaces the entry stored on a rendered row, so that a later drag carries the changed
          // one. The card itself is not drawn again.
          update: (rowIndex, listEntry) => $element.find(`[${VirtualScroller.ATTRIBUTES.index}="${rowIndex}"]`).data(ENTRY_DATA, listEntry),
          redraw,
          // `dataAdapter` is declared further down. This works because the column calls this
          // function from its event methods and not while it is being created.
          forgetRanges: () => dataAdapter.reset(),
        },
      );
      const dataAdapter = VirtualScroller.DataAdapter({ loadRange: column.loadRange, rangeSize: 25 });

      /* ------------------------------------------------------------------------ rows */

      function redraw(from: number) {
        if (!scroller) return;
        const newRowCount = getFilteredTotal();
        // drawing the cards again would end the edit of a title, and the rest of what is typed would be lost
        if (scroller.getFirstRenderedRowIndex() < from && !scroller.isRowRendered({ rowIndex: from })) {
          scroller.removeRows({ rowIndices: range(newRowCount, scroller.getRowCount()) });
        } else scroller.rerenderViewport({ newRowCount });
      }

      // The markup is compiled once, and the resulting link function makes a separate copy of the
      // card for each row.
      const linkCard = $injector.get('$compile')(cardMarkup);
      const indexOfRow = (row: Wrapper) => Number(row.attr(VirtualScroller.ATTRIBUTES.index));
      const removedRows = new WeakSet<Element>();
      // Must be checked after every wait, because the row may have been removed or the column
      // destroyed in the meantime.
      const isRendered = (row: Wrapper) => scroller !== undefined && !removedRows.has(row[0]);
      function measure(row: Wrapper) {
        if (isRendered(row) && $element[0].contains(row[0])) scroller?.sizeChanged({ rowIndex: indexOfRow(row) });
      }

      /** Rows above may be added or removed while the range loads, so the row's index is read again afterwards. */
      async function findEntry(row: Wrapper, rowIndex: number): Promise<ListEntry | undefined> {
        if (slots[rowIndex]) return slots[rowIndex];
        // The result is not used, because `loadRange` has written the loaded entries into `slots`.
        // If a row above was removed during the wait and this one went from index 12 to 11, the
        // search starts again with 11.
        await dataAdapter.get({ index: rowIndex });
        if (!isRendered(row)) return undefined;
        return indexOfRow(row) === rowIndex ? slots[rowIndex] : findEntry(row, indexOfRow(row));
      }

      async function fillRow(row: Wrapper, rowIndex: number) {
        // Even if the entry is loaded, the `await` defers the rest until the current synchronous
        // code is done. Rows that are rendered while the scroller is being created therefore find
        // `scroller` assigned.
        const listEntry = await findEntry(row, rowIndex);
        if (!isRendered(row)) return;
        if (!listEntry) {
          console.error('ListEntry not found');
          return;
        }
        const { list, getListForEntry, splitElementsFilter, openAsModal = false } = settings$.getValue();
        const scope = $scope.$new();
        expose(scope, {
          listEntry,
          settings$,
          openAsModal,
          list: getListForEntry?.(listEntry) ?? list,
          splitElementsFilter: (listElement: ListElement) => splitElementsFilter?.({ listElement }) ?? true,
        });
        // Registered before the card is attached, so that the scope is also destroyed if the row
        // is removed before the next frame.
        scopesOfRows.set(row[0], scope);
        row.attr({ 'scope-id': scope.$id, 'list-entry-uuid': listEntry.uuid, 'list-id': listEntry.listId }).data(ENTRY_DATA, listEntry);
        scope.$on($injector.get('TavrinBadgeEvents').rendered, () => measure(row));
        // The card is linked in a detached element and replaces the placeholder in the next
        // animation frame. The row is checked again there, since it can be gone by then.
        const holder = jQuery(document.createElement('div'));
        linkCard(scope, (card) => card && holder.append(card));
        requestAnimationFrame(() => {
          if (!isRendered(row)) return;
          row.empty().append(holder.contents());
          measure(row);
        });
      }

      function buildScroller() {
        // Several triggers can ask for the scroller, such as a first entry, a drag, a rerender
        // event or the mouse. The first one builds it, and the others must not create a second
        // one.
        if (scroller) return;
        const config: ScrollerConfig = {
          container: $element,
          useNativeScrollingWhenPossible: $injector.get('tavrinIsOnMobile'),
          rowCount: getFilteredTotal(),
          preRenderRows: 2,
          rowHeight: itemHeight,
          dynamicRowHeight: true,
          paddingScrollbarRailY: 3,
          minHeightScrollbarY: 20,
          skipParameterValidation: true,
          renderRow({ rowIndex }) {
            // The row has to be returned synchronously, so it starts as a placeholder with the
            // size known for this index, or else the default height. `scroller` is still undefined
            // for rows drawn during its creation.
            const row = TavrinBadgeUtils.getPlaceholder({ rowHeight: scroller?.getSize({ rowIndex }) || itemHeight });
            fillRow(row, rowIndex).catch(console.error);
            return row;
          },
          onBeforeRowRemoved({ row }) {
            // Marking the row first stops pending fills and measurements. The scope is missing if
            // the row was removed before its entry arrived.
            removedRows.add(row[0]);
            scopesOfRows.get(row[0])?.$destroy();
          },
        };
        scroller = VirtualScroller(dragAdapter?.attachToConfig(config) ?? config);
      }

      /* -------------------------------------------------------------------- dragging */

      const dragAdapter =
        dragInstance &&
        VirtualScroller.DragulaRowAdapter({
          drake: dragInstance,
          moveDataOfRow: ({ oldRowIndex, newRowIndex }) => column.dragWithin(oldRowIndex, newRowIndex),
          // Dragging out or in reports a change of -1 or +1 to the host, which has to happen in a
          // digest. A move within the column leaves the total as it is.
          removeDataOfRow: ({ rowIndex }) => inDigest($scope, () => column.dragOut(rowIndex)),
          addDataOfRow: ({ rowIndex, row }) => inDigest($scope, () => column.dragIn(rowIndex, row.data(ENTRY_DATA))),
        });

      function onDrag(scrollerId: string | undefined, isDragging: boolean) {
        // This comes before the check of the id, so a drag that starts elsewhere also builds a
        // lazy column. The drag adapter is attached when the scroller is built, so without this
        // the column would not take part in the drag.
        if (isDragging) buildScroller();
        if (!scroller || scroller.getId() !== scrollerId) return;
        if (isDragging) scroller.disableManualScrolling();
        else scroller.enableManualScrolling();
        const { start, end } = $injector.get('TavrinUiDragAndDropScrollInterface').events;
        if ($attrs.tavrinUiDragAndDropScroll !== undefined) $element.trigger(isDragging ? start : end);
      }

      /* ---------------------------------------------------------------------- events */

      const measureAll = () => scroller?.sizeChanged();
      const measureAllSoon = debounce(measureAll, 100);
      // Joins both settings into one string, such as "5 right", because either of them can change
      // the height of the cards.
      const cardLayout$ = computed($scope, [settings$], ({ maxListElements, imagePosition }) => `${maxListElements} ${imagePosition}`);

      function onDeleted(entries: readonly ListEntry[]) {
        // Only an archive column of the same list reacts to a deletion, and it leaves the update
        // to the host instead of editing its slots.
        if (isArchive && entries.some((entry) => entry.listId === listId)) readAttribute('onReloadNeeded')();
      }
      // Listeners on the root scope outlive this component, so the functions that remove them are
      // handed over to run when the scope ends.
      onScopeEnd(
        $scope,
        $rootScope.$on('tavrin-collection-listentries-added', (_event, entries) => column.onAdded(entries ?? [])),
        $rootScope.$on('tavrin-collection-listentries-removed', (_event, entries) => column.onRemoved(entries ?? [])),
        $rootScope.$on('tavrin-collection-listentries-changed', (_event, entries) => column.onChanged(entries ?? [])),
        $rootScope.$on('tavrin-collection-listentries-deleted', (_event, entries) => onDeleted(entries ?? [])),
        $rootScope.$on('tavrin-list-entries-dnd:drag', (_event, scrollerId) => onDrag(scrollerId, true)),
        $rootScope.$on('tavrin-list-entries-dnd:dragend', (_event, scrollerId) => onDrag(scrollerId, false)),
        $rootScope.$on('tavrin-resize', measureAll),
        cardLayout$.onChange(measureAllSoon),
        measureAllSoon.cancel,
        () => {
          scroller?.destroy({ clearDOM: false });
          // Clearing the variable makes `isRendered` false, which ends fills that are still
          // waiting for their entry.
          scroller = undefined;
        },
      );

      // Called after changes that are too large for single events. The host reloads if it can, since its totals are outdated too.
      function onLargeChange() {
        if ($attrs.onReloadNeeded) {
          readAttribute('onReloadNeeded')();
          return;
        }
        // Emptying the array in place keeps it the one the host holds. `restart` must follow
        // before the rows are drawn, so that they request their ranges anew.
        slots.length = 0;
        column.restart();
        scroller?.rerenderViewport({ newRowCount: getFilteredTotal() });
      }
      if (listId !== undefined) onScopeEnd($scope, TavrinStore.entries({ listId }).onReloadNeeded(onLargeChange));

      $element.addClass([names.classes.scrollableBadges, names.classes.scrollContainer]).on(names.events.rerender, () => {
        // The host triggers this event after it has changed its array or totals. The new array has
        // to be in place before `restart` outdates the running loads, because they write to the
        // current `slots` when they repeat.
        slots = readSlots() ?? [];
        column.restart();
        if (scroller) scroller.rerender({ newRowCount: getFilteredTotal() });
        else buildScroller();
      });

      // Attribute values are strings, so `lazy-init="false"` has to be compared as text, while an
      // attribute without a value counts as lazy.
      const isLazy = $attrs.lazyInit !== undefined && $attrs.lazyInit !== 'false';
      // Wait until the element is in the page and has a height.
      $scope.$evalAsync(() => {
        // Being lazy matters only for an empty column. One with entries is built at once.
        if (!isLazy || getFilteredTotal() > 0) {
          buildScroller();
          return;
        }
        const target = $attrs.lazyInit === 'parent' ? $element.parent() : $element;
        // `one` fires once per event type, so `buildScroller` can be called twice here. The target
        // may be the parent, which can outlive this scope, hence the explicit removal below.
        target.one('mouseenter touchstart', buildScroller);
        onScopeEnd($scope, () => target.off('mouseenter touchstart', buildScroller));
      });
    }),
  });
