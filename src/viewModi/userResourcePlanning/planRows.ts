/** Draws the rows of the resource plan. Only those near the viewport are in the page. */
import { sumBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import { labelled } from '../../binding/utils/labelled';
import { internalDateFormat } from '../../shared/constants/formats';
import { type Day, fromDay, type TimeSpan } from '../timeAxis/days';
import { drawOnChange, makeGuard, makeLayer, setAttributes } from '../timeAxis/drawing';
import type { EndlessAxis } from '../timeAxis/endlessAxis';
import { makeHoursFormat, makeWorkloadFormat, UNASSIGNED_USER_ID, type UserWorkload, type WorkloadRules } from '../timeAxis/workload';
import { makeWorkloadCells } from '../timeAxis/workloadCells';
import { distinct, type Screen } from '../userViewShared/userViewFrame';
import type { PlannedUser } from './csvTable';
import type { PlanData } from './planData';

/**
 * Pixels. The view gives the time axis the same number as its row height, and the padding above
 * the drawn rows is a multiple of it, so rows styled to another height would drift away from the
 * scroll position.
 */
export const ROW_HEIGHT = 38;
/**
 * Scrolling changes the drawn range only when it crosses a multiple of this number, not with each
 * row.
 */
const ROWS_PER_CHUNK = 30;

/** A person, a day (or "unscheduled"), or both. */
export interface Selection {
  userId?: number;
  dateString?: string;
}

/**
 * The result is written into button attributes and compared as plain text with the selection, so
 * cells and section buttons must both get their date strings from here.
 */
export const toDateString = (day: Day) => fromDay(day).format(internalDateFormat);
/**
 * An empty full name also falls through to the display name, because the test is for truthiness
 * and not for undefined.
 */
export const getUserName = ({ fullname, displayname }: PlannedUser) => fullname || displayname || '';

/** Makes a button that opens the entries panel. */
export const makeSelectButton = (className: string, { userId, dateString }: Selection) =>
  setAttributes(drawElement('button', className), {
    type: 'button',
    ...(userId !== undefined && { 'select-user-on-click': String(userId) }),
    ...(dateString !== undefined && { 'select-date-on-click': dateString }),
  });

interface Options extends Screen {
  container: HTMLElement;
  timeline: EndlessAxis;
  data: PlanData;
  /**
   * Keyed by user id. A user without an entry gets a row with no markers and a sum of 0.
   */
  statistics$: ReadOnlyObservableValue<ReadonlyMap<number, UserWorkload>>;
  rules$: ReadOnlyObservableValue<WorkloadRules>;
  /**
   * Expected to be empty while nothing is to be highlighted, for example while the entries panel
   * is closed.
   */
  selection$: ReadOnlyObservableValue<Selection>;
  formatPeriod(dateString: string): string;
}

export function drawPlanRows({ $injector, $scope, container, timeline, data, statistics$, rules$, selection$, formatPeriod }: Options) {
  const { axis$, visibleSections$, visibleDays$, scrollerLogic } = timeline;
  const $translate = $injector.get('$translate');
  const [formatHours, formatWorkload] = [makeHoursFormat($injector), makeWorkloadFormat($injector)];
  const { fillCell, drawMarkers } = makeWorkloadCells({ $injector, timeline, rules$, entryWords: { entryType: 'task' } });
  // Compiled once and linked for each row. Passing a callback to the link function makes AngularJS
  // clone the template, so the rows do not share one element.
  const linkProfile = $injector.get('$compile')(
    '<tavrin-user-profile user="user" image-width="24" aria-hidden="true"></tavrin-user-profile>',
  );

  // The date string and the click attributes are fixed when the cell is made. Only its content,
  // label and highlight change later, through update.
  function makeCell(user: PlannedUser, { start }: TimeSpan) {
    const dateString = toDateString(start);
    const node = makeSelectButton('', { userId: user.id, dateString });
    const guard = makeGuard();
    function fill(column: TimeSpan) {
      fillCell(node, statistics$.getValue().get(user.id), column);
      // fillCell has to run first, since the text it leaves in the button is read back here. Empty
      // text means no work, which is read out as a count of 0 and takes the cell out of the tab
      // order.
      const work = node.textContent || $translate.instant('ENTRIES_COUNT', { count: 0, entryType: 'task' });
      // Tab moves from one cell with work to the next
      setAttributes(node, {
        'aria-label': labelled(`${getUserName(user)}, ${formatPeriod(dateString)}`, work),
        tabindex: node.textContent ? '0' : '-1',
      });
    }
    return {
      node,
      update(column: TimeSpan) {
        // The selection is not among the guarded values, as it only toggles a class and does not
        // affect the content.
        guard([statistics$.getValue(), rules$.getValue(), axis$.getValue()], () => fill(column));
        const selected = selection$.getValue();
        // Both parts must match. If only a person is selected, the date string is undefined and no
        // cell is marked, just the row.
        node.classList.toggle('tavrin-workload__cell--selected', selected.userId === user.id && selected.dateString === dateString);
      },
    };
  }

  // The name, label and profile are set while the row is built, and update does not touch them. It
  // refreshes the sums, markers, cells and highlight.
  function makeRow({ user }: { user: PlannedUser }) {
    const name = getUserName(user);
    const label = makeSelectButton('tavrin-workload__user', { userId: user.id });
    label.append(drawElement('span', 'tavrin-one-line-ellipsis', name));
    label.title = name;
    // The profile template reads `user` from this child scope. The scope belongs to the row and
    // must be destroyed with it, or its watchers would live as long as the view.
    const profileScope = Object.assign($scope.$new(), { user });
    if (user.id === UNASSIGNED_USER_ID) label.prepend(drawElement('span', 'tavrin-chart-unassigned'));
    else linkProfile(profileScope, (clone) => clone && label.prepend(clone[0]));
    // Linking only registers watchers. This schedules a digest to fill in the profile, and
    // AngularJS merges the calls of many rows into one.
    $scope.$applyAsync();

    const total = drawElement('div', 'tavrin-workload__hours tavrin-workload__hours--total');
    const unscheduled = makeSelectButton('tavrin-workload__hours tavrin-workload__hours--unscheduled', {
      userId: user.id,
      dateString: 'unscheduled',
    });
    const [cells, markers] = [drawElement('div', 'tavrin-resource-planning__layer'), drawElement('div', 'tavrin-resource-planning__layer')];
    const drawCells = makeLayer<TimeSpan & { key: Day }>(cells, (column) => makeCell(user, column));
    const node = drawElement(
      'div',
      'tavrin-workload__row',
      drawElement('div', 'tavrin-time-axis__fixed', label, total, unscheduled),
      cells,
      markers,
    );
    // The sums do not depend on the visible days but the markers do, so each has a guard with its
    // own list of values.
    const [guardSums, guardMarkers] = [makeGuard(), makeGuard()];

    return {
      node,
      destroy: () => profileScope.$destroy(),
      update() {
        const [ofUser, undated] = [statistics$.getValue().get(user.id), data.unscheduledHours$.getValue().get(user.id) ?? 0];
        guardSums([ofUser, undated], () => {
          // Adds up the workload of all columns in the statistics, not just the visible ones:
          // columns with 3 and 5 give 8.
          total.textContent = formatWorkload(sumBy([...(ofUser?.columns.values() ?? [])], 'workload'));
          unscheduled.textContent = formatWorkload(undated);
          // If the formatted workload is empty, the button has no text, so its label falls back to
          // zero hours.
          unscheduled.ariaLabel = labelled(`${name}, ${formatPeriod('unscheduled')}`, formatWorkload(undated) || formatHours(0));
        });
        guardMarkers([ofUser, visibleDays$.getValue(), rules$.getValue()], () =>
          markers.replaceChildren(...(ofUser ? drawMarkers(ofUser, name) : [])),
        );
        drawCells(visibleSections$.getValue().map((column) => ({ ...column, key: column.start })));
        node.classList.toggle('tavrin-workload__row--selected', selection$.getValue().userId === user.id);
      },
    };
  }

  // Gives the first user index and the end index, which is exclusive, both rounded outwards to
  // whole chunks. With rows 45 to 62 partly visible, the start is floor(44 / 30) * 30 = 30 and the
  // end is ceil(63 / 30) * 30 = 90.
  const renderedRange$ = computed(
    $scope,
    [scrollerLogic.viewport$],
    ({ rows: { partiallyVisible } }) => [
      // row 0 is the header
      Math.floor(Math.max(0, partiallyVisible.firstIndex - 1) / ROWS_PER_CHUNK) * ROWS_PER_CHUNK,
      Math.ceil((partiallyVisible.lastIndex + 1) / ROWS_PER_CHUNK) * ROWS_PER_CHUNK,
    ],
    distinct,
  );
  const drawRows = makeLayer<{ key: number; user: PlannedUser }>(container, makeRow);
  drawOnChange($scope, [data.users$, data.unscheduledHours$, statistics$, rules$, axis$, visibleDays$, renderedRange$, selection$], () => {
    const [first, end] = renderedRange$.getValue();
    // The padding takes the place of the rows left out above: a start of 30 gives 30 * 38 = 1140
    // pixels. The end may lie beyond the last user, which slice allows.
    container.style.paddingTop = `${first * ROW_HEIGHT}px`;
    drawRows(
      data.users$
        .getValue()
        .slice(first, end)
        .map((user) => ({ key: user.id, user })),
    );
  });
}
