/*
 * Places the widgets of a dashboard in a grid and lets the user move, resize, edit and remove
 * them. The given widgets pass through compact or separate to become settled$; during a drag,
 * shown$ rearranges them around the dragged widget, and styles, row heights and grid height follow
 * from shown$. Changes by pointer, keyboard, dialog and api$ end in store, which hands the
 * complete list to onUpdate. The list is not changed locally, so a new layout stays only if the
 * owner returns it through widgets$.
 */
import { isEqual } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Workspace } from '../../shared/records';
import type { DashboardWidget, ShowEntriesRequest, WidgetsGridApi } from './contracts';
import {
  arrange,
  COLUMN_COUNT,
  compact,
  getGridHeight,
  getRowLines,
  inReadingOrder,
  move,
  nudge,
  type Place,
  resize,
  separate,
} from './layout';
import { followPointerDrag } from './pointerDrag';
import type { WidgetData } from './widgetData';

interface Bindings {
  widgets$: ReadOnlyObservableValue<DashboardWidget[]>;
  widgetData: WidgetData;
  workspace$: ReadOnlyObservableValue<Workspace | undefined>;
  alwaysCompact$: ReadOnlyObservableValue<boolean>;
  readOnlyGrid$: ReadOnlyObservableValue<boolean>;
  readOnlyWidgets$: ReadOnlyObservableValue<boolean>;
  /**
   * Filled by this component with its methods, and null again after its scope ends.
   */
  api$: Observable<WidgetsGridApi | null>;
  getEditDialog(locals: { widget: DashboardWidget }): unknown;
  /** Called with the complete new list. */
  onUpdate(locals: { widgets: DashboardWidget[] }): void;
  onShowEntries(locals: { request: ShowEntriesRequest }): void;
}

/**
 * Steps to the right and down, so ArrowLeft and ArrowUp are negative. Other keys give undefined,
 * and onGripKey ignores them.
 */
const directions: Record<string, [x: number, y: number] | undefined> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};
const toStyle = ({ columns, offsetColumns, offsetTop, height }: Place) => ({
  '--columns': columns,
  '--offset-columns': offsetColumns,
  '--top': `${offsetTop}px`,
  '--height': `${height}px`,
});

/** Shows the grid of a dashboard. Stores nothing until the user moves, resizes, edits or removes a widget. */
lazyModule('tavrin.viewModi.userWidgets').component('tavrinWidgets', {
  templateUrl: '/templates/viewModi/userWidgets/widgets',
  controller: inject(
    ['$attrs', '$element', '$scope', 'TavrinUiDragAndDropScrollInterface', 'tavgularComponentBindings', 'tavrinIsOnMobilePhone'],
    ($attrs, $element, $scope, { events: scrolling }, tavgularComponentBindings, isOnMobilePhone) => {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, {
        widgets$: '<',
        widgetData: '*',
        workspace$: '<',
        alwaysCompact$: '<',
        readOnlyGrid$: '<',
        readOnlyWidgets$: '<',
        api$: '=',
        getEditDialog: '&',
        onUpdate: '&',
        onShowEntries: '&',
      });
      const { alwaysCompact$ } = given;
      const isLocked$ = computed($scope, [given.readOnlyGrid$], (isReadOnly) => isReadOnly || isOnMobilePhone);
      // The layout is tidied for display only. It is stored along with the next change by the
      // user.
      const settled$ = computed($scope, [given.widgets$, alwaysCompact$], (widgets, isCompacting) =>
        (isCompacting ? compact : separate)(widgets),
      );
      const find = (wanted: string, widgets = settled$.getValue()) => widgets.find(({ uuid }) => uuid === wanted);
      function store(widgets: DashboardWidget[]) {
        // Skips the update when nothing changed, for example after a drag back to the start. The
        // comparison is with the settled layout, so tidying alone is not stored.
        if (!isEqual(widgets, settled$.getValue())) given.onUpdate({ widgets });
      }

      /** The widget that is being dragged: the place where it would land, and its current style. */
      const dragged$ = ObservableValue<{ target: DashboardWidget; style: object } | null>(null);
      // Reads alwaysCompact$ without depending on it, because a change of it already renews
      // settled$.
      const shown$ = computed($scope, [settled$, dragged$], (widgets, dragged) =>
        dragged ? arrange(widgets, dragged.target, alwaysCompact$.getValue()) : widgets,
      );

      let stopDrag = () => {};
      $element.on('pointerdown', '.tavrin-widget__header, .tavrin-widget__resize-handle', ({ currentTarget, target, originalEvent }) => {
        const widget = find((currentTarget as Element).closest('.tavrin-widget')?.getAttribute('widget-uuid') ?? '');
        if (!widget || isLocked$.getValue() || (target as Element).closest('.tavrin-ui-icon-button')) return;
        const isResizing = (currentTarget as Element).matches('.tavrin-widget__resize-handle');
        const grid: HTMLElement = $element[0];
        // Cancels a drag that is still running, so that two drags do not write to dragged$ at
        // once. After a finished drag the call has no effect.
        stopDrag();
        stopDrag = followPointerDrag(originalEvent as PointerEvent, grid, {
          onStart: () => $element.trigger(scrolling.start),
          onMove(x, y) {
            // Measured on each move, since the grid may change its width meanwhile. The distance
            // counts from the start of the drag and is applied to the widget as it was then: with
            // columns of 100 px, x = 250 passes 2.5 columns.
            const width = grid.clientWidth / COLUMN_COUNT;
            // The widget is not drawn smaller than one column and 60 px: 3 columns of 100 px with
            // x = -250 would leave 50 px, so it stays at 100.
            const size = { width: `${Math.max(width, widget.columns * width + x)}px`, height: `${Math.max(60, widget.height + y)}px` };
            const style = { ...toStyle(widget), ...(isResizing ? size : { transform: `translate(${x}px, ${y}px)` }) };
            dragged$.setValue({ target: (isResizing ? resize : move)(widget, { columns: x / width, pixels: y }), style });
          },
          onEnd(isDropped) {
            $element.trigger(scrolling.end);
            inDigest($scope, () => {
              // Has to come before dragged$ is cleared, because shown$ then falls back to the old
              // layout and the drop would be lost.
              if (isDropped) store(shown$.getValue());
              dragged$.setValue(null);
            });
          },
        });
      });

      function onGripKey(event: KeyboardEvent, { uuid }: DashboardWidget) {
        const [direction, widget] = [directions[event.key], find(uuid)];
        if (!direction || !widget) return;
        // Only handled keys lose their default action, so arrows do not scroll the page and Tab
        // still works.
        event.preventDefault();
        store(nudge(settled$.getValue(), widget, event.shiftKey ? resize : move, direction, alwaysCompact$.getValue()));
      }

      given.api$.setValue({ compact: () => store(compact(settled$.getValue())) });
      onScopeEnd($scope, () => {
        // Ends a running drag, whose listeners sit on window and would outlive the component.
        stopDrag();
        given.api$.setValue(null);
      });

      // Closes the gap that a removed widget leaves, but only if the dashboard is set to do so.
      const storeSettled = (widgets: DashboardWidget[]) => store(alwaysCompact$.getValue() ? compact(widgets) : widgets);
      expose($scope, {
        widgetData: given.widgetData,
        workspace$: given.workspace$,
        readOnlyWidgets$: given.readOnlyWidgets$,
        isLocked$,
        widgets$: settled$,
        dragged$,
        styles$: computed($scope, [shown$], (widgets) => {
          // Needs no dependency of its own, because shown$ changes with dragged$.
          const dragged = dragged$.getValue();
          const getStyle = (widget: DashboardWidget) => (widget.uuid === dragged?.target.uuid ? dragged.style : toStyle(widget));
          const lines = getRowLines(widgets);
          // CSS counts grid lines from 1. With lines at 0, 120 and 300, a widget at 120 with a
          // height of 180 gets 2 / 3.
          const getRows = ({ offsetTop, height }: Place) => `${lines.indexOf(offsetTop) + 1} / ${lines.indexOf(offsetTop + height) + 1}`;
          return Object.fromEntries(
            inReadingOrder(widgets).map((widget, index) => [
              widget.uuid,
              { ...getStyle(widget), '--order': index, '--rows': getRows(widget) },
            ]),
          );
        }),
        placeholderStyle$: computed($scope, [shown$], (widgets) => {
          // Looks in the rearranged layout, so this is the place where the widget would land.
          const target = find(dragged$.getValue()?.target.uuid ?? '', widgets);
          return target && toStyle(target);
        }),
        rowHeights$: computed($scope, [shown$], (widgets) =>
          getRowLines(widgets)
            .map((line, index, lines) => `${line - (lines[index - 1] ?? 0)}px`)
            .slice(1)
            .join(' '),
        ),
        // the grid does not shrink during a drag
        height$: computed($scope, [shown$], (widgets) => `${getGridHeight([...widgets, ...settled$.getValue()])}px`),
        onGripKey,
        getEditDialog: (widget: DashboardWidget) => given.getEditDialog({ widget }),
        /** Takes the position from the grid, because it may have changed while the dialog was open. */
        replace: ({ uuid, title, settings }: DashboardWidget) =>
          storeSettled(settled$.getValue().map((widget) => (widget.uuid === uuid ? { ...widget, title, settings } : widget))),
        remove: ({ uuid }: DashboardWidget) => storeSettled(settled$.getValue().filter((widget) => widget.uuid !== uuid)),
        showEntries: (request: ShowEntriesRequest) => given.onShowEntries({ request }),
      });
    },
  ),
});
