/** Manages the two years of days in the time grid, and keeps the scroll offset and the selected date in sync. */
import { clamp } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../../binding/contracts';
import { inDigest } from '../../../binding/digest';
import { ObservableValue } from '../../../binding/observableValue';
import { onScopeEnd } from '../../../binding/screen';
import type { Moment } from '../../../shared/dateTime';
import { addDays, toDayNumber } from '../days';

export const dayCount = 731;
/** Milliseconds without a scroll event after which the grid is at rest. */
const restTime = 100;

interface Options {
  scope: angular.IScope;
  selectedDate$: Observable<Moment>;
  /** The first visible day at the start. */
  initialDay: Moment;
  columnWidth$: ReadOnlyObservableValue<number>;
}

const getFirstDate = (centre: Moment) => centre.clone().subtract(1, 'year').startOf('day');

export function makeDayStrip({ scope, selectedDate$, initialDay, columnWidth$ }: Options) {
  const indexOf = (date: Moment, firstDate: Moment) => toDayNumber(date) - toDayNumber(firstDate);
  const makePosition = (centre: Moment, firstVisible: Moment) => {
    const firstDate = getFirstDate(centre);
    return { firstDate, currentIndex: indexOf(firstVisible, firstDate) };
  };
  /** A single value, so that no observer sees a new index together with an old first date. */
  const position$ = ObservableValue(makePosition(selectedDate$.getValue(), initialDay));
  const isScrolling$ = ObservableValue(false);

  function attach(container: HTMLElement) {
    /** The target of a scroll that the grid has started itself. */
    let targetIndex: number | undefined;
    let restTimer: ReturnType<typeof setTimeout> | undefined;
    const prefersReducedMotion = matchMedia('(prefers-reduced-motion: reduce)');

    const getOffset = (index: number) => Math.min(index * columnWidth$.getValue(), container.scrollWidth - container.clientWidth);
    const readIndex = () => clamp(Math.round(container.scrollLeft / columnWidth$.getValue()), 0, dayCount - 1);
    const isAt = (index: number) => Math.abs(container.scrollLeft - getOffset(index)) < 1;

    function scrollToIndex(index: number, isSmooth: boolean) {
      targetIndex = isAt(index) ? undefined : index;
      container.scrollTo({ left: getOffset(index), behavior: isSmooth && !prefersReducedMotion.matches ? 'smooth' : 'instant' });
    }

    function followSelectedDate(date: Moment) {
      const index = indexOf(date, position$.getValue().firstDate);
      if (index >= 0 && index < dayCount) return scrollToIndex(index, true);
      position$.setValue(makePosition(date, date));
      scrollToIndex(position$.getValue().currentIndex, false);
    }

    function onRest() {
      // a busy page can stall a smooth scroll for longer than the rest time
      if (targetIndex !== undefined && !isAt(targetIndex)) return scrollToIndex(targetIndex, false);
      const { firstDate, currentIndex } = position$.getValue();
      // if another scroll has started meanwhile, its event is still to come
      if (readIndex() !== currentIndex) return onScroll();
      isScrolling$.setValue(false);
      // also when it is the same day: following the date snaps the grid to the column
      selectedDate$.setValue(addDays(firstDate, currentIndex));
    }

    function onScroll() {
      if (columnWidth$.getValue() === 0) return;
      isScrolling$.setValue(true);
      clearTimeout(restTimer);
      restTimer = setTimeout(onRest, restTime);
      const position = position$.getValue();
      const currentIndex = readIndex();
      if (currentIndex !== position.currentIndex) inDigest(scope, () => position$.setValue({ ...position, currentIndex }));
    }

    const listeners = new AbortController();
    const options = { passive: true, signal: listeners.signal };
    const leaveToUser = () => {
      targetIndex = undefined;
    };
    container.addEventListener('scroll', onScroll, options);
    for (const name of ['wheel', 'touchstart', 'mousedown', 'keydown']) container.addEventListener(name, leaveToUser, options);

    onScopeEnd(
      scope,
      columnWidth$.stream((columnWidth) => {
        if (columnWidth === 0) return;
        // set here and not in the template, because the canvas needs its width before the offset is set
        (container.firstElementChild as HTMLElement).style.width = `${dayCount * columnWidth}px`;
        scrollToIndex(targetIndex ?? position$.getValue().currentIndex, false);
      }),
      selectedDate$.onChange(followSelectedDate),
      () => listeners.abort(),
      () => clearTimeout(restTimer),
    );

    return {
      scrollByColumns: (columns: number) => scrollToIndex(clamp(position$.getValue().currentIndex + columns, 0, dayCount - 1), true),
    };
  }

  return { position$: position$.readOnly(), isScrolling$: isScrolling$.readOnly(), attach };
}
