/** Handles the drags that the view implements itself: bars, new dependencies and column edges. */

import { union } from 'lodash-es';
import type { Observables } from '../../binding/contracts';
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { getFocused, isTextField } from '../../binding/utils/focus';
import { jQuery } from '../../framework/jquery';
import type { ListEntry, Uuid } from '../../shared/records';
import { getNumberOfSpanningDays } from '../../shared/utils/dates/dates';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { type Day, fromDay } from '../timeAxis/days';
import { getUpdateParamsForDndState, getUpdateParamsForNewStart } from './dateUpdates';
import { type DndState, type DragMode, getDateDeltas, ROW_HEIGHT } from './geometry';
import type { Schedule } from './schedule';
import type { Gantt } from './timeline';

interface HoveredCell {
  listEntry: ListEntry;
  rowIndex: number;
  day: Day;
}

interface DependencyDndState {
  sourceListEntry: ListEntry;
  targetListEntry: ListEntry | null;
  /** True if the entry under the pointer already depends on the source. */
  isCircle: boolean;
  clientXDelta: number;
}

interface Drag {
  /** The identifier for exclusive keyboard access. */
  identifier: string;
  scrollDirection?: 'x' | 'both';
  /** Observables that move the drag, besides the pointer. */
  sources?: Observables;
  move(clientX: number): void;
  /** The drag is cleared once the returned promise has settled, so that nothing jumps back before the update is visible. */
  drop(): unknown;
  /** Also called after a cancel. */
  clear(): void;
  release?(): void;
}

const MIN_COLUMN_WIDTH = 85;
/** The same time as for cards. A finger that moves earlier scrolls. */
const holdMilliseconds = 300;
const fingerTolerance = 8;
const dragClass = 'tavrin-gantt-view--drag-and-drop-in-progress';
const dependencyDragClass = 'tavrin-gantt-view--dependency-drag-and-drop-in-progress';
const refusedDependencyClass = 'tavrin-gantt-view--dependency-refused';

export function startGestures({ $injector, scope, view, element, scroller, fields, rows, timeline }: Gantt, schedule: Schedule) {
  const events = $injector.get('TavrinGlobalEventService');
  const isOnMobile = $injector.get('tavrinIsOnMobile');
  // Not decided by device: iPads report a desktop browser, and laptops can have a touch screen.
  const presses = isOnMobile ? (['touchstart'] as const) : (['mousedown', 'touchstart'] as const);
  const { clientX$, clientY$ } = events;
  const { axis$, resizedColumn$ } = timeline;
  const { scrollLeft$, scrollTop$ } = timeline.scrollerLogic;
  const dndState$ = ObservableValue<DndState | null>(null);
  const dependencyDndState$ = ObservableValue<DependencyDndState | null>(null);
  const hoveredCell$ = ObservableValue<HoveredCell | null>(null);

  /* ---------------------------------------------------------------- hovered cell */

  /** The bounds of the scroll container while the pointer is inside it. */
  let bounds: DOMRect | undefined;
  function updateHoveredCell() {
    const [x, y] = [clientX$.getValue(), clientY$.getValue()];
    if (x === undefined || y === undefined) return;
    const isOverRows = bounds && y >= bounds.top + ROW_HEIGHT && fields.canCreateListEntries$.getValue();
    if (!bounds || !isOverRows) return hoveredCell$.setValue(null);
    const rowIndex = Math.floor((y - bounds.top + scrollTop$.getValue()) / ROW_HEIGHT);
    const [listEntry, day] = [rows.getRecordOfRow(rowIndex), Math.floor(timeline.getDayAt(x - bounds.left))];
    const before = hoveredCell$.getValue();
    if (before?.listEntry === listEntry && before?.day === day && before.rowIndex === rowIndex) return;
    hoveredCell$.setValue(listEntry ? { listEntry, rowIndex, day } : null);
  }
  function track(area: DOMRect | undefined) {
    bounds = area;
    updateHoveredCell();
  }
  const enter = () => track(scroller.getBoundingClientRect());
  scroller.addEventListener('touchstart', enter, { passive: true });
  if (!isOnMobile) scroller.addEventListener('mouseover', enter, { passive: true });
  if (!isOnMobile) scroller.addEventListener('mouseleave', () => track(undefined));

  function assignDateToCell(cell = hoveredCell$.getValue()) {
    const dateElement = fields.dateElement$.getValue();
    if (!cell || !dateElement || getEntryValue(cell.listEntry, dateElement, 'date')) return;
    void rows.updateEntry(cell.listEntry, getUpdateParamsForNewStart(dateElement, cell.listEntry, fromDay(cell.day)));
  }
  scroller.addEventListener('click', ({ target }) => {
    const isOnFreeCell = (target as Element).matches('.tavrin-gantt-view__row[list-entry-uuid]');
    if (!isOnFreeCell || events.didCursorMoveDuringLastClick() || dependencyDndState$.getValue()) return;
    if (fields.canUpdateListEntries$.getValue()) assignDateToCell();
  });

  /* ---------------------------------------------------------------- any drag */

  let cancelDrag: (() => void) | undefined;
  let isBusy = false;

  function follow(drag: Drag) {
    isBusy = true;
    const listeners = new AbortController();
    const { start, end } = $injector.get('TavrinUiDragAndDropScrollInterface').events;
    const releaseKeys = events.requestExclusiveKeyListenerAccess(drag.identifier);
    const unsubscribe = ObservableValue.onChange([clientX$, ...(drag.sources ?? [])], () => {
      const x = clientX$.getValue();
      if (x !== undefined) drag.move(x);
    });
    // Start scrolling for a bar only after the pointer has moved. A click on a bar near an edge must not scroll, which would move the bar.
    const startScrolling = () => drag.scrollDirection && jQuery(scroller).trigger(start, [{ direction: drag.scrollDirection }]);
    const pressX = clientX$.getValue() ?? 0;
    const stopWaiting = ObservableValue.when(
      clientX$,
      (x) => drag.scrollDirection !== 'x' || Math.abs((x ?? pressX) - pressX) >= 5,
      startScrolling,
    );

    async function finish(isDropped: boolean) {
      cancelDrag = undefined;
      listeners.abort();
      unsubscribe();
      stopWaiting();
      releaseKeys();
      jQuery(scroller).trigger(end);
      drag.release?.();
      try {
        if (isDropped) await drag.drop();
      } finally {
        drag.clear();
        isBusy = false;
      }
    }
    const cancel = () => void finish(false);
    cancelDrag = cancel;
    const { signal } = listeners;
    for (const release of ['mouseup', 'touchend']) window.addEventListener(release, () => void finish(true), { signal });
    window.addEventListener('touchcancel', cancel, { signal });
    const cancelOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // a cell that is being edited would discard its text
      event.stopPropagation();
      cancel();
    };
    window.addEventListener('keydown', cancelOnEscape, { signal, capture: true });
  }

  /** Returns the pixels along the time axis since the press, including scrolling and shifts of the axis. */
  function measureFrom(startX: number) {
    const startDay = timeline.getDayAt(startX);
    return (x: number) => Math.round((timeline.getDayAt(x) - startDay) * axis$.getValue().widthPerDay);
  }

  function dragBar(listEntry: ListEntry, dragMode: DragMode, startX: number, isByFinger: boolean) {
    const dateElement = fields.dateElement$.getValue();
    if (!dateElement) return;
    const measure = measureFrom(startX);
    const sourceDurationInDays = Math.max(1, getNumberOfSpanningDays({ listEntry, listElement: dateElement }));
    let state: DndState = { listEntry, dragMode, sourceDurationInDays, startDateDelta: 0, endDateDelta: 0, clientXDelta: 0 };
    const bodyClasses = [dragClass, `${dragClass}--${dragMode}`];
    follow({
      identifier: 'tavrinGanttViewDragAndDrop',
      scrollDirection: 'x',
      sources: [scrollLeft$],
      move(x) {
        const clientXDelta = measure(x);
        if (clientXDelta === state.clientXDelta) return;
        state = { ...state, clientXDelta, ...getDateDeltas(dragMode, clientXDelta / axis$.getValue().widthPerDay, sourceDurationInDays) };
        if (!dndState$.getValue() && !isOnMobile && Math.abs(clientXDelta) < 5) return;
        document.body.classList.add(...bodyClasses);
        dndState$.setValue(state);
      },
      release: () => document.body.classList.remove(...bodyClasses),
      async drop() {
        if (state.startDateDelta === 0 && state.endDateDelta === 0) return;
        if (schedule.isMilestone(listEntry)) {
          const { instant } = $injector.get('$translate');
          const question = {
            title: instant('MILESTONE'),
            text: instant('CONFIRM_MOVING_MILESTONE'),
            okButtonText: instant('BUTTONS.CONTINUE'),
          };
          if (!(await $injector.get('TavrinConfirmService').confirmAsBoolean(question))) return;
        }
        await rows.updateEntry(listEntry, getUpdateParamsForDndState(dateElement, state));
      },
      clear: () => dndState$.setValue(null),
    });
    // Raise the bar to show that it can be moved now.
    if (isByFinger) dndState$.setValue(state);
  }

  function dragDependency(sourceListEntry: ListEntry, startX: number) {
    const measure = measureFrom(startX);
    const dependsOnSource = (uuid: Uuid) => {
      const table = rows.entries$.getValue();
      return table.dependsOn(table.find(uuid), table.find(sourceListEntry.uuid));
    };
    const refuse = startAttempt($injector, { textId: 'DEPENDENCIES.CYCLE' });
    // offline, or if this fails, the server rejects the cycle
    const hasAllLinks = rows.loadLinksOfOthers().catch(console.warn);
    document.body.classList.add(dependencyDragClass);
    dependencyDndState$.setValue({ sourceListEntry, targetListEntry: null, isCircle: false, clientXDelta: 0 });
    follow({
      identifier: 'tavrinGanttViewAddDependecyDragAndDrop',
      scrollDirection: 'both',
      sources: [scrollLeft$, hoveredCell$, rows.arrivals$],
      move(x) {
        const hovered = hoveredCell$.getValue()?.listEntry;
        const isOther = hovered !== undefined && hovered.uuid !== sourceListEntry.uuid;
        const isCircle = isOther && dependsOnSource(hovered.uuid);
        document.body.classList.toggle(refusedDependencyClass, isCircle);
        const targetListEntry = isOther && !isCircle ? hovered : null;
        dependencyDndState$.setValue({ sourceListEntry, targetListEntry, isCircle, clientXDelta: measure(x) });
      },
      release: () => document.body.classList.remove(dependencyDragClass, refusedDependencyClass),
      async drop() {
        const [target, field] = [dependencyDndState$.getValue()?.targetListEntry, fields.dependenciesElement$.getValue()];
        // the pointer moves on while the links are loading
        const cell = hoveredCell$.getValue();
        if (dependencyDndState$.getValue()?.isCircle) refuse();
        if (!target || !field) return;
        await hasAllLinks;
        if (dependsOnSource(target.uuid)) return refuse();
        assignDateToCell(cell);
        await rows.complete([sourceListEntry.uuid]).catch(console.warn);
        const source = rows.findRecord(sourceListEntry.uuid) ?? sourceListEntry;
        await rows.updateEntry(
          source,
          toEntryValues(field, { references: union(getEntryValue(source, field, 'references'), [target.uuid]) }),
        );
      },
      clear: () => dependencyDndState$.setValue(null),
    });
  }

  function dragColumnEdge(uuid: string | null | undefined, startX: number) {
    const column = timeline.columns$.getValue().find(({ listElement }) => listElement.uuid === uuid);
    if (!column) return;
    const { listElement, width: initialWidth } = column;
    follow({
      identifier: 'tavrinGanttViewDragToResizeFixedColumns',
      move: (x) =>
        resizedColumn$.setValue({ uuid: listElement.uuid, width: Math.max(MIN_COLUMN_WIDTH, Math.round(initialWidth + x - startX)) }),
      drop() {
        const width = resizedColumn$.getValue()?.width ?? initialWidth;
        if (width === initialWidth) return;
        view.setWidthOfElement(listElement, `${width}px`);
        fields.saveView();
      },
      clear: () => resizedColumn$.setValue(null),
    });
  }

  let stopWaitingForHold = () => {};
  function waitForHold(press: MouseEvent | TouchEvent, startDrag: () => void) {
    stopWaitingForHold();
    const listeners = new AbortController();
    // Each axis by itself: when one changes during the press, the other is still where the last touch was.
    const endOnMove = (client$: typeof clientX$, start = 0) =>
      client$.onChange((position = start) => Math.abs(position - start) > fingerTolerance && stopWaitingForHold());
    const stopFollowing = [endOnMove(clientX$, events.getClientX(press)), endOnMove(clientY$, events.getClientY(press))];
    const timer = setTimeout(() => {
      stopWaitingForHold();
      startDrag();
    }, holdMilliseconds);
    stopWaitingForHold = () => {
      clearTimeout(timer);
      for (const stop of stopFollowing) stop();
      listeners.abort();
    };
    for (const type of ['touchstart', 'touchend', 'touchcancel']) {
      window.addEventListener(type, stopWaitingForHold, { signal: listeners.signal, capture: true });
    }
  }

  function onPress(event: MouseEvent | TouchEvent) {
    const [target, x] = [event.target as Element, events.getClientX(event)];
    if (isBusy || x === undefined || events.isRightClick(event) || events.isMultiTouchGesture(event)) return;
    if (target.matches('.tavrin-gantt-view__resize-fixed-column-handle')) {
      event.preventDefault();
      return dragColumnEdge(target.closest('.tavrin-gantt-view__column')?.getAttribute('list-element-uuid'), x);
    }
    const listEntry = rows.findRow(target.closest('.tavrin-gantt-view__badge-container')?.getAttribute('list-entry-uuid'));
    if (!listEntry || !fields.canUpdateListEntries$.getValue()) return;
    const isByFinger = event.type === 'touchstart';
    const isHandle = (side: string) => target.matches(`.tavrin-gantt-view__badge-handle--${side}`);
    const startDrag = () => {
      if (target.closest('.tavrin-gantt-view__add-dependency-handle')) return dragDependency(listEntry, x);
      dragBar(listEntry, isHandle('left') ? 'start-date' : isHandle('right') ? 'end-date' : 'both', x, isByFinger);
    };
    if (isByFinger) return waitForHold(event, startDrag);
    // Prevent text selection. This also keeps the focus where it is, but a press on a bar ends an edit, or Ctrl+Z would not undo the drag.
    event.preventDefault();
    const focused = getFocused();
    if (isTextField(focused)) {
      // After the edit of a cell, the arrow keys go on from the rows. After one outside the timeline, they would take what is typed next.
      if (element.contains(focused)) element.querySelector<HTMLElement>('.tavrin-gantt-view__rows')?.focus({ preventScroll: true });
      else focused?.blur();
    }
    startDrag();
  }
  for (const press of presses) element.addEventListener(press, onPress);
  // While a finger drags something, it must not scroll the page, and its release must not count as a click.
  const isSlowTap = ({ type }: Event) => type === 'touchend' && dndState$.getValue()?.clientXDelta === 0;
  const holdPage = (event: Event) => cancelDrag && event.cancelable && !isSlowTap(event) && event.preventDefault();
  for (const type of ['touchmove', 'touchend']) element.addEventListener(type, holdPage, { passive: false });
  element.addEventListener('contextmenu', (event) => {
    const isByFinger = (event as PointerEvent).pointerType === 'touch';
    if (isByFinger && (event.target as Element).closest('.tavrin-gantt-view__badge-container')) event.preventDefault();
  });

  onScopeEnd(
    scope,
    ObservableValue.onChange([clientX$, clientY$, scrollLeft$, scrollTop$, axis$, rows.rows$, rows.arrivals$], updateHoveredCell),
    () => cancelDrag?.(),
    () => stopWaitingForHold(),
  );
  return { dndState$, dependencyDndState$, hoveredCell$ };
}
export type Gestures = ReturnType<typeof startGestures>;
