/*
 * Loads and lays out the answers around the scroll position. Scrolling sets the offsets of `grid`,
 * whose rendered row range determines `window$`, the slice of entries to load. The total of each
 * load returns as `rowCount$`, from which the grid works out its size, and `rows$` picks the
 * rendered rows out of the loaded slice. Changes of the entries and of the window share one
 * debounced reload.
 */
import { debounce, range, sortBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, loadResource, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { List, ListElement, ListEntry } from '../../../shared/records';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
}

/**
 * In pixels. The canvas has room for one more row of this height above the entries.
 */
const rowHeight = 32;
const columnWidth = 200;
/**
 * The loaded window starts and ends at multiples of this, so small scroll steps within a page ask
 * for the same slice.
 */
const pageSize = 100;
const reloadDelay = 200;

/** Shows the answers in a read-only grid. Draws only the rows and columns in view, and keeps only the pages that they need. */
lazyModule('tavrin.viewModi.form.designer').component('tavrinFormViewResults', {
  templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/results',
  controller: inject(
    ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinStore', 'TavrinUrlService', 'VirtualScrollerLogic'],
    ($attrs, $scope, tavgularComponentBindings, TavrinStore, TavrinUrlService, VirtualScrollerLogic) => {
      const { list$, listElements$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { list$: '<', listElements$: '<' });
      const entries = TavrinStore.entries({ listId: list$.getValue().id });
      // Static elements get no column.
      const elements$ = computed($scope, [listElements$], (all) =>
        sortBy(all, 'sortOrder').filter(({ elementcategory }) => !TavrinStore.getEcMap()[elementcategory].isStatic),
      );
      // Zero until the first load has reported a total. `window$` still asks for rows 0 to 199
      // then, so the loading can start.
      const rowCount$ = ObservableValue(0);
      const viewportWidth$ = ObservableValue(0);
      const viewportHeight$ = ObservableValue(0);
      const grid = VirtualScrollerLogic({
        viewportWidth$,
        viewportHeight$,
        rowCount$,
        columnCount$: computed($scope, [elements$], ({ length }) => length),
        rowHeight$: ObservableValue(rowHeight),
        columnWidth$: ObservableValue(columnWidth),
        preRenderRows: 10,
        preRenderColumns: 1,
      });
      onScopeEnd($scope, grid.destroy);

      // include one page before and after the rendered rows, so that scrolling finds loaded rows
      const window$ = computed(
        $scope,
        [grid.firstRenderedRowIndex$, grid.lastRenderedRowIndex$],
        (first, last) => {
          // Rows 250 to 290 lie on page 2, so skip is 100 and limit is (2 + 2) * 100 - 100 = 300,
          // which covers rows 100 to 399. The bounds of 0 handle a range that is still empty.
          const skip = Math.max(0, Math.floor(first / pageSize) - 1) * pageSize;
          return { skip, limit: (Math.floor(Math.max(0, last) / pageSize) + 2) * pageSize - skip };
        },
        { distinctUntilChanged: true },
      );

      function subscribe(reload: () => void) {
        // The first change reloads at once. With `maxWait` equal to the delay, steady scrolling
        // still reloads every 200 ms instead of waiting for a pause.
        const reloadSoon = debounce(reload, reloadDelay, { leading: true, maxWait: reloadDelay });
        // Cancelling comes along with the unsubscribing, so that no delayed reload runs after the
        // end.
        const ends = [entries.subscribe(reloadSoon), entries.onReloadNeeded(reloadSoon), window$.onChange(reloadSoon), reloadSoon.cancel];
        return () => {
          for (const end of ends) end();
        };
      }
      const {
        value$: loaded$,
        hasFailed$,
        reload,
      } = loadResource($scope, { subscribe }, async () => {
        // Reads the window when the load starts, so a delayed reload fetches the latest range.
        const { skip, limit } = window$.getValue();
        // `skip` travels with its entries, because `window$` may have moved on by the time they
        // are shown.
        return { skip, ...(await entries.loadForListView({ filter: null, skip, limit })) };
      });
      onScopeEnd(
        $scope,
        loaded$.onChange((loaded) => rowCount$.setValue(loaded?.countData.filteredTotal ?? 0)),
      );

      // `isEmpty$` needs a loaded total of 0, so it stays false while nothing has been loaded.
      expose($scope, {
        list$,
        grid,
        viewportWidth$,
        viewportHeight$,
        rowCount$,
        hasFailed$,
        reload,
        isEmpty$: computed($scope, [loaded$], (loaded) => loaded?.countData.filteredTotal === 0),
        columns$: computed($scope, [elements$, grid.firstRenderedColumnIndex$, grid.lastRenderedColumnIndex$], (elements, first, last) =>
          elements.slice(Math.max(0, first), last + 1),
        ),
        rows$: computed($scope, [loaded$, grid.firstRenderedRowIndex$, grid.lastRenderedRowIndex$], (loaded, first, last) =>
          range(Math.max(0, first), last + 1, 1).flatMap((index) => {
            // With a skip of 100, row 250 is entry 150 of the slice. Rows outside the slice have
            // no entry and are left out until the next load.
            const entry = loaded?.listEntries[index - loaded.skip];
            // Row 0 starts at 32 pixels, below the free row that `canvasStyles$` adds to the
            // height.
            return entry ? { entry, index, top: (index + 1) * rowHeight } : [];
          }),
        ),
        canvasStyles$: computed($scope, [grid.canvasWidth$, grid.canvasHeight$, grid.canvasOffsetLeft$], (width, height, offset) => ({
          width: `${width}px`,
          height: `${height + rowHeight}px`,
          '--first-column-offset': `${offset}px`,
        })),
        onScroll({ scrollTop, scrollLeft }: HTMLElement) {
          grid.scrollTop$.setValue(scrollTop);
          grid.scrollLeft$.setValue(scrollLeft);
        },
        openListEntry: ({ uuid }: ListEntry) => TavrinUrlService.goToEntryState({ entryAllId: uuid }),
      });
    },
  ),
});
